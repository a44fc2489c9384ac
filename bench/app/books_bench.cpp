/*
 * Times one click at a time for printouts, tax declarations and searches, each in books of three
 * sizes. Every row of `waits` becomes one benchmark per size, whose lambda opens the books, sets
 * the period of work, runs the row's preparation and then times the click. A FirstSheet stands in
 * for the preview meanwhile, so a printout given to it costs the layout of its first page at most.
 * The rows share `books`, `entries` and the data modules, so what one leaves behind the next may
 * find, unless the lambda undoes it.
 */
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
#include "print/windows/gridlist.h"
#include "reports/statementpages.h"
#include "sale.h"
#include "settlements/receivables.h"
#include "taxbooks.h"
#include "ui/dialogs/conditions.h"
#include "ui/dialogs/finddialog.h"
#include "ui/dialogs/listtitle.h"
#include "ui/windows/gridwindow.h"
#include "vat/vatdeclarations.h"
#include <QCoreApplication>
#include <QThreadPool>
#include <benchmark/benchmark.h>
#include <memory>

// What a bookkeeper waits for, by the size and the age of his books: to the first sheet of a printout, to the end of
// everything else. Each is done once, as after a change.

namespace {

class FirstSheet : public PrintoutViewer {
public:
    FirstSheet() : m_before(setPrintoutViewer(this)) { }
    ~FirstSheet() override
    {
        // The old viewer returns first, so nothing can be shown to this one while it goes. Then
        // the printout is dropped, and last the thread pool runs empty, so leftover work doesn't
        // count in the next case.
        setPrintoutViewer(m_before);
        shown.reset();
        QThreadPool::globalInstance()->waitForDone(); // nobody is as quick as the next case here
    }
    void show(Printout printout) override
    {
        Sheets sheets(printout);
        // Needs at least one document with one page. `first` points into `printout`, which is
        // therefore moved into `shown` only after the layout.
        const PrintoutPage &first = printout.documents().front().pages.front();
        if (!sheets.beginningOf(first)) // as the preview does
            benchmark::DoNotOptimize(sheets.laidOut(first));
        shown = std::make_unique<Printout>(std::move(printout));
    }
    void print(Printout) override { }
    std::unique_ptr<Printout> shown;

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

void openVat7()
{
    dataModule<VatDeclarations>().openVat7Year(lastYear);
}

/// As bookkeepers do: all months but the last are closed, and the program was started anew.
void closeMonths()
{
    // The year is opened before its rows are closed by SQL. That UPDATE goes past the data module,
    // so the books are reopened after it, and the sale comes last so that the timed opening has a
    // change to take in.
    openVat7();
    database().exec(R"(UPDATE firm."VAT7" SET "Closed"=1 WHERE "Miesiac"<11)");
    startAgain();
    storeSale();
}

/// The same in the fifth year of such books.
void closeYears()
{
    // Runs from lastYear - 4 to lastYear - 1, so four years are closed whole; closeMonths() then
    // does the fifth, lastYear itself, without its last month.
    for (int year = lastYear - 4; year < lastYear; ++year) {
        dataModule<VatDeclarations>().openVat7Year(year);
        database().exec(R"(UPDATE firm."VAT7" SET "Closed"=1 WHERE "Rok"=?1)", {year});
    }
    closeMonths();
}

/// The declaration of December, open or closed.
QzTable &december()
{
    // The table itself is returned, standing on its last row, so a caller must not move it before
    // the declaration is made.
    QzTable &rows = dataModule<VatDeclarations>().tblVat7;
    rows.EnsureOpen();
    rows.refresh();
    rows.last();
    return rows;
}

void gatherTaxes(int owner, TaxKind settlement)
{
    // openYear() gets only the settlement and the year, so the owner is chosen by where OwnerT
    // stands. Locating has to come first.
    DM().OwnerT.EnsureOpen();
    DM().OwnerT.locateKnown("@I", {owner});
    dataModule<TdtmPIT>().openYear(settlement, lastYear);
}

Declaration yearsReturn(TaxKind settlement)
{
    // Takes the last row of what is there: it neither picks an owner nor opens a year. That is why
    // pit36l/print stands below pit5l/nextDay in the list.
    QzTable &rows = dataModule<TdtmPIT>().rowsOf(settlement);
    rows.last();
    return annualDeclaration(currentRow(rows));
}

ListedFirm listedFirm()
{
    return {1, "FIRMA 1", database().firmFolder(), int(Books::Ledger)};
}

void printReceivables(ReceivablesOptions::Order order)
{
    // The day is fixed at the end of the books, so the days late don't depend on when the
    // benchmark runs.
    ShowPrintout(receivablesPages({.order = order, .day = QDate(lastYear, 12, 31)}));
}

/// Of the period of work, as their menu entry proposes.
void printBadDebts()
{
    const WorkDates &dates = session().dates();
    dataModule<VatDeclarations>().RefreshBadDebtCorrectionForYear(dates.periodBegin, dates.periodEnd);
    ShowPrintout(badDebtPages({.from = dates.periodBegin, .to = dates.periodEnd}));
}

void print(const StatementDefinition &statement)
{
    // Without a printout nothing is shown, and the case gets no counter of documents. The rows are
    // those that the "period" layer of the table lets through.
    if (auto printout = printStatement(statement, {dataModule<TdtmKsiega>().tblKsiega}))
        ShowPrintout(std::move(*printout));
}

/// Users' own statement of the ledger's window.
void printStatementOfEntries()
{
    print({.columns = {{"Lp."}, {"Nr dowodu"}, {"Kwota ogółem"}},
           .groups = {{"Rodzaj wpisu"}},
           .order = {{"Nr dowodu"}}});
}

/// One row for each contractor: only all entries tell his sum.
void printSumsOfContractors()
{
    print({.columns = {{"Kontrahent"}, {"Kwota ogółem"}}, .merged = {"Kontrahent"}});
}

/// What each column of the ledger gets by contractors, from the window "Pozycje księgi".
void printSumsOfPositions()
{
    // Merged by the pair: a contractor with three positions in one column and two in another gets
    // two rows, one in each column's group.
    const StatementDefinition statement{.columns = {{"Kolumna"}, {"Kontrahent"}, {"Netto"}},
                                        .groups = {{"Kolumna"}},
                                        .merged = {"Kolumna", "Kontrahent"}};
    if (auto printout = printStatement(statement, {dataModule<TdtmKsiega>().tblKsgPoz}))
        ShowPrintout(std::move(*printout));
}

/// Users' own statement with a condition: most rows don't meet it.
void printLargeEntries()
{
    QzTable &rows = dataModule<TdtmKsiega>().tblKsiega;
    if (auto printout = printStatement({.columns = {{"Nr dowodu"}, {"Kwota ogółem"}}, .order = {{"Nr dowodu"}}},
                                       {rows, *rowCondition(rows, {{"Kwota brutto", ">", "5000"}})}))
        ShowPrintout(std::move(*printout));
}

// With 2024 as lastYear this is 1 January 2020, so up to the end of lastYear it makes five years.
const QDate booksBegin(lastYear - 4, 1, 1);

void beginWithBooks()
{
    database().exec(R"(UPDATE bin."FIRM" SET "Data rozp. działalności"=?1)", {booksBegin});
}

void printSinceBeginning(Book book)
{
    // The dates are given outright, so the rows that call this have 0 as their month and still ask
    // for five years.
    PrintVatRegister(book, {.from = booksBegin, .to = QDate(lastYear, 12, 31)});
}

// Kept outside the click, so that the window outlives it and is destroyed by the case after the
// timing.
std::unique_ptr<GridWindow> entries; ///< while it is printed

/// "Wydruk listy" of the ledger's window, once its title is typed.
void printListOfEntries()
{
    entries = std::make_unique<GridWindow>();
    entries->Source.setDataset(&dataModule<TdtmKsiega>().tblKsiega);
    entries->grid().setColumns({"Lp", "Data wpisu", "Nr dowodu", "Kontrahent", "Zdarzenie", "Przychod", "Rozchod",
                                "Sprzedaz Vat", "Zakup Vat", "Do zaplaty", "Termin platnosci"});
    showGridList(*entries, {.title = {"KSIĘGA"}});
}

/// A window of the ledger shows the rows of the period of work.
void showPeriod(QzTable &rows, bool only)
{
    const WorkDates &dates = session().dates();
    // Sets or lifts one named layer: with `only` the rows from the first to the last day of the
    // period, both included, else no condition.
    rows.setSqlLayer("period", only ? R"("Data wpisu" BETWEEN ? AND ?)" : "", {dates.periodBegin, dates.periodEnd});
}

void openPeriod()
{
    openLedger();
    showPeriod(dataModule<TdtmKsiega>().tblKsiega, true);
}

void openPositions()
{
    TdtmKsiega &ledger = dataModule<TdtmKsiega>();
    // Closed while the binding and the condition change, so that the opening at the end reads the
    // table with both in effect.
    ledger.tblKsgPoz.close();
    ledger.UnbindPositions();
    showPeriod(ledger.tblKsgPoz, true);
    ledger.tblKsgPoz.EnsureOpen();
}

struct Wait {
    const char *name;
    int month; ///< of work, 0 for the whole year
    void (*click)();
    void (*before)() = nullptr;
};

// Google Benchmark runs these in the order of registration by default, and some rows build on it:
// vat7/again and vat7/unchanged have no preparation and meet the year as earlier rows left it.
// Check the neighbours before moving a row without `before`.
const Wait waits[]{
    {"vat7/firstEver", 0, openVat7},
    {"ledger/January", 1, [] { PrintLedgerPages(Book::Ledger); }},
    {"ledger/December", 12, [] { PrintLedgerPages(Book::Ledger); }},
    {"ledger/year", 0, [] { PrintLedgerPages(Book::Ledger); }},
    {"purchases/December", 12, [] { PrintVatRegister(Book::PurchaseVat, {}); }},
    {"purchases/year", 0, [] { PrintVatRegister(Book::PurchaseVat, {}); }},
    {"revenueAndExpense/year", 0, [] { printRevenueExpenseSummary(); }},
    {"monthlySums/year", 0, [] { PrintLedgerSummary(Book::LedgerSummary); }},
    {"contracts/year", 0, [] { printContractSummary({.withoutContract = true}); }},
    {"contractDetails/year", 0, [] { printContractDetails({.withoutContract = true}); }},
    {"columnsByEvent/year", 0, [] { PrintColumnsByContract(ColumnsBy::Event); }},
    {"columnsByContract/year", 0, [] { PrintColumnsByContract(ColumnsBy::Contract); }},
    {"stocktakings/year", 0, [] { PrintRemanentSummary(true); }},
    {"contracts/ever", everything, [] { printContractSummary({.withoutContract = true}); }},
    {"columnsByEvent/ever", everything, [] { PrintColumnsByContract(ColumnsBy::Event); }},
    {"columnsByContract/ever", everything, [] { PrintColumnsByContract(ColumnsBy::Contract); }},
    {"stocktakings/ever", everything, [] { PrintRemanentSummary(true); }},
    {"revenueAndExpense/ever", everything, [] { printRevenueExpenseSummary(); }},
    {"contracts/ever", everything, [] { printContractSummary({.withoutContract = true}); }},
    {"contractDetails/ever", everything, [] { printContractDetails({.withoutContract = true}); }},
    {"purchases/ever", 0, [] { printSinceBeginning(Book::PurchaseVat); }},
    {"emptyRegister/ever", 0, [] { printSinceBeginning(Book::TaxiVat); }, beginWithBooks},
    {"emptyRates/ever", 0, [] { printSinceBeginning(Book::OtherPurchaseRates); }, beginWithBooks},
    {"taxedShare/year", 0, printTaxedShare},
    {"entryCounts/year", 0, [] { printEntryCounts({listedFirm()}); }},
    {"turnover/year", 0, [] { printTurnoverOfFirms({listedFirm()}); }},
    {"columnsOfFirms/year", 0, [] { printColumnsOfFirms({listedFirm()}, ColumnsBy::Event); }},
    {"receivables", 0, [] { printReceivables(ReceivablesOptions::ByDaysLate); }},
    {"receivables/byDueDate", 0, [] { printReceivables(ReceivablesOptions::ByDueDate); }},
    {"receivables/byContractor", 0, [] { printReceivables(ReceivablesOptions::ByContractor); }},
    {"badDebts", 12, printBadDebts},
    {"badDebts/year", 0, printBadDebts},
    {"badDebts/ever", everything, printBadDebts},
    {"statement/year", 0, printStatementOfEntries, openPeriod},
    {"statement/contractors", 0, printSumsOfContractors, openPeriod},
    {"statement/contractorsEver", 0, printSumsOfContractors},
    {"statement/positions", 0, printSumsOfPositions, openPositions},
    {"statement/conditions", 0, printLargeEntries, openPeriod},
    {"statement/ever", 0, printStatementOfEntries},
    {"list/year", 0, printListOfEntries, openPeriod},
    {"list/ever", 0, printListOfEntries},
    {"vat7/again", 0, openVat7},
    {"vat7/unchanged", 0, openVat7},
    {"vat7/afterSale", 0, openVat7, storeSale},
    {"vat7/nextDay", 0, openVat7, startAgain},
    {"vat7/month", 12, openVat7, closeMonths},
    {"vat7/monthOfFifthYear", 12, openVat7, closeYears},
    {"vat7/print", 12, [] { showDeclaration(PrintKind::Vat7, vatPrintOf(december(), PrintKind::Vat7, false)); }},
    {"vatUe/print", 12, [] { showDeclaration(PrintKind::VatUE, vatUeOf(december(), 12)); }},
    {"pit5/first", 12, [] { gatherTaxes(9001, TaxKind::Pit5); }, startAgain},
    {"pit5/afterSale", 12, [] { gatherTaxes(9001, TaxKind::Pit5); }, storeSale},
    {"pit5/nextDay", 12, [] { gatherTaxes(9001, TaxKind::Pit5); }, startAgain},
    {"pit5l/nextDay", 12, [] { gatherTaxes(9002, TaxKind::Pit5L); }, startAgain},
    {"pit36l/print", 12, [] { showDeclaration(PrintKind::Pit36L, yearsReturn(TaxKind::Pit5L)); }},
    {"searchEvents", 0,
     [] {
         QzTable &entries = dataModule<TdtmKsiega>().tblKsiega;
         benchmark::DoNotOptimize(findRow(entries, {.text = "QX", .field = "Zdarzenie", .match = SearchFor::Fragment},
                                          false, [] { return false; }));
     }},
};

// Registration happens while static objects are initialized. The sizes are the outer loop, so all
// waits of one size come before those of the next. With 5 years, 100,000 documents and ledger/year
// the name is 5x100000/ledger/year.
const bool registered = [] {
    for (const auto &[documents, years] : {std::pair{10'000, 1}, {100'000, 1}, {100'000, 5}})
        for (const Wait &wait : waits)
            benchmark::RegisterBenchmark(
                QString("%1x%2/%3").arg(years).arg(documents).arg(wait.name).toStdString().c_str(),
                [=](benchmark::State &state) {
                    books = &openBooksOf<TaxBooks>(documents, years);
                    // The month comes before the preparation, as openPeriod() and openPositions()
                    // read its dates.
                    workIn(wait.month);
                    if (wait.before)
                        wait.before();
                    FirstSheet viewer;
                    // Comes after the preparation, which may have reopened the database, and
                    // before the loop, so it isn't timed.
                    openLedger();
                    for (auto _ : state)
                        wait.click();
                    if (viewer.shown)
                        state.counters["documents"] = double(viewer.shown->documents().size());
                    entries.reset();
                    // The layer is lifted for the next case: statement/contractorsEver follows
                    // statement/contractors and must see the rows of all years.
                    showPeriod(dataModule<TdtmKsiega>().tblKsiega, false);
                })
                ->Iterations(1)
                ->MeasureProcessCPUTime()
                ->Unit(benchmark::kMillisecond);
    return true;
}();

} // namespace
