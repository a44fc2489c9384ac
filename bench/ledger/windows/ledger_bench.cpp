/*
 * Times what a bookkeeper waits for in the ledger: opening the window and its tables, changing the
 * period, sorting, searching, typing and storing. Every benchmark builds an Office, which fills
 * the books, sets the period and opens the tables, in this order. The work then goes through the
 * window or straight to the tables, and where the screen is part of the wait, processEvents or
 * grab stands inside the timed loop so that pending events and painting count.
 */
#include "core/messages.h"
#include "ledger/dtmksiega.h"
#include "ledger/windows/ksiega.h"
#include "support/agreeing_user.h"
#include "support/books.h"
#include "support/open_database.h"
#include "ui/dialogs/finddialog.h"
#include "ui/dialogs/progressdialogs.h"
#include <QApplication>
#include <array>
#include <benchmark/benchmark.h>

// The ledger's window over a year of 1,000 and of 100,000 entries.

namespace {

struct Office {
    explicit Office(int documents)
    {
        makeBooks(database(), {.contractors = 500, .documents = documents});
        showPeriod(QDate(2024, 1, 1), QDate(2024, 12, 31));
        ledger.tblKsiega.BeforePostConfirmation = false;
        for (QzTable *table : ledger.tables()) // as the program does at its start
            table->EnsureOpen();
    }
    static void showPeriod(QDate from, QDate to)
    {
        WorkDates dates;
        dates.date = dates.periodBegin = from;
        dates.periodEnd = to;
        session().setDates(dates);
        // Whatever the new dates have queued is done before this returns, so changePeriod counts
        // it.
        QApplication::processEvents();
    }
    AgreeingUser user;
    OpenDatabase db;
    // Comes after db because members are built in the order they are declared, so the module is
    // fetched with the database open. Being a reference, it lets even a const Office change the
    // tables.
    TdtmKsiega &ledger = dataModule<TdtmKsiega>();
};

void openWindow(benchmark::State &state)
{
    const Office office(int(state.range(0)));
    TfrmKsiega window;
    for (auto _ : state) {
        window.ShowWindow();
        QApplication::processEvents();
        window.grab();
        state.PauseTiming();
        window.close();
        state.ResumeTiming();
    }
}
BENCHMARK(openWindow)->Arg(1000)->Arg(100000)->Unit(benchmark::kMillisecond);

/// The program's start opens them all.
void openTables(benchmark::State &state)
{
    const Office office(int(state.range(0)));
    for (auto _ : state) {
        // Closing is not timed, but without it EnsureOpen would find the tables open already.
        state.PauseTiming();
        for (QzTable *table : office.ledger.tables())
            table->close();
        state.ResumeTiming();
        for (QzTable *table : office.ledger.tables())
            table->EnsureOpen();
    }
}
BENCHMARK(openTables)->Arg(1000)->Arg(100000)->Unit(benchmark::kMillisecond);

void changePeriod(benchmark::State &state)
{
    const Office office(int(state.range(0)));
    TfrmKsiega window;
    window.ShowWindow();
    int month = 0;
    for (auto _ : state) {
        // Month 1 gives 1 February, and a month later less a day is 29 February; after December it
        // starts at January again.
        const QDate begin(2024, 1 + month++ % 12, 1);
        Office::showPeriod(begin, begin.addMonths(1).addDays(-1));
        window.grab();
    }
    window.close();
}
BENCHMARK(changePeriod)->Arg(1000)->Arg(100000)->Unit(benchmark::kMillisecond);

void sort(benchmark::State &state)
{
    Office office(int(state.range(0)));
    TfrmKsiega window;
    window.ShowWindow();
    for (bool byDate = false; auto _ : state) {
        // exchange hands back the old value: the first round sets the empty index name, the second
        // "Data wpisu", and so on in turn, so that the order changes from round to round.
        office.ledger.tblKsiega.setIndexName(std::exchange(byDate, !byDate) ? "Data wpisu" : "");
        QApplication::processEvents();
        window.grab();
    }
    window.close();
}
BENCHMARK(sort)->Arg(1000)->Arg(100000)->Unit(benchmark::kMillisecond);

/// For a text that no entry has: "quick", as the dialog proposes, or for a part of it, in a column that is stored,
/// looked up, or put together.
void search(benchmark::State &state)
{
    const Office office(int(state.range(0)));
    const ProgressDialogs dialogs;
    TfrmKsiega window;
    window.ShowWindow();
    QzTable &entries = office.ledger.tblKsiega;
    // 0 and 1 search the same column, by locateKnown and by findRow, so the two ways can be
    // compared.
    const QString column = std::array{"Nr dowodu", "Nr dowodu", "Kontrahent", "Zdarzenie"}[size_t(state.range(1))];
    state.SetLabel(column.toStdString() + (state.range(1) == 0 ? ", quick" : ""));
    for (auto _ : state) {
        if (state.range(1) == 0)
            benchmark::DoNotOptimize(
                entries.locateKnown(column, {"QX"}, LocateOption::Partial | LocateOption::CaseInsensitive));
        else
            benchmark::DoNotOptimize(findRow(entries, {.text = "QX", .field = column, .match = SearchFor::Fragment},
                                             false, [] { return false; }));
    }
    window.close();
}
BENCHMARK(search)->ArgNames({"entries", "how"})->ArgsProduct({{100000}, {0, 1, 2, 3}})->Unit(benchmark::kMillisecond);

void typeAField(benchmark::State &state)
{
    Office office(int(state.range(0)));
    TfrmKsiega window;
    window.ShowWindow();
    QzTable &entries = office.ledger.tblKsiega;
    entries.append();
    entries["Rodzaj"] = int(EntryKind::Sale);
    int day = 0;
    for (auto _ : state) {
        // Days go from 2 to 30 and then back to 1, so the date stays valid and differs from the
        // round before; the contractor changes too.
        entries["Data wystawienia"] = QDate(2024, 12, 1 + ++day % 30);
        entries["@IKontrah"] = 1 + day % 400;
        QApplication::processEvents();
        window.grab();
    }
    // Office turns off just the question before posting, so the one before cancelling is turned
    // off here.
    entries.BeforeCancelConfirmation = false;
    entries.cancel();
    window.close();
}
BENCHMARK(typeAField)->Arg(1000)->Arg(100000)->Unit(benchmark::kMillisecond);

void storeSaleOfFivePositions(benchmark::State &state)
{
    Office office(int(state.range(0)));
    TfrmKsiega window;
    window.ShowWindow();
    TdtmKsiega &ledger = office.ledger;
    for (auto _ : state) {
        ledger.tblKsiega.append();
        ledger.tblKsiega["Rodzaj"] = int(EntryKind::Sale);
        ledger.tblKsiega["Data wpisu"] = QDate(2024, 12, 30);
        for (int position = 0; position < 5; ++position) {
            ledger.tblKsgPoz.append();
            ledger.tblKsgPoz["Vat%"] = int(VatRate::R23);
            ledger.tblKsgPoz["Netto"] = 100;
            ledger.tblKsgPoz.post();
        }
        // Comes last, when the five positions have been posted. Every round leaves one more sale
        // in the books.
        ledger.tblKsiega.post();
        QApplication::processEvents();
    }
    window.close();
}
BENCHMARK(storeSaleOfFivePositions)->Arg(1000)->Arg(100000)->Unit(benchmark::kMillisecond);

} // namespace
