#include "../limits.h"
#include "core/numbering.h"
#include "engine/readtogether.h"
#include "support/books.h"
#include "support/open_database.h"
#include "support/process.h"
#include <benchmark/benchmark.h>
#include <chrono>
#include <fcntl.h>
#include <sys/mman.h>
#include <thread>

// Eight programs of one computer (remote desktop) keep one ledger. Each one stores numbered documents with three
// positions, and looks at the newest page of the ledger after each.

namespace {

using Clock = std::chrono::steady_clock;

constexpr int stations = 8;
constexpr std::chrono::seconds duration(10);

double millisecondsSince(Clock::time_point begin)
{
    return std::chrono::duration<double, std::milli>(Clock::now() - begin).count();
}

/// What a program reports, in memory that all of them share.
struct Report {
    int documents;
    double longestStore; ///< milliseconds
    double longestPage;
};

struct OpenFirm {
    explicit OpenFirm(const QString &root)
    {
        openDatabase(root);
        openFirm(root + "/DANE.1");
        session().setFirm({1, "FIRMA", root + "/DANE.1"});
        OpenDatabase::setUser(1);
    }
    ~OpenFirm() { closeDatabase(); }
    OpenFirm(const OpenFirm &) = delete;
};

class Station {
public:
    explicit Station(const QString &root) : opened(root)
    {
        entries.ownDetails(positions, "@IKsiega", {{"PozSumaNetto", "Netto"}});
        numbering.Rule = {.pattern = "FW/#/RRRR", .year = 2024};
        entries.inside.beforeWrite += [this] {
            numbering.NumberByDefinition(entries, {"Data wpisu", "@AutoUkladFWew", "@UkladFWew", "@NrFWew", "@IFWew"});
        };
        entries.open();
        positions.open();
    }
    void storeDocument()
    {
        Transaction together(database(), entries.databaseName());
        entries.append();
        entries["Data wpisu"] = QDate(2024, 3, 5);
        entries["@IFWew"] = 1;
        entries["@IKontrah"] = 1;
        for (int i = 0; i < 3; ++i) {
            positions.append();
            positions["Netto"] = 100;
            positions.post();
        }
        entries.post();
        together.commit();
    }

    void page() ///< as a window paints it
    {
        entries.refresh();
        const ReadTogether together(database());
        for (int row = std::max(0, entries.recordCount() - 30); row < entries.recordCount(); ++row) {
            const RowPeek peek(entries, row);
            for (const char *field : {"Nr dowodu", "Data wpisu", "Kontrahent", "Zdarzenie1", "Waluta"})
                benchmark::DoNotOptimize(entries[field].displayText());
        }
    }

private:
    OpenFirm opened;
    QzTable entries{"KSIEGA"}, positions{"KSIEGPOZ"};
    TNr numbering;
};

void work(const QString &root, Clock::duration pause, bool pages, Report &report, const OtherProcess::Line &office)
{
    Station station(root);
    station.page();
    station.storeDocument(); // the first one reads what all need
    office.tell();
    office.await(); // until everybody has
    const auto begin = Clock::now();
    for (auto next = begin; Clock::now() < begin + duration; next += pause) {
        std::this_thread::sleep_until(next);
        const auto stored = Clock::now();
        station.storeDocument();
        report.longestStore = std::max(report.longestStore, millisecondsSince(stored));
        ++report.documents;
        if (!pages)
            continue;
        const auto paged = Clock::now();
        station.page();
        report.longestPage = std::max(report.longestPage, millisecondsSince(paged));
    }
}

/// "wanted": documents a second that all of them want to store together; 0: as many as they can. "entries": how many
/// the ledger has before. "pages": 0 for storing alone.
void office(benchmark::State &state)
{
    const QTemporaryDir folder;
    makeDatabase(folder.path());
    {
        Database books(folder.path());
        const UsesCountedByHand uncounted(books);
        books.setDurable(false);
        makeBooks(books, {.contractors = 500, .documents = 1'000});
        books.exec(R"(WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<?1)
                      INSERT INTO firm.KSIEGA("Data wpisu","Nr dowodu","@IFWew","@NrFWew","@IKontrah")
                      SELECT '2024-02-01', 'FV '||i, 1, i, 1+i%500 FROM n)",
                   {int(state.range(1))});
    }
    const auto wanted = int(state.range(0));
    const Clock::duration pause = wanted == 0
        ? Clock::duration()
        : std::chrono::duration_cast<Clock::duration>(std::chrono::seconds(stations)) / wanted;
    auto *reports = static_cast<Report *>(
        ::mmap(nullptr, stations * sizeof(Report), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    for (auto _ : state) {
        std::vector<std::unique_ptr<OtherProcess>> others;
        for (int i = 0; i < stations; ++i)
            others.push_back(std::make_unique<OtherProcess>([&, i](const OtherProcess::Line &line) {
                work(folder.path(), pause, state.range(2) != 0, reports[i], line);
            }));
        for (const auto &other : others)
            other->await();
        for (const auto &other : others)
            other->tell();
        for (const auto &other : others)
            if (!other->finished())
                state.SkipWithError("a station failed");
    }
    Report all = {};
    for (int i = 0; i < stations; ++i)
        all = {all.documents + reports[i].documents, std::max(all.longestStore, reports[i].longestStore),
               std::max(all.longestPage, reports[i].longestPage)};
    ::munmap(reports, stations * sizeof(Report));
    const double documents = double(all.documents) / double(duration.count());
    Limits::atLeast(state, "documents_a_second", documents, 100);
    if (wanted > 0) { // nobody works as fast as he can
        Limits::atMost(state, "longest_store_ms", all.longestStore, 100);
        Limits::atMost(state, "longest_page_ms", all.longestPage, 100);
    }
}
BENCHMARK(office)
    ->ArgNames({"wanted", "entries", "pages"})
    ->ArgsProduct({{100, 0}, {5'000, 100'000}, {1, 0}})
    ->Iterations(1)
    ->UseRealTime()
    ->Unit(benchmark::kSecond);

} // namespace
