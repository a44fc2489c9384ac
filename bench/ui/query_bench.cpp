#include "support/open_database.h"
#include "ui/grid/orderby.h"
#include "ui/windows/queryform.h"
#include "usewindow.h"
#include <benchmark/benchmark.h>

// A query window on 100,000 payments of ledger entries: opened, moved, sorted and highlighted.

namespace {

struct ManyPayments {
    ManyPayments()
    {
        database().exec(R"(INSERT INTO firm."KONTRAH"("@I","Skrot") VALUES(1,'Cis'),(2,'Akacja'))");
        const QString numbers =
            "WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n+1 FROM numbers WHERE n<100000) ";
        storeUncounted(numbers + R"(INSERT INTO firm."KSIEGA"("@I","Nr dowodu","Data wystawienia","@IKontrah")
                                     SELECT n,'FV/'||n,date('2024-01-01','+'||(n%365)||' days'),n%2+1 FROM numbers)");
        database().exec(numbers + R"(INSERT INTO firm."PLATNOSC"("@I","@IDoc","ToPay","Termin")
                                     SELECT n,n,n%1000,date('2024-01-15','+'||(n%365)||' days') FROM numbers)");
    }
    OpenDatabase files;
};

class Payments : public T_frmQueryForm {
public:
    Payments() { IniSection = "Payments"; }
    using T_frmQueryForm::HighlightWhere;

protected:
    void FormShow() override
    {
        T_frmQueryForm::FormShow();
        RunQuery();
    }
    void RunQuery() override
    {
        Query.close();
        Query.sql = {R"(SELECT A."@I",B."Nr dowodu" AS NrDokumentu,B."Data wystawienia" AS DataW,C."Skrot",A."ToPay",)"
                     R"(A."Termin" FROM firm."PLATNOSC" A,firm."KSIEGA" B,firm."KONTRAH" C)",
                     R"(WHERE (A."@IDoc"=B."@I")AND(B."@IKontrah"=C."@I"))", HighlightWhere()};
        SortQueryBy(Query, SortField, SortDescending);
        Query.open();
    }
};

} // namespace

static void openQuery(benchmark::State &state)
{
    const ManyPayments rows;
    for (auto _ : state) {
        Payments window;
        show(window);
        state.PauseTiming();
        window.close();
        state.ResumeTiming();
    }
}
BENCHMARK(openQuery)->Unit(benchmark::kMillisecond);

static void pageDownInQuery(benchmark::State &state)
{
    const ManyPayments rows;
    Payments window;
    show(window);
    for (auto _ : state)
        press(*window.FGrid, Qt::Key_PageDown);
    window.close();
}
BENCHMARK(pageDownInQuery)->Unit(benchmark::kMillisecond);

static void sortQuery(benchmark::State &state)
{
    const ManyPayments rows;
    Payments window;
    show(window);
    for (auto _ : state) {
        window.FGrid->titleClick("ToPay");
        QApplication::processEvents();
    }
    window.close();
}
BENCHMARK(sortQuery)->Unit(benchmark::kMillisecond);

static void highlightQuery(benchmark::State &state)
{
    const ManyPayments rows;
    Payments window;
    show(window);
    for (auto _ : state) {
        window.HighlightCommand(u'A');
        window.ShowHighlightedRows();
        window.HighlightCommand(u'N');
        window.ShowAllRows();
        QApplication::processEvents();
    }
    window.close();
}
BENCHMARK(highlightQuery)->Unit(benchmark::kMillisecond);
