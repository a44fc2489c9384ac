#include "print/windows/gridlist.h"

#include "base/files.h"
#include "core/progress.h"
#include "core/qztable.h"
#include "print/listpages.h"
#include "ui/dialogs/listtitle.h"
#include "ui/files/exportfile.h"
#include "ui/windows/gridwindow.h"
#include <QHeaderView>

namespace {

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

/// `rowsInFile` begins another page file; the header stands in the first.
Printout makeList(const GridWindow &window, const ListPrint &print, int rowsInFile)
{
    const DataGrid &grid = window.grid();
    Printout printout(761, {.landscape = !print.portrait, .fontSize = 8});
    printout.settings.landscape = !print.portrait; // asked for each list, whatever was kept of the last one
    const QList<int> columns = shownColumns(grid);
    QList<ListPages::Column> titles;
    for (const int column : columns)
        titles.append({grid.model()->headerData(column, Qt::Horizontal).toString(), grid.columnWidth(column)});
    ListPages pages(printout, print.title.join(u' '), titles, print.frames);
    pages.rowsInFile = rowsInFile;
    pages.begin(Html::markup(print.header()), window.ShownRows());

    const int rows = grid.model()->rowCount();
    Progress progress(ListPages::usualRows, rows, "Przygotowanie wydruku", "Przygotowanie");
    for (int row = 0; row < rows && !progress.broken(); ++row) {
        QList<ListPages::Entry> entries;
        for (const int column : columns) {
            const CellPaint cell = grid.cell(grid.model()->index(row, column));
            entries.append({cell.text, cell.alignment});
        }
        pages.row(entries);
        progress.step();
    }
    pages.end();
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
        ShowPrintout(makeList(window, *print, ListPages::usualRows));
}

void ExportGridHtml(GridWindow &window)
{
    ExportFileDialog(window, "Eksport danych do pliku HTML", "HTM", [&](const ExportFileDialog::Step &) {
        const int all = window.dataset()->recordCount();
        return readFile(makeList(window, {.title = {window.windowTitle()}, .frames = true}, all).firstFile());
    }).exec();
}
