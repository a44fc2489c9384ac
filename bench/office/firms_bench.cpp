// An office that keeps 200 firms on its server, with 1 ms between the computers: what does a click cost that has to do
// with one of them?

#include "engine/database.h"
#include "engine/firmfolder.h"
#include "engine/server/serverconnection.h"
#include "relay.h"
#include <benchmark/benchmark.h>
#include <chrono>

namespace {

// The firms are made straight on the server, outside every measurement; only the clicks go through
// the relay. The clicks build on each other, so their order matters: the folder that new_firm_ms
// sets is the one that delete_ms removes.
void manyFirms(benchmark::State &state)
{
    using Clock = std::chrono::steady_clock;
    const TestServer &server = TestServer::instance();
    const QString local = server.newBooks();
    const int firms = int(state.range(0));
    {
        Database office(local);
        for (int firm = 2; firm <= firms; ++firm)
            office.setFirmFolder(local + "/DANE." + QString::number(firm));
    }
    const Relay network(server, 1);
    const QString root = network.through(local);
    const auto measure = [&](const char *name, const std::function<void()> &click) {
        const auto begin = Clock::now();
        click();
        // Assigned, not added up, so a counter holds the last iteration alone. That fits
        // Iterations(1) below.
        state.counters[name] = std::chrono::duration<double, std::milli>(Clock::now() - begin).count();
    };
    const auto firm = [&](int number) { return root + "/DANE." + QString::number(number); };
    for (auto _ : state) {
        // Lives inside the loop, so its connection is closed before server.drop(local).
        std::unique_ptr<Database> office;
        measure("open_ms", [&] { office = std::make_unique<Database>(root); });
        measure("first_firm_ms", [&] { office->setFirmFolder(firm(1)); });
        measure("other_firm_ms", [&] { office->setFirmFolder(firm(firms / 2)); });
        measure("all_firms_ms", [&] { firmFolders(*office); });
        measure("new_firm_ms", [&] { office->setFirmFolder(firm(firms + 1)); });
        // Goes back to firm 1 outside the measurement, so that the firm to be deleted isn't the
        // current one and delete_ms doesn't contain the change.
        office->setFirmFolder(firm(1));
        measure("delete_ms", [&] { removeFirmFolder(*office, firm(firms + 1)); });
    }
    server.drop(local);
}
BENCHMARK(manyFirms)->Arg(2)->Arg(200)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
