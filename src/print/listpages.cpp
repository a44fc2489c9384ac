#include "print/listpages.h"

#include "core/opendatabase.h"
#include <QFile>
#include <limits>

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

} // namespace

ListPages::ListPages(Printout &printout, QString title, QList<Column> columns, bool frames)
    : m_printout(printout), m_title(std::move(title)), m_columns(std::move(columns)), m_frames(frames)
{
}

void ListPages::begin(const Html &header, const QString &shownRows)
{
    beginFile(header + "<DIV style=\"font-size:7pt;\">" + NbspIfEmpty(shownRows) + "</DIV>");
}

void ListPages::goOn(int files)
{
    m_files = files;
    beginFile({});
}

void ListPages::beginFile(const Html &above)
{
    if (m_page)
        end();
    Page &page = m_page.emplace(m_printout, "_li", 1, ++m_files);
    m_rows = 0;
    page.head(m_title);
    writeStyles(page, m_frames ? std::span<const StyleRule>(framedRows) : plainRows, {}, "#bcbcbc", false);
    page.body();
    page.line(above);

    int width = 0;
    for (const Column &column : m_columns)
        width += column.width;
    page.line("<TABLE width=\"100%\" cellspacing=0 cellpadding=2>");
    page.line("<THEAD><TR>"); // stands on every sheet
    for (const Column &column : m_columns)
        page.cell({.css = "name",
                   .align = "center",
                   .width = QString("%1%").arg(100 * column.width / std::max(width, 1)),
                   .bg = CellBgLight},
                  column.title);
    page.line("</TR></THEAD>");
}

void ListPages::row(const QList<Entry> &entries, bool withPrevious)
{
    if (m_rows >= rowsInFile && !withPrevious)
        beginFile({});
    ++m_rows;
    m_page->line("<TR>");
    for (const Entry &entry : entries)
        m_page->cell({.css = "cell",
                      .colspan = entry.columns,
                      .align = htmlAlignment(entry.alignment),
                      .valign = "top",
                      .bg = entry.fill,
                      .style = entry.style},
                     NbspIfEmpty(Html::lines(entry.text)));
    m_page->line("</TR>");
}

void ListPages::end(const Html &footer)
{
    m_page->line(Html("</TABLE>") + footer);
    m_page->save();
    m_page.reset();
}

// --- Long ones

namespace {

/// Writes the rows of a list into a printout, one part after the other.
class GradualWriting {
public:
    explicit GradualWriting(const GradualList &list) : m_list(list), m_folder(database().firmFolder()) { }

    bool isWhole() const { return m_next > m_list.rows; }
    void write(Printout &printout, size_t rows)
    {
        ListPages pages(printout, m_list.title, m_list.columns, true);
        pages.rowsInFile = std::numeric_limits<int>::max();
        if (m_next == 0)
            pages.begin(m_list.header, {});
        else
            pages.goOn(int(printout.document(1).pages.size()));
        for (const size_t behind = std::min(m_next + rows, m_list.rows + 1); m_next < behind; ++m_next)
            m_list.write(pages, m_next);
        pages.end();
    }
    /// `Printout::rest`: the pages take the place of the first one when all are there.
    bool operator()(Printout &printout, ReadOn extent)
    {
        if (database().firmFolder() != m_folder)
            throw AbortError();
        std::vector<PrintoutPage> &shown = printout.document(1).pages;
        shown.swap(m_pages);
        do
            write(printout, ListPages::usualRows);
        while (extent == ReadOn::ToTheEnd && !isWhole());
        if (isWhole())
            return false;
        shown.swap(m_pages);
        return true;
    }

private:
    GradualList m_list;
    QString m_folder; ///< the firm's
    size_t m_next = 0;
    std::vector<PrintoutPage> m_pages;
};

} // namespace

void GradualList::putInto(Printout &printout) const
{
    constexpr size_t onFirstSheet = 80; // at least
    GradualWriting first(*this);
    first.write(printout, rows > 2 * onFirstSheet ? onFirstSheet : rows + 1);
    if (first.isWhole())
        return;
    QString &file = printout.document(1).pages.front().file; // the whole list has another one of that name
    const QString shown = printout.pageFile("_first", 1, 1);
    QFile::rename(file, shown);
    file = shown;
    printout.rest = GradualWriting(*this);
}
