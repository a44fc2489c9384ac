/*
 * Lays a list out as HTML tables spread over several files. Rows are either stored and measured by
 * ListRows, through row(), or only numbered through rowLater() and fetched by a callback. A list
 * is opened by begin and closed by end, which cuts it into files at full sheets, by heights
 * measured on trial pages, and hands the printout a closure for each file that writes its text.
 * Columns may widen with each stored row, so their final widths are known only at the end.
 */
#include "print/listpages.h"

#include "base/errors.h"
#include "core/progress.h"
#include "html/htmlpage.h"
#include <cmath>

namespace {

constexpr StyleRule plainRows[] = {
    {".name", "font-weight bold; border-bottom black solid 1px"},
    {".cell", "border-bottom C solid 1px"},
};
constexpr StyleRule framedRows[] = {
    {"TABLE", "border-left C solid 1px"}, // the cells add the other sides
    {".name",
     "font-weight bold; border-top black solid 1px; border-right black solid 1px; border-bottom black solid 1px"},
    {".cell", "border-right C solid 1px; border-bottom C solid 1px"},
};

const char *htmlAlignment(Qt::Alignment alignment)
{
    return alignment & Qt::AlignRight ? "right" : alignment & Qt::AlignHCenter ? "center" : "left";
}

/// An amount stays in one line.
bool isWhole(const ListEntry &entry)
{
    return entry.alignment & Qt::AlignRight && entry.columns == 1;
}

void writeRow(PageText &page, const QList<ListEntry> &entries, bool withPrevious = false)
{
    page.line(withPrevious ? Html("<TR style=\"page-break-before:avoid\">") : Html("<TR>"));
    for (const ListEntry &entry : entries)
        page.cell({.css = "cell",
                   .colspan = entry.columns,
                   .align = htmlAlignment(entry.alignment),
                   .valign = "top",
                   .bg = entry.fill,
                   .style = isWhole(entry) ? "white-space:nowrap;" + entry.style : entry.style},
                  NbspIfEmpty(Html::lines(entry.text)));
    page.line("</TR>");
}

} // namespace

// --- The rows

ListRows::ListRows(const PageSettings &settings, QList<ListColumn> columns) : m_columns(std::move(columns))
{
    // Each column starts with its share of the sheet and needs at least the width of its bold
    // title: widths 1 and 3 on a sheet of 700 give 175 and 525.
    double shares = 0;
    for (const ListColumn &column : m_columns)
        shares += column.width;
    ColumnText titles(settings, 100, ColumnText::Bold);
    for (const ListColumn &column : m_columns)
        m_room.push_back({ColumnText(settings, 100, ColumnText::Normal),
                          ColumnText::sheetWidth(settings) * column.width / std::max(shares, 1.),
                          titles.leastWidth(column.title)});
    arrangeColumns();
}

/// What some columns need beyond their share the others give, each its part.
void ListRows::arrangeColumns()
{
    // Shares of 100, 300 and 200 with least widths of 150, 100 and 150 lack 50 and can spare 250,
    // so each giver yields a fifth of its surplus: 150, 260 and 190. The fraction stops at 1; if
    // the need is greater, the givers fall to their least and the sum exceeds the sheet.
    double wanted = 0, left = 0;
    for (const Room &column : m_room) {
        wanted += std::max(column.least - column.share, 0.);
        left += std::max(column.share - column.least, 0.);
    }
    const double given = left > 0 ? std::min(wanted / left, 1.) : 0;
    for (size_t i = 0; i < m_room.size(); ++i) {
        auto &[text, share, least] = m_room[i];
        const double width = share > least ? share - (share - least) * given : least;
        text.setWidth(width);
        m_columns[qsizetype(i)].width = int(width * 100);
    }
}

int ListRows::linesOf(const QString &text, size_t column)
{
    Room &room = m_room[column];
    const int lines = room.text.lineCount(text);
    if (lines == 1)
        return 1;
    const double least = room.text.leastWidth(text);
    if (least <= room.least)
        return lines;
    // The least width only grows, and each growth may take room from the other columns, so they
    // are arranged anew and the lines counted again.
    room.least = least;
    arrangeColumns();
    return room.text.lineCount(text);
}

constexpr QChar endOfText{0}; // none of the numbers before a text is 0
constexpr size_t rowsInBlock = 500;

