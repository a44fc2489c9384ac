#pragma once

#include "cash/currentcash.h"

/// Tells when more goes out of a cash desk or an account than there is. It goes out all the same.
class EmptyDesks {
public:
    explicit EmptyDesks(const CurrentCash &cash) : m_cash(cash), tblKP(cash.tblKP) { }

    void warn() const; ///< of a new item

private:
    const CurrentCash &m_cash;
    QzTable &tblKP;
};
