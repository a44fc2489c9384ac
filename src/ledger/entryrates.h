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
    void noteRates() { m_rate = ratesWanted(), m_isBehind = false; } ///< it has those that it wants
    /// The same when its currency or days want other rates than it has, or the table has newer ones for them.
    void followDates();
    /// The amounts in the currency stand, those in zł follow the rate unless it is the same as `before`: converted to
    /// and fro they would lose a grosz.
    void recalcAtRate(const ExchangeRate &before);
    void catchUp(); ///< before it is stored: amounts that couldn't follow at once do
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
    bool m_isBehind = false; ///< its positions have the amounts of another rate: somebody kept them from being written
};
