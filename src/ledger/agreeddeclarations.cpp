#include "ledger/agreeddeclarations.h"

#include "base/formats.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "core/typedrows.h"
#include "data/vatmodes.h"
#include "ledger/closeddeclarations.h"
#include "ledger/currententry.h"
#include <map>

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

void AgreedDeclarations::askAboutVat(const std::set<QDate> &days)
{
    std::map<ClosedDeclaration, QDate> closed;
    for (const QDate day : days)
        if (const auto declaration = ClosedVatDeclaration(day, false); declaration && !isAgreed(*declaration))
            closed.emplace(*declaration, day);
    if (closed.size() == 1)
        return ask(closed.begin()->first, closed.begin()->second);
    QString all;
    for (const auto &[declaration, day] : closed)
        all += "\r- " + declaration.first + " obejmująca datę " + formatDate(day);
    if (!closed.empty())
        GoOnOnlyIfConfirmed("Zamknięte są już deklaracje:" + all + "\rKontynuować?");
    for (const auto &[declaration, day] : closed)
        m_agreed.insert(declaration);
}

void AgreedDeclarations::askAboutIncome(QDate entered)
{
    for (const QString &name : ClosedIncomeDeclarations(entered))
        ask({name, QDate(entered.year(), entered.month(), 1)}, entered);
}

static bool isVatSettledByPayments(int entry)
{
    const QVariant mode =
        database().value(R"(SELECT "Sposob rozlicz. vat" FROM firm."KSIEGA" WHERE "@I"=?1 AND "IsVat"<>0)", {entry});
    return !mode.isNull() && vatMode(mode.toInt()).by == VatMode::By::Payments;
}

void AgreedDeclarations::askAboutEntry(int entry, EntryKind kind, QDate entered, QDate kept)
{
    const auto mayChange = [kept](QDate day) { return kept.isNull() || day > kept; };
    const bool followsPayments = !kept.isNull() && isVatSettledByPayments(entry);
    for (const auto &[settled] : rowsOf<QDate>(R"(SELECT DISTINCT "Data Vat" FROM firm."KSIEGVAT" WHERE "@IKsiega"=?1
                                                  AND "Data Vat" IS NOT NULL ORDER BY 1)",
                                               {entry}))
        if (mayChange(settled) || followsPayments)
            askAboutVat(settled, kind == EntryKind::Taxi);
    const bool changesIncome = !isPurchase(kind) || !BooksOfFirm().isLumpSum();
    if (mayChange(entered) && changesIncome)
        askAboutIncome(entered);
}
