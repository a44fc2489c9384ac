#include "cash/statements/payers.h"

#include "base/polish.h"
#include "base/text.h"
#include "cash/importcontractor.h"
#include "cash/itempayments.h"
#include "contractors/kdm.h"
#include "core/typedrows.h"
#include <QRegularExpression>

using Who = PlannedPayment::Who;

QString payerKey(const QString &payer)
{
    static const QRegularExpression changing(
        QStringLiteral(R"(\b(\d{1,2}[ ./-]){0,2}20\d\d\b([./-]\d{1,2}\b){0,2}|\d{4,})"));
    const QString text = PolishUpperCase(payer).simplified();
    const QString kept = QString(text).remove(changing).simplified();
    return kept.isEmpty() ? text : kept;
}

Payers::Payers(const StatementPlan &plan)
{
    const TKDM &contractors = dataModule<TKDM>();
    const QString kontrah = contractors.KontrT.sqlName(), kontab = contractors.KontaBankoweT.sqlName();
    const auto has = [&plan](const auto &value) {
        return std::ranges::any_of(plan, [&](const PlannedPayment &payment) { return value(payment.entry); });
    };
    // Of two contractors with one account the first one counts.
    if (has([](const StatementEntry &entry) { return !entry.account.isEmpty(); }))
        for (const QString &sql :
             {"SELECT \"BankKonto1\",\"@IKontr\" FROM " + kontab + R"( WHERE "BankKonto1"<>'' ORDER BY "@I")",
              "SELECT \"BankKonto1\",\"@I\" FROM " + kontrah + R"( WHERE "BankKonto1"<>'' ORDER BY "@I")"})
            for (const auto &[account, contractor] : rowsOf<QString, int>(sql))
                if (!m_accounts.contains(account))
                    m_accounts.insert(account, contractor);
    if (has([](const StatementEntry &entry) { return !entry.payer.isEmpty(); }))
        readNames();
    if (has([](const StatementEntry &entry) { return entry.desk.contractorNumber > 0; }))
        for (const auto &[number, contractor] :
             rowsOf<int, int>("SELECT \"Cecha1\",\"@I\" FROM " + kontrah + R"( WHERE "Cecha1">0 ORDER BY "@I" DESC)"))
            m_numbers.insert(number, contractor);
    if (has([](const StatementEntry &entry) { return entry.desk.invoice > 0; }))
        m_ledger.emplace();
}

/// Whom the items of earlier statements name, also after a user corrected them. Earlier programs kept these texts as
/// his account.
void Payers::readNames()
{
    const TKDM &contractors = dataModule<TKDM>();
    for (const auto &[table, contractor] :
         {std::pair{&contractors.KontrT, "@I"}, std::pair{&contractors.KontaBankoweT, "@IKontr"}})
        for (const auto &[text, id] :
             rowsOf<QString, int>(QString(R"(SELECT "BankKonto","%1" FROM %2 WHERE "BankKonto"<>''
                                             AND length(coalesce("BankKonto1",''))<12 ORDER BY "@I" DESC)")
                                      .arg(contractor, table->sqlName())))
            m_names.insert(payerKey(text), id);
    for (const auto &[text, id] : rowsOf<QString, int>(
             R"(SELECT "KontoBankowe","@IKontrah" FROM firm."KP"
                WHERE "@F7"=?1 AND "KontoBankowe"<>'' AND "@IKontrah">0 AND "@IKontrah"<>?2 ORDER BY "@I")",
             {ReadFromStatement, importContractor()}))
        m_names.insert(payerKey(text), id);
}

void Payers::find(PlannedPayment &payment) const
{
    const StatementEntry &entry = payment.entry;
    if (!entry.desk.contractorCode.isNull())
        return findByNumber(payment);
    const QString name = payerKey(entry.otherSide());
    const bool byName = entry.account.isEmpty();
    payment.contractor = byName ? m_names.value(name) : m_accounts.value(DigitsOnly(entry.account));
    const bool nobody = name.isEmpty() || (byName && m_names.contains(name));
    payment.who = payment.contractor > 0 ? Who::Known : nobody ? Who::Unidentified : Who::Asked;
}

void Payers::findByNumber(PlannedPayment &payment) const
{
    const StatementEntry::Desk &desk = payment.entry.desk;
    const ImportedInvoice invoice = m_ledger ? m_ledger->entryOf(desk.invoice) : ImportedInvoice();
    payment.document = invoice.id;
    payment.documentNumber = invoice.number;
    // Longer codes are no contractors: money carried to the bank, wages.
    if (desk.contractorCode.size() > 4 || (desk.contractorCode.size() == 4 && desk.contractorNumber == 0)) {
        payment.who = Who::Nobody;
        return;
    }
    payment.contractor = m_numbers.value(desk.contractorNumber);
    if (payment.contractor == 0)
        payment.contractor = invoice.contractor;
    payment.who = payment.contractor > 0 ? Who::Known : Who::Asked;
}

void Payers::learn(const StatementEntry &entry, int contractor)
{
    if (!entry.account.isEmpty()) {
        m_accounts.insert(DigitsOnly(entry.account), contractor);
        dataModule<TKDM>().addAccount(contractor, entry.account);
    } else if (!entry.payer.isEmpty()) {
        m_names.insert(payerKey(entry.otherSide()), contractor);
    } else if (entry.desk.contractorNumber > 0) {
        m_numbers.insert(entry.desk.contractorNumber, contractor);
        database().exec("UPDATE " + dataModule<TKDM>().KontrT.sqlName()
                            + R"( SET "Cecha1"=?2 WHERE "@I"=?1 AND coalesce("Cecha1",0)=0)",
                        {contractor, entry.desk.contractorNumber});
    }
}

void Payers::leave(const StatementEntry &entry)
{
    if (!entry.payer.isEmpty())
        m_names.insert(payerKey(entry.otherSide()), 0);
}
