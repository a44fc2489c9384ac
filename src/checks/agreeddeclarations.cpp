#include "checks/agreeddeclarations.h"

#include "base/formats.h"
#include "core/remembered.h"
#include "core/requiredvalues.h"
#include "core/typedrows.h"
#include "data/vatmodes.h"
#include "entries/currententry.h"

static std::vector<ClosedDeclaration> incomeDeclarations(QDate entered)
{
    std::vector<ClosedDeclaration> closed;
    for (const QString &name : closedIncomeDeclarations(entered))
        closed.emplace_back(name, QDate(entered.year(), entered.month(), 1));
    return closed;
}

static QString nameOf(const ClosedDeclaration &declaration, QDate date)
{
    return "Deklaracja " + declaration.first + " obejmująca datę " + formatDate(date);
}

void AgreedDeclarations::ask(const ClosedDeclaration &declaration, QDate date)
{
    if (isAgreed(declaration))
        return;
    goOnOnlyIfConfirmed(nameOf(declaration, date) + " jest już zamknięta. Kontynuować?");
    m_agreed.insert(declaration);
}

// --- What others close meanwhile

static QList<qint64> declarationsNow()
{
    return changesOf({"VAT7", "VAT12", "PIT5", "PIT28"});
}

void AgreedDeclarations::noteChanges()
{
    if (m_changes.isEmpty())
        m_changes = declarationsNow();
}

AgreedDeclarations::Closed AgreedDeclarations::closedMeanwhile() const
{
    Closed closed;
    if (m_changes.isEmpty() || m_changes == declarationsNow())
        return closed;
    for (const auto &[day, taxi] : m_vatDays)
        if (const auto declaration = closedVatDeclaration(day, taxi); declaration && !isAgreed(*declaration))
            closed.emplace(*declaration, day);
    for (const QDate day : m_incomeDays)
        for (const ClosedDeclaration &declaration : incomeDeclarations(day))
            if (!isAgreed(declaration))
                closed.emplace(declaration, day);
    return closed;
}

void AgreedDeclarations::askAgain()
{
    for (const auto &[declaration, day] : closedMeanwhile())
        ask(declaration, day);
}

void AgreedDeclarations::refuseClosedMeanwhile() const
{
    for (const auto &[declaration, day] : closedMeanwhile())
        throw Error(
            nameOf(declaration, day)
            + " została tymczasem zamknięta przez innego użytkownika. Spróbuj jeszcze raz, jeżeli mimo to chcesz "
              "kontynuować.");
}

// --- What is asked about

void AgreedDeclarations::askAboutVat(QDate day, bool taxi)
{
    noteChanges();
    m_vatDays.emplace(day, taxi);
    if (const auto closed = closedVatDeclaration(day, taxi))
        ask(*closed, day);
}

void AgreedDeclarations::askAboutVat(const std::set<QDate> &days)
{
    Closed closed;
    noteChanges();
    for (const QDate day : days) {
        m_vatDays.emplace(day, false);
        if (const auto declaration = closedVatDeclaration(day, false); declaration && !isAgreed(*declaration))
            closed.emplace(*declaration, day);
    }
    if (closed.size() == 1)
        return ask(closed.begin()->first, closed.begin()->second);
    QString all;
    for (const auto &[declaration, day] : closed)
        all += "\r- " + declaration.first + " obejmująca datę " + formatDate(day);
    if (!closed.empty())
        goOnOnlyIfConfirmed("Zamknięte są już deklaracje:" + all + "\rKontynuować?");
    for (const auto &[declaration, day] : closed)
        m_agreed.insert(declaration);
}

void AgreedDeclarations::askAboutIncome(QDate entered)
{
    noteChanges();
    m_incomeDays.insert(entered);
    for (const ClosedDeclaration &declaration : incomeDeclarations(entered))
        ask(declaration, entered);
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
    const bool changesIncome = !isPurchase(kind) || !booksOfFirm().isLumpSum();
    if (mayChange(entered) && changesIncome)
        askAboutIncome(entered);
}
