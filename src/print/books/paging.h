#pragma once

#include "base/yearmonth.h"
#include "print/books/entries.h"
#include <span>
#include <vector>

/// From which month the running totals and page numbers of a book count. Throws when the firm's data don't tell, or
/// when the period or an entry is earlier than the firm.
struct BookStart {
    QDate business; ///< "Data rozp. działalności"
    int year = 0; ///< "W roku" and "WMiesiacu": since when the book is kept here
    int month = 1;

    QDate keptSince() const; ///< the first day of the month in which both are over
};
QDate bookOpeningDay(const BookStart &start, QDate periodFrom, QDate periodTo, QDate firstEntry);

/// How a book is cut into pages.
struct BookRules {
    enum class Restart { Year, Month, Quarter }; ///< of page numbers and running totals

    TRokMiesiac opening; ///< the first month that counts
    TRokMiesiac from, to; ///< what is printed
    Restart restart = Restart::Year;
    int pageLines = 44;
    int firstPage = 1; ///< number of the opening month's first page
    bool byMonths = true; ///< a page holds one month, and each month has a page; else everything is one run
};

/// A page of a book: entries from `first` on, and the totals that stand under them.
struct BookPage {
    struct Apart { ///< entries that are listed in a total of their own
        int count = 0;
        BookSums sums;
    };

    size_t first = 0;
    int count = 0;
    TRokMiesiac month;
    bool monthEnds = false;
    bool quarterEnds = false;
    int number = 1;
    int firstLp = 1; ///< in the month
    BookSums page;
    BookSums before; ///< carried from the pages before
    BookSums monthSums; ///< of the month up to the end of this page
    Apart receipts, badDebts; ///< of the month or quarter up to the end of this page

    BookSums total() const { return before + page; }
};

/// The pages of the printed months. What was carried to them is reckoned from the opening month, so a page looks the
/// same whichever months are printed. Entries stand in the order of their months. One taller than a page gets a page of
/// its own.
std::vector<BookPage> cutPages(std::span<const BookEntry> entries, const BookRules &rules);
