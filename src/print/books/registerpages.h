#pragma once

#include "print/books/paging.h"
#include "print/books/reading.h"
#include "print/books/textcolumns.h"
#include "print/page.h"

/// What the pages of a VAT register say beside its entries.
struct RegisterHeading {
    Book book = Book::SalesVat;
    bool quarterly = false; ///< the firm settles its VAT by quarters
    QString branch; ///< the one that is printed; "" for all
    RegisterOptions options;
};

/// As the register has them in `month`.
TextColumns registerTexts(const RegisterHeading &heading, TRokMiesiac month, const PageSettings &settings);

/// Reckons how many lines each entry takes.
void measureRegister(std::span<BookEntry> entries, const RegisterHeading &heading, TextColumns &texts);
void writeRegisterPage(PageText &out, const QString &firm, const RegisterHeading &heading, const BookPage &page,
                       std::span<const BookEntry> entries, TextColumns &texts);
