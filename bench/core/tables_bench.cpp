#include "core/numbering.h"
#include "core/relations.h"
#include "support/books.h"
#include "support/open_database.h"
#include <benchmark/benchmark.h>

// Cash documents through the table class: what numbering costs as the year fills up.

namespace {

/// A year with that many documents already.
struct Year {
    explicit Year(int count)
    {
        database().exec(R"(WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n+1 FROM numbers WHERE n<?1)
                           INSERT INTO firm."KP"("@IDoc","Data","@Nr") SELECT 1,?2,n FROM numbers)",
                        {count, day});
        numbering.Rule = {.pattern = "#/RRRR", .year = 2024};
        documents.on.beforePost += [this] { numbering.NumberByDefinition(documents, {.date = "Data"}); };
        documents.open();
    }

    const QDate day{2024, 3, 5};
    const OpenDatabase db;
    QzTable documents{"KP"};
    TNr numbering;
};

} // namespace

static void postDocuments(benchmark::State &state)
{
    Year year(int(state.range(0)));
    if (!state.range(1))
        year.documents.on.beforePost.clear();
    for (auto _ : state) {
        year.documents.append();
        year.documents["@IDoc"] = 1;
        year.documents["Data"] = year.day;
        year.documents.post();
    }
}
BENCHMARK(postDocuments)
    ->ArgNames({"documents", "numbered"})
    ->ArgsProduct({{1'000, 20'000}, {0, 1}})
    ->Unit(benchmark::kMicrosecond);

static void changeDocument(benchmark::State &state) // it keeps its number where it can
{
    Year year(int(state.range(0)));
    year.documents.last();
    for (int i = 0; auto _ : state) {
        year.documents.edit();
        year.documents["Osoba"] = QString::number(++i);
        year.documents.post();
    }
}
BENCHMARK(changeDocument)->ArgName("documents")->Arg(1'000)->Arg(20'000)->Unit(benchmark::kMicrosecond);

// A document with three positions, each stored as it is typed, and its total: through the table classes (0), and with
// bare statements that write the same (1).

static void storeDocument(benchmark::State &state)
{
    const OpenDatabase db;
    const QDate day(2024, 3, 5);
    makeBooks(database(), {.documents = 5'000});
    if (state.range(0)) {
        int document = 1'000'000;
        for (auto _ : state) {
            ++document;
            for (int i = 0; i < 3; ++i)
                database().exec(R"(INSERT INTO firm."KSIEGPOZ"("@IKsiega","Netto") VALUES(?1,100))", {document});
            database().exec(R"(INSERT INTO firm."KSIEGA"("@I","Data wpisu","PozSumaNetto") VALUES(?1,?2,
                (SELECT sum("Netto") FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1)))",
                            {document, day});
        }
        return;
    }
    QzTable entries("KSIEGA"), positions("KSIEGPOZ");
    entries.ownDetails(positions, "@IKsiega", {{"PozSumaNetto", "Netto"}});
    entries.open();
    positions.open();
    for (auto _ : state) {
        entries.append();
        entries["Data wpisu"] = day;
        for (int i = 0; i < 3; ++i) {
            positions.append();
            positions["Netto"] = 100;
            positions.post();
        }
        entries.post();
    }
}
BENCHMARK(storeDocument)->ArgName("bare")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

static void countUsesAgain(benchmark::State &state)
{
    const OpenDatabase db;
    makeBooks(database(), {.documents = int(state.range(0))});
    for (auto _ : state)
        RebuildUseCounters([](int) {}, [](const QString &, const QString &) {}, true);
}
BENCHMARK(countUsesAgain)->ArgName("documents")->Arg(20'000)->Unit(benchmark::kMillisecond);
