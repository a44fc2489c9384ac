#pragma once

#include "cash/statements/ledgerlinks.h"
#include "cash/statements/statementimport.h"
#include <optional>

/// Finds who made the payments of a file, and which ledger entries they pay. Reads contractors and invoices once for
/// all.
class Payers {
public:
    explicit Payers(const StatementPlan &plan);

    /// By the account, or by the numbers that another program's cash desk gives.
    void find(PlannedPayment &payment) const;
    /// The user chose him. His other payments of this file are his, too, and the next file knows him.
    void learn(const StatementEntry &entry, int contractor);

private:
    void findByNumber(PlannedPayment &payment) const;

    QHash<QString, int> m_accounts; ///< digits
    QHash<int, int> m_numbers; ///< "Cecha1"
    std::optional<LedgerLinks> m_ledger; ///< where the file names invoices
};
