// Opening the VAT declarations of a year: at first, with the corrections of unpaid purchases, and again.

#include "core/session.h"
#include "support/agreeing_user.h"
#include "support/books.h"
#include "support/open_database.h"
#include "vat/vatdeclarations.h"
#include <benchmark/benchmark.h>

static void openYear(benchmark::State &state)
{
    const OpenDatabase db;
    const AgreeingUser user;
    makeBooks(database(), {.contractors = 500, .documents = int(state.range(0)), .year = 2024});
    database().exec(R"(UPDATE bin."FIRM" SET "AutoVatDebt"=1)");
    WorkDates dates;
    dates.date = QDate(2024, 12, 31);
    dates.periodBegin = QDate(2024, 1, 1);
    dates.periodEnd = QDate(2024, 12, 31);
    session().setDates(dates);
    session().setFirm({1, "FIRMA", database().firmFolder()});
    auto &vat = dataModule<VatDeclarations>();
    if (state.range(1))
        vat.openVat7Year(2024);
    for (auto _ : state)
        vat.openVat7Year(2024);
}
BENCHMARK(openYear)
    ->ArgNames({"entries", "again"})
    ->ArgsProduct({{1000, 100'000}, {0, 1}})
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
