#include "core/fieldhelpers.h"
#include "ledger/dtmksiega.h"
#include "ledger/windows/ksiega.h"
#include "pit/annual.h"
#include "pit/dtmpit.h"
#include "print/books/books.h"
#include "print/books/summaries.h"
#include "print/forms/declarations.h"
#include "print/forms/vat/vatsource.h"
#include "print/forms/vat/vatuesource.h"
#include "print/paper/sheets.h"
#include "taxbooks.h"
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

TaxBooks *books = nullptr; ///< those that are open

void openLedger()
{
    for (TdtmKsiega &ledger = dataModule<TdtmKsiega>(); QzTable * table : ledger.tables())
        table->EnsureOpen();
}

// --- What happened before the click

void startAgain()
{
    books->db.reopen();
}

/// On the last day of the year.
void storeSale()
{
    static int number = 0;
    openLedger();
    auto &ledger = dataModule<TdtmKsiega>();
    ledger.tblKsiega.append();
    ledger.tblKsiega["Rodzaj"] = int(EntryKind::Sale);
    ledger.tblKsiega["Data wpisu"] = QDate(lastYear, 12, 31);
    ledger.tblKsiega["Nr dowodu"] = QString("FV %1/S").arg(++number);
    ledger.tblKsgPoz.append();
    ledger.tblKsgPoz["Netto"] = 100;
    ledger.tblKsgPoz.post();
    ledger.tblKsiega.post();
}

void openVat7()
{
    dataModule<VatDeclarations>().OpenVat7Year(lastYear);
}

/// As bookkeepers do: all months but the last are closed, and the program was started anew.
void closeMonths()
{
    openVat7();
    database().exec(R"(UPDATE firm."VAT7" SET "Closed"=1 WHERE "Miesiac"<11)");
    startAgain();
    storeSale();
}

/// The declaration of December, open or closed.
QzTable &december()
{
    QzTable &rows = dataModule<VatDeclarations>().tblVat7;
    rows.EnsureOpen();
    rows.refresh();
    rows.last();
    return rows;
}

void gatherTaxes(int owner, TaxKind settlement)
{
    DM().OwnerT.EnsureOpen();
    DM().OwnerT.locate("@I", {owner});
    dataModule<TdtmPIT>().OpenYear(settlement, lastYear);
}

Declaration yearsReturn(TaxKind settlement)
{
    QzTable &rows = dataModule<TdtmPIT>().rowsOf(settlement);
    rows.last();
    return annualDeclaration(CurrentRow(rows));
}

struct Wait {
    const char *name;
    int month; ///< of work, 0 for the whole year
    void (*click)();
    void (*before)() = nullptr;
};

const Wait waits[]{
    {"ledger/January", 1, [] { PrintLedgerPages(Book::Ledger); }},
    {"ledger/December", 12, [] { PrintLedgerPages(Book::Ledger); }},
    {"ledger/year", 0, [] { PrintLedgerPages(Book::Ledger); }},
    {"purchases/December", 12, [] { PrintVatRegister(Book::PurchaseVat, {}); }},
    {"purchases/year", 0, [] { PrintVatRegister(Book::PurchaseVat, {}); }},
    {"revenueAndExpense/year", 0, [] { PrintRevenueExpenseSummary(); }},
    {"monthlySums/year", 0, [] { PrintLedgerSummary(Book::LedgerSummary); }},
    {"vat7/first", 0, openVat7},
    {"vat7/again", 0, openVat7},
    {"vat7/unchanged", 0, openVat7},
    {"vat7/afterSale", 0, openVat7, storeSale},
    {"vat7/nextDay", 0, openVat7, startAgain},
    {"vat7/month", 12, openVat7, closeMonths},
    {"vat7/print", 12, [] { ShowDeclaration(PrintKind::Vat7, vatPrintOf(december(), PrintKind::Vat7, false)); }},
    {"vatUe/print", 12, [] { ShowDeclaration(PrintKind::VatUE, vatUeOf(december(), 12)); }},
    {"pit5/first", 12, [] { gatherTaxes(9001, TaxKind::Pit5); }, startAgain},
    {"pit5/afterSale", 12, [] { gatherTaxes(9001, TaxKind::Pit5); }, storeSale},
    {"pit5/nextDay", 12, [] { gatherTaxes(9001, TaxKind::Pit5); }, startAgain},
    {"pit5l/nextDay", 12, [] { gatherTaxes(9002, TaxKind::Pit5L); }, startAgain},
    {"pit36l/print", 12, [] { ShowDeclaration(PrintKind::Pit36L, yearsReturn(TaxKind::Pit5L)); }},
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
                    books = &openBooksOf<TaxBooks>(documents, years);
                    workIn(wait.month);
                    if (wait.before)
                        wait.before();
                    FirstSheet viewer;
                    openLedger();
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
