#include "../keptbooks.h"
#include "app/commandline.h"
#include "app/mainwindow.h"
#include "app/modules.h"
#include "app/openwindows.h"
#include "app/services.h"
#include "app/splash.h"
#include "app/workplace.h"
#include "base/inistore.h"
#include "core/datamodule.h"
#include "core/settings.h"
#include "edecl/firmfilings.h"
#include "edecl/sentlist.h"
#include "edecl/serialvat7.h"
#include "firms/currentfirm.h"
#include "firms/windows/firmcard.h"
#include "sale.h"
#include "support/agreeing_user.h"
#include "ui/windows/registry.h"
#include <QApplication>
#include <QThread>
#include <benchmark/benchmark.h>

// An accounting office with 250 firms. The first one has the books of five years with 100,000 documents each, the
// others small ones. A person who works there waits for each of these many times a day: none may take longer than 100
// ms, and the start doesn't depend on the size of the books.

namespace {

enum { LargeFirm = 1, SmallFirm = 2 };

constexpr BooksSize large{.emptyFirms = 249, .contractors = 2000, .documents = 100'000, .year = lastYear, .years = 5};
constexpr BooksSize small{.contractors = 100, .documents = 300, .year = lastYear};

/// Goes on whatever he is told, but tells it on.
struct Worker : AgreeingUser {
    void error(const QString &text, const QString &) override { std::fprintf(stderr, "%s\n", qPrintable(text)); }
};

void announceModules()
{
    if (WindowRegistry::instance().all().isEmpty())
        registerModules();
}

// --- The start of the program, with its logon, until the window waits for the user

void startProgram(benchmark::State &state)
{
    openBooks().reset();
    const QTemporaryDir home;
    qputenv("HOME", home.path().toUtf8());
    qputenv("XDG_CONFIG_HOME", home.path().toUtf8() + "/.config");
    copyOffice(large, small, home.path() + "/Lidvar");
    IniStore(home.path() + "/Lidvar/BIN/user1.ini").write(u"PMainF", u"FirmaIde", int(state.range(0)));
    const Worker user;
    session().connectionId = "ABC1234";
    installServices();
    announceModules();
    for (auto _ : state) {
        TSplashF splash;
        TPMainF window({.userName = "ADMIN"}, splash);
        window.dueArchives = [] { return QString(); };
        window.start();
        QApplication::processEvents(); // opens the tables
        state.PauseTiming();
        state.counters["firm"] = session().firm().number;
        window.close();
        closeWorkplace();
        state.ResumeTiming();
    }
}
BENCHMARK(startProgram)->ArgName("firm")->Arg(LargeFirm)->Arg(SmallFirm)->Iterations(5)->Unit(benchmark::kMillisecond);

// --- The day's work. Every table of the program is open.

struct Office {
    Office() : db(large, small)
    {
        announceModules();
        database().exec(R"(UPDATE bin."FIRM" SET "Ksiegowosc"=0)");
        userIni(1).open(session().binFile("user1.ini"));
        DataModules::makeKept();
        SetCurrentFirm(LargeFirm);
        workIn(12);
        OpenAllTables();
    }
    ~Office()
    {
        deleteWindows(); // they are made for this database
        userIni(1).close();
    }
    Worker user;
    KeptBooks db;
};

OfficeFirms firmsOfOffice()
{
    OfficeFirms firms;
    for (const Firm &firm : firmsToChoose())
        firms << OfficeFirm{firm, true};
    return firms;
}

constexpr TRokMiesiac december{lastYear, 12};

/// The first list of all firms after a start, or when all of them have worked meanwhile.
void readAllFilings()
{
    readFilings(foldersOf(firmsOfOffice()));
}

/// What was written just now isn't kept.
void waitForOldFiles()
{
    QThread::sleep(2);
}

const struct {
    const char *name;
    void (*click)();
    void (*before)() = nullptr;
} clicks[]{
    {"listOfFirms", [] { firmsToChoose(); }},
    {"windowOfFirms", [] { WindowRegistry::instance().open("actFirmy"); }},
    {"toSmallFirm", [] { switchFirm(SmallFirm); }, [] { WindowRegistry::instance().open("actKontrahenci"); }},
    {"ledgerOfSmallFirm", [] { WindowRegistry::instance().open("actKsiega"); }},
    {"saleInSmallFirm", storeSale},
    {"toLargeFirm", [] { switchFirm(LargeFirm); }},
    {"toSmallFirmAgain", [] { switchFirm(SmallFirm); }},
    {"toLargeFirmAgain", [] { switchFirm(LargeFirm); }},
    {"saleInLargeFirm", storeSale},
    {"filingsOfAllFirms", readAllFilings, waitForOldFiles},
    {"missingVat7OfAllFirms", [] { missingForSending(firmsOfOffice(), december); }},
    {"missingVat7Again", [] { missingForSending(firmsOfOffice(), december); }},
    {"sentByAllFirms", [] { sentDeclarations(firmsOfOffice(), {}); }},
    {"sentAgain", [] { sentDeclarations(firmsOfOffice(), {}); }},
};

const bool registered = [] {
    for (const auto &one : clicks)
        benchmark::RegisterBenchmark((std::string("office/") + one.name).c_str(),
                                     [one](benchmark::State &state) {
                                         openBooksOf<Office>();
                                         if (one.before)
                                             one.before();
                                         QApplication::processEvents();
                                         for (auto _ : state) {
                                             one.click();
                                             QApplication::processEvents();
                                         }
                                         state.SetLabel("firm " + std::to_string(session().firm().number));
                                     })
            ->Iterations(1)
            ->MeasureProcessCPUTime()
            ->Unit(benchmark::kMillisecond);
    return true;
}();

} // namespace
