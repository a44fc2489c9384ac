#pragma once

#include "edecl/declaration.h"

/// The ways in which the positions of the VAT-7 family are written; flags, so that a rule can name several.
enum PositionStyle {
    Ordinary = 1, ///< VAT-7 and VAT-7K
    Named = 2, ///< those that name their schema: more positions are written as 0
    FirstVat7D = 4, ///< VAT-7D(1)
    SecondVat7D = 8,
    ThirdVat7D = 16,
};

/// Fills "PozycjeSzczegolowe" from a row of VAT7: box n of the form is P_n.
void writeVat7Positions(const XmlNode &positions, const Row &vat7, const FormBoxes &boxes, PositionStyle style);
