// What reckons the books of a whole year anew. It is to take seconds, not minutes.

#include "core/session.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "ledger/dtmksiega.h"
#include "support/agreeing_user.h"
#include "support/books.h"
#include "support/open_database.h"
#include <benchmark/benchmark.h>

namespace {

const QDate first(2024, 1, 1), last(2024, 12, 31);

struct Year {
    explicit Year(int entries)
    {
        makeBooks(database(), {.contractors = 500, .documents = entries, .year = 2024});
        WorkDates dates;
        dates.date = dates.periodEnd = last;
        dates.periodBegin = first;
        session().setDates(dates);
        session().setFirm({1, "FIRMA", database().firmFolder()});
        ledger.tblKsiega.EnsureOpen();
    }
    AgreeingUser user;
    OpenDatabase db;
    TdtmKsiega &ledger = dataModule<TdtmKsiega>();
};

/// The firm's first number changes, and with it all others.
void Renumber(benchmark::State &state)
{
    Year year(int(state.range(0)));
    int number = 1;
    for (auto _ : state) {
        database().exec(R"(UPDATE bin."FIRM" SET "Pierwszy wpis"=?1,"W roku"=2024)", {++number});
        year.ledger.RenumberEntries(first, last);
    }
}

/// Of entries that lost them.
void CreateInstalments(benchmark::State &state)
{
    Year year(int(state.range(0)));
    for (auto _ : state) {
        state.PauseTiming();
        storeUncounted(R"(DELETE FROM firm."PLATNOSC")");
        state.ResumeTiming();
        year.ledger.details.CreateMissingInstalments();
    }
}

/// The documents of the whole year settle their VAT otherwise, or one of them does.
void FollowVatMethod(benchmark::State &state)
{
    Year year(int(state.range(0)));
    storeUncounted(
        R"(UPDATE bin."FIRM" SET "RodzajPodatnika"=0,"Ksiegowosc"=0,"Pierwsza strona"=1,"Pierwszy wpis"=1,"W roku"=2024)");
    QzTable &firm = DM().FirmT;
    firm.BeforePostConfirmation = false;
    firm.EnsureOpen();
    Books::Method method = BooksOfFirm().method;
    for (auto _ : state) {
        method = method == Books::Cash ? Books::Accrual : Books::Cash;
        firm.edit();
        firm["MetodaKasowaNew"] = int(method);
        firm["MetodaKasowaOd"] = first;
        firm.post();
    }
    state.counters["unpaid"] =
        std::get<0>(rowsOf<int>(R"(SELECT count(*) FROM firm."KSIEGVAT" WHERE "Data Vat" IS NULL)").front());
}

BENCHMARK(Renumber)->Arg(1000)->Arg(100'000)->Iterations(2)->Unit(benchmark::kMillisecond);
BENCHMARK(FollowVatMethod)->Arg(1000)->Arg(10'000)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(CreateInstalments)->Arg(1000)->Arg(100'000)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
