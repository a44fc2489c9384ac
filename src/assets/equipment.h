#pragma once

#include "assets/assettables.h"

/// The register of equipment: items of low value that are a cost at once and stay on record.
class EquipmentRegister {
public:
    EquipmentRegister(QzTable &tblWYP, const AssetModes &modes) : m_modes(modes), tblWYP(tblWYP) { }
    void bind();

private:
    void nameInventoryNumber();
    void number();
    void check();

    const AssetModes &m_modes;
    QzTable &tblWYP;
    TNr m_numbers;
};
