// What reckons the books of a whole year anew. It is to take seconds, not minutes.

#include "core/session.h"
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
void renumber(benchmark::State &state)
{
    Year year(int(state.range(0)));
    int number = 1;
    for (auto _ : state) {
        database().exec(R"(UPDATE bin."FIRM" SET "Pierwszy wpis"=?1,"W roku"=2024)", {++number});
        year.ledger.RenumberEntries(first, last);
    }
}

/// Of entries that lost them.
void createInstalments(benchmark::State &state)
{
    Year year(int(state.range(0)));
    for (auto _ : state) {
        state.PauseTiming();
        storeUncounted(R"(DELETE FROM firm."PLATNOSC")");
        state.ResumeTiming();
        year.ledger.details.createMissingInstalments();
    }
}

BENCHMARK(renumber)->Arg(1000)->Arg(100'000)->Iterations(2)->Unit(benchmark::kMillisecond);
BENCHMARK(createInstalments)->Arg(1000)->Arg(100'000)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
