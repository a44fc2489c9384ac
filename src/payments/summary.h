#pragma once

#include "payments/interest.h"
#include "payments/payments.h"

/// What a document shows of its payments, called as its columns.
struct PaymentSummary {
    /// "", "x", "X": paid through cash or bank reports, or set off against other documents.
    enum class CashMark { None, Partly, Fully };

    DualAmount doZaplaty; ///< still due, above 0 what the firm receives
    Currency roznicaKurs;
    Currency odsetki;
    int dniZwloki = 0; ///< of the payment that came latest
    CashMark kasaBank = CashMark::None;
    bool terminowy = false; ///< some payment is not dated as the document

    bool operator==(const PaymentSummary &) const = default;
};

struct PaidDocument {
    DualAmount amount; ///< above 0 what the firm receives
    QDate issued;
    /// Of a document in a foreign currency whose VAT is paid in zł, with instalments of its own: the key of the zł.
    /// What it asks for is then the sum of its instalments.
    int vatCurrency = 0;
};

PaymentSummary summarizePayments(const PaidDocument &document, const Payments &payments, const InterestRules &interest);

/// Whether the firm waits for an instalment that was due before that day.
bool HasOverdueUnpaid(const Payments &payments, QDate today);
/// Whether the firm received a payment after it was due.
bool HasPaidLate(const Payments &payments);
