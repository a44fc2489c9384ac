#include "data/rdm.h"
#include "firms/currentfirm.h"
#include "firms/dtmfirms.h"
#include "firms/windows/firmcard.h"
#include "support/books.h"
#include "support/open_database.h"
#include <QApplication>
#include <benchmark/benchmark.h>

// An accounting office with 250 firms: a person who works there waits for each of these many times a day. None may take
// longer than 200 ms.

namespace {

/// Two firms with books of a year, and 248 beside them.
struct Office {
    Office()
    {
        makeBooks(database(), {.firms = 2, .documents = 3000});
        database().exec(R"(WITH RECURSIVE numbers(n) AS (SELECT 3 UNION ALL SELECT n+1 FROM numbers WHERE n<250)
                           INSERT INTO bin."FIRM"("@I","Nazwa","NazwaPelna","Katalog","EnableVat","Vat7")
                           SELECT n,'FIRMA '||n,'Firma handlowa numer '||n,'DANE.'||n,1,1 FROM numbers)");
        dataModule<TRDM>();
        dataModule<TdtmFirms>();
        SetCurrentFirm(1);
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

/// With every table of the program open, before and after.
void changeFirm(benchmark::State &state)
{
    const Office office;
    const auto openTables = [] { DataModules::forEachTable([](QzTable &table) { table.EnsureOpen(); }); };
    openTables();
    int firm = 1;
    for (auto _ : state) {
        DataModules::closeAllTables();
        SetCurrentFirm(firm = 3 - firm);
        openTables();
    }
}

BENCHMARK(showFirms)->Unit(benchmark::kMillisecond);
BENCHMARK(listFirms)->Unit(benchmark::kMillisecond);
BENCHMARK(changeFirm)->Unit(benchmark::kMillisecond);

} // namespace
