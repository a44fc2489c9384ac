#pragma once

#include "print/books/dayreading.h"
#include "print/books/registerpages.h"

/// Whole months.
struct BookPeriod {
    QDate from, to;
    bool wholeYear = false; ///< of the current year only the months that there are
};

/// What the pages of a book are written from, when somebody turns to them.
struct ReadBook {
    RegisterHeading heading;
    QString firm;
    PageColours colours;
    TextColumns texts;
    std::vector<BookEntry> entries;

    void add(QDate from, QDate to, int pageLines); ///< the entries of these days, which follow the others
    QString textOf(const BookPage &page, const Html &title);

private:
    void measure(size_t first, int pageLines); ///< how many lines each entry takes, from that one on
};

/// Reads a book and cuts it into pages when all is read. Throws what speaks against printing it, in words for the user.
class BookReading : public DayReading {
public:
    BookReading(const RegisterHeading &heading, const BookPeriod &period, const Printout &printout);

private:
    int count() const override;
    void clear(int count) override;
    void read(QDate from, QDate to) override;
    void addPages(Printout &printout) override;
    /// It tells neither its number nor what is carried over to it, where months before it count.
    void addFirstPage(Printout &printout) override;
    QDate lastOf(QDate first, int days) const override;
    BookRules rulesFor(const std::vector<BookEntry> &entries) const;

    const BookPeriod m_period;
    const int m_pageLines;
    std::shared_ptr<ReadBook> m_read;
};
