// The conversion of an earlier installation's data, as far as the whole program takes part in it.

#include "app/mainwindow.h"

#include "app/logon.h"
#include "app/openwindows.h"
#include "app/workplace.h"
#include "core/datamodule.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/soleuse.h"
#include "import/replacement.h"
#include "import/windows/konwerter.h"
#include "ui/guarded.h"
#include <QApplication>
#include <QScopedValueRollback>

bool TPMainF::RunConverter(Converter mode, const ConverterParameters &parameters)
{
    const SoleUse alone;
    const QScopedValueRollback working(m_workingAlone, true);
    if (!CloseAllWindows())
        throw AbortError();
    DataModules::closeAllTables();
    if (mode == Converter::Outside) {
        StartOutsideConverter(parameters);
        return false;
    }
    const bool converted = RunKonwerter(parameters, this);
    if (converted && !parameters.isArchive()) {
        InfoMsg("Konwersja danych zakończona.");
        return true;
    }
    SettleReplacement(); // throws when what a failure left could not be taken back
    openFirm(session().firm().folder);
    if (!converted && parameters.isArchive())
        throw Error("Niewykonana konwersja danych");
    return converted;
}

/// The user's settings are stored first: afterwards their files may be those of another user with his number.
bool TPMainF::putWindowsAway()
{
    RememberWindows();
    if (!CloseAllWindows())
        return false;
    RememberLastUser();
    writeWindowSettings();
    WriteDatabaseKind();
    return true;
}

void TPMainF::bringWindowsBack()
{
    OpenAllTables();
    if (!HasDatabaseFailed())
        ReopenRememberedWindows();
    update();
}

static void AfterDataConverted()
{
    IniWriteBool(u"Przelew", u"ShowPrintConfigMessage", 1, true);
}

void TPMainF::miKonwerterWINClick()
{
    std::optional<SoleUse> alone(std::in_place); // that others work is no failure: the user just tries later
    if (!putWindowsAway())
        return;
    try {
        const bool converted = RunConverter(Converter::Inside, ConverterParameters::ofSession("WINDOWS"));
        alone.reset();
        if (!converted)
            return bringWindowsBack();
        const QString folder = session().databaseFolder;
        CloseWorkplace();
        open(folder, Report::Quietly);
    } catch (const Error &error) {
        alone.reset();
        m_sessionCheck.stop();
        const bool nobodyLoggedOn = error.kind == ErrorKind::Aborted && !isDatabaseOpen();
        ErrorMsg(nobodyLoggedOn
                     ? "Nieokreślony użytkownik"
                     : "Błąd konwersji danych" + (error.kind == ErrorKind::Aborted ? "" : " (" + error.message + ")")
                         + ".\r\nProgram zostanie zamknięty.");
        CloseWorkplace();
        QApplication::exit(1);
        return;
    }
    AfterDataConverted();
    openTables();
}

void TPMainF::miKonwerterDOSClick()
{
    if (!putWindowsAway())
        return;
    const auto back = qScopeGuard([this] { guarded([this] { bringWindowsBack(); }); });
    RunConverter(Converter::Outside, ConverterParameters::ofSession("DOS"));
}
