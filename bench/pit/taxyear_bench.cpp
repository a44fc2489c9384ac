// An owner with shares in 20 firms, each with 3,000 entries a year. Opening his taxes is to take a second at most.

#include "core/session.h"
#include "pit/taxyear.h"
#include "support/agreeing_user.h"
#include "support/books.h"
#include "support/open_database.h"
#include <benchmark/benchmark.h>

static void gatherAYear(benchmark::State &state)
{
    const AgreeingUser user;
    const OpenDatabase db;
    const int firms = int(state.range(0));
    makeBooks(database(), {.firms = firms, .documents = 3000, .year = 2021});
    // Both tables have to be empty, because the rows below take the firms' numbers as their own.
    storeUncounted(R"(DELETE FROM bin."UDZIAL")");
    storeUncounted(R"(DELETE FROM bin."PRZYCH")");
    storeUncounted(R"(INSERT INTO bin."OWNERS"("@I","Nazwisko","Imię") VALUES(9001,'Żak','Jan'))");
    // One row for each firm, under the firm's number; the shares then take over the same number,
    // so each firm gets exactly one share.
    storeUncounted(R"(INSERT INTO bin."PRZYCH"("@I","@IOwner","@IFirma") SELECT "@I",9001,"@I" FROM bin."FIRM")");
    storeUncounted(
        R"(INSERT INTO bin."UDZIAL"("@I","@IPrzych","Od","Udzial") SELECT "@I","@I",'2021-01-01',50 FROM bin."PRZYCH")");
    storeUncounted(R"(INSERT INTO bin."PARAM"("@I","Od","Do","procent1") VALUES(9001,'2000-01-01','2050-12-31',17))");
    WorkDates dates;
    dates.date = QDate(2021, 12, 31);
    session().setDates(dates);
    // A new object each time, so no round finds what an earlier one kept in it.
    for (auto _ : state)
        TaxYear(9001, TaxKind::Pit5, 2021).gather();
    // Outside the timed loop; shows that the entries were really found.
    state.counters["items"] = double(TaxYear(9001, TaxKind::Pit5, 2021).items().size());
}
// One firm beside twenty shows how the time grows with them.
BENCHMARK(gatherAYear)->Arg(1)->Arg(20)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
