// Payments as they are typed in the grid of their document.

#include "base/formats.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/session.h"
#include "currencies/currencies.h"
#include "data/dm.h"
#include "payments/dtmplatnosc.h"
#include "payments/typeddocuments.h"

void TdtmPlatnosc::bindTo(QzTable &documents, const QString &column)
{
    // Binding to the same table again passes this check; once a master is set, another one is
    // refused, since m_column and the details link describe a single owner.
    if (tblPlatnosc.master() && tblPlatnosc.master() != &documents)
        throw Error("tblPlatnosc belongs to another table of documents");
    documents.ownDetails(tblPlatnosc, column);
    // The payments are read before the deletion goes on; later nothing could tell which of them
    // were already booked when it began. The handler keeps `documents` by reference and `this`, so
    // both must live as long as the event can fire.
    documents.on.beforeDelete += [&documents, column, this] {
        m_going.id = documents["@I"].asInteger();
        m_going.payments = paymentsOf({.id = m_going.id, .column = column});
    };
    tblPlatnosc.inside.beforeDelete += [this] { refusePaidMeanwhile(); };
    m_column = column;
}

/// What goes with its document must not have been paid while its user was still asked about it.
void TdtmPlatnosc::refusePaidMeanwhile() const
{
    const bool isBooked = tblPlatnosc["@IKP"].asInteger() > 0 || tblPlatnosc["@IKomp"].asInteger() > 0;
    // This check concerns booked rows of the document noted in m_going. An id of 0 means that no
    // deletion of a document was noted, and rows of other documents pass as well.
    if (!isBooked || m_going.id == 0 || tblPlatnosc[m_column].asInteger() != m_going.id)
        return;
    const auto before = std::ranges::find(m_going.payments, tblPlatnosc["@I"].asInteger(), &Payment::id);
    // A row that was booked at the start passes; one that was free then, or wasn't there, has been
    // booked since. Row 7, free in the snapshot and now with an @IKP of 12, stops the deletion.
    if (before == m_going.payments.end() || !before->isBooked())
        throw Error("Nie można usunąć tego dokumentu, bo inny użytkownik zaksięgował tymczasem jego zapłatę w raporcie "
                    "kasowym lub bankowym albo ją skompensował.");
}

// Reads the document by the id in the master's current row, so tblPlatnosc must have a master
// here. A column that `kindOf` doesn't know gives a default PayingDocument.
PayingDocument TdtmPlatnosc::currentDocument() const
{
    const PayingDocuments *kind = kindOf(m_column);
    return kind ? kind->read({(*tblPlatnosc.master())["@I"].asInteger()}).front() : PayingDocument();
}

void TdtmPlatnosc::startDocumentEdit()
{
    // Where `editDocument` is set it replaces EditWithRetry; a document already in edit is left as
    // it is.
    if (auto *documents = dynamic_cast<QzTable *>(tblPlatnosc.master()); documents && !documents->isEditing())
        editDocument ? editDocument() : EditWithRetry(*documents);
}

