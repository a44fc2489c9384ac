#pragma once

#include "print/columntext.h"
#include "print/page.h"
#include <functional>

struct ListColumn {
    QString title;
    int width = 0; ///< its share of the sheet, in any unit
};
struct ListEntry {
    QString text;
    Qt::Alignment alignment = Qt::AlignLeft;
    int columns = 1;
    CellBg fill = NoBg;
    QString style = {}; ///< CSS; never what a user typed
};

/// The rows of a list, however many, with how many lines of text each takes on paper.
class ListRows {
public:
    ListRows(const PageSettings &settings, QList<ListColumn> columns);

    /// With their widths in hundredths of a pixel: those are wider that wouldn't hold a word.
    const QList<ListColumn> &columns() const { return m_columns; }

    size_t size() const { return m_ends.size(); }
    void add(const QList<ListEntry> &entries);
    QList<ListEntry> at(size_t row) const;
    int lines(size_t row) const { return m_lines[row]; }

private:
    struct Room {
        ColumnText text;
        double share, least; ///< in pixels
    };
    int linesOf(const QString &text, size_t column);
    void arrangeColumns();

    QList<ListColumn> m_columns;
    std::vector<Room> m_room; ///< of each column
    std::vector<QByteArray> m_blocks; ///< the cells of many rows in one piece of memory
    std::vector<int> m_ends; ///< of each row in its block
    std::vector<quint8> m_lines;
};

/// Rows in columns as the pages of a printout: lists of windows and statements. The titles of the columns stand on
/// every sheet, and a long list goes on in further files, because a long page takes too much memory. These end where a
/// sheet is full, and are written when somebody turns to them.
///
///     ListPages pages(printout, "BANKI", {{"Nazwa", 300}}, false);
///     pages.begin(header);
///     pages.row({{.text = name}});
///     pages.end();
class ListPages {
public:
    using Column = ListColumn;
    using Entry = ListEntry;
    /// The entries of a row by its number, for lists that have their rows elsewhere. What it needs it keeps by itself.
    using Later = std::function<QList<Entry>(size_t row)>;

    ListPages(Printout &printout, QString title, QList<Column> columns, bool frames, Later later = {});

    static constexpr int usualRows = 500;
    int rowsInFile = usualRows; ///< before another one begins with the next sheet

    /// Begins a sheet with `header`, and under it in small print which rows these are. Ends the sheet before it.
    void begin(const Html &header, const QString &shownRows);
    /// `withPrevious`: no sheet begins with this row.
    void row(const QList<Entry> &entries, bool withPrevious = false);
    void rowLater(size_t row, bool withPrevious = false, int lines = 1);
    void end(const Html &footer = {});

private:
    struct Row {
        size_t number;
        int lines;
        bool withPrevious;
    };
    /// What all files of the list begin with.
    struct Head {
        QString title;
        QList<Column> columns;
        bool frames;
        PageColours colours;
        bool areMeasured = false; ///< the columns, by `ListRows`

        PageText begin(const Html &above) const;
    };
    /// How much of a sheet they take, in pixels.
    struct Heights {
        double sheet, above, head, row, line;
    };
    const Heights &heights();
    size_t endOfFile(const std::vector<Row> &rows, size_t first);

    Printout &m_printout;
    std::shared_ptr<const Head> m_head;
    std::shared_ptr<ListRows> m_list; ///< what `row` was given, unless `m_later` is asked for it
    Later m_later;
    Html m_above; ///< the list
    std::vector<Row> m_rows; ///< since it began
    std::optional<Heights> m_heights;
    bool m_isOpen = false;
    int m_files = 0;
};

/// A list that is added up while it is written. `write` adds one row, with sums that follow it; after the last one it
/// is called once more, for those of the whole. Throws an `AbortError` where the user breaks it off: half a sum is
/// none.
void addList(Printout &printout, const QString &title, const QList<ListColumn> &columns, const Html &header,
             size_t rows, const std::function<void(ListPages &pages, size_t row)> &write);
