#pragma once

#include "print/books/registerpages.h"

/// Whole months.
struct BookPeriod {
    QDate from, to;
    bool wholeYear = false; ///< of the current year only the months that there are
};

/// Reads a book and adds its pages, which are written when somebody turns to them. Broken off, it has those of the
/// months that were read. Throws what speaks against printing it, in words for the user.
void addBookPages(Printout &printout, const RegisterHeading &heading, const BookPeriod &period);
