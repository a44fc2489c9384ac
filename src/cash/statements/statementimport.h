#pragma once

#include "cash/statements/formats.h"

/// What becomes of one payment of a file.
struct PlannedPayment {
    enum class Who {
        Known, ///< by his account, his number or his invoice
        Asked, ///< the user may know whose account it is
        Unidentified, ///< gets the contractor of such payments
        Nobody,
    };

    StatementEntry entry;
    bool readBefore = false; ///< it stays as it is
    Who who = Who::Unidentified;
    int contractor = 0;
    int document = 0; ///< the ledger entry that it pays
    QString documentNumber;
    int payment = 0; ///< which of its payments it is, where that was typed there already
};
using StatementPlan = std::vector<PlannedPayment>;

/// Who is asked while a statement is read: the windows, or a test. Nothing is written before all is answered.
class StatementUser {
public:
    virtual ~StatementUser() = default;

    enum class Reply { Chosen, Skip, SkipAll, Break };
    struct Choice {
        Reply reply = Reply::Skip;
        int contractor = 0;
    };
    virtual bool agree(const StatementPlan &plan) = 0; ///< sees what will happen
    virtual Choice contractorOf(const StatementEntry &entry) = 0; ///< whose account it doesn't know
    virtual int unidentifiedContractor() = 0; ///< none is set yet: 0 ends the import
};

struct ImportedPayments {
    int read = 0;
    int unidentified = 0;
    int skipped = 0;
};

/// The report of that key with its account or desk. Throws when the account is missing.
StatementReport statementReport(int report);

/// Reads a file into the report: all of it, or nothing. What was read before is not read again. Throws what is wrong
/// with the file, and `AbortError` when the user gives up or was told already.
ImportedPayments importStatement(const QString &file, const QString &system, const StatementReport &report,
                                 StatementUser &user, bool highlight = false);
