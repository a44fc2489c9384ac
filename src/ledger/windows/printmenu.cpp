#include "ledger/windows/printmenu.h"

#include "core/session.h"
#include "entries/vatperiods.h"
#include "print/books/books.h"
#include "print/books/summaries.h"
#include "print/windows/bookdialogs.h"
#include "settlements/windows/receivablesdialog.h"
#include "ui/controls/guarded.h"
#include "vat/vatdeclarations.h"
#include <QMenu>
#include <span>

namespace {

struct Item {
    const char *menu; ///< "Rejestr zakupów VAT/Struktura …"; "" is the print menu itself
    const char *caption;
    bool (*offered)(const Books &);
    std::function<void(QWidget &)> print;
    bool separated = false; ///< from what stands above it
};

bool always(const Books &)
{
    return true;
}
bool isLedger(const Books &books)
{
    return books.kind == Books::Ledger;
}
bool isRevenue(const Books &books)
{
    return books.isLumpSum();
}
bool hasVat7(const Books &books)
{
    return books.vat7 || !books.vatPayer; // who no longer pays VAT still has the registers of the time when he did
}
bool hasForeignSales(const Books &books)
{
    return hasVat7(books) && books.foreignTrade;
}
bool hasTaxi(const Books &books)
{
    return books.taxi || (!books.vatPayer && droveTaxi());
}

std::function<void(QWidget &)> book(Book which)
{
    return [which](QWidget &) { PrintLedgerPages(which); };
}
std::function<void(QWidget &)> summary(Book which)
{
    return [which](QWidget &) { PrintLedgerSummary(which); };
}
std::function<void(QWidget &)> vatRegister(Book which)
{
    return [which](QWidget &window) {
        const auto options = AskVatRegisterPrintOptions(which, &window);
        if (!options)
            return;
        if (!isSalesRegister(which)) // only purchases are corrected
            dataModule<VatDeclarations>().RefreshBadDebtCorrectionForYear(
                options->from.isValid() ? options->from : WorkingPeriodBegin(),
                options->to.isValid() ? options->to : WorkingPeriodEnd());
        PrintVatRegister(which, *options);
    };
}
std::function<void(QWidget &)> contracts(void (*print)(const ContractChoice &))
{
    return [print](QWidget &window) {
        if (const auto choice = askContractChoice(&window))
            print(*choice);
    };
}

std::function<void(QWidget &)> receivables(ReceivablesOptions::Order order)
{
    return [order](QWidget &window) { printReceivables(order, &window); };
}

const char debtsMenu[] = "Zestawienie należności i zobowiązań", stocktakings[] = "Zestawienia remanentów",
           contractMenu[] = "Zestawienie kontraktów", sales[] = "Rejestr sprzedaży VAT",
           purchases[] = "Rejestr zakupów VAT", rates[] = "Rejestr zakupów VAT/Struktura zakupów wg stawek";

const Item bookItems[]{
    {"", "Księga przychodów i rozchodów", isLedger, book(Book::Ledger)},
    {"", "Ewidencja przychodów", isRevenue, book(Book::Revenue)},
    {"", "Zestawienie sum miesięcznych", isLedger, summary(Book::LedgerSummary)},
    {"", "Zestawienie sum miesięcznych", isRevenue, summary(Book::RevenueSummary)},
    {stocktakings, "Remanenty", isLedger, [](QWidget &) { PrintRemanentSummary(false); }},
    {stocktakings, "Marża", isLedger, [](QWidget &) { PrintRemanentSummary(true); }},
    {"", "Zestawienie przychodów i rozchodów", always, [](QWidget &) { printRevenueExpenseSummary(); }, true},
    {contractMenu, "Podsumowanie", always, contracts(printContractSummary)},
    {contractMenu, "Szczegóły", always, contracts(printContractDetails)},
    {contractMenu, "Kolumny", always, [](QWidget &) { PrintColumnsByContract(ColumnsBy::Contract); }},
    {"", "Zestawienie zdarzeń wg kolumn", always, [](QWidget &) { PrintColumnsByContract(ColumnsBy::Event); }},
    {debtsMenu, "wg dni po terminie", always, receivables(ReceivablesOptions::ByDaysLate)},
    {debtsMenu, "wg terminów płatności", always, receivables(ReceivablesOptions::ByDueDate)},
    {debtsMenu, "wg kontrahentów", always, receivables(ReceivablesOptions::ByContractor)},
    {debtsMenu, "Złe długi", always, [](QWidget &window) { printBadDebts(&window); }},
};

const Item registerItems[]{
    {sales, "Dostawa towarów oraz świadczenie usług - kraj", hasVat7, vatRegister(Book::SalesVat)},
    {sales, "Dostawa towarów oraz świadczenie usług - zagranica", hasForeignSales, vatRegister(Book::ForeignSalesVat)},
    {sales, "Transakcje pozostałe", hasVat7, vatRegister(Book::OtherSales)},
    {"", "Rejestr sprzedaży VAT - Taxi", hasTaxi, vatRegister(Book::TaxiVat)},
    {purchases, "Nabycie towarów i usług", hasVat7, vatRegister(Book::PurchaseVat)},
    {purchases, "Nabycie wg transakcji", hasVat7, vatRegister(Book::PurchaseKinds)},
    {rates, "Zakupy handlowe", hasVat7, vatRegister(Book::GoodsPurchaseRates)},
    {rates, "Pozostałe zakupy", hasVat7, vatRegister(Book::OtherPurchaseRates)},
    {rates, "Wszystkie zakupy", hasVat7, vatRegister(Book::AllPurchaseRates)},
    {purchases, "Obliczenie udziału sprzedaży opodatkowanej", hasVat7, [](QWidget &) { printTaxedShare(); }},
};

/// The menu of that path in another one, made when it isn't there yet.
QMenu &submenu(QMenu &menu, const QString &path)
{
    QMenu *at = &menu;
    for (const QString &title : path.split('/', Qt::SkipEmptyParts)) {
        QMenu *found = nullptr;
        for (const QAction *action : at->actions())
            if (action->menu() && action->text() == title)
                found = action->menu();
        at = found ? found : at->addMenu(title);
    }
    return *at;
}

void addItems(QMenu &menu, std::span<const Item> items, const Books &books, QWidget &window)
{
    for (const Item &item : items) {
        if (!item.offered(books))
            continue;
        if (item.separated)
            menu.addSeparator();
        addEntry(submenu(menu, item.menu), item.caption, [&item, &window] { item.print(window); });
    }
}

} // namespace

void addLedgerPrintouts(QMenu &menu, const Books &books, QWidget &window)
{
    addItems(menu, bookItems, books, window);
}

void addRegisterPrintouts(QMenu &menu, const Books &books, QWidget &window)
{
    menu.addSeparator();
    addItems(menu, registerItems, books, window);
}
