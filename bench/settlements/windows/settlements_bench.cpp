#include "../../limits.h"
#include "settlements/dtmpisma.h"
#include "settlements/receivables.h"
#include "settlements/windows/rozrach.h"
#include "settlements/windows/windykacja.h"
#include "support/agreeing_user.h"
#include "support/books.h"
#include "support/open_database.h"
#include <QApplication>
#include <QElapsedTimer>
#include <benchmark/benchmark.h>

// Settlements of 5,000 contractors with 100,000 payments, a fifth of them open.

namespace {

struct Office {
    Office()
    {
        makeBooks(database(), {.contractors = 5000, .documents = 100'000});
        WorkDates dates;
        dates.date = dates.periodEnd = QDate(2024, 12, 31);
        dates.periodBegin = QDate(2024, 1, 1);
        session().setDates(dates);
    }
    AgreeingUser user;
    OpenDatabase db;
};

/// Until the window shows its rows and their sums.
template <class Window> void open(benchmark::State &state, Window &window)
{
    window.show(); // the program has its icons and fonts by then
    window.close();
    double best = 1e9;
    for (auto _ : state) {
        QElapsedTimer timer;
        timer.start();
        window.show();
        QApplication::processEvents();
        window.grab();
        best = std::min(best, double(timer.nsecsElapsed()) / 1e6);
        state.PauseTiming();
        window.close();
        state.ResumeTiming();
    }
    Limits::atMost(state, "ms", best, 200);
}

void openDebts(benchmark::State &state)
{
    const Office office;
    TfrmWindykacja window;
    open(state, window);
}
BENCHMARK(openDebts)->Unit(benchmark::kMillisecond);

/// The same where nobody has paid: half of them are receivables.
void openDebtsOfAll(benchmark::State &state)
{
    const Office office;
    database().exec(R"(UPDATE firm."PLATNOSC" SET "Paid"=NULL,"PaidWaluta"=NULL,"Data"=NULL,"@IKP"=NULL)");
    TfrmWindykacja window;
    open(state, window);
}
BENCHMARK(openDebtsOfAll)->Unit(benchmark::kMillisecond);

/// All paid late, five documents at a time: credit notes among them bear no interest.
void openDebtsPaidLate(benchmark::State &state)
{
    const Office office;
    database().exec(R"(UPDATE firm."PLATNOSC" SET "Paid"="ToPay","PaidWaluta"="ToPayWaluta","Data"='2024-12-30',
                       "@IKP"="@I"/5+1)");
    TfrmWindykacja window;
    window.DefaultRange = ItemsWindow::Paid;
    open(state, window);
}
BENCHMARK(openDebtsPaidLate)->Unit(benchmark::kMillisecond);

void openContractor(benchmark::State &state)
{
    const Office office;
    TfrmRozrach window;
    window.setContractor(1);
    open(state, window);
}
BENCHMARK(openContractor)->Unit(benchmark::kMillisecond);

/// A reminder to each of 500 debtors.
void writeReminders(benchmark::State &state)
{
    const Office office;
    registerLetterLayouts();
    auto &module = dataModule<TdtmPisma>();
    QList<int> contractors;
    for (int key = 1; key <= 500; ++key)
        contractors << key;
    const LetterTerms terms{LetterKind::Reminder, QDate(2024, 12, 31)};
    for (auto _ : state) {
        QElapsedTimer timer;
        timer.start();
        const QList<int> written = module.issue(composeLetters(settlementsOf(contractors), terms, {}), terms);
        state.counters["stored_ms"] = double(timer.restart());
        module.print(written);
        state.counters["printed_ms"] = double(timer.elapsed());
        state.counters["letters"] = double(written.size());
    }
}
BENCHMARK(writeReminders)->Unit(benchmark::kMillisecond)->Iterations(1);

void report(benchmark::State &state)
{
    const Office office;
    for (auto _ : state)
        receivablesPages({.day = QDate(2024, 12, 31)});
}
BENCHMARK(report)->Unit(benchmark::kMillisecond);

} // namespace
