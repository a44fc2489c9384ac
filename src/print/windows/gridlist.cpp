#include "print/windows/gridlist.h"

#include "base/files.h"
#include "core/progress.h"
#include "core/qztable.h"
#include "print/page.h"
#include "ui/exportfile.h"
#include "ui/gridwindow.h"
#include "ui/listtitle.h"
#include <QHeaderView>

namespace {

constexpr int rowsInPage = 500; // a longer page takes too much memory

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

/// The columns that show, from left to right.
QList<int> shownColumns(const DataGrid &grid)
{
    const QHeaderView &header = *grid.horizontalHeader();
    QList<int> columns;
    for (int place = 0; place < header.count(); ++place)
        if (const int column = header.logicalIndex(place); !header.isSectionHidden(column))
            columns += column;
    return columns;
}

const char *htmlAlignment(Qt::Alignment alignment)
{
    return alignment & Qt::AlignRight ? "right" : alignment & Qt::AlignHCenter ? "center" : "left";
}

void writeNames(Page &page, const DataGrid &grid, const QList<int> &columns)
{
    int width = 0;
    for (const int column : columns)
        width += grid.columnWidth(column);
    page.line("<THEAD><TR>"); // stands on every sheet
    for (const int column : columns)
        page.cell({.css = "name",
                   .align = "center",
                   .width = QString("%1%").arg(100 * grid.columnWidth(column) / std::max(width, 1)),
                   .bg = CellBgLight},
                  grid.model()->headerData(column, Qt::Horizontal).toString());
    page.line("</TR></THEAD>");
}

void writeRow(Page &page, const DataGrid &grid, const QList<int> &columns, int row)
{
    page.line("<TR>");
    for (const int column : columns) {
        const CellPaint cell = grid.cell(grid.model()->index(row, column));
        page.cell({.css = "cell", .align = htmlAlignment(cell.alignment), .valign = "top"},
                  NbspIfEmpty(Html::lines(cell.text)));
    }
    page.line("</TR>");
}

/// `rowsInFile` begins another page file; the header stands in the first.
Printout makeList(const GridWindow &window, const ListPrint &print, int rowsInFile)
{
    const DataGrid &grid = window.grid();
    Printout printout(761, {.landscape = !print.portrait, .fontSize = 8});
    printout.settings.landscape = !print.portrait; // asked for each list, whatever was kept of the last one
    const QList<int> columns = shownColumns(grid);
    const int rows = grid.model()->rowCount();
    Progress progress(rowsInPage, rows, "Przygotowanie wydruku", "Przygotowanie");
    for (int row = 0, file = 1; file == 1 || (row < rows && !progress.broken()); ++file) {
        Page page(printout, "_li", 1, file);
        page.head(print.title.join(u' '));
        writeStyles(page, print.frames ? std::span<const StyleRule>(framedRows) : plainRows, {}, "#bcbcbc", false);
        page.body();
        if (file == 1) {
            page.line(Html::markup(print.header()));
            page.line(Html("<DIV style=\"font-size:7pt;\">") + NbspIfEmpty(window.ShownRows()) + "</DIV>");
        }
        page.line("<TABLE width=\"100%\" cellspacing=0 cellpadding=2>");
        writeNames(page, grid, columns);
        for (const int end = rows - row > rowsInFile ? row + rowsInFile : rows; row < end && !progress.broken();
             ++row) {
            writeRow(page, grid, columns, row);
            progress.step();
        }
        page.line("</TABLE>");
        page.save();
    }
    return printout;
}

} // namespace

void PrintGridList(GridWindow &window)
{
    if (!window.grid().dataset())
        return;
    const auto *table = dynamic_cast<const QzTable *>(window.dataset());
    const auto print = askListPrint({.title = {window.windowTitle()}}, table ? table->tableName() : QString(), &window);
    if (print)
        ShowPrintout(makeList(window, *print, rowsInPage));
}

void ExportGridHtml(GridWindow &window)
{
    ExportFileDialog(window, "Eksport danych do pliku HTML", "HTM", [&](const ExportFileDialog::Step &) {
        const int all = window.dataset()->recordCount();
        return readFile(makeList(window, {.title = {window.windowTitle()}, .frames = true}, all).firstFile());
    }).exec();
}
