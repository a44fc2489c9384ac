#include "print/listpages.h"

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
