#pragma once

#include "base/yearmonth.h"
#include "print/books/reading.h"
#include "print/html.h"

/// An amount column of a VAT register: the sum that it shows, its lines, and its headings from the top. Neighbours with
/// the same heading share one cell; a column with fewer headings than others stretches the last one down.
struct RegisterColumn {
    int sum;
    const char *css;
    QList<Html> headings;
};

/// How the VAT registers differ on paper.
struct RegisterLayout {
    const char *prefix; ///< of its page files
    Html pageTitle; ///< as a browser shows it
    Html title; ///< over each page, before the period
    QList<int> gross; ///< the sums that make up the gross amount of an entry
    QList<double> widths; ///< of number, dates, document, contractor, gross and each amount, in percent
    QList<RegisterColumn> columns;
    bool fourDates = false; ///< see `hasFourDates`

    int columnCount() const { return 5 + int(columns.size()); }
};
bool hasFourDates(Book book, int year); ///< purchases show the days of receipt and sale since 2014
RegisterLayout registerLayout(Book book, TRokMiesiac month, bool shortForm);
