#include "ledger/windows/internalcommands.h"

#include "data/dm.h"
#include "ui/windows/registry.h"

bool InternalDocumentCommand::isOffered(Books::Kind books, bool withVat) const
{
    return (withVat || !onlyVat) && hasIt(books) && mayOpen(name);
}

std::span<const InternalDocumentCommand> internalDocumentCommands()
{
    static constexpr InternalDocumentCommand commands[]{
        {"actDWSprzedazOkresowa", "DW - Zestawienie sprzedaży", "view-calendar", true,
         [](Books::Kind books) { return books == Books::Ledger; }},
        {"actRozniceKurs", "DW - Różnice kursowe", "office-chart-line", false,
         [](Books::Kind books) { return books == Books::Ledger && DM().CurrenciesOn(); }},
        {"actPitDebtDW", "DW - Złe długi - korekta kosztów", "view-financial-category", false,
         [](Books::Kind books) { return books == Books::Ledger || books == Books::FullAccounting; }},
        {"actVatRR", "DW - VAT RR w koszty", nullptr, true,
         [](Books::Kind books) { return books != Books::FullAccounting; }},
    };
    return commands;
}
