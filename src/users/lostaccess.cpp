#include "users/lostaccess.h"

#include "core/secrets.h"
#include "core/typedrows.h"
#include "engine/foldertables.h"
#include "users/rights.h"
#include <QUuid>

static const QStringList accessTables{"USERS", "RIGHTS", "TBRIGHTS"};

/// Answers its key. ADMIN always belongs to it: when he is left, so are the other members.
static int restoreAdministrators(Database &saved)
{
    int group = saved
                    .value(R"(SELECT "@IRights" FROM bin."USERS"
                               WHERE "@I"=1 AND "@IRights" NOT IN (SELECT "@I" FROM bin."RIGHTS"))")
                    .toInt();
    if (group == 0) // a key that no user and no right names
        group = saved
                    .value(R"(SELECT 1+max(k) FROM (SELECT 0 AS k UNION SELECT "@I" FROM bin."RIGHTS"
                               UNION SELECT "@IRights" FROM bin."USERS" UNION SELECT "@I_WZOR" FROM bin."TBRIGHTS") AS used)")
                    .toInt();
    return administratorsGroup(saved, group);
}

/// A new group may get the key of a lost one, and must find neither its members nor its rights.
static QString leaveLostGroups(Database &saved)
{
    const QString lost = R"( NOT IN (SELECT "@I" FROM bin."RIGHTS"))";
    const QString users = R"( WHERE "@I"<>1 AND "@IRights")" + lost;
    const QStringList names = listOf<QString>(saved, R"(SELECT "Nazwa" FROM bin."USERS")" + users);
    saved.exec(R"(UPDATE bin."USERS" SET "@IRights"=NULL)" + users);
    saved.exec(R"(DELETE FROM bin."TBRIGHTS" WHERE "@I_WZOR")" + lost);
    return names.isEmpty()
        ? QString()
        : "Użytkownicy, którym administrator musi na nowo przydzielić grupę: " + names.join(", ") + '.';
}

/// Left missing, these rows would be made with every right. Their filter is not that of a closed module, which leaves a
/// group the work on all firms.
static QString closeUnguardedTables(Database &saved, int administrators)
{
    const QString without = R"( FROM bin."RIGHTS" WHERE "@I"<>?2
                                AND NOT EXISTS(SELECT 1 FROM bin."TBRIGHTS" WHERE "@I_WZOR"="RIGHTS"."@I" AND "TABLENAME"=?1))";
    QStringList groups;
    for (const QString &table : guardedTables()) {
        const QVariantList values{rightsNameOf(table), administrators};
        groups += listOf<QString>(saved, R"(SELECT "NAZWA")" + without, values);
        saved.exec(R"(INSERT INTO bin."TBRIGHTS"("@I","@I_WZOR","TABLENAME","F6","F7","F8","F6A","F8A","F","FILTR")
                      SELECT next_key('bin','TBRIGHTS'),"@I",?1,0,0,0,0,0,2,'[@I]=0')"
                       + without,
                   values);
    }
    groups.removeDuplicates();
    return groups.isEmpty()
        ? QString()
        : "Grupy, którym administrator musi na nowo nadać prawa do tabel: " + groups.join(", ") + '.';
}

static QString restoreAdmin(Database &saved, int administrators)
{
    if (hasRows(saved, R"(bin."USERS" WHERE "@I"=1)"))
        return {};
    const bool anotherIsLeft = hasRows(saved, R"(bin."USERS" WHERE "@IRights"=?1)", {administrators});
    const QString unknown =
        anotherIsLeft && !isServerPlace(saved.root()) ? hashPassword(QUuid::createUuid().toString()) : QString();
    saved.exec(R"(INSERT INTO bin."USERS"("@I","Nazwa","@IRights","Symbol","Haslo","@PassChange","@InUse","@ForceEnd")
                  VALUES(1,'ADMIN',?1,'1',?2,1,0,0))",
               {administrators, unknown});
    if (isServerPlace(saved.root()))
        return "Użytkownik ADMIN został utworzony na nowo, ze swoim hasłem.";
    return QString("Użytkownik ADMIN został utworzony na nowo. ")
        + (anotherIsLeft ? "Hasło musi mu nadać inny administrator." : "Nie ma hasła: należy je teraz nadać.");
}

QStringList restoreAccess(Database &saved, const QStringList &lostTables)
{
    if (std::ranges::none_of(accessTables, [&](const QString &table) { return lostTables.contains(table); }))
        return {};
    Transaction together(saved, saved.installationFolder());
    const UsesCountedByHand later(saved); // the verification counts all uses at its end
    const int administrators = restoreAdministrators(saved);
    QStringList notes{restoreAdmin(saved, administrators), leaveLostGroups(saved)};
    if (lostTables.contains("TBRIGHTS"))
        notes << closeUnguardedTables(saved, administrators);
    together.commit();
    notes.removeAll({});
    return notes;
}
