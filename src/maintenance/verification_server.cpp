// What the verification does where the tables lie on a server, which keeps their structure whole by itself.

#include "maintenance/verification.h"

#include "core/opendatabase.h"
#include "core/relations.h"
#include "core/sharedfiles.h"
#include "core/soleuse.h"
#include "engine/files/repair.h"
#include "engine/server/serverupkeep.h"
#include "firms/lostfirms.h"
#include "maintenance/archiving.h"
#include "users/lostaccess.h"
#include "users/serverusers.h"

/// All that is verified, as an archive on this computer.
static QString makeSafetyArchive(const QStringList &folders)
{
    Archiving copy{folderForFiles() + "/Lidvar-weryfikacja.spx", {}};
    for (const QString &folder : folders) {
        const int number = firmOfFolder(folder);
        copy.parts.append(
            {number, database().value(R"(SELECT "Nazwa" FROM bin."FIRM" WHERE "@I"=?1)", {number}).toString()});
    }
    copy.description = {"Dane sprzed weryfikacji bazy danych"};
    copy.isNoted = false;
    copy.run();
    return copy.file;
}

void Verification::runOnServer(const VerifyScope &scope)
{
    openDatabase(m_root);
    const SoleUse alone;
    QStringList folders;
    if (scope.files && scope.general)
        folders << database().installationFolder();
    if (scope.files && scope.firms != VerifyScope::Firms::None)
        folders += firmFolders();
    if (scope.firms == VerifyScope::Firms::Current)
        folders.removeIf([this](const QString &folder) {
            return firmOfFolder(folder) != m_firm && folder != database().installationFolder();
        });
    if (!folders.isEmpty() && !mayChangeServerTables(database()))
        throw Error("Indeksy na serwerze może odbudować tylko administrator.\r\n\r\n"
                    "Wybierz samą odbudowę powiązań relacyjnych.");
    qsizetype tables = 0;
    for (const QString &folder : std::as_const(folders))
        tables += tablesOfFolder(folder).size();
    begin(int(tables));
    if (!folders.isEmpty()) {
        step({}, "Kopia bezpieczeństwa");
        m_copy = makeSafetyArchive(folders);
    }
    for (const QString &folder : std::as_const(folders)) {
        if (folder == database().installationFolder())
            mendUsersAndFirms();
        verifyTables(folder);
    }
    if (scope.useCounters)
        RebuildUseCounters(begin, step, true);
}

/// Nothing damages tables there, but rows can be missing: after work with other programs, or with an older copy of the
/// server.
void Verification::mendUsersAndFirms()
{
    Transaction together(database(), database().installationFolder());
    QStringList notes = restoreAccess(database(), {"USERS"}) + restoreFirms(database(), firmFolders());
    if (const QStringList fresh = settleServerLogins(); !fresh.isEmpty())
        notes << "Użytkownicy, którym ADMIN musi nadać hasło: " + fresh.join(", ") + '.';
    together.commit();
    if (notes.isEmpty())
        return;
    m_losses << notes.join("\r\n");
    m_usersChanged = true;
}
