#include "base/amounttext.h"
#include "base/dates.h"
#include "base/formats.h"
#include "base/polish.h"
#include <QStringList>
#include <benchmark/benchmark.h>
#include <random>

static std::vector<std::string> names(int count)
{
    static const char *const parts[]{"Żabka",    "Łódź", "Przedsiębiorstwo", "handlowe",
                                     "Kowalski", "Ćwik", "sp. z o.o.",       "Zakład"};
    std::mt19937 random(1);
    std::vector<std::string> result;
    for (int n = 0; n < count; ++n)
        result.push_back(std::string(parts[random() % 8]) + ' ' + parts[random() % 8] + ' '
                         + std::to_string(random() % 1000));
    return result;
}

/// What an index of contractors costs.
static void sortHundredThousandNames(benchmark::State &state)
{
    const auto unsorted = names(100000);
    for (auto _ : state) {
        auto sorted = unsorted;
        std::sort(sorted.begin(), sorted.end(), [](auto &a, auto &b) { return comparePolish(a, b) < 0; });
        benchmark::DoNotOptimize(sorted);
    }
}
BENCHMARK(sortHundredThousandNames)->Unit(benchmark::kMillisecond);

static void upperCase(benchmark::State &state)
{
    const QString name = "Przedsiębiorstwo handlowo-usługowe Żółw";
    for (auto _ : state)
        benchmark::DoNotOptimize(PolishUpperCase(name));
}
BENCHMARK(upperCase);

static void amountInWords(benchmark::State &state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(CurrencyInWords(Words::Zloty, 1234567.89_zl));
}
BENCHMARK(amountInWords);

/// A column of amounts, as a grid or a printout writes and reads it.
static void writeAndReadAmount(benchmark::State &state)
{
    Currency amount = 1234567.89_zl;
    for (auto _ : state)
        benchmark::DoNotOptimize(parseAmount(formatAmount(amount += 0.01_zl)));
}
BENCHMARK(writeAndReadAmount);

static void dueDate(benchmark::State &state)
{
    QDate date(2024, 1, 1);
    for (auto _ : state)
        benchmark::DoNotOptimize(ShiftToWorkingDay(Shift::Forward, false, date = date.addDays(1)));
}
BENCHMARK(dueDate);
BENCHMARK_MAIN();