/// Who takes "Gotówka" for an instalment has paid it, on the day of the document. While that is new, another form takes
/// this back, but no payment that he typed himself; later he is asked.
void TdtmPlatnosc::formTyped(const Field &form)
{
    const QzTable *documents = dynamic_cast<QzTable *>(tblPlatnosc.master());
    if (!documents)
        return;
    const PayingDocument document = currentDocument();
    noteTyped(Payment::FormTyped, form.asInteger() != document.form);
    const bool isPaid = !tblPlatnosc["PaidWaluta"].asCurrency().isZero();
    // Read before PaidByForm is cleared below, because `isStillPaid` has to see the old bit.
    const int typed = tblPlatnosc["@Typed"].asInteger();
    const auto isStillPaid = [&] {
        // A payment he typed stays without a question. While the document is being inserted,
        // another one is dropped, also without asking. In a stored document a payment without the
        // PaidByForm bit stays, and for one with it the user decides.
        if (const bool isOwn = (typed & Payment::PaidTyped) != 0; isOwn || documents->state() == DatasetState::Insert)
            return isOwn;
        return (typed & Payment::PaidByForm) == 0
            || confirmed("Zapłatę " + formatAmount(tblPlatnosc["PaidWaluta"].asCurrency()) + " z "
                         + formatDate(tblPlatnosc["Data"].asDate())
                         + " wpisał program, bo formą była gotówka. Czy mimo zmiany formy jest zapłacona?");
    };
    if (form.isNull() || form.asInteger() != CashFormId()) {
        noteTyped(Payment::PaidByForm, false);
        if (isPaid && isStillPaid())
            return noteTyped(Payment::PaidTyped, true);
        // The amounts are cleared before the rate: with PaidWaluta still filled, clearing Kurs
        // would run `amountTyped`, and its `completePayment` would fill the rate again.
        if (isPaid)
            for (const char *column : {"PaidWaluta", "Paid", "Kurs", "Data"})
                tblPlatnosc[column].clear();
    } else if (document.issued.isValid() && !isPaid) {
        // The day comes before the amount, because setting PaidWaluta leads through `amountTyped`
        // to `completePayment`, which puts WorkingDate into an empty Data.
        tblPlatnosc["Data"] = document.issued;
        tblPlatnosc["PaidWaluta"] = tblPlatnosc["ToPayWaluta"].asCurrency();
        // Noted after the assignments, as the onChange handlers of Data and PaidWaluta clear this
        // very bit.
        noteTyped(Payment::PaidByForm, true);
    } else {
        // Cash for an instalment that is already paid, or for a document without a date, leaves
        // the payment and its PaidTyped bit as they were.
        return;
    }
    // Last of all, since filling or clearing the fields above made their onChange handlers note
    // the payment as typed by the user.
    noteTyped(Payment::PaidTyped, false);
}

/// See `Payment::typed`. What is typed as the document proposes it follows the document again.
void TdtmPlatnosc::noteTyped(Payment::Typed what, bool isOwn)
{
    const int typed = tblPlatnosc["@Typed"].asInteger();
    setFieldOrNull(tblPlatnosc["@Typed"], isOwn ? typed | what : typed & ~what);
}

/// All instalments ask together for what their document says: one that can't be kept is refused with its reason.
static void checkAsked(const TdtmPlatnosc &payments)
{
    const QzTable &row = payments.tblPlatnosc;
    const Field &asked = row["ToPayWaluta"];
    // An amount that is zero or unchanged isn't checked here.
    if (asked.asCurrency().isZero() || asked.asCurrency() == asked.oldValue().value<Currency>())
        return;
    const Payments before = payments.paymentsOf(payments.currentDocument());
    const auto stored = std::ranges::find(before, row["@I"].asInteger(), &Payment::id);
    if (stored == before.end())
        return;
    // The change is tried out on the payments as stored, with the typed amounts put into the row,
    // and nothing is written.
    Payment typed = *stored;
    typed.toPay = {row["ToPay"].asCurrency(), asked.asCurrency()};
    const Payments now = changeInstalment(before, typed);
    const auto kept = std::ranges::find(now, typed.id, &Payment::id);
    // Of two open instalments of 60 and 40, typing 70 for the first leaves 30 for the second and
    // is kept; typing 120 is cut back to fit the sum of 100 and so refused. Absolute values are
    // compared because a negative amount is kept as a positive one on the other side.
    if (kept != now.end() && kept->toPay.foreign.abs() == asked.asCurrency().abs())
        return;
    throw Error("Raty tego dokumentu mają dać razem " + formatAmount(sumToPay(before, stored->currency).foreign.abs())
                + ", więc ta nie może wynosić " + formatAmount(asked.asCurrency())
                + ". Kwota do zapłaty wynika z pozycji dokumentu.");
}

