// A bookkeeper's work in a firm with 100,000 entries of one year. Every figure is to stay as it is in a firm with
// 1,000.

#include "../limits.h"
#include "core/session.h"
#include "engine/database_p.h"
#include "engine/server/serverstore.h"
#include "ledger/booking.h"
#include "ledger/dtmksiega.h"
#include "support/agreeing_user.h"
#include "support/books.h"
#include "support/open_database.h"
#include <QElapsedTimer>

namespace {

struct FullBooks {
    FullBooks(int entries)
    {
        makeBooks(database(), {.contractors = 500, .documents = entries, .year = 2024});
        WorkDates dates;
        dates.date = QDate(2024, 12, 31);
        dates.periodBegin = QDate(2024, 1, 1);
        dates.periodEnd = QDate(2024, 12, 31);
        session().setDates(dates);
        session().setFirm({1, "FIRMA", database().firmFolder()});
        ledger.tblKsiega.EnsureOpen();
        ledger.tblKsiega.BeforePostConfirmation = ledger.tblKsiega.BeforeCancelConfirmation = false;
    }
    AgreeingUser user;
    OpenDatabase db;
    TdtmKsiega &ledger = dataModule<TdtmKsiega>();
};

void type(TdtmKsiega &ledger, QDate date, int number)
{
    ledger.tblKsiega.append();
    ledger.tblKsiega["Rodzaj"] = int(EntryKind::Sale);
    ledger.tblKsiega["Data wpisu"] = date;
    ledger.tblKsiega["Nr dowodu"] = "N" + QString::number(number);
    ledger.tblKsiega["@IKontrah"] = 5 + number % 400;
    for (int i = 1; i <= 5; ++i) {
        ledger.tblKsgPoz.append();
        ledger.tblKsgPoz["Netto"] = 10 * i;
        ledger.tblKsgPoz.post();
    }
}

/// How often we waited for the server so far.
int waits()
{
    return dynamic_cast<ServerStore &>(*database().d().store).line().waits();
}

} // namespace

/// A sale with five positions, from the first key to the disk: at the end of the books, and in January.
static void typeASale(benchmark::State &state)
{
    FullBooks books(int(state.range(0)));
    const QDate date = state.range(1) ? QDate(2024, 1, 2) : QDate(2024, 12, 31);
    int number = 0;
    type(books.ledger, date, 0); // the first one reads what all need
    books.ledger.tblKsiega.post();
    QElapsedTimer time;
    time.start();
    for (auto _ : state) {
        type(books.ledger, date, ++number);
        books.ledger.tblKsiega.post();
    }
    const double limit = state.range(1) ? 1000 : 50; // one in January gives all behind it new numbers
    Limits::atMost(state, "sale_ms", double(time.nsecsElapsed()) / 1e6 / double(state.iterations()), limit);
}
BENCHMARK(typeASale)
    ->ArgNames({"entries", "january"})
    ->ArgsProduct({{1000, 100'000}, {0, 1}})
    ->Unit(benchmark::kMillisecond);

/// The same on a server, where each wait costs the way through the network and back.
static void typeASaleOnServer(benchmark::State &state)
{
    qputenv("LIDVAR_ON_SERVER", "1");
    {
        FullBooks books(1000);
        const QDate date = state.range(0) ? QDate(2024, 1, 2) : QDate(2024, 12, 31);
        int number = 0;
        for (; number < 2; ++number) { // the first ones read what all need
            type(books.ledger, date, number);
            books.ledger.tblKsiega.post();
        }
        for (auto _ : state) {
            const int before = waits();
            type(books.ledger, date, ++number);
            const int typed = waits();
            books.ledger.tblKsiega.post();
            Limits::atMost(state, "sale_waits", waits() - before, 100);
            Limits::atMost(state, "ok_waits", waits() - typed, 25);
        }
    }
    qunsetenv("LIDVAR_ON_SERVER");
}
BENCHMARK(typeASaleOnServer)->ArgName("january")->Arg(0)->Arg(1)->Iterations(1)->Unit(benchmark::kMillisecond);

/// 2,000 documents of other days that another module books together, as an import does.
static void bookManyEntries(benchmark::State &state)
{
    FullBooks books(int(state.range(0)));
    QElapsedTimer time;
    int number = 0;
    time.start();
    for (auto _ : state) {
        Transaction together(database(), database().firmFolder());
        for (int i = 0; i < 2000; ++i)
            bookEntry({.kind = EntryKind::Purchase,
                       .entered = QDate(2024, 1, 1).addDays(i * 7 % 360),
                       .number = "M" + QString::number(++number),
                       .contractor = 5,
                       .positions = {{.column = 10, .amount = 123, .rate = VatRate::R23},
                                     {.column = 13, .amount = 108, .rate = VatRate::R8}}});
        together.commit();
    }
    Limits::atMost(state, "entry_ms", double(time.nsecsElapsed()) / 1e6 / number, 6); // 10,000 in a minute
}
BENCHMARK(bookManyEntries)->Arg(1000)->Arg(100'000)->Iterations(1)->Unit(benchmark::kMillisecond);

int main(int argc, char **argv)
{
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    return Limits::result();
}
