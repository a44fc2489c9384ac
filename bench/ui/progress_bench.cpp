#include "core/progress.h"
#include "ui/dialogs/progressdialogs.h"
#include <QApplication>
#include <benchmark/benchmark.h>

/// What the progress dialog costs the work that it shows.
static void hundredThousandSteps(benchmark::State &state)
{
    const ProgressDialogs dialogs;
    for (auto _ : state) {
        Progress work(0, 100'000, "Kopiowanie", "Zbiory");
        for (int step = 0; step < 100'000; ++step)
            work.step();
    }
}
BENCHMARK(hundredThousandSteps)->Unit(benchmark::kMillisecond);
