#pragma once

#include "print/books/entries.h"
#include "print/html.h"

/// The dates of an entry in a VAT register: when its VAT is settled, when it was issued, received or sold. A date that
/// is the same as the one above is not repeated.
struct DatesCell {
    enum Form {
        Lines, ///< one below the other
        TwoLines, ///< two on a line, for short registers
        OneLine, ///< all on one
    };
    Html text;
    int lines = 1;
};
/// `four`: with the day of sale beside that of the receipt, as purchases have them since 2014.
DatesCell datesCell(const BookEntry &entry, DatesCell::Form form, bool four);
