/*
 * Lets stored documents follow when the form of payment on a contractor's card changes to cash or
 * away from it. The old form is noted before the card is posted; afterwards `follow` looks for
 * documents whose state of payment still rests on it. Each change is first tried for its effect on
 * VAT, which sets apart documents of closed periods, and the same change is then written for the
 * others if the user agrees.
 */
#include "ledger/cardpayments.h"

#include "base/formats.h"
#include "base/polish.h"
#include "contractors/dtmplatnosc.h"
#include "contractors/kdm.h"
#include "core/exceptions.h"
#include "core/firstlines.h"
#include "core/messages.h"
#include "core/typedrows.h"
#include "engine/othercomputers.h"
#include "ledger/closeddeclarations.h"

CardPayments::CardPayments(CurrentEntry &entry, EntryDetails &details) : m_entry(entry), m_details(details)
{
    QzTable &card = dataModule<TKDM>().KontrT;
    card.on.beforePost += [this, &card] {
        // Read while the old terms are still stored. 0, as for a new card, means that nothing has
        // to follow.
        m_formBefore = card.state() == DatasetState::Edit
            ? dataModule<TdtmPlatnosc>().PaymentTermsOf(card["@I"].asInteger()).form
            : 0;
    };
    card.on.afterPost += [this, &card] {
        if (const int before = std::exchange(m_formBefore, 0); before != 0) // the card is stored, whatever follows
            showErrors([&] { follow(card["@I"].asInteger(), PolishUpperCase(card["Skrot"].asString()), before); });
    };
}

void CardPayments::follow(int contractor, const QString &name, int formBefore)
{
    auto &payments = dataModule<TdtmPlatnosc>();
    const int cash = payments.CashFormId(), form = payments.PaymentTermsOf(contractor).form;
    // Only cash makes a document count as paid by its form, so a change between two other forms
    // has no effect here.
    if (form == formBefore || (form != cash && formBefore != cash))
        return;
    // Towards cash, these are unpaid rows with the old form that nobody typed; away from it, rows
    // that count as paid just because of the form.
    const QString proposed = form == cash
        ? QString(R"(coalesce(p."Paid",0)=0 AND coalesce(p."@Typed",0)=0 AND p."@IForma"=%1)").arg(formBefore)
        : QString(R"(p."@Typed">=%1)").arg(int(Payment::PaidByForm));
    std::vector<TdtmPlatnosc::DocumentChange> changes;
    QList<int> entries;
    QStringList open, closed;
    // One row for each document, however many payments it has; the smallest key merely leads
    // `DocumentOf` to it. A document being edited at the moment is left out.
    for (const auto &[payment, number, issued] : rowsOf<int, QString, QDate>(
             R"(SELECT min(p."@I"),k."Nr dowodu",k."Data wystawienia" FROM firm."PLATNOSC" p
                JOIN firm."KSIEGA" k ON k."@I"=p."@IDoc" WHERE k."@IKontrah"=?1 AND k."@I"<>?2
                  AND coalesce(p."@IKP",0)=0 AND coalesce(p."@IKomp",0)=0 AND )"
                 + proposed + R"( GROUP BY k."@I",k."Nr dowodu",k."Data wystawienia"
                ORDER BY k."Data wystawienia",k."@I")",
             {contractor, m_entry.tblKsiega.isEditing() ? m_entry.id() : 0})) {
        const PayingDocument document = payments.DocumentOf(payment);
        ProposedTerms before{.issued = document.issued,
                             .due = document.due,
                             .form = formBefore,
                             .currency = document.currency,
                             .rate = document.rate};
        // Both terms differ in the form alone, so nothing else can make `followDocument` change a
        // row.
        ProposedTerms now = before;
        now.form = form;
        // Captures copies, because the function is kept in `changes` and runs after this pass of
        // the loop has ended.
        const auto change = [=](const Payments &rows) {
            return followDocument(rows, before, now, {.form = cash}, std::identity());
        };
        const QString line = "- " + number + " z " + formatDate(issued);
        if (std::ranges::any_of(m_details.VatDaysChangedBy({{document.id, change}}), IsVatClosed)) {
            closed << line;
            continue;
        }
        open << line;
        entries << document.id;
        changes.push_back({document, [change](const Payments &rows) { return Settlement{change(rows), {}}; }});
    }
    if (!closed.isEmpty())
        WarningMsg("Forma płatności na karcie kontrahenta " + name
                   + " zmieniła się, ale od zapłaty tych dokumentów zależy VAT zamkniętego okresu, więc pozostają bez "
                     "zmian:\r"
                   + firstLines(closed) + "\r\rSprawdź ich zakładkę Płatności.");
    const QString question = form == cash
        ? "Kontrahent %1 według karty płaci teraz gotówką, a te jego dokumenty są jeszcze niezapłacone:\r%2\r\r"
          "Zapłacono je gotówką w dniu wystawienia?"
        : "Kontrahent %1 według karty nie płaci już gotówką, a te jego dokumenty uznano za zapłacone w dniu "
          "wystawienia tylko dlatego, że nią płacił:\r%2\r\rCzy są niezapłacone?";
    // Asked before the transaction opens. If all documents fell into closed periods, only the
    // warning above appears.
    if (changes.empty() || !confirmed(question.arg(name, firstLines(open))))
        return;
    Transaction together(database(), database().firmFolder());
    refuseTypedRows(database(), database().firmFolder(), "KSIEGA", entries);
    payments.ChangePayments(changes);
    together.commit();
    m_entry.tblKsiega.ShowWritten();
    payments.tblPlatnosc.ShowWritten();
}
