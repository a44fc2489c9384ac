#pragma once

#include "tax/boxes.h"

/// An official form in one of its variants, as paper and e-declaration know it.
struct FormVariant {
    QString form; ///< "VAT-7K"
    int variant = 0; ///< 7 of VAT-7K(7)
    /// What its texts and boxes go by: VAT-7(13), VAT-7K(7) and VAT-7D(4) are all of the 13th. Other forms have no
    /// sisters, and editions are their variants.
    int edition = 0;
    char sister = 0; ///< 'K' or 'D', 0 for the form itself
    const FormBoxes *boxes = nullptr;
};

// A form that isn't known throws, and so does a variant that isn't: none is ever taken for another.

/// The variant that a period is declared on. A period of several months is known by its last one.
FormVariant formOf(const QString &form, int year, int month = 12);
FormVariant formVariant(const QString &form, int variant);
FormVariant newestForm(const QString &form);
