#include "print/books/books.h"
#include "support/books.h"
#include "support/open_database.h"
#include <benchmark/benchmark.h>

// A year of a firm as pages on the disk.
static void printYear(benchmark::State &state)
{
    const OpenDatabase db;
    makeBooks(database(), {.contractors = 2000, .documents = int(state.range(1)), .year = 2024});
    database().exec(R"(UPDATE bin."FIRM" SET "Data rozp. działalności"=?)", {QDate(2020, 1, 1)});
    for (auto _ : state)
        benchmark::DoNotOptimize(makeBook(Book(state.range(0)), {{2024, 1, 1}, {2024, 12, 31}, true}, {}));
}
BENCHMARK(printYear)
    ->ArgNames({"book", "documents"})
    ->Args({int(Book::Ledger), 20'000})
    ->Args({int(Book::PurchaseVat), 20'000})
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
