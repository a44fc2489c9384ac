/*
 * Builds the HTML of a form table as text lines. The methods for headings, values, sections and
 * commands append to m_rows in the order of the calls, so the calls have to follow the printed
 * form from top to bottom. A row is kept as data until rows() or lines() runs, because the border
 * of a cell depends on its place in the row and on whether its row is the last one. rows() then
 * turns each kept row into a TR with one line per cell from cellLine(), and lines() adds the style
 * sheet, the column widths and the TABLE tags around it.
 */
#include "assets/forms/formtable.h"

#include <algorithm>

static QString inDiv(const char *css, const QString &text)
{
    // Both texts go in with one arg() call, so a "%1" or "%2" inside text stays as it is; two
    // calls in a row could replace it.
    return QString("<DIV class=\"%1\">%2</DIV>").arg(css, text);
}

static QString heading(const QString &text)
{
    return inDiv("Naglowek", "#SON#" + text + "#SOF#");
}

static QString bold(const QString &text)
{
    return inDiv("Wartosc", "#AON#" + text + "#AOF#");
}

// These are marks of the layout, not colours: cellLine() writes them bare among the attributes of
// the TD, so what replaces them has to be an attribute.
static const QString light = "#bgJasny#", shaded = "#bgPośredni#", white = "#_bgBiały#";

AssetFormTable::AssetFormTable(const QList<int> &widths) : m_widths(widths)
{
}

void AssetFormTable::add(QList<Placed> cells, bool begins)
{
    m_rows.append({.cells = std::move(cells), .begins = begins});
}

void AssetFormTable::header(const QString &title, const QString &code, int firmColumns, const QList<Cell> &cells,
                            int codeColumns, const QString &underCode)
{
    // The title spans as many columns as the cells under it. For WT they take 2 + 1, so with 2
    // columns for the firm and 1 for the code the row has 6, the widths given and the last column.
    int columns = 0;
    for (const Cell &cell : cells)
        columns += cell.columns;
    const QString large = "<FONT style=\"font-size:xx-large\"><B>" + code + "</B></FONT>";
    // Firm and code span three rows: this one with the title, and the two below with names and
    // values.
    add({{bold("#F_Pełna_nazwa#"), white, firmColumns, 3, 0, "center"},
         {title, white, columns, 1, 50, "center"},
         {large + (underCode.isEmpty() ? QString() : "<BR>" + heading(underCode)), shaded, codeColumns, 3, 0,
          "center"}},
        true);
    // Inside rows get no thick side lines, as their first and last cells touch the firm's and the
    // code's cell and not the frame.
    Row names{.begins = true, .inside = true}, values{.inside = true};
    for (const Cell &cell : cells) {
        names.cells.append({heading(cell.heading), light, cell.columns});
        values.cells.append({bold(cell.value), white, cell.columns, 1, 50, "center"});
    }
    m_rows << names << values;
}

void AssetFormTable::fields(const QList<Cell> &cells, int height)
{
    headings(cells);
    QList<Placed> values;
    // A cell without an align of its own is centred; texts() sets left, which together with a
    // height also puts the text at the top.
    for (const Cell &cell : cells)
        values.append({bold(cell.value), white, cell.columns, 1, height, cell.align.isEmpty() ? "center" : cell.align});
    add(values, false);
}

void AssetFormTable::texts(const QList<Cell> &cells, int height)
{
    headings(cells);
    QList<Placed> values;
    for (const Cell &cell : cells)
        values.append({inDiv("Wartosc", "#SON#" + cell.value + "#SOF#"), white, cell.columns, 1, height, "left"});
    add(values, false);
}

void AssetFormTable::signatures(const QList<Cell> &cells)
{
    headings(cells);
    QList<Placed> room;
    for (const Cell &cell : cells)
        room.append({bold("&nbsp;"), white, cell.columns, 1, 70});
    add(room, false);
}

void AssetFormTable::section(const QString &title)
{
    // The widths leave out the last column, hence the 1 added to span them all.
    add({{heading(title), shaded, int(m_widths.size()) + 1, 1, 0, "center"}}, true);
}

void AssetFormTable::headings(const QList<Cell> &cells)
{
    QList<Placed> placed;
    for (const Cell &cell : cells)
        placed.append({heading(cell.heading), light, cell.columns});
    add(placed, true);
}

