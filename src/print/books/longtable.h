#pragma once

#include "print/books/frame.h"
#include <functional>

/// A summary as one table, however long: it goes on in further page files, because a long page takes too much memory,
/// and its headings stand on every sheet. The files are written when somebody turns to them.
class LongTable {
public:
    /// `headings` writes the rows over the table; they are repeated.
    LongTable(Printout &printout, const char *prefix, Html title, const std::function<void(PageText &)> &headings);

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
    int m_files = 0;
    int m_rows = 0; ///< in it
};

/// "miesiąc <B>Czerwiec 2024</B>", "rok <B>2024</B>" or "okres <B>…</B> do <B>…</B>": the period of work.
Html periodPhrase();
