#include "ledger/agreeddeclarations.h"

#include "base/formats.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "core/typedrows.h"
#include "ledger/closeddeclarations.h"
#include "ledger/currententry.h"

void AgreedDeclarations::ask(const ClosedDeclaration &declaration, QDate date)
{
    if (isAgreed(declaration))
        return;
    GoOnOnlyIfConfirmed("Deklaracja " + declaration.first + " obejmująca datę " + formatDate(date)
                        + " jest już zamknięta. Kontynuować?");
    m_agreed.insert(declaration);
}

void AgreedDeclarations::askAboutVat(QDate day, bool taxi)
{
    if (const auto closed = ClosedVatDeclaration(day, taxi))
        ask(*closed, day);
}

void AgreedDeclarations::askAboutIncome(QDate entered)
{
    for (const QString &name : ClosedIncomeDeclarations(entered))
        ask({name, QDate(entered.year(), entered.month(), 1)}, entered);
}

void AgreedDeclarations::askAboutEntry(int entry, EntryKind kind, QDate entered, QDate kept)
{
    const auto mayChange = [kept](QDate day) { return kept.isNull() || day > kept; };
    for (const auto &[settled] : rowsOf<QDate>(R"(SELECT DISTINCT "Data Vat" FROM firm."KSIEGVAT" WHERE "@IKsiega"=?1
                                                  AND "Data Vat" IS NOT NULL ORDER BY 1)",
                                               {entry}))
        if (mayChange(settled))
            askAboutVat(settled, kind == EntryKind::Taxi);
    const bool changesIncome = !isPurchase(kind) || !BooksOfFirm().isLumpSum();
    if (mayChange(entered) && changesIncome)
        askAboutIncome(entered);
}
