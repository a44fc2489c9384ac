#pragma once

#include "print/page.h"
#include <functional>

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

    /// The entries of a row by its number, for lists whose files are only written when somebody turns to them. What it
    /// needs it keeps by itself.
    using Later = std::function<QList<Entry>(size_t row)>;

    ListPages(Printout &printout, QString title, QList<Column> columns, bool frames, Later later = {});

    static constexpr int usualRows = 500;
    int rowsInFile = usualRows;
    static int mostOnSheet(const PageSettings &settings); ///< more rows than a sheet holds

    /// Begins a sheet with `header`, and under it in small print which rows these are. Ends the sheet before it.
    void begin(const Html &header, const QString &shownRows);
    void goOn(int files); ///< in place of `begin`, with a list of which so many files are written
    /// `withPrevious`: no other file begins with this row.
    void row(QList<Entry> entries, bool withPrevious = false);
    void rowLater(size_t row, bool withPrevious = false);
    void end(const Html &footer = {});

private:
    /// What all files of the list begin with.
    struct Head {
        QString title;
        QList<Column> columns;
        bool frames;
        PageColours colours;

        PageText begin(const Html &above) const;
    };
    Printout &m_printout;
    const std::shared_ptr<const Head> m_head;
    const Later m_later;
    Html m_above; ///< the list, in this file
    std::vector<size_t> m_rows; ///< in it
    std::vector<QList<Entry>> m_entries; ///< of these, where they aren't asked for later
    bool m_isOpen = false;
    int m_files = 0;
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
