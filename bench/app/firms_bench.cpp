#include "app/modules.h"
#include "app/openwindows.h"
#include "app/workplace.h"
#include "core/datamodule.h"
#include "core/settings.h"
#include "firms/currentfirm.h"
#include "firms/windows/firmcard.h"
#include "support/books.h"
#include "support/open_database.h"
#include "ui/windows/registry.h"
#include <QApplication>
#include <benchmark/benchmark.h>

// An accounting office with 250 firms: a person who works there waits for each of these many times a day. None may take
// longer than 200 ms.

namespace {

/// Two firms with books of a year, and 248 beside them. Every table of the program is open.
struct Office {
    Office()
    {
        if (WindowRegistry::instance().all().isEmpty())
            registerModules();
        makeBooks(database(), {.firms = 2, .emptyFirms = 248, .contractors = 500, .documents = 3000});
        database().exec(R"(INSERT OR REPLACE INTO bin."USERS"("@I","Nazwa") VALUES(1,'ADMIN'))");
        userIni(1).open(session().binFile("user1.ini"));
        DataModules::makeKept();
        SetCurrentFirm(1);
        OpenAllTables();
    }
    ~Office()
    {
        DeleteWindows(); // they are made for this database
        userIni(1).close();
    }
    OpenDatabase db;
};

void showFirms(benchmark::State &state)
{
    const Office office;
    TFirmF window;
    for (auto _ : state) {
        window.show();
        QApplication::processEvents();
        state.PauseTiming();
        window.close();
        state.ResumeTiming();
    }
}

void listFirms(benchmark::State &state)
{
    const Office office;
    for (auto _ : state)
        benchmark::DoNotOptimize(FirmsToChoose());
}

/// With the window of contractors open, which comes back with those of the other firm.
void changeFirm(benchmark::State &state)
{
    const Office office;
    WindowRegistry::instance().open("actKontrahenci");
    int firm = 1;
    for (auto _ : state) {
        if (!ChangeFirm(firm = 3 - firm))
            state.SkipWithError("refused");
        QApplication::processEvents();
    }
    state.SetLabel(WindowRegistry::instance().isOpen("actKontrahenci") ? "" : "without its window");
}

BENCHMARK(showFirms)->Unit(benchmark::kMillisecond);
BENCHMARK(listFirms)->Unit(benchmark::kMillisecond);
BENCHMARK(changeFirm)->Unit(benchmark::kMillisecond);

} // namespace
