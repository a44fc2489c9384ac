#include "base/errors.h"
#include "print/forms/formpage.h"
#include "print/forms/formpage_p.h"
#include <algorithm>

namespace {

constexpr int narrow = 12; ///< percent; amounts above a million need smaller type there

const char *linesUntil(int end)
{
    return end == 100 ? "stylLTR" : "stylLT";
}

Html withId(const char *id, const Html &text)
{
    return Html::markup("<DIV id=\"" + QString(id) + "\">") + text + "</DIV>";
}

} // namespace

void FormPage::grid(std::vector<int> columnEnds)
{
    m_grid = std::move(columnEnds);
    m_reached.clear();
    m_asideRows = 0;
}

std::vector<int> FormPage::openColumns()
{
    std::vector<int> open;
    for (const int end : m_grid)
        if (int &rows = m_reached[end]; rows > 0)
            --rows;
        else
            open.push_back(end);
    return open;
}

void FormPage::titles(const std::vector<GridTitle> &titles)
{
    const std::vector<int> open = openColumns();
    std::vector<FormCell> cells;
    size_t column = 0;
    for (const GridTitle &title : titles) {
        const size_t first = std::exchange(column, column + size_t(title.columns));
        if (column > open.size())
            throw Error("The grid has no column for \"" + plainText(title.text.text()) + '"');
        for (size_t i = first; i < column; ++i)
            m_reached[open[i]] = title.rows - 1;
        const int end = open[column - 1];
        cells.push_back(shaded(end, linesUntil(end), withId("IdCNagGlow", fill(title.text))));
        cells.back().look.align = "center";
        cells.back().look.rowspan = title.rows;
    }
    row(std::move(cells));
}

void FormPage::units(const std::vector<Html> &units)
{
    std::vector<FormCell> cells;
    for (const int end : openColumns())
        cells.push_back(
            unitCell(end, units[std::min(cells.size(), units.size() - 1)], end == 100 ? "stylLR" : "stylL"));
    row(std::move(cells));
}

void FormPage::letters()
{
    std::vector<FormCell> cells;
    for (const int end : openColumns()) {
        const Html letter = Html::markup(QChar(u'a' + int(cells.size())));
        cells.push_back(shaded(end, linesUntil(end), withId("IdCNagPod", letter)));
        cells.back().look.align = "center";
    }
    row(std::move(cells));
}

void FormPage::gridRow(const Html &label, const QString &boxes)
{
    const NextRow next = takeNext();
    std::vector<FormCell> cells;
    bool any = false;
    for (const QString &name : boxNames(boxes)) {
        const QByteArray box = name == "-" ? QByteArray() : name.toUtf8();
        any = any || has(box);
        cells.push_back(amountBox(0, box, "", next));
    }
    if (!any)
        return;
    cells.back().look.style = frameStyle(next.heavy);
    gridCells(label, std::move(cells));
}

void FormPage::gridAside(const Html &content, int rows)
{
    m_aside = content;
    m_asideRows = rows;
}

void FormPage::gridCells(const Html &label, std::vector<FormCell> cells)
{
    const std::vector<int> open = openColumns();
    if (const int rows = std::exchange(m_asideRows, 0)) {
        cells.push_back({.look = {.rowspan = rows, .align = "center", .bg = CellBgLight}, .content = m_aside});
        m_reached[open.back()] = rows - 1;
    }
    if (cells.size() < open.size()) {
        cells.insert(cells.begin(), shaded(0, "", div("NaglowekItem", fill(label))));
        cells.front().look.valign = "top";
    }
    if (cells.size() != open.size())
        throw Error(QString("A row of %1 boxes stands in a grid of %2 columns").arg(cells.size()).arg(open.size()));
    for (size_t i = 0; i < cells.size(); ++i) {
        cells[i].to = open[i];
        cells[i].look.css = linesUntil(open[i]);
        const auto column = std::ranges::find(m_grid, open[i]);
        if (column != m_grid.begin() && *column - *std::prev(column) < narrow)
            cells[i].css = "WartoscT";
    }
    row(std::move(cells));
}
