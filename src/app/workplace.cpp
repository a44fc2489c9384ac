#include "app/workplace.h"

#include "app/commandline.h"
#include "app/firmchoice.h"
#include "app/logon.h"
#include "app/modules.h"
#include "app/openwindows.h"
#include "base/files.h"
#include "base/folders.h"
#include "base/polish.h"
#include "core/condmessages.h"
#include "core/messages.h"
#include "core/progress.h"
#include "core/settings.h"
#include "core/startupstatus.h"
#include "core/workdates.h"
#include "data/databasefolder.h"
#include "data/dm.h"
#include "data/users.h"
#include "firms/currentfirm.h"
#include <QDir>

static const QString folderSection = "Katalog główny";

QString FindDatabaseFolder(const CommandLine &line)
{
    if (!line.databaseFolder.isEmpty())
        return QDir::cleanPath(withSlashes(line.databaseFolder));
    const QString last = IniFile::load(programFile()).readString(folderSection, u"Katalog");
    if (!last.isEmpty())
        return last;
    const QString folder = QDir::homePath() + "/Lidvar";
    if (!pathExists(folder + "/BIN")) {
        ShowStartupStatus("Tworzenie nowej bazy danych");
        CreateDatabase(folder);
    }
    return folder;
}

void SaveDatabaseFolder()
{
    IniStore(programFile()).write(folderSection, u"Katalog", session().databaseFolder);
}

/// The firm that the user worked on last, or the only one; 0 when there is neither.
static int firmOfUser()
{
    const int last = IniReadInteger(u"PMainF", u"FirmaIde", 1, 0);
    const QList<Firm> firms = FirmsToChoose();
    for (const Firm &firm : firms)
        if (firm.number == last || firms.size() == 1)
            return firm.number;
    return 0;
}

/// Asks until a firm is chosen or the user gives up.
static void ensureCurrentFirm()
{
    const bool none = database().value(R"(SELECT count(*) FROM bin."FIRM")").toInt() == 0;
    int firm = none ? CreateFirstFirm() : firmOfUser();
    while (firm == 0) {
        if (ConfirmMsg("Nieokreślona firma.\r\nWybrać firmę i kontynuować?") != Answer::Yes)
            throw AbortError();
        firm = ChooseFirm();
    }
    SetCurrentFirm(firm);
}

void OpenWorkplace(const QString &folder, const CommandLine &line)
{
    if (const QString unknown = CheckDiskFree(folder, 50); !unknown.isEmpty())
        ShowCondWarning(14, unknown, CondKind::Warning, CondScope::Computer);
    CheckFolderWritable(folder + "/BIN");
    try {
        openDatabase(folder);
        session().databaseFolder = folder;
        Logon(line);
        ReadWorkingDates();
        ensureCurrentFirm();
        makeDataModules();
    } catch (...) {
        CloseWorkplace();
        throw;
    }
}

void CloseWorkplace()
{
    if (isDatabaseOpen()) {
        DataModules::closeAllTables();
        EndUserSession();
        DeleteWindows();
        closeDatabase();
    }
    session().setFirm({});
    session().databaseFolder.clear();
}

static QString damaged(const Error &error)
{
    const QString first = "Uszkodzona baza danych:\r\n(" + error.message + ")\r\n\r\nAby kontynuować pracę, należy ";
    if (error.kind == ErrorKind::IndexOutOfDate)
        return first + "wykonać weryfikację bazy danych (Menu-Narzędzia-Weryfikacja)";
    return first
        + "odtworzyć dane z ostatniej archiwizacji (Menu-Narzędzia-Odtwarzanie).\r\n\r\nMożna również wykonać "
          "weryfikację bazy danych (Menu-Narzędzia-Weryfikacja), która pozwoli na kontynuację pracy, ale bez "
          "niektórych "
          "danych.";
}

bool OpenAllTables()
{
    int closed = 0;
    DataModules::forEachTable([&](const QzTable &table) { closed += !table.active(); });
    const Progress progress(1, closed, "Otwieranie bazy danych", "Otwieranie", Progress::NoBreak);
    try {
        DataModules::forEachTable([](QzTable &table) { table.EnsureOpen(); });
        return true;
    } catch (const Error &error) {
        ErrorMsg(damaged(error));
        return false;
    }
}

bool ChangeFirm(int firm)
{
    if (firm == session().firm().number)
        return true;
    RememberWindows();
    if (!CloseAllWindows())
        return false;
    DataModules::closeAllTables();
    SetCurrentFirm(firm);
    IniWriteInteger(u"PMainF", u"FirmaIde", 1, firm);
    OpenAllTables();
    ReopenRememberedWindows();
    return true;
}

bool ChangeUser(const QString &name)
{
    const int before = CurrentUserNumber();
    RememberWindows();
    if (!CloseAllWindows())
        return false;
    if (IsAdministrator())
        StartUserSession(UserNamed(name));
    else
        TUserPass(name).exec();
    if (CurrentUserNumber() != before) {
        ReadWorkingDates();
        if (const int firm = firmOfUser(); firm > 0 && firm != session().firm().number)
            return ChangeFirm(firm);
    }
    ReopenRememberedWindows();
    return CurrentUserNumber() != before;
}
