#pragma once

#include "print/books/entries.h"
#include "print/columntext.h"

/// The columns of a page that hold texts of its entries.
struct TextColumns {
    ColumnText document, contractor, event, remarks;

    // The event, and below it the entry's own description.
    QString eventOf(const BookEntry &entry);
    int eventLines(const BookEntry &entry);
};
