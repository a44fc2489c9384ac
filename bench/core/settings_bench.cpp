#include "../limits.h"
#include "core/settings.h"
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

/// A user's file with the layouts of 400 windows.
class UserFile : public benchmark::Fixture {
public:
    void SetUp(benchmark::State &) override
    {
        userIni(1).open(folder.path() + "/user1.ini");
        userIni(1).update([](IniFile &ini) {
            for (int window = 0; window < 400; ++window)
                for (int key = 0; key < 50; ++key)
                    ini.write("Okno" + QString::number(window), "CW" + QString::number(key), key);
        });
    }
    void TearDown(benchmark::State &) override { userIni(1).close(); }
    QTemporaryDir folder;
};

BENCHMARK_F(UserFile, ReadOneKey)(benchmark::State &state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(IniReadInteger(u"Okno399", u"CW49", 1, 0));
}

BENCHMARK_F(UserFile, WriteOneKey)(benchmark::State &state)
{
    int value = 0;
    for (auto _ : state)
        IniWriteInteger(u"Okno399", u"CW49", 1, ++value);
}

BENCHMARK_F(UserFile, StoreALayout)(benchmark::State &state)
{
    int value = 0;
    for (auto _ : state) {
        ++value;
        userIni(1).update([&](IniFile &ini) {
            for (int key = 0; key < 50; ++key)
                ini.write(u"Okno200", "CW" + QString::number(key), value);
        });
    }
}
int main(int argc, char **argv)
{
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    return Limits::result();
}
