#pragma once

#include "entries/currententry.h"
#include "entries/positions.h"

/// What is said of a position of the current entry before it is stored, and of the year's advertising after it.
class PositionChecks {
public:
    PositionChecks(CurrentEntry &entry, QzTable &tblKsgPoz);

    void beginEdit(); ///< of the entry

    void beforePost(); ///< all of them, in their order
    void warnOfAdvertising(); ///< after it is stored: when the year's is above its limit

private:
    void checkUntaxedInRegister() const;
    void askAboutMissing(bool vatLedger) const;
    void checkRateEra(VatRate rate) const;

    CurrentEntry &m_entry;
    QzTable &tblKsiega, &tblKsgPoz;
    bool m_isAdvertising = false; ///< the position being stored
};
