#pragma once

#include "print/page.h"

/// Rows in columns as the pages of a printout: lists of windows and statements. The titles of the columns stand on
/// every sheet, and a long list goes on in further files, because a long page takes too much memory.
///
///     ListPages pages(printout, "BANKI", {{"Nazwa", 300}}, false);
///     pages.begin(header);
///     pages.row({{.text = name}});
///     pages.end();
class ListPages {
public:
    struct Column {
        QString title;
        int width = 0; ///< its share of the sheet, in any unit
    };
    struct Entry {
        QString text;
        Qt::Alignment alignment = Qt::AlignLeft;
        int columns = 1;
        CellBg fill = NoBg;
        QString style = {}; ///< CSS; never what a user typed
    };

    ListPages(Printout &printout, QString title, QList<Column> columns, bool frames);

    static constexpr int usualRows = 500;
    int rowsInFile = usualRows;

    /// Begins a sheet with `header`, and under it in small print which rows these are. Ends the sheet before it.
    void begin(const Html &header, const QString &shownRows);
    void goOn(int files); ///< in place of `begin`, with a list of which so many files are written
    /// `withPrevious`: no other file begins with this row.
    void row(const QList<Entry> &entries, bool withPrevious = false);
    void end(const Html &footer = {});

private:
    void beginFile(const Html &above);

    Printout &m_printout;
    QString m_title;
    QList<Column> m_columns;
    bool m_frames;
    std::optional<Page> m_page;
    int m_files = 0;
    int m_rows = 0; ///< in this file
};

/// A list that may be long: its first rows are there at once, the others are written while somebody looks at them.
struct GradualList {
    QString title;
    QList<ListPages::Column> columns;
    Html header;
    size_t rows = 0;
    /// Writes one row, with sums that follow it; after the last one it is called once more, for those of the whole.
    /// What it adds up it keeps by value: it can begin anew.
    std::function<void(ListPages &pages, size_t row)> write;

    void putInto(Printout &printout) const;
};