void TdtmPlatnosc::bindTypedPayments()
{
    tblPlatnosc.on.beforeInsert += [] { throw AbortError(); }; // instalments follow from what their document asks for
    tblPlatnosc.on.beforeEdit += tblPlatnosc.on.beforeDelete += [this] {
        // Booked rows are dealt with first, so that the document isn't put into edit on their
        // account.
        if (tblPlatnosc["@IKP"].asInteger() > 0 || tblPlatnosc["@IKomp"].asInteger() > 0)
            refuseBookedPayment(tblPlatnosc["@I"].asInteger());
        startDocumentEdit();
    };
    for (const char *name : {"ToPay", "ToPayWaluta", "Paid", "PaidWaluta", "Kurs"})
        tblPlatnosc[name].onChange += [this](const Field &field) { amountTyped(field); };
    // These handlers also run when the program fills the fields, so `formTyped` has to set both
    // bits right after its own assignments.
    for (const char *name : {"Paid", "PaidWaluta", "Kurs", "Data"})
        tblPlatnosc[name].onChange += [this](const Field &) {
            noteTyped(Payment::PaidTyped, true);
            noteTyped(Payment::PaidByForm, false);
        };
    tblPlatnosc["Termin"].onChange +=
        [this](const Field &due) { noteTyped(Payment::DueTyped, due.asDate() != currentDocument().due); };
    tblPlatnosc["@IForma"].onChange += [this](const Field &form) { formTyped(form); };
    for (const char *rate : {"Kurs", "ToPayKurs"})
        tblPlatnosc[rate].displayFormat = "0.0000";
    // An empty rate is allowed, as an unpaid instalment has none; zero and negative ones are
    // refused.
    tblPlatnosc["Kurs"].onValidate += [](const Field &rate) {
        if (!rate.isNull() && rate.asCurrency() <= 0)
            throw Error("Kurs nie może być zerowy.");
    };
    tblPlatnosc.on.beforePost += [this] {
        checkAsked(*this);
        if (!tblPlatnosc["Paid"].isNull())
            completePayment(); // its day may have been cleared
        // The question about an unusual rate is left out when the payment has the same rate as the
        // instalment.
        if (tblPlatnosc["Kurs"].asCurrency() != tblPlatnosc["ToPayKurs"].asCurrency())
            TdtmWaluty::askAboutFarRate(tblPlatnosc, "Kurs", tblPlatnosc["@IWalutaToPay"].asInteger(),
                                        tblPlatnosc["Data"].asDate());
    };
    tblPlatnosc.on.calcFields += [this] { showLateness(); };

    tblPlatnosc.inside.beforeWrite += tblPlatnosc.inside.beforeDelete += [this] {
        if (tblPlatnosc.Silent()) // it goes with its document
            return;
        // The payments must be read before the row is written or deleted: `settleTyped` needs the
        // old sum to share it out again. Without a known kind of document the list stays empty,
        // and nothing is settled.
        m_typedId = tblPlatnosc["@I"].asInteger();
        m_beforeTyped = kindOf(m_column) ? paymentsOf(currentDocument()) : Payments();
    };
    tblPlatnosc.inside.beforeDelete +=
        [this] { openPartner(tblPlatnosc["@I"].asInteger(), Partner::OfAnotherDocument); };
    tblPlatnosc.inside.changed += [this] { settleTyped(); };
    tblPlatnosc.on.afterPost += tblPlatnosc.on.afterDelete += [this] {
        // `settleTyped` may have changed, added or removed other rows, so the grid is read again
        // before the document is told.
        tblPlatnosc.refresh();
        tellDocument(currentDocument());
    };
}

