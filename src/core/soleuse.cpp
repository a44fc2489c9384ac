#include "core/soleuse.h"

#include "base/errors.h"
#include "base/filelock.h"
#include "base/files.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "core/sessionlog.h"

static std::optional<FileLock> atWork;

void JoinDatabase()
{
    const QString file = findPath(session().binFile("session.lock"));
    ForceFileFolder(file);
    atWork.reset();
    atWork = FileLock::tryLock(file, FileLock::Shared);
    if (!atWork)
        throw Error("Dostęp do bazy danych zablokowany przez innego użytkownika.\r\nSpróbuj za chwilę.");
}

void LeaveDatabase()
{
    atWork.reset();
}

/// The names of the users who work in other programs, a line each.
static QString othersAtWork()
{
    QString names;
    for (const QVariantList &user : database().select("SELECT \"@I\", \"Nazwa\" FROM bin.\"USERS\" ORDER BY \"Nazwa\""))
        if (user[0].toInt() != CurrentUserNumber() && IsUserSessionLogInUse(user[0].toInt()))
            names += user[1].toString() + "\r\n";
    return names;
}

bool LockOutOthers(QString *refusal)
{
    if (!atWork)
        JoinDatabase();
    if (atWork->change(FileLock::Exclusive))
        return true;
    if (refusal)
        *refusal = "Wybrałeś funkcję, którą można wykonać tylko jeśli nikt inny nie pracuje w programie.\r\n"
                   "Aktualnie w programie pracują użytkownicy:\r\n\r\n"
            + othersAtWork() + "\r\nPoproś ich żeby opuścili program i spróbuj ponownie";
    return false;
}

void AllowLogins()
{
    if (atWork)
        atWork->change(FileLock::Shared);
}

SoleUse::SoleUse()
{
    QString refusal;
    if (!LockOutOthers(&refusal))
        throw Error(refusal);
}
