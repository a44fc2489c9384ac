#include "core/numbering.h"
#include "core/relations.h"
#include "support/books.h"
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

// The same for a document that is changed: it keeps its number where it can.

static void changeDocument(benchmark::State &state)
{
    const OpenDatabase db;
    const QDate day(2024, 3, 5);
    database().exec(R"(WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n+1 FROM numbers WHERE n<?1)
                       INSERT INTO firm."KP"("@IDoc","Data","@Nr") SELECT 1,?2,n FROM numbers)",
                    {int(state.range(0)), day});
    QzTable documents("KP");
    TNr numbering;
    numbering.Rule = {.pattern = "#/RRRR", .year = 2024};
    documents.on.beforePost = [&] { numbering.NumberByDefinition(documents, {.date = "Data"}); };
    documents.open();
    documents.last();
    for (int i = 0; auto _ : state) {
        documents.edit();
        documents["Osoba"] = QString::number(++i);
        documents.post();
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
    entries.OwnDetails(positions, "@IKsiega", {{"PozSumaNetto", "Netto"}});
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
