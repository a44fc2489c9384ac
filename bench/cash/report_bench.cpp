#include "cash/windows/kp.h"
#include "core/session.h"
#include "support/agreeing_user.h"
#include "support/open_database.h"
#include "support/uncounted.h"
#include <QApplication>
#include <benchmark/benchmark.h>

// The window of a report's items, with 100 and with 10,000 of them.

namespace {

struct CashDesk {
    explicit CashDesk(int items)
    {
        database().exec(
            R"(INSERT INTO bin."FIRM"("@I","Nazwa","Katalog","KasaWlaczona") VALUES(1,'FIRMA','DANE.1',1))");
        database().exec(
            R"(INSERT INTO firm."DOCTYPE"("@I","Nazwa","Rodzaj","UkladKP","PierwszyKP","WrokuKP","WmiesiacuKP")
                           VALUES(1,'KASA',7,'KP/#',1,2024,1))");
        storeUncounted(R"(INSERT INTO firm."KASA"("@I","Rodzaj","@IKasa","Od","Do","@Nr","@Uklad")
                          VALUES(1,0,1,'2024-01-01 00:00:00','2024-12-31 23:59:00',1,'RK/0'))");
        const QString numbers =
            QString("WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<%1) ").arg(items);
        storeUncounted(numbers
                       + R"(INSERT INTO firm."KP"("@I","@IKB","@IDoc","Rodzaj","KasaRodzaj","Data","@Nr","@Uklad",
                                                          "NumerKp","Obrot_WN","Obrot_WN_waluta","Kurs")
                                    SELECT i,1,1,0,0,'2024-03-01 00:00:00',i,'"KP/"0','KP/'||i,10,10,1 FROM n)");
        storeUncounted(numbers + R"(INSERT INTO firm."PLATNOSC"("@I","@IKP","Rodzaj","Paid","PaidWaluta","Nr_faktury")
                                    SELECT i,i,0,10,10,'utarg' FROM n)");
        WorkDates dates;
        dates.date = QDate(2024, 3, 1);
        session().setDates(dates);
        cash.open();
        cash.tblKP.BeforePostConfirmation = false;
    }
    AgreeingUser user;
    OpenDatabase db;
    TdtmKasa &cash = dataModule<TdtmKasa>();
};

void openItems(benchmark::State &state)
{
    const CashDesk desk(int(state.range(0)));
    TfrmKP window;
    for (auto _ : state) {
        window.ShowWindow();
        QApplication::processEvents();
        window.grab();
        state.PauseTiming();
        window.close();
        state.ResumeTiming();
    }
}
BENCHMARK(openItems)->Arg(100)->Arg(10000)->Unit(benchmark::kMillisecond);

void moveAPage(benchmark::State &state)
{
    CashDesk desk(int(state.range(0)));
    TfrmKP window;
    window.ShowWindow();
    for (auto _ : state) {
        if (desk.cash.tblKP.moveBy(20) == 0)
            desk.cash.tblKP.first();
        QApplication::processEvents();
        window.grab();
    }
    window.close();
}
BENCHMARK(moveAPage)->Arg(100)->Arg(10000)->Unit(benchmark::kMillisecond);

/// With its number, its payment, and the balance of the report.
void storeAnItem(benchmark::State &state)
{
    const CashDesk desk(int(state.range(0)));
    for (auto _ : state)
        bookCashItems({{.report = 1, .payments = {{.amount = 5, .text = "utarg"}}}});
}
BENCHMARK(storeAnItem)->Arg(100)->Arg(10000)->Unit(benchmark::kMillisecond);

} // namespace
