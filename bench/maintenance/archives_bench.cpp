/*
 * Times archiving, restoring and checking a firm, and reading an old table file. LargeFirm fills
 * the books, closes the tables and puts the temporary folder and the archive into a folder of its
 * own; archived and restored go through its archive method, while checked needs just the books.
 * oldTableRead does without a database and writes its file before the loop.
 */
#include "core/datamodule.h"
#include "core/settings.h"
#include "import/oldtable.h"
#include "maintenance/archiving.h"
#include "maintenance/coherence.h"
#include "maintenance/restoring.h"
#include "support/agreeing_user.h"
#include "support/books.h"
#include "support/oldfiles.h"
#include "support/open_database.h"
#include "support/own_settings.h"
#include <benchmark/benchmark.h>

// A firm with 100,000 entries is archived, restored and checked; a table of 200,000 rows comes from a file of its own.

namespace {

struct LargeFirm {
    LargeFirm()
    {
        makeBooks(database(), {.documents = 100'000});
        DataModules::closeAllTables();
        database().setDurable(true);
        session().tempFolder = disk.filePath("temp");
        programIni().write(u"Ogólne", u"Nazwa programu", "Lidvar");
    }
    void archive(const QString &password) const { Archiving{file, {firm}, false, password}.run(); }

    // Declared before file, which is made from its path, and first of the members, so it is
    // removed last, after the database has gone.
    QTemporaryDir disk;
    const OwnSettings settings;
    const OpenDatabase db;
    const AgreeingUser user;
    const QString file = disk.filePath("a.spx");
    const ArchiveInfo::Part firm{1, "A"};
};

void once(benchmark::internal::Benchmark *run)
{
    run->Iterations(1)->UseRealTime()->Unit(benchmark::kSecond);
}

} // namespace

static void archived(benchmark::State &state)
{
    const LargeFirm books;
    for (auto _ : state)
        books.archive("hasło");
    // Bytes divided by 1,048,576: a file of 52,428,800 bytes is shown as 50.
    state.counters["MB"] = double(QFileInfo(books.file).size()) / (1 << 20);
}
BENCHMARK(archived)->Apply(once);

static void restored(benchmark::State &state)
{
    const LargeFirm books;
    // The archive must exist before it can be restored; making it isn't timed, but
    // ChosenArchive::read in the loop is.
    books.archive("hasło");
    for (auto _ : state)
        Restoring{ChosenArchive::read(books.file, {}), "hasło", {{books.firm, 1}}}.run();
}
BENCHMARK(restored)->Apply(once);

static void checked(benchmark::State &state)
{
    const LargeFirm books;
    for (auto _ : state)
        for (const CoherenceCheck &check : coherenceChecks())
            benchmark::DoNotOptimize(check.count());
}
BENCHMARK(checked)->Apply(once);

static void oldTableRead(benchmark::State &state)
{
    const QTemporaryDir disk;
    OldFile file{{{"@I", 'I'}, {"Nr dowodu", 'A', 40}, {"Data wpisu", 'D'}, {"Netto", '$'}}, {}, 0x12345678};
    for (int i = 1; i <= 200'000; ++i)
        file.rows.push_back({i, "FV 123/2008", QDate(2008, 1, 1), 12.34});
    file.write(disk.filePath("KSIEGA.DB"));
    // Counts the rows handed over, so the counter shows 200,000 if the file was read to its end.
    int rows = 0;
    for (auto _ : state)
        OldTable(disk.filePath("KSIEGA.DB")).read([&rows](const QVariantList &) { ++rows; });
    state.counters["rows"] = rows;
}
BENCHMARK(oldTableRead)->Apply(once);

BENCHMARK_MAIN();
