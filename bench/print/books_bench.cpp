#include "print/books/books.h"
#include "support/books.h"
#include "support/open_database.h"
#include <benchmark/benchmark.h>

/// The pages of one month of a firm, or of its year for 0.
static void printBook(benchmark::State &state)
{
    const OpenDatabase db;
    makeBooks(database(), {.contractors = 2000, .documents = int(state.range(1)), .year = 2024});
    database().exec(R"(UPDATE bin."FIRM" SET "Data rozp. działalności"=?)", {QDate(2020, 1, 1)});
    const int month = int(state.range(2));
    const QDate from(2024, std::max(month, 1), 1);
    const BookPeriod period{from, from.addMonths(month == 0 ? 12 : 1).addDays(-1), month == 0};
    for (auto _ : state)
        benchmark::DoNotOptimize(makeBook(Book(state.range(0)), period, {}));
}
BENCHMARK(printBook)
    ->ArgNames({"book", "documents", "month"})
    ->ArgsProduct({{int(Book::Ledger), int(Book::PurchaseVat)}, {20'000}, {1, 12, 0}})
    ->Unit(benchmark::kMillisecond);

/// The sums of each month of a year.
static void readSummary(benchmark::State &state)
{
    const OpenDatabase db;
    makeBooks(database(), {.contractors = 2000, .documents = 100'000, .year = 2024});
    for (auto _ : state)
        benchmark::DoNotOptimize(readBook(Book::LedgerSummary, {2024, 1, 1}, {2024, 12, 31}));
}
BENCHMARK(readSummary)->Unit(benchmark::kMillisecond);
