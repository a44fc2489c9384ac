#pragma once

#include "ledger/entrydetails.h"

/// Currency and exchange rates of the current entry, and what is reckoned anew when they change.
class EntryRates {
public:
    EntryRates(CurrentEntry &entry, EntryDetails &details, QzTable &tblKsgPoz);

    /// Reads the central bank's rates of the entry's days. Its amounts in zł follow.
    void RefreshEntryRates();
    void followDates(); ///< the same when its currency or days want other rates than it has
    /// The amounts in the currency stand, those in zł follow the rate unless it is the same as `before`: converted to
    /// and fro they would lose a grosz.
    void recalcAtRate(const ExchangeRate &before);
    void askAboutCurrencies(int ofContractor, int ofEntry) const; ///< when they differ

private:
    std::pair<int, QDate> ratesWanted() const;
    void checkCurrency(const Field &currency) const;
    void checkRate(const Field &rate) const;
    void checkVatInPln(const Field &inPln) const;
    void currencyTyped(const Field &);
    void rateTyped(const Field &typed);
    void vatInPlnTyped(const Field &inPln);

    CurrentEntry &m_entry;
    EntryDetails &m_details;
    QzTable &tblKsiega, &tblKsgPoz;
    std::pair<int, QDate> m_ratesOf; ///< currency and day whose rates the entry being typed has
};
