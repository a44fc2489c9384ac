#pragma once

#include "cash/currentcash.h"

/// The contractor of the item being typed.
class TypedContractor {
public:
    explicit TypedContractor(const CurrentCash &cash) : m_cash(cash), tblKP(cash.tblKP) { }

    void begin() { m_before = tblKP["@IKontrah"].asInteger(); }
    void check(int contractor) const;
    void changed();
    void keepAccount();

private:
    const CurrentCash &m_cash;
    QzTable &tblKP;
    int m_before = 0;
};
