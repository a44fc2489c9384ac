#include "core/qztable.h"
#include "reports/statementpages.h"
#include "support/open_database.h"
#include <benchmark/benchmark.h>

/// From the rows of a window to the page files: two levels of groups, Polish order and sums.
static void statementOfManyRows(benchmark::State &state)
{
    const OpenDatabase open;
    database().exec(R"(WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<?1)
                       INSERT INTO firm."KONTRAH"("@I","Skrot","Wojewodztwo","UE","LimitKredytu")
                       SELECT i, 'Spółka ' || (i*7919 % 100003), i % 16, i % 3 = 0, i*0.25 FROM n)",
                    {int(state.range())});
    QzTable contractors("KONTRAH");
    contractors.EnsureOpen();
    const StatementDefinition statement{.columns = {{"Lp."}, {"Skrót nazwy"}, {"NIP"}, {"Limit kredytu"}},
                                        .groups = {{"Województwo"}, {"UE"}},
                                        .order = {{"Skrót nazwy"}}};
    for (auto _ : state)
        benchmark::DoNotOptimize(printStatement(statement, {contractors}));
}
BENCHMARK(statementOfManyRows)->Arg(1'000)->Arg(100'000)->Unit(benchmark::kMillisecond);
BENCHMARK_MAIN();
