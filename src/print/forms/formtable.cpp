#include "print/forms/formtable.h"

#include "base/errors.h"
#include "print/formpieces.h"
#include <set>

void FormTable::row(std::vector<FormCell> cells)
{
    std::vector<Placed> placed;
    std::map<int, Above> above;
    int at = 0;
    const auto skipCellsFromAbove = [&] {
        for (auto it = m_above.find(at); it != m_above.end(); it = m_above.find(at)) {
            at = it->second.to;
            if (it->second.rows > 1)
                above[it->first] = {at, it->second.rows - 1};
        }
    };
    for (FormCell &cell : cells) {
        skipCellsFromAbove();
        if (cell.to <= at)
            throw Error("A form's cell ends at " + QString::number(cell.to) + "% but begins at " + QString::number(at));
        if (cell.look.rowspan > 1)
            above[at] = {cell.to, cell.look.rowspan - 1};
        placed.push_back({at, std::move(cell)});
        at = placed.back().cell.to;
    }
    skipCellsFromAbove();
    if (at != 100)
        throw Error("A form's row fills " + QString::number(at) + "% of the width");
    m_above = std::move(above);
    m_rows.push_back(std::move(placed));
}

void FormTable::write(Page &page, const QString &width, const char *align)
{
    std::set<int> edges = {0};
    for (const auto &row : m_rows)
        for (const Placed &p : row)
            edges.insert(p.cell.to);

    page.line(Html::markup("<TABLE width=\"" + width + "\" frame=\"void\" cellspacing=0 cellpadding=0"
                           + (*align ? " align=\"" + QString(align) + "\">" : ">")));
    page.line("  <TR>");
    for (auto edge = std::next(edges.begin()); edge != edges.end(); ++edge)
        page.cell({.css = "stylP", .width = QString::number(*edge - *std::prev(edge)) + '%'}, {});
    for (const auto &row : m_rows) {
        page.line("  </TR><TR>");
        for (const Placed &p : row) {
            Cell look = p.cell.look;
            look.colspan = int(std::distance(edges.find(p.from), edges.find(p.cell.to)));
            if (p.cell.label.isEmpty()) {
                page.cell(look, p.cell.content);
                continue;
            }
            const int height = std::exchange(look.height, {}).toInt();
            page.line(Html("    ") + page.tag(look));
            if (p.cell.css)
                WriteLabelValueBox(page, p.cell.label, height, p.cell.content, p.cell.css);
            else
                WriteLabelValueBoxCentered(page, p.cell.label, height, p.cell.content);
            page.line("    </TD>");
        }
    }
    page.line("  </TR>");
    page.line("</TABLE>");
    m_rows.clear();
    m_above.clear();
}
