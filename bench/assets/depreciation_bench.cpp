// Depreciation of many assets: their plans over the whole life, and the write-offs of a month.

#include "../limits.h"
#include "assets/srdm.h"
#include "support/agreeing_user.h"
#include "support/open_database.h"
#include <QElapsedTimer>

/// Some are written off within two years, some in ten, with an improvement on the way.
static void plansOfAWholeLife(benchmark::State &state)
{
    for (auto _ : state) {
        QElapsedTimer time;
        time.start();
        qsizetype months = 0;
        for (int asset = 0; asset < 5000; ++asset) {
            const DepreciationTerms terms{.method = DepreciationMethod(1 + asset % 4),
                                          .periodicity = Periodicity(asset % 3),
                                          .rate = 10.0 + asset % 40,
                                          .factor = 1.0 + asset % 2};
            const QDate accepted = QDate(2010, 1, 1).addDays(asset % 1500);
            const AssetOperation improvement{
                .kind = OperationKind::Improvement, .date = accepted.addDays(400), .value = 1000};
            months += depreciationPlan(terms, {{.date = accepted, .value = 5000 + asset}, improvement}).size();
        }
        state.counters["months"] = double(months);
        Limits::atMost(state, "seconds", double(time.elapsed()) / 1000, 2);
    }
}
BENCHMARK(plansOfAWholeLife)->Unit(benchmark::kMillisecond);

static void monthOfAllAssets(benchmark::State &state)
{
    const OpenDatabase db;
    const AgreeingUser user;
    auto &module = dataModule<TSrDM>();
    module.ImportMode = true;
    QzTable &assets = module.tblST;
    assets.BeforePostConfirmation = false;
    assets.EnsureOpen();
    for (int asset = 0; asset < state.range(0); ++asset) {
        assets.append();
        assets["Nazwa"] = QString("Środek %1").arg(asset);
        assets["Stawka %"] = 20.0;
        assets["Data przyjecia"] = QDate(2024, 1, 10);
        assets["Wartosc poczatkowa"] = 12000 + asset;
        assets.post();
    }
    TRokMiesiac month{2024, 1};
    for (auto _ : state) {
        month.NextMonth();
        QElapsedTimer time;
        time.start();
        module.writeOffMonth(assets, month, WriteOffDocuments::Joint);
        Limits::atMost(state, "seconds", double(time.elapsed()) / 1000, 0.1 + double(state.range(0)) / 400);
    }
}
BENCHMARK(monthOfAllAssets)->Arg(100)->Arg(1000)->Iterations(3)->Unit(benchmark::kMillisecond);

int main(int argc, char **argv)
{
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    return Limits::result();
}