void ListRows::add(const QList<ListEntry> &entries)
{
    QString cells;
    int lines = 1;
    size_t column = 0;
    for (const ListEntry &entry : entries) {
        // Each number becomes one character, with 1 added where it can be 0, since a 0 would end
        // the text. For the same reason an entry has to span at least 1 column.
        for (const int look : {int(entry.alignment.toInt()) + 1, entry.columns, entry.fill + 1})
            cells += QChar(look);
        QString text = QString(entry.text).remove(endOfText);
        cells += entry.style + endOfText + text + endOfText;
        // The stored text keeps its blanks; only the measured copy gets no-break ones, to match
        // the nowrap style in writeRow.
        if (isWhole(entry))
            text.replace(u' ', QChar::Nbsp); // for its width
        if (entry.columns == 1 && column < m_room.size())
            lines = std::max(lines, linesOf(text, column));
        column += size_t(entry.columns);
    }
    if (size() % rowsInBlock == 0)
        m_blocks.emplace_back();
    m_blocks.back() += cells.toUtf8();
    m_ends.push_back(int(m_blocks.back().size()));
    m_lines.push_back(quint8(std::min(lines, 255)));
}

QList<ListEntry> ListRows::at(size_t row) const
{
    // An end is an offset within its block of 500 rows: row 500 opens the second block at 0, and
    // row 501 begins where row 500 ends.
    const int begin = row % rowsInBlock > 0 ? m_ends[row - 1] : 0;
    const QByteArrayView cells = QByteArrayView(m_blocks[row / rowsInBlock]).sliced(begin, m_ends[row] - begin);
    const QStringList texts = QString::fromUtf8(cells).split(endOfText);
    QList<ListEntry> entries;
    // The last separator leaves an empty piece: two entries give five, and the loop stops before
    // the fifth.
    for (qsizetype i = 0; i + 1 < texts.size(); i += 2) {
        const QString &look = texts[i];
        entries.append({texts[i + 1], Qt::Alignment(look[0].unicode() - 1), look[1].unicode(),
                        CellBg(look[2].unicode() - 1), look.mid(3)});
    }
    return entries;
}

// --- Their pages

ListPages::ListPages(Printout &printout, QString title, QList<Column> columns, bool frames, Later later)
    : m_printout(printout),
      m_head(std::make_shared<Head>(Head{std::move(title), std::move(columns), frames, printout.settings.colours})),
      m_later(std::move(later))
{
}

PageText ListPages::Head::begin(const Html &above) const
{
    PageText page(colours);
    page.head(title);
    writeStyles(page, frames ? std::span<const StyleRule>(framedRows) : plainRows, {}, "#bcbcbc", false);
    page.body();
    page.line(above);

    int width = 0;
    for (const Column &column : columns)
        width += column.width;
    // Rounded down, so the sum stays within 100%: three equal columns get 33% each, or 33.33% when
    // measured.
    const double exact =
        areMeasured ? 100 : 1; // else what is left over goes to columns that need more than their share
    page.line("<TABLE width=\"100%\" cellspacing=0 cellpadding=2>");
    page.line("<THEAD><TR>"); // stands on every sheet
    for (const Column &column : columns)
        page.cell({.css = "name",
                   .align = "center",
                   .width = QString("%1%").arg(std::floor(100. * exact * column.width / std::max(width, 1)) / exact),
                   .bg = CellBgLight},
                  column.title);
    page.line("</TR></THEAD>");
    return page;
}

void ListPages::begin(const Html &header, const QString &shownRows)
{
    if (m_isOpen)
        end();
    m_isOpen = true;
    m_above = header + "<DIV style=\"font-size:7pt;\">" + NbspIfEmpty(shownRows) + "</DIV>";
}

void ListPages::row(const QList<Entry> &entries, bool withPrevious)
{
    // The store isn't emptied between lists, so its row numbers run on from one to the next.
    if (!m_list)
        m_list = std::make_shared<ListRows>(m_printout.settings, m_head->columns);
    m_list->add(entries);
    rowLater(m_list->size() - 1, withPrevious, m_list->lines(m_list->size() - 1));
}

void ListPages::rowLater(size_t row, bool withPrevious, int lines)
{
    m_rows.push_back({row, lines, withPrevious});
}

