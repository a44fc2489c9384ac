#pragma once

#include "print/books/registerpages.h"
#include "print/printout.h"
#include <memory>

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

    void measure(size_t first, int pageLines); ///< how many lines each entry takes, from that one on
    QString textOf(const BookPage &page, const Html &title);
};

/// Reads a book a few days at a time, and cuts it into pages when all is read. Whatever changes in it meanwhile, it
/// comes out as it is at the end. Throws what speaks against printing it, in words for the user.
class BookReading {
public:
    BookReading(const RegisterHeading &heading, const BookPeriod &period, const Printout &printout);

    int count() const; ///< of the rows to read
    /// The first page alone, from as few days as fill it. It tells neither its number nor what is carried over to it,
    /// where months before it count.
    void addFirstPage(Printout &printout);
    /// The next days, or all that are left. Then all pages replace the first one, and the answer is false.
    bool readOn(Printout &printout, ReadOn extent);

private:
    QDate lastOfDays(QDate first, int days) const;
    BookRules rulesFor(const std::vector<BookEntry> &entries) const;
    void begin();
    void readDays(int days);
    void addPages(Printout &printout);

    const BookPeriod m_period;
    const QString m_folder; ///< the firm's
    const QDate m_first, m_last; ///< of the days that are read
    const int m_pageLines;
    std::shared_ptr<ReadBook> m_read;
    QDate m_next; ///< the first day that isn't read yet
    QList<qint64> m_changes; ///< of the tables, when the reading began
    int m_rows = 0;
    int m_begun = 0; ///< how often
    QString m_firstFile, m_firstText; ///< what is shown meanwhile
};
