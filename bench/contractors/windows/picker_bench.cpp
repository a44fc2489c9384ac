#include "contractors/windows/kontrah.h"
#include "support/books.h"
#include "support/open_database.h"
#include <QApplication>
#include <benchmark/benchmark.h>

// Picking a contractor, with 50 and with 50,000 of them.

namespace {

struct Office {
    explicit Office(int contractors) { makeBooks(database(), {.contractors = contractors, .documents = 0}); }
    OpenDatabase db;
};

void openWindow(benchmark::State &state)
{
    const Office office(int(state.range(0)));
    TfrmKontrah window;
    for (auto _ : state) {
        window.ShowWindow();
        QApplication::processEvents();
        window.grab();
        state.PauseTiming();
        window.close();
        state.ResumeTiming();
    }
}
BENCHMARK(openWindow)->Arg(50)->Arg(50000)->Unit(benchmark::kMillisecond);

void findByFirstLetters(benchmark::State &state)
{
    const Office office(int(state.range(0)));
    QzTable &contractors = dataModule<TKDM>().KontrT;
    contractors.open();
    contractors.setIndexName("Skrót nazwy");
    const QStringList letters{"Ż", "Kr", "śliwa", "Wójcik U"};
    int turn = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(
            contractors.Locate("Skrot", {letters[turn++ % 4]}, LocateOption::Partial | LocateOption::CaseInsensitive));
}
BENCHMARK(findByFirstLetters)->Arg(50)->Arg(50000)->Unit(benchmark::kMillisecond);

void storeOne(benchmark::State &state)
{
    const Office office(int(state.range(0)));
    QzTable &contractors = dataModule<TKDM>().KontrT;
    contractors.open();
    int number = 0;
    for (auto _ : state) {
        contractors.append();
        contractors["Skrot"] = "Nowy " + QString::number(++number);
        contractors["Nip"] = makeNip(200000 + number);
        contractors.post();
    }
}
BENCHMARK(storeOne)->Arg(50)->Arg(50000)->Unit(benchmark::kMillisecond);

} // namespace