/// A page tells them that has as little as possible.
const ListPages::Heights &ListPages::heights()
{
    if (m_heights)
        return *m_heights;
    const PageSettings &settings = m_printout.settings;
    const QMarginsF margins = m_printout.frame.margins(settings);
    const QSizeF paper = QSizeF(210, 297) * (96 / 25.4);
    const QSizeF room = (settings.landscape ? paper.transposed() : paper).shrunkBy(margins);
    const auto height = [&](const Html &above, const QStringList &rows) {
        PageText page = m_head->begin(above);
        for (const QString &text : rows)
            writeRow(page, {{.text = text}});
        page.line("</TABLE>");
        HtmlPage sheet(pageBytes(page.end()), {}, {settings.fontName.toUtf8(), double(settings.fontSize), {}});
        sheet.layOut(room);
        return sheet.height();
    };
    const double one = height({}, {"x"}), two = height({}, {"x", "x"});
    return m_heights.emplace(Heights{.sheet = room.height(),
                                     .above = height(m_above, {"x"}) - one,
                                     .head = one - (two - one),
                                     .row = two - one,
                                     .line = height({}, {"x\nx"}) - one});
}

/// Of the one that begins with the row `first`: where a sheet is full.
size_t ListPages::endOfFile(const std::vector<Row> &rows, size_t first)
{
    const size_t least = first + size_t(rowsInFile);
    // Few enough rows stay in one file, without the cost of measuring.
    if (rows.size() <= least)
        return rows.size();
    const auto &[sheet, above, head, row, line] = heights();
    const auto heightOf = [&](size_t number) { return row + (rows[number].lines - 1) * line; };
    double taken = head + (first == 0 ? above : 0);
    for (size_t next = first; next < rows.size(); ++next) {
        // With a head of 35, rows of 15 and a sheet of 200, eleven rows fit and the twelfth would
        // reach 215. The file may end there only after rowsInFile rows, and not before a row tied
        // to the one above; otherwise the count goes on with a new sheet.
        if (taken + heightOf(next) > sheet) {
            if (next >= least && !rows[next].withPrevious)
                return next;
            taken = head;
            // Tied rows take their predecessors along: if 9 overflows and both 8 and 9 are tied, 8
            // and 7 are added under the new head, then 9.
            for (size_t moved = next; moved > first && rows[moved].withPrevious; --moved)
                taken += heightOf(moved - 1);
        }
        taken += heightOf(next);
    }
    return rows.size();
}

void ListPages::end(const Html &footer)
{
    m_isOpen = false;
    if (m_list) {
        m_later = [list = m_list](size_t row) { return list->at(row); };
        // The measured widths are final only now, so the pages get a new head; files of an earlier
        // list keep the one they captured.
        m_head = std::make_shared<Head>(Head{m_head->title, m_list->columns(), m_head->frames, m_head->colours, true});
    }
    const auto rows = std::make_shared<const std::vector<Row>>(std::exchange(m_rows, {}));
    size_t first = 0;
    // Runs at least once, so a list without rows still gives a page with its head and footer.
    do {
        const size_t end = endOfFile(*rows, first);
        // Captured by value, as first changes in the loop while the closure lives on. What stands
        // above goes to the first file and the footer to the last.
        const auto text = [=, head = m_head, entriesOf = m_later, above = first == 0 ? m_above : Html(),
                           below = end == rows->size() ? footer : Html()] {
            PageText page = head->begin(above);
            for (size_t row = first; row < end; ++row)
                writeRow(page, entriesOf((*rows)[row].number), (*rows)[row].withPrevious);
            page.line(Html("</TABLE>") + below);
            return page.end();
        };
        m_printout.addLater("_li", 1, ++m_files, plainText(Html(m_head->title).text()), text);
        first = end;
    } while (first < rows->size());
}

void addList(Printout &printout, const QString &title, const QList<ListColumn> &columns, const Html &header,
             size_t rows, const std::function<void(ListPages &pages, size_t row)> &write)
{
    ListPages pages(printout, title, columns, true);
    pages.begin(header, {});
    Progress progress(ListPages::usualRows, int(rows), printout.name(), "Przygotowanie");
    // One call more than there are rows: write also gets the number past the last row, and for an
    // empty list that is its only call.
    for (size_t row = 0; row <= rows; ++row) {
        if (progress.broken())
            throw AbortError();
        write(pages, row);
        progress.step();
    }
    pages.end();
}
