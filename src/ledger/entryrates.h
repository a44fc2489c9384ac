#pragma once

#include "currencies/currencies.h"
#include "ledger/entrydetails.h"
#include "ledger/typedback.h"

/// Currency and exchange rates of the current entry, and what is reckoned anew when they change.
class EntryRates {
public:
    EntryRates(CurrentEntry &entry, EntryDetails &details, TypedBack &typedBack, QzTable &tblKsgPoz);

    /// Reads the central bank's rates of the entry's days. Its amounts in zł follow.
    void RefreshEntryRates();
    void noteRates() { m_rate = ratesWanted(), m_ofAmounts = m_entry.exchange(); } ///< it has those that it wants
    /// The same when its currency or days want other rates than it has, or the table has newer ones for them.
    void followDates();
    /// The amounts in the currency stand, those in zł follow the rate unless they have it: converted to and fro they
    /// would lose a grosz.
    void recalcAtRate();
    void recalcCopied() { m_ofAmounts = {}, recalcAtRate(); } ///< positions that have another entry's rate
    void catchUp(); ///< before it is stored: somebody may have kept the amounts from being written
    void keepSettled(); ///< where VAT has instalments of its own, in zł, every position is to be paid
    void askAboutCurrencies(int ofContractor, int ofEntry, const QString &whatFollows = {}) const; ///< when they differ

private:
    GivenRate ratesWanted() const;
    void checkCurrency(const Field &currency) const;
    void checkRate(const Field &rate) const;
    void checkVatInPln(const Field &inPln) const;
    void currencyTyped(const Field &);
    void rateTyped(const Field &typed);
    void vatInPlnTyped(const Field &inPln);

    CurrentEntry &m_entry;
    EntryDetails &m_details;
    TypedBack &m_typedBack;
    QzTable &tblKsiega, &tblKsgPoz;
    GivenRate m_rate; ///< of the entry being typed; a stored one keeps what it has
    ExchangeRate m_ofAmounts; ///< at which its positions were reckoned last
};