/// The amount in zł follows the one in the currency, and the other way round, by the rate beside them.
void TdtmPlatnosc::amountTyped(const Field &field)
{
    const bool asked = field.name().startsWith("ToPay");
    Field &pln = tblPlatnosc[asked ? "ToPay" : "Paid"];
    Field &foreign = tblPlatnosc[asked ? "ToPayWaluta" : "PaidWaluta"];
    Field &kurs = tblPlatnosc[asked ? "ToPayKurs" : "Kurs"];
    const bool rateTyped = &field == &kurs;
    // For a payment the day and the rate are completed here, before the rate is read below. An
    // emptied amount completes nothing, otherwise clearing a payment would fill it again.
    if (asked)
        noteTyped(Payment::AmountTyped, true);
    else if (!(rateTyped ? foreign : field).isNull())
        completePayment();
    const PayingDocument document = currentDocument();
    const bool ofDocument = tblPlatnosc["@IWalutaToPay"].asInteger() == document.currency; // else its VAT, in zł
    const ExchangeRate rate{kurs.isNull() ? Currency(1) : kurs.asCurrency(), ofDocument ? document.rate.unit : 1};
    const Currency inZloty = rate.toPln(foreign.asCurrency()), inCurrency = rate.fromPln(pln.asCurrency());
    // Setting the counterpart runs this method again for that field, and the comparisons end the
    // exchange. At a rate of 4, typing 44 zł sets 11 in the currency; the second run finds that 44
    // zł makes 11 and changes nothing.
    if (&field == &pln) {
        if (inZloty != pln.asCurrency())
            setFieldOrNull(foreign, inCurrency);
    } else if (rateTyped ? !foreign.isNull() : inCurrency != foreign.asCurrency()) {
        setFieldOrNull(pln, inZloty);
    }
}

/// A payment has a day and a rate, which is 1 in zł.
void TdtmPlatnosc::completePayment()
{
    if (tblPlatnosc["Data"].isNull())
        tblPlatnosc["Data"] = WorkingDate();
    // In zł another rate is overwritten with 1; in a foreign currency a typed rate stays, and an
    // empty one takes the rate of the instalment.
    if (Field &kurs = tblPlatnosc["Kurs"]; tblPlatnosc["@IWalutaToPay"].asInteger() == DM().zlotyId())
        setFieldIfChanged(kurs, Currency(1));
    else if (kurs.isNull())
        kurs = tblPlatnosc["ToPayKurs"];
}

/// The other instalments follow the one that was typed or deleted. New rows are the module's own and stay as they are.
void TdtmPlatnosc::settleTyped()
{
    // Taking the snapshot also empties it, so a further call without a new one ends at the next
    // check.
    const Payments before = std::exchange(m_beforeTyped, {});
    if (std::ranges::find(before, m_typedId, &Payment::id) == before.end())
        return;
    const PayingDocument document = currentDocument();
    const Payments rows = paymentsOf(document);
    const auto typed = std::ranges::find(rows, m_typedId, &Payment::id);
    // The reckoning starts from `before`, whose sum must be kept, while `rows` are what is stored
    // now. A row missing from them was deleted, and its amount goes to the others; one still there
    // keeps what was typed, as far as the sum allows.
    const Payments now = typed == rows.end() ? removeInstalment(before, m_typedId) : changeInstalment(before, *typed);
    writePayments(document, rows, {now, {}});
    paymentsWritten({document});
}

void TdtmPlatnosc::showLateness()
{
    QzTable &row = tblPlatnosc;
    const InterestRules rules = interestRulesOf(InterestKind::Statutory);
    // An unpaid row has no payment day, and DaysLate and the interest are then 0.
    const QDate due = row["Termin"].asDate(), paid = row["Data"].asDate();
    setFieldOrNull(row["Dni"], DaysLate(due, paid, rules.freeDays));
    setFieldOrNull(row["Odsetki"], CalcLateInterest(rules, row["ToPay"].asCurrency(), due, paid));
    if (row["@IKP"].asInteger() > 0 || row["@IKomp"].asInteger() > 0)
        row["K"] = "X";
}