void AssetFormTable::entries(const QList<Cell> &cells)
{
    QList<Placed> placed;
    for (const Cell &cell : cells)
        placed.append({inDiv("Naglowek", "#SON#" + cell.value + "#SOF#"), white, cell.columns, 1, 0, cell.align});
    add(placed, false);
}

void AssetFormTable::command(const QString &line)
{
    m_rows.append({.command = line});
}

void AssetFormTable::perTrack(const QString &condition, const std::function<void(const QString &end)> &block)
{
    // Both tracks go into the layout, and the condition stays in it as text to be decided when the
    // form is filled. The block therefore runs twice, and has to add its rows to this same form.
    section("#IF " + condition + "#Amortyzacja bilansowa#ELSE#Amortyzacja#ENDIF#");
    block({});
    command("#IF " + condition + '#');
    section("Amortyzacja podatkowa");
    block("_P");
    command("#ENDIF#");
}

/// Thin lines between cells, thick ones around the form and above its parts.
QString AssetFormTable::cellLine(const Row &row, qsizetype cell, bool last) const
{
    const Placed &placed = row.cells[cell];
    // An attribute at its default is left out, to keep the line short for those who edit it.
    const auto attribute = [](const char *name, int value, int byDefault) {
        return value == byDefault ? QString() : QString(" %1=%2").arg(name).arg(value);
    };
    QStringList thick;
    if (row.begins)
        thick << "border-top-width:3px";
    if (cell == 0 && !row.inside)
        thick << "border-left-width:3px";
    const bool atRight = cell == row.cells.size() - 1 && !row.inside;
    if (atRight)
        thick << "border-right-width:3px";
    if (last)
        thick << "border-bottom-width:3px";
    // The classes draw thin lines at the left and top. The right cell of a row and the cells of
    // the last row close the other sides, so that neighbours don't draw a line twice. The style
    // added below overrides these widths where the line is thick.
    QString tag = QString("<TD class=\"%1\"").arg(atRight ? (last ? "styl" : "stylLTR") : last ? "stylBLT" : "stylLT");
    tag += attribute("colspan", placed.columns, 1) + attribute("rowspan", placed.rows, 1)
        + attribute("height", placed.height, 0);
    if (!placed.align.isEmpty())
        tag += " align=" + placed.align + (placed.align == "left" && placed.height > 0 ? " valign=top" : "");
    if (!thick.isEmpty())
        tag += " style=\"" + thick.join("; ") + '"';
    return "    " + tag + ' ' + placed.fill + '>' + placed.markup + "</TD>";
}

QStringList AssetFormTable::rows(bool toEnd) const
{
    const auto isRow = [](const Row &row) { return row.command.isEmpty(); };
    // The last real row gets the bottom line even if commands follow it. For row, row, command,
    // base() points at index 2, which gives 1; without any row the result is -1 and matches no
    // index.
    const qsizetype last = std::find_if(m_rows.rbegin(), m_rows.rend(), isRow).base() - m_rows.begin() - 1;
    QStringList lines;
    for (qsizetype i = 0; i < m_rows.size(); ++i) {
        const Row &row = m_rows[i];
        if (!isRow(row)) {
            lines << "  " + row.command;
            continue;
        }
        lines << "  <TR>";
        for (qsizetype cell = 0; cell < row.cells.size(); ++cell)
            lines << cellLine(row, cell, toEnd && i == last);
        lines << "  </TR>";
    }
    return lines;
}

QStringList AssetFormTable::lines() const
{
    // The first table row has empty cells that just fix the widths; the last of them has none and
    // takes what is left.
    QStringList lines{R"(<STYLE type="text/css">)",
                      "  .Naglowek { margin-left: 2px; margin-right: 2px }",
                      "  .Wartosc { margin: 5px }",
                      "  .stylLT, .stylLTR, .stylBLT, .styl { border: 0px solid #_KolorRamki# }",
                      "  .stylLT { border-left-width: 1px; border-top-width: 1px }",
                      "  .stylLTR { border-left-width: 1px; border-top-width: 1px; border-right-width: 1px }",
                      "  .stylBLT { border-left-width: 1px; border-top-width: 1px; border-bottom-width: 1px }",
                      "  .styl { border-width: 1px }",
                      "</STYLE>",
                      R"(<TABLE width="100%" cellspacing=0 cellpadding=0>)",
                      "  <TR>"};
    for (const int width : m_widths)
        lines << QString("    <TD width=\"%1%\"></TD>").arg(width);
    return lines << "    <TD></TD>"
                 << "  </TR>" << rows(true) << "</TABLE>";
}
