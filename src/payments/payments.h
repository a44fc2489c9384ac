#pragma once

#include "base/exchange.h"
#include <QDate>
#include <optional>
#include <vector>

/// One row of PLATNOSC: an instalment of a document, open or paid, or a payment that no document asked for. Amounts are
/// above 0; the side tells their direction.
///
/// The functions below take the rows of a document and return them as they should be. To write the result: delete the
/// rows that are gone, insert those with id 0, update the others.
struct Payment {
    /// Whether and how it was paid.
    struct State {
        DualAmount amount; ///< "Paid", "PaidWaluta"; 0 when it is open
        ExchangeRate rate; ///< "Kurs"
        QDate date; ///< "Data"
        int form = 0; ///< "@IForma", also of what is to be paid
        QString number; ///< "KP", of the cash document
        QString document; ///< "Nr_faktury"; "" in a new row: the number of its document

        bool operator==(const State &) const = default;
    };

    qint64 id = 0;
    int side = 0; ///< "Rodzaj": 0 is received, 1 is paid by the firm
    int currency = 0; ///< "@IWalutaToPay"
    DualAmount toPay; ///< "ToPay", "ToPayWaluta"
    ExchangeRate rate; ///< "ToPayKurs", that of the document
    QDate due;
    State paid;
    /// The "@" columns: what a cash item found, to be given back when it lets go. Of a payment that joined its document
    /// later, `document` tells what it was for until then.
    State before;
    qint64 cashItem = 0; ///< "@IKP"
    qint64 compensation = 0; ///< "@IKomp"
    Currency exchangeDifference; ///< "RoznicaKurs"
    int type = 0; ///< "Typ"
    int cashCurrency = 0; ///< "@IWaluta"
    int imported = 0, importedPartner = 0; ///< "@ImportI", "@ImportIKomp": of this row alone
    /// "@Typed": what its user typed himself, or that it is paid only because its form says so. The rest was proposed,
    /// and follows the document.
    enum Typed { DueTyped = 1, FormTyped = 2, PaidTyped = 4, AmountTyped = 8, PaidByForm = 16 };
    int typed = 0;

    /// What only a booked payment has; it goes when the cash item lets go.
    struct Booking {
        Currency inReport; ///< "PaidWalutaKP", in the currency of the report
        bool fromDocument = false; ///< "@ConnectedFromDoc"
        bool automatic = false; ///< "Auto"
        QDate interestNote; ///< "Data wyst.noty ods."
        int noteLetter = 0; ///< "@INotaOds", that note; 0 in books of earlier programs
        int differences = 0; ///< "@IRozniceKursDW", the internal document that has its exchange difference

        bool operator==(const Booking &) const = default;
    } booking;

    bool isPaid() const { return !paid.amount.isZero(); }
    /// In a cash or bank report, or set off against another document. Only these may change it.
    bool isBooked() const { return cashItem != 0 || compensation != 0; }
    bool isOpen() const { return !isPaid() && !isBooked(); }
    bool knowsPurpose() const { return booking.fromDocument && before.document != paid.document; }
    bool isTyped(Typed what) const { return (typed & what) != 0; }
    bool isTyped() const { return (typed & ~PaidByForm) != 0; }
    bool operator==(const Payment &) const = default;
};

using Payments = std::vector<Payment>;

/// A part of an amount, and its zł in proportion.
inline DualAmount partOf(const DualAmount &whole, Currency foreign)
{
    return {whole.pln.share(foreign, whole.foreign, 2), foreign};
}

/// -1 for a row of the other side.
inline int SignOfSide(int side, const Payment &payment)
{
    return payment.side == side ? 1 : -1;
}

/// What all rows in that currency ask for, above 0 what the firm receives.
DualAmount sumToPay(const Payments &payments, int currency);

/// Brings the instalments in one currency in line with what the document asks for, in zł and in the currency. Paid ones
/// stay. That grows or shrinks which is due as `added` is and whose amount nobody typed, else the last open ones; what
/// is missing becomes a new one like `added` (its due date, form, currency and rate), and what was paid too much one of
/// the other side.
Payments AlignInstalments(Payments payments, const DualAmount &toPay, const Payment &added);

/// All instalments in that currency ask for `whole` zł together. Those that brought other zł than they ask for do so at
/// the rate of the document: the order in which they were paid makes no exchange difference. What was typed, or is
/// booked as a difference, stays. Open ones lose the grosze that they had while others were paid.
void gatherGrosze(Payments &payments, Currency whole, int currency);

/// The same amounts in another currency.
Payment inCurrency(Payment payment, int currency, const ExchangeRate &rate);

/// After the document got another rate: its rows take it, also for what was paid at the one before: that was proposed.
/// `vatCurrency` is the zł for a document whose VAT is paid in zł: these rows stay as they are, all others are in its
/// currency from now on. Align them afterwards.
Payments RecalcPaymentRates(Payments payments, int currency, const ExchangeRate &rate, int vatCurrency = 0);

/// The rows after a payment of another amount than the instalment asked for. Paid in part, the rest is open again and
/// joins the open instalments that are due on the same day; paid more, it pays these. What a cash item has beyond them
/// is an advance that belongs to no document.
struct Settlement {
    Payments payments;
    std::optional<Payment> advance; ///< a new row, or with its id one that was taken off the document
};

/// Settles the row with that id, whose paid amount is set. Afterwards each row is either open or paid in full, and
/// nothing is lost in either currency.
Settlement settlePayment(Payments payments, qint64 id);

/// Takes the payment of one row back: it is again what it was before, and joins the open instalments of the document
/// that are due on the same day in the same form and currency. One that was paid before joins those paid like it.
Payments takeBackPayment(Payments payments, qint64 id);

/// Takes a payment off its document, which asks for it again. It stays in its cash or bank report.
Settlement detachPayment(Payments payments, qint64 id);

/// The rows after their user changed one of them. The instalments ask together for as much as before: those behind the
/// changed one make up for it, or a new one does. What was paid in it is settled, or taken back. Paid more than is
/// open, the surplus stays in the row, so that typing another amount, or giving the document up, takes it back.
Payments changeInstalment(Payments payments, const Payment &changed);
/// The same after one was deleted.
Payments removeInstalment(Payments payments, qint64 id);

/// Joins the open instalments of that due date, form and currency into the first of them.
Payments MergeOpenInstalments(Payments payments, QDate due, int form, int currency);

/// The exchange difference of a payment, "RoznicaKurs": the zł that it brought more than its instalment asked for,
/// because the rate had changed. It is reckoned here alone, and kept with the payment; a document shows their sum, and
/// the books get it by an internal document of the period (`makeExchangeDifferences`).
Currency exchangeDifferenceOf(const Payment &payment);
