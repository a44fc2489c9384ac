#include "support/open_database.h"
#include "ui/windows/tlform.h"
#include "usewindow.h"
#include <benchmark/benchmark.h>

// A list window on 100,000 contractors: opened, and used by keyboard. Each step ends when the rows are painted.

namespace {

class Contractors : public TLForm {
public:
    explicit Contractors(QzTable &table)
    {
        Table = &table;
        IniSection = "Kontrahenci";
        DefaultIndexName = "Skrót nazwy";
        LGrid->editable = false;
        LGrid->setColumns({{"Skrot", 200}, "Nip", "Osoba", "Grupa", "LimitKredytu"});
    }
};

struct ManyRows {
    ManyRows()
    {
        storeUncounted(R"(WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n+1 FROM numbers WHERE n<100000)
                           INSERT INTO firm."KONTRAH"("Skrot","Nip","Osoba","@IGrupa","LimitKredytu")
                           SELECT 'Kontrahent '||(n*7919%100000), printf('%010d',n), 'Nowak', n%20+1, n FROM numbers)");
    }
    OpenDatabase files;
};

/// A window that is open all the time.
struct OpenList {
    OpenList() { show(window); }
    ~OpenList() { window.close(); }
    ManyRows rows;
    QzTable table{"KONTRAH"};
    Contractors window{table};
};

} // namespace

static void open(benchmark::State &state)
{
    const ManyRows rows;
    for (auto _ : state) {
        QzTable table("KONTRAH");
        Contractors window(table);
        show(window);
        state.PauseTiming();
        window.close();
        state.ResumeTiming();
    }
}
BENCHMARK(open)->Unit(benchmark::kMillisecond);

static void pageDown(benchmark::State &state)
{
    const OpenList list;
    for (auto _ : state)
        press(*list.window.LGrid, Qt::Key_PageDown);
}
BENCHMARK(pageDown)->Unit(benchmark::kMillisecond);

static void sums(benchmark::State &state)
{
    OpenList list;
    for (auto _ : state) {
        list.window.toggleSums();
        list.window.toggleSums();
    }
}
BENCHMARK(sums)->Unit(benchmark::kMillisecond);
