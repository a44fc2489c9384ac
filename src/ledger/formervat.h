#pragma once

#include "ledger/entrydetails.h"

/// VAT of entries around the day on which their firm begins or ceases to pay it. Where the firm turned out not to pay
/// any on the day of an entry, whoever corrects that is asked whether it is booked with the amounts, as in entries that
/// are typed now.
class FormerVat {
public:
    FormerVat(CurrentEntry &entry, EntryDetails &details, QzTable &tblKsgPoz);

private:
    void askToBook();
    void askAboutUndeclared() const;
    void askAboutCorrectionOfUntaxed() const;
    Currency typedVat() const;
    QDate vatDay() const; ///< on which its VAT would be settled

    CurrentEntry &m_entry;
    EntryDetails &m_details;
    QzTable &tblKsgPoz;
    QDate m_dayBefore; ///< when the edit began
};
