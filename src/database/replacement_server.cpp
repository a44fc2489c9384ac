// How new data take their place in a database on a server.

#include "database/replacement.h"

#include "core/exceptions.h"
#include "core/opendatabase.h"
#include "core/secrets.h"
#include "core/session.h"
#include "core/sharedfiles.h"
#include "database/replacement_p.h"
#include "engine/files/foreignfolder.h"
#include "engine/firmfolder.h"
#include "engine/server/serverreplacement.h"
#include "engine/server/serverupkeep.h"
#include "users/serverusers.h"

namespace {

/// There from the deciding commit on, until all uses are counted. It names those whose secrets are to be forgotten.
const QString dueFile = "lidvar.due";

QString fileIn(const QString &name)
{
    return name.section(u'/', 1);
}

bool isOfInstallation(const QString &name)
{
    return name.startsWith("BIN/", Qt::CaseInsensitive);
}

/// The firm's tables, or its whole folder.
bool isFirm(const QString &name)
{
    return !isOfInstallation(name) && (fileIn(name).isEmpty() || fileIn(name) == "lidvar.db");
}

} // namespace

void Replacement::putOnServer(const std::function<void()> &together)
{
    const auto inDatabase = [](const QString &name) { return database().root() + '/' + name.section(u'/', 0, 0); };
    database().setFirmFolder({});
    for (const QString &firm : firmFolders())
        releaseFirmFolder(database(), firm);
    ServerReplacement change(database());
    for (const QString &name : std::as_const(m_leaving))
        if (isFirm(name))
            change.removeFirm(inDatabase(name));
        else if (isOfInstallation(name))
            change.setFile(fileIn(name), {});
    for (const QString &name : std::as_const(m_coming))
        if (isFirm(name))
            change.takeFirm(inDatabase(name), tableFilesOf(draft() + '/' + name.section(u'/', 0, 0)).first());
        else if (isOfInstallation(name))
            change.setFile(fileIn(name), readOwnFile(folder("BIN").entry(fileIn(name))));
    if (m_installationTables)
        change.takeInstallation(tableFilesOf(draft() + "/BIN").first());
    change.setFile(dueFile, m_forgotten.join(u'\n').toUtf8());
    change.putInPlace([&] {
        if (m_installationTables)
            m_newUsers = settleServerLogins();
        else if (together)
            together();
    });
}

void settleOnServer()
{
    isSharedLockHeld(dueFile); // asks the server, which first tells what has changed
    if (!hasSharedFile(dueFile))
        return;
    if (!mayChangeServerTables(database())) // who isn't an administrator can't settle what is counted in his rows
        throw Error("Odtwarzanie danych nie zostało dokończone. Najpierw musi uruchomić program administrator.");
    const AloneInDatabase alone(database());
    for (const QString &owners : QString::fromUtf8(readSharedFile(dueFile)).split(u'\n', Qt::SkipEmptyParts))
        showErrors([&] { forgetSecrets(owners); });
    bool counted = false;
    showErrors([&] {
        countAllUses();
        counted = true;
    });
    if (counted)
        deleteSharedFile(dueFile);
}
