#pragma once

#include "contractors/interest.h"
#include "contractors/payments.h"
#include "core/datamodule.h"

/// A document that asks for payments, as far as its rows in PLATNOSC name it.
struct PayingDocument {
    int id = 0; ///< 0: what belongs to no document
    int contractor = 0;
    QString number;
    QDate issued;
    int currency = 0;
    int unit = 1; ///< for how much of the currency its rates are quoted
    QString column = "@IDoc"; ///< where its rows name it
};

enum class InterestKind { Statutory = 0, Tax = 1 }; ///< "@Rodzaj" of ODSETKI

/// Payments of documents, the forms in which they are made, and the interest on late ones.
class TdtmPlatnosc : public DataModule {
public:
    TdtmPlatnosc();

    QzTable tblPlatnosc{*this, "tblPlatnosc", "PLATNOSC"};
    QzTable tblForma{*this, "tblForma", "FORMA"}; ///< "Gotówka" and "Przelew" are always there
    QzTable tblOdsetki{*this, "tblOdsetki", "ODSETKI"};

    // "@I" of a payment form, found by its name in any case; 0 when there is none.
    int CashFormId() const { return formId("Gotówka"); }
    int TransferFormId() const { return formId("Przelew"); }
    int CompensationFormId() const { return formId("Kompensata"); }

    Payments PaymentsOf(const PayingDocument &document) const;
    /// Changes the rows of a document by a function of payments.h, and the summary that a ledger entry shows of them,
    /// all or nothing. It may run inside the transaction that writes the document, and `change` may not ask anything.
    /// An advance is stored as the contractor's.
    ///
    ///     change(document, [&](Payments rows) -> Settlement { return {AlignInstalments(rows, toPay, added)}; });
    void ChangePayments(const PayingDocument &document, const std::function<Settlement(const Payments &)> &change);

    /// Writes what a ledger entry shows of its payments into its row: still to pay, interest, days late, "Kasa/Bank" …
    void WritePaymentSummary(int entry);

    /// The rates as they are in the table now, with the installation's free days. Valid until the next call.
    InterestRules InterestRulesOf(InterestKind kind);

private:
    int formId(const QString &name) const;
    void addMissingForms() const;

    std::vector<InterestRate> m_rates[2];
    qint64 m_ratesVersion = -1;
};
