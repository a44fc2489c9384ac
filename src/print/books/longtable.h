#pragma once

#include "print/books/frame.h"
#include <functional>

/// A summary as one table, however long: it goes on in further page files, because a long page takes too much memory,
/// and its headings stand on every sheet.
class LongTable {
public:
    /// `headings` writes the rows over the table; they are repeated.
    LongTable(Printout &printout, const char *prefix, Html title, std::function<void(Page &)> headings);

    /// For the next rows, `rows` of them: they stay in one file.
    Page &next(int rows = 1);
    void end();

private:
    void beginFile();

    Printout &m_printout;
    const char *m_prefix;
    Html m_title;
    std::function<void(Page &)> m_headings;
    std::optional<Page> m_page;
    int m_files = 0;
    int m_rows = 0; ///< in this file
};

/// "miesiąc <B>Czerwiec 2024</B>", "rok <B>2024</B>" or "okres <B>…</B> do <B>…</B>": the period of work.
Html periodPhrase();
