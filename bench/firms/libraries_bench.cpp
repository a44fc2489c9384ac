/*
 * Times the conversion of a large firm into shared libraries, out of them, and into them where the
 * records differ. Every benchmark builds a LargeFirm, brings it untimed into its starting state
 * and leaves the timed conversion to measure. A conversion changes the database it works on, so
 * once allows a single iteration.
 */
#include "firms/konwertkontr.h"
#include "support/books.h"
#include "support/open_database.h"
#include <benchmark/benchmark.h>

// A firm with 50,000 contractors and 100,000 entries changes its libraries.

namespace {

constexpr Libraries own{false, false, false};
constexpr Libraries shared{true, true, true};

struct LargeFirm {
    LargeFirm()
    {
        makeBooks(database(), {.contractors = 50'000, .documents = 100'000});
        // Entry 49,999 gets contractor 50,000 and entry 50,000 gets contractor 1, so the numbers
        // stay within 1 to 50,000.
        storeUncounted(R"(UPDATE firm."KSIEGA" SET "@IKontrah"=1+"@I"%50000)"); // all of them are used
        database().nextKey(database().installationFolder(), "KONTRAH"); // and none can keep his key
        database().nextKey(database().installationFolder(), "KONTRADR");
        database().setDurable(true);
    }
    const OpenDatabase db;
};

void measure(benchmark::State &state, const Libraries &wanted)
{
    for (auto _ : state)
        TKonwertKontr(wanted).Convert(true);
    state.counters["contractors"] = database().value(R"(SELECT count(*) FROM bin."KONTRAH")").toInt();
}

void once(benchmark::internal::Benchmark *run)
{
    run->Iterations(1)->UseRealTime()->Unit(benchmark::kSecond);
}

} // namespace

static void intoLibrary(benchmark::State &state)
{
    const LargeFirm firm;
    measure(state, shared);
}
BENCHMARK(intoLibrary)->Apply(once);

static void outOfLibrary(benchmark::State &state)
{
    const LargeFirm firm;
    // Brought in first, outside the timed loop, so that there is something to take out.
    TKonwertKontr(shared).Convert(false);
    measure(state, own);
}
BENCHMARK(outOfLibrary)->Apply(once);

static void intoLibraryWhereAllDiffer(benchmark::State &state) // each one is logged and updated
{
    const LargeFirm firm;
    TKonwertKontr(shared).Convert(false);
    TKonwertKontr(own).Convert(false);
    database().exec(R"(UPDATE firm."KONTRAH" SET "Tel1"='12 345 67 89')");
    measure(state, shared);
}
BENCHMARK(intoLibraryWhereAllDiffer)->Apply(once);

BENCHMARK_MAIN();
