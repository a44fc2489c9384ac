#pragma once

#include "ledger/entrydetails.h"

/// VAT of an entry whose firm turned out not to pay any on its day. Whoever corrects the entry is asked whether it is
/// booked with the amounts, as in entries that are typed now.
class FormerVat {
public:
    FormerVat(CurrentEntry &entry, EntryDetails &details, QzTable &tblKsgPoz);

private:
    void askToBook();

    CurrentEntry &m_entry;
    EntryDetails &m_details;
    QzTable &tblKsgPoz;
};
