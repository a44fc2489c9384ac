#pragma once

#include "contractors/interest.h"
#include "contractors/payments.h"
#include "core/datamodule.h"
#include "core/detailrows.h"

/// A document that asks for payments: how its rows in PLATNOSC name it, and what its new instalments are like.
struct PayingDocument {
    int id = 0; ///< 0: what belongs to no document
    int contractor = 0;
    QString number;
    QDate issued;
    int currency = 0;
    ExchangeRate rate{1};
    QDate due;
    int form = 0;
    QString column = "@IDoc"; ///< where its rows name it
};

/// What the row of a payment tells, by column and in values that any file can hold, and back: all but the units of its
/// rates.
ColumnValues storedPayment(const Payment &payment);
Payment paymentFrom(const ColumnValues &stored);

/// When and in which form a contractor pays.
struct PaymentTerms {
    int days = 0; ///< from the day of issue
    int form = 0;
};

/// Tells the window of a document that its payments changed: an edit can't be given up any more.
inline constexpr auto PaymentsChangedMessage = TableMessage(1143);

enum class InterestKind { Statutory = 0, Tax = 1 }; ///< "@Rodzaj" of ODSETKI

/// Payments of documents, the forms in which they are made, and the interest on late ones.
///
/// A module whose documents are paid binds `tblPlatnosc` to its own table once, and aligns the instalments whenever a
/// document asks for another amount:
///
///     payments.BindTo(tblKsiega, [this] { return payingDocument(); });
///     …
///     payments.AlignInstalments(payingDocument(), {gross, grossInCurrency});
class TdtmPlatnosc : public DataModule {
public:
    TdtmPlatnosc();

    /// What is typed here follows the rules of payments.h: amounts in zł and in the currency keep in step, a payment
    /// gets a date and a rate, a part leaves the rest open. A booked payment can't be typed over or deleted, and none
    /// is added by hand.
    QzTable tblPlatnosc{*this, "tblPlatnosc", "PLATNOSC"};
    QzTable tblForma{*this, "tblForma", "FORMA"}; ///< "Gotówka" and "Przelew" are always there
    QzTable tblOdsetki{*this, "tblOdsetki", "ODSETKI"};

    // "@I" of a payment form, found by its name in any case; 0 when there is none.
    int CashFormId() const; ///< also "Gotowka", as older books spell it
    int TransferFormId() const { return formId("Przelew"); }
    int CompensationFormId() const { return formId("Kompensata"); }
    /// Those of the contractor when he has a term, else the firm's usual ones.
    PaymentTerms PaymentTermsOf(int contractor) const;

    /// Makes the payments details of `documents`, named in `column`. `document` answers the one on which that table
    /// stands.
    void BindTo(QzTable &documents, std::function<PayingDocument()> document, const QString &column = "@IDoc");
    PayingDocument CurrentDocument() const { return m_document ? m_document() : PayingDocument(); }
    /// How the edit of the document starts when its payments are changed, where it takes more than `EditWithRetry`.
    std::function<void()> editDocument;
    void EditDocument(); ///< starts it, unless it is being typed already
    /// Inside the transaction that wrote payments of a document.
    Listeners<const PayingDocument &> onWritten;

    /// Makes the instalments in the document's currency add up to `toPay`, above 0 what the firm receives.
    void AlignInstalments(const PayingDocument &document, const DualAmount &toPay);
    void SetAllDueDates(const PayingDocument &document, QDate due);
    /// Puts one instalment in place of all in the document's currency. Refused when one of them is booked.
    void MakeOneInstalment(const PayingDocument &document);
    void DetachPayment(const PayingDocument &document, int payment); ///< see `detachPayment`
    /// Links rows that were imported as set off against each other; all rows when `imported` ("@ImportI") is empty.
    void LinkImportedCompensations(const QList<int> &imported = {});

    Payments PaymentsOf(const PayingDocument &document) const;
    using PaymentChange = std::function<Settlement(const Payments &)>;
    /// Changes the rows of a document by a function of payments.h, and what follows from them (`onWritten`), all or
    /// nothing. It may run inside the transaction that writes the document, and `change` may not ask anything.
    /// An advance is stored as the contractor's.
    ///
    ///     ChangePayments(document, [&](const Payments &rows) { return payInstalment(rows, id, …); });
    void ChangePayments(const PayingDocument &document, const PaymentChange &change);

    /// The rates as they are in the table now, with the installation's free days. Valid until the next call.
    InterestRules InterestRulesOf(InterestKind kind);

private:
    int formId(const QString &name) const;
    void addMissingForms() const;
    void protectForms();

    bool writePayments(const PayingDocument &document, const PaymentChange &change); ///< whether anything changed
    void tellDocument(const PayingDocument &document);
    void bindTypedPayments();
    void amountTyped(const Field &field);
    void completePayment();
    void settleTyped();
    void showLateness();

    std::function<PayingDocument()> m_document;
    int m_typedId = 0; ///< the row of `tblPlatnosc` that is being written
    Payments m_beforeTyped; ///< and its document's payments before

    std::vector<InterestRate> m_rates[2];
    qint64 m_ratesVersion = 0;
};
