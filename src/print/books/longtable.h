#pragma once

#include "print/books/frame.h"
#include <functional>

/// A summary as one table, however long: it goes on in further page files, because a long page takes too much memory,
/// and its headings stand on every sheet. The files are written when somebody turns to them.
class LongTable {
public:
    /// `headings` writes the rows over the table; they are repeated. A table that says how many lines a sheet holds
    /// fills one with each file, so that the first is there at once, and counts its rows as lines of text.
    LongTable(Printout &printout, const char *prefix, Html title, const std::function<void(PageText &)> &headings,
              int rowsInFile = 600);

    /// For the next rows, `rows` of them: they stay in one file.
    PageText &next(int rows = 1);
    /// The same for rows that are only put together with their file. What `write` needs it keeps by itself.
    void add(int rows, std::function<void(PageText &)> write);
    void end();

private:
    using Part = std::function<void(PageText &)>;

    Printout &m_printout;
    const char *m_prefix;
    Html m_title;
    PageText m_headings;
    std::vector<Part> m_parts; ///< of the file that is not full yet
    const int m_rowsInFile;
    int m_files = 0;
    int m_rows = 0; ///< in it
};

/// How many lines of text a sheet holds under two lines of headings.
int linesOnSheet(const PageSettings &settings);

/// "miesiąc <B>Czerwiec 2024</B>", "rok <B>2024</B>" or "okres <B>…</B> do <B>…</B>": the period of work.
Html periodPhrase();
Html periodPhrase(QDate from, QDate to); ///< always in the last way
