#pragma once

#include <optional>

/// How windows and imports use the ledger just now. They set it, and its rules ask for it.
struct LedgerModes {
    /// Which ledger window shows `tblKsiega`, that of a VAT payer or the other one: entries of the other kind can't be
    /// edited in it. Without a window the entry's date decides.
    std::optional<bool> VatWindowActive;
    /// The next edit is for the payments alone: then their closing date counts. Ends with the edit.
    bool PaymentsEditMode = false;
    bool ImportMode = false; ///< entries come from elsewhere: no warnings about defaults and amounts
    bool ImportMarksInternalInvoices = false; ///< then those that need an internal invoice get one unasked
    int ImportInternalInvoiceCount = 0;
};
