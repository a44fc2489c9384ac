/*
 * Times reading, reopening, showing and searching a made-up country of localities. Country writes
 * three linked tables as text and then creates the data module, so each benchmark builds it before
 * its first call of DM(). Where opening isn't the thing measured, tblMSC is opened before the
 * loop.
 */
#include "firms/localities.h"
#include "firms/windows/localities.h"
#include "support/localities.h"
#include "support/open_database.h"
#include <QApplication>
#include <benchmark/benchmark.h>

// Choosing among 100,000 localities in 2,500 communes.

namespace {

// One syllable stands for each digit of the scrambled number: 1 gives 7919 and so "stagórłógór".
// The factor shares no divisor with 100,000, so the numbers 1 to 100,000 give different names, and
// the largest product, 791,900,000, still fits an int.
QString nameOf(int number)
{
    static const QStringList syllables{"wa", "łó", "dą", "bro", "że", "ko", "mię", "sta", "ry", "gór"};
    QString name;
    for (const QChar digit : QString::number(number * 7919 % 100000))
        name += syllables[digit.digitValue()];
    return name;
}

struct Country {
    Country()
    {
        QString localities = "NMSC;IGMN\n", communes = "IGMN;NGMN;IPOW\n", districts = "IPOW;NPOW;IWOJ\n";
        for (int i = 1; i <= 100000; ++i)
            localities += QString("%1;%2\n").arg(nameOf(i)).arg(i % 2500 + 1);
        for (int i = 1; i <= 2500; ++i)
            communes += QString("%1;%2;%3\n").arg(i).arg(nameOf(i)).arg(i % 380 + 1);
        for (int i = 1; i <= 380; ++i)
            districts += QString("%1;%2;%3\n").arg(i).arg(nameOf(i)).arg(i % 16 * 2 + 2);
        prefill("MSC", localities.toUtf8());
        prefill("GMN", communes.toUtf8());
        prefill("POW", districts.toUtf8());
        dataModule<TdtmLocalities>();
    }
    OpenDatabase db;
};

void readTheFiles(benchmark::State &state)
{
    const Country country;
    for (auto _ : state)
        DM().tblMSC.open();
}
// A second round would find the table open already, so there is one.
BENCHMARK(readTheFiles)->Iterations(1)->Unit(benchmark::kMillisecond);

/// At every start and change of firm.
void openTable(benchmark::State &state)
{
    const Country country;
    DM().tblMSC.open();
    for (auto _ : state) {
        DM().tblMSC.close();
        DM().tblMSC.open();
    }
}
BENCHMARK(openTable)->Iterations(10)->Unit(benchmark::kMillisecond);

/// From Ctrl+Enter to the painted list that stands on the address's locality, and back.
void showTheChoice(benchmark::State &state)
{
    const Country country;
    DM().tblMSC.open();
    DM().FirmT.open();
    DM().FirmT.append();
    const AddressGroup address(DM().FirmT, "");
    address.setLocality(77777);
    for (auto _ : state) {
        // A new window in each round, so building it counts too.
        TfrmMSC window;
        window.CurrentId = address.locality();
        window.ShowWindow();
        window.LocateCurrentId();
        window.grab();
        window.close();
    }
}
BENCHMARK(showTheChoice)->Iterations(10)->Unit(benchmark::kMillisecond);

void findByFirstLetters(benchmark::State &state)
{
    const Country country;
    DM().tblMSC.open();
    // "x" begins no name, since no syllable has that letter; the others are beginnings of existing
    // names once case is ignored.
    const QStringList letters{"Ż", "Stary", "łódąbro", "x"};
    int turn = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(
            DM().tblMSC.Locate("NMSC", {letters[turn++ % 4]}, LocateOption::Partial | LocateOption::CaseInsensitive));
}
BENCHMARK(findByFirstLetters)->Iterations(20)->Unit(benchmark::kMillisecond);

} // namespace
