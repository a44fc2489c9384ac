#include "ledger/dtmksiega.h"
#include "ledger/windows/ksiega.h"
#include "period.h"
#include "pit/taxyear.h"
#include "print/books/books.h"
#include "print/books/summaries.h"
#include "print/paper/sheets.h"
#include "support/agreeing_user.h"
#include "support/books.h"
#include "support/open_database.h"
#include "ui/dialogs/finddialog.h"
#include "vat/vatdeclarations.h"
#include <QCoreApplication>
#include <QElapsedTimer>
#include <benchmark/benchmark.h>
#include <memory>

// What a bookkeeper waits for, by the size and the age of his books: to the first sheet of a printout, to the end of
// everything else. Each is done once, as after a change.

namespace {

class FirstSheet : public PrintoutViewer {
public:
    FirstSheet() : m_before(setPrintoutViewer(this)) { }
    ~FirstSheet() override { setPrintoutViewer(m_before); }
    bool showsFirstPage() const override { return true; }
    void show(Printout printout) override
    {
        Sheets sheets(printout);
        benchmark::DoNotOptimize(sheets.laidOut(printout.documents().front().pages.front()));
        shown = std::make_unique<Printout>(std::move(printout));
    }
    void print(Printout) override { }
    std::unique_ptr<Printout> shown;

    /// How many milliseconds a click can wait while the rest is read.
    double longestPause()
    {
        qint64 longest = 0;
        for (bool more = true; more;) {
            QElapsedTimer part;
            part.start();
            more = shown->readOn();
            longest = std::max(longest, part.nsecsElapsed());
        }
        return double(longest) / 1e6;
    }

private:
    PrintoutViewer *m_before;
};

struct Books {
    Books(int documents, int years)
    {
        makeBooks(database(), {.contractors = 2000, .documents = documents, .year = lastYear, .years = years});
        database().exec(R"(UPDATE bin."FIRM" SET "Data rozp. działalności"=?1,"AutoVatDebt"=1)",
                        {QDate(lastYear - 10, 1, 1)});
        storeUncounted(R"(INSERT INTO bin."OWNERS"("@I","Nazwisko","Imię") VALUES(9001,'Żak','Jan'))");
        storeUncounted(R"(INSERT INTO bin."PRZYCH"("@I","@IOwner","@IFirma") VALUES(9001,9001,1))");
        storeUncounted(R"(INSERT INTO bin."UDZIAL"("@I","@IPrzych","Od","Udzial") VALUES(9001,9001,'2021-01-01',100))");
        storeUncounted(
            R"(INSERT INTO bin."PARAM"("@I","Od","Do","procent1") VALUES(9001,'2000-01-01','2050-12-31',17))");
        db.setFirm(1);
    }
    AgreeingUser user;
    OpenDatabase db;
};

/// They are made once for all that is measured in them.
void openBooks(int documents, int years)
{
    static std::unique_ptr<Books> books;
    static std::pair<int, int> size;
    if (size != std::pair(documents, years)) {
        if (!books)
            qAddPostRoutine([] { books.reset(); }); // before the program's own statics end
        books.reset();
        books = std::make_unique<Books>(documents, years);
        size = {documents, years};
    }
}

struct Wait {
    const char *name;
    int month; ///< of work, 0 for the whole year
    void (*click)();
};

const Wait waits[]{
    {"ledger/January", 1, [] { PrintLedgerPages(Book::Ledger); }},
    {"ledger/December", 12, [] { PrintLedgerPages(Book::Ledger); }},
    {"ledger/year", 0, [] { PrintLedgerPages(Book::Ledger); }},
    {"purchases/December", 12, [] { PrintVatRegister(Book::PurchaseVat, {}); }},
    {"purchases/year", 0, [] { PrintVatRegister(Book::PurchaseVat, {}); }},
    {"revenueAndExpense/year", 0, [] { PrintRevenueExpenseSummary(); }},
    {"monthlySums/year", 0, [] { PrintLedgerSummary(Book::LedgerSummary); }},
    {"vat7/first", 0, [] { dataModule<VatDeclarations>().OpenVat7Year(lastYear); }},
    {"vat7/again", 0, [] { dataModule<VatDeclarations>().OpenVat7Year(lastYear); }},
    {"pit5", 0, [] { TaxYear(9001, TaxKind::Pit5, lastYear).gather(); }},
    {"searchEvents", 0,
     [] {
         QzTable &entries = dataModule<TdtmKsiega>().tblKsiega;
         benchmark::DoNotOptimize(findRow(entries, {.text = "QX", .field = "Zdarzenie", .match = SearchFor::Fragment},
                                          false, [] { return false; }));
     }},
};

const bool registered = [] {
    for (const auto &[documents, years] : {std::pair{10'000, 1}, {100'000, 1}, {100'000, 5}})
        for (const Wait &wait : waits)
            benchmark::RegisterBenchmark(
                QString("%1x%2/%3").arg(years).arg(documents).arg(wait.name).toStdString().c_str(),
                [=](benchmark::State &state) {
                    openBooks(documents, years);
                    workIn(wait.month);
                    FirstSheet viewer;
                    for (TdtmKsiega &ledger = dataModule<TdtmKsiega>(); QzTable * table : ledger.tables())
                        table->EnsureOpen();
                    for (auto _ : state)
                        wait.click();
                    if (viewer.shown) {
                        state.counters["pause"] = viewer.longestPause();
                        state.counters["documents"] = double(viewer.shown->documents().size());
                    }
                })
                ->Iterations(1)
                ->MeasureProcessCPUTime()
                ->Unit(benchmark::kMillisecond);
    return true;
}();

} // namespace
