#pragma once

#include "ledger/entrydetails.h"

/// A document whose contractor pays in cash counts as paid on its day. When it turns out that his card was wrong about
/// that, the user is asked whether those that only took the form over were paid.
class CardPayments {
public:
    CardPayments(CurrentEntry &entry, EntryDetails &details);

private:
    void follow(int contractor, const QString &name, int formBefore);

    CurrentEntry &m_entry;
    EntryDetails &m_details;
    int m_formBefore = 0; ///< on the card being posted; 0 on a new one
};
