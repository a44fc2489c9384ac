#include "print/listpages.h"

#include "base/errors.h"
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

void writeRow(PageText &page, const QList<ListPages::Entry> &entries)
{
    page.line("<TR>");
    for (const ListPages::Entry &entry : entries)
        page.cell({.css = "cell",
                   .colspan = entry.columns,
                   .align = htmlAlignment(entry.alignment),
                   .valign = "top",
                   .bg = entry.fill,
                   .style = entry.style},
                  NbspIfEmpty(Html::lines(entry.text)));
    page.line("</TR>");
}

} // namespace

ListPages::ListPages(Printout &printout, QString title, QList<Column> columns, bool frames, Later later)
    : m_printout(printout),
      m_head(std::make_shared<Head>(Head{std::move(title), std::move(columns), frames, printout.settings.colours})),
      m_later(std::move(later))
{
}

int ListPages::mostOnSheet(const PageSettings &settings)
{
    const double row = settings.fontSize * 96 / 72. * 1.15 + 4; // pixels, with the room around its text
    return int((settings.landscape ? 794 : 1123) / row) + 1;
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
    page.line("<TABLE width=\"100%\" cellspacing=0 cellpadding=2>");
    page.line("<THEAD><TR>"); // stands on every sheet
    for (const Column &column : columns)
        page.cell({.css = "name",
                   .align = "center",
                   .width = QString("%1%").arg(100 * column.width / std::max(width, 1)),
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

void ListPages::goOn(int files)
{
    m_files = files;
    m_isOpen = true;
}

void ListPages::row(QList<Entry> entries, bool withPrevious)
{
    rowLater(0, withPrevious);
    m_rows.back() = m_entries.size();
    m_entries.push_back(std::move(entries));
}

void ListPages::rowLater(size_t row, bool withPrevious)
{
    if (int(m_rows.size()) >= rowsInFile && !withPrevious) {
        end();
        m_isOpen = true;
    }
    m_rows.push_back(row);
}

void ListPages::end(const Html &footer)
{
    const auto text = [head = m_head, above = std::exchange(m_above, {}), rows = std::exchange(m_rows, {}),
                       footer](const Later &entriesOf) {
        PageText page = head->begin(above);
        for (const size_t row : rows)
            writeRow(page, entriesOf(row));
        page.line(Html("</TABLE>") + footer);
        return page.end();
    };
    m_isOpen = false;
    m_printout.addLater("_li", 1, ++m_files, plainText(Html(m_head->title).text()),
                        [text, later = m_later] { return text(later); });
    if (m_later)
        return;
    PrintoutPage &page = m_printout.document(1).pages.back();
    writePageFile(page.file, text([this](size_t row) { return m_entries[row]; }));
    page.text = {};
    m_entries.clear();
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
