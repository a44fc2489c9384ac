#include "core/numbering.h"
#include "support/open_database.h"
#include <benchmark/benchmark.h>

// Posting a cash document through the table class: what numbering costs as the year fills up.

static void postDocuments(benchmark::State &state)
{
    const OpenDatabase db;
    const QDate day(2024, 3, 5);
    database().exec(R"(WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n+1 FROM numbers WHERE n<?1)
                       INSERT INTO firm."KP"("@IDoc","Data","@Nr") SELECT 1,?2,n FROM numbers)",
                    {int(state.range(0)), day});
    QzTable documents("KP");
    TNr numbering;
    numbering.Rule = {.pattern = "#/RRRR", .year = 2024};
    if (state.range(1))
        documents.on.beforePost = [&] { numbering.NumberByDefinition(documents, {.date = "Data"}); };
    documents.open();
    for (auto _ : state) {
        documents.append();
        documents["@IDoc"] = 1;
        documents["Data"] = day;
        documents.post();
    }
}
BENCHMARK(postDocuments)
    ->ArgNames({"documents", "numbered"})
    ->ArgsProduct({{1'000, 20'000}, {0, 1}})
    ->Unit(benchmark::kMicrosecond);
