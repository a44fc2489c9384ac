#pragma once

#include "print/books/entries.h"
#include "print/html.h"

/// The dates of an entry in a VAT register: when its VAT is settled, when it was issued, received or sold. A date that
/// is the same as the one above is not repeated.
/// `four`: with the day of sale beside that of the receipt, as purchases have them since 2014.
enum class DatesForm {
    Lines, ///< one below the other
    TwoLines, ///< two on a line, for short registers
    OneLine, ///< all on one
};
Html datesCell(const BookEntry &entry, DatesForm form, bool four);
int datesLines(const BookEntry &entry, DatesForm form, bool four); ///< of that cell
