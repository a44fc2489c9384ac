/*
 * Turns the rows of a grid window into a printout, either for the preview or as one HTML file.
 * Both ways go through makeList, which asks the grid for its columns and cell texts, the dataset
 * for its number of rows, and hands them to ListPages row by row. The callers differ in how many
 * rows fit a file and in the callback: the preview's may end the list early, the export's never
 * does.
 */
#include "print/windows/gridlist.h"

#include "base/files.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "core/qztable.h"
#include "engine/readtogether.h"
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
    // Places are counted as they stand on the screen and logicalIndex gives the model's column, so
    // a column 2 that was dragged to the front comes first.
    for (int place = 0; place < header.count(); ++place)
        if (const int column = header.logicalIndex(place); !header.isSectionHidden(column))
            columns += column;
    return columns;
}

/// The rows of a grid as they stand there, as long as `goOn` allows after each.
Printout makeList(const GridWindow &window, const ListPrint &print, int rowsInFile,
                  const std::function<bool(int row)> &goOn)
{
    const DataGrid &grid = window.grid();
    const QList<int> columns = shownColumns(grid);
    QList<ListPages::Column> titles;
    for (const int column : columns)
        titles.append({grid.model()->headerData(column, Qt::Horizontal).toString(), grid.columnWidth(column)});

    Printout printout(761, {.landscape = !print.portrait, .fontSize = 8});
    printout.settings.landscape = !print.portrait; // asked for each list, whatever was kept of the last one
    ListPages pages(printout, print.title.join(u' '), titles, print.frames);
    pages.rowsInFile = rowsInFile;
    pages.begin(Html::markup(print.header()), window.shownRows());
    const ReadTogether together(database());
    const int rows = window.dataset()->shownRows();
    bool goesOn = true;
    for (int row = 0; row < rows && goesOn; ++row) {
        const RowPeek peek(*window.dataset(), row);
        QList<ListPages::Entry> entries;
        for (const int column : columns) {
            const CellPaint cell = grid.cell(grid.model()->index(row, column));
            entries.append({cell.text, cell.alignment});
        }
        pages.row(entries);
        // Asked after the row is added, so a list that is stopped at row 9 still holds rows 0 to 9
        // and is closed by end() as usual.
        goesOn = goOn(row);
    }
    pages.end();
    return printout;
}

} // namespace

void printGridList(GridWindow &window)
{
    if (!window.grid().dataset())
        return;
    // A dataset of another kind gives null here, and the dialog then gets an empty table name.
    const auto *table = dynamic_cast<const QzTable *>(window.dataset());
    const auto print = askListPrint({.title = {window.windowTitle()}}, table ? table->tableName() : QString(), &window);
    if (print)
        showGridList(window, *print);
}

void showGridList(GridWindow &window, const ListPrint &print)
{
    // The progress is a local of this lambda, so it is destroyed on return, before ShowPrintout
    // runs.
    const auto readRows = [&] {
        const int rows = window.dataset()->shownRows();
        Progress progress(ListPages::usualRows, rows, "Przygotowanie wydruku", "Przygotowanie");
        return makeList(window, print, ListPages::usualRows, [&](int) { return progress.step(); });
    };
    ShowPrintout(readRows()); // when the progress is gone
}

void exportGridHtml(GridWindow &window)
{
    ExportFileDialog(window, "Eksport danych do pliku HTML", "HTM", [&](const ExportFileDialog::Step &step) {
        const ListPrint print{.title = {window.windowTitle()}, .frames = true};
        // The record count as the limit keeps the list from being split at usualRows, since only
        // the first file is read back.
        return readFile(makeList(window, print, window.dataset()->recordCount(), [&](int row) {
                            step(row);
                            return true;
                        }).firstFile());
    }).exec();
}
