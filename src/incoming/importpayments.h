#pragma once

#include "incoming/importdocument.h"
#include "payments/dtmplatnosc.h"

/// The forms of payment that imports choose between, and the key of any other by its name; 0 for an unknown one.
struct PaymentForms {
    int cash = 0, transfer = 0;
    std::function<int(const QString &name)> named;
};

/// What an entry was booked with, and what its document says about paying it.
struct PaymentsToImport {
    const ImportDocument &document;
    PayingDocument entry;
    bool purchase = false;
    bool paidInCash = false; ///< but for what is paid by transfer
    DualAmount toPay; ///< what the document asks for, above 0 what the firm receives
    PaymentForms forms;
};

struct PaymentsOfDocuments {
    Payments payments;
    std::vector<const ImportDocument::Payment *> sources; ///< of the first ones, in that order
};

/// The instalments of an imported entry. `asked` is how it was booked: one for each currency that it asks for. What was
/// agreed or paid in another currency pays it in its own, with the exchange difference; payments in several of them
/// throw an error.
PaymentsOfDocuments paymentsOf(const PaymentsToImport &import, const Payments &asked);
