#include "print/windows/gridlist.h"

#include "base/errors.h"
#include "base/files.h"
#include "core/progress.h"
#include "core/qztable.h"
#include "print/listpages.h"
#include "print/rowreading.h"
#include "ui/dialogs/listtitle.h"
#include "ui/files/exportfile.h"
#include "ui/windows/gridwindow.h"
#include <QApplication>
#include <QHeaderView>
#include <QPointer>
#include <QWindow>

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

bool isPreview(const QWindow *window)
{
    return window && dynamic_cast<PrintoutViewer *>(QWidget::find(window->winId()));
}

/// The rows of a grid as they stand there.
class ListReading : public RowReading {
public:
    ListReading(const GridWindow &window, const ListPrint &print, const PageSettings &settings, int rowsInFile);

private:
    QList<ListPages::Entry> cellsOf(int row) const;

    int count() const override { return rows().shownRows(); }
    void clear(int) override { m_rows = std::make_shared<ListRows>(m_settings, m_titles); }
    void read(int row) override { m_rows->add(cellsOf(row)); }
    void addFirstPage(Printout &printout) override;
    void addPages(Printout &printout) override { write(printout, m_rows); }
    void write(Printout &printout, const std::shared_ptr<const ListRows> &rows) const;
    void followFocus(const QWindow *window);
    int readSome() override;

    const QPointer<DataGrid> m_grid;
    const ListPrint m_print;
    const PageSettings m_settings;
    const int m_rowsInFile;
    const QString m_shownRows;
    const QList<int> m_columns;
    QList<ListPages::Column> m_titles;
    std::shared_ptr<ListRows> m_rows; ///< the pages keep them
    QObject m_listener;
    bool m_isLookedAt = isPreview(QGuiApplication::focusWindow());
    std::exception_ptr m_failure;
};

ListReading::ListReading(const GridWindow &window, const ListPrint &print, const PageSettings &settings, int rowsInFile)
    : RowReading(*window.dataset(), "Przygotowanie", "Przygotowanie wydruku"), m_grid(&window.grid()), m_print(print),
      m_settings(settings), m_rowsInFile(rowsInFile), m_shownRows(window.ShownRows()), m_columns(shownColumns(*m_grid))
{
    for (const int column : m_columns)
        m_titles.append({m_grid->model()->headerData(column, Qt::Horizontal).toString(), m_grid->columnWidth(column)});
    QObject::connect(qApp, &QGuiApplication::focusWindowChanged, &m_listener,
                     [this](const QWindow *now) { followFocus(now); });
}

/// Who turns from the preview to another window may filter the list there, or close it: what isn't read yet is read
/// before.
void ListReading::followFocus(const QWindow *window)
{
    if (!window || !progressCaption().isEmpty())
        return;
    const bool wasLookedAt = std::exchange(m_isLookedAt, isPreview(window));
    if (!wasLookedAt || m_isLookedAt || m_failure)
        return;
    try {
        GradualReading::read(ReadOn::ToTheEnd, {});
    } catch (...) {
        m_failure = std::current_exception(); // the preview hears of it
    }
}

int ListReading::readSome()
{
    if (m_failure)
        std::rethrow_exception(m_failure);
    if (!m_grid)
        throw AbortError();
    return RowReading::readSome();
}

QList<ListPages::Entry> ListReading::cellsOf(int row) const
{
    QList<ListPages::Entry> entries;
    for (const int column : m_columns) {
        const CellPaint cell = m_grid->cell(m_grid->model()->index(row, column));
        entries.append({cell.text, cell.alignment});
    }
    return entries;
}

void ListReading::addFirstPage(Printout &printout)
{
    const auto first = std::make_shared<ListRows>(m_settings, m_titles);
    for (int row = 0; row < ListPages::mostOnSheet(printout.settings); ++row)
        first->add(cellsOf(row));
    write(printout, first);
}

void ListReading::write(Printout &printout, const std::shared_ptr<const ListRows> &rows) const
{
    printout.clearDocuments();
    ListPages pages(printout, m_print.title.join(u' '), m_titles, m_print.frames);
    pages.rowsInFile = m_rowsInFile;
    pages.begin(Html::markup(m_print.header()), m_shownRows);
    pages.rows(rows);
    pages.end();
}

Printout makeList(const GridWindow &window, const ListPrint &print, int rowsInFile, ReadOn extent)
{
    Printout printout(761, {.landscape = !print.portrait, .fontSize = 8});
    printout.settings.landscape = !print.portrait; // asked for each list, whatever was kept of the last one
    GradualReading::begin(std::make_shared<ListReading>(window, print, printout.settings, rowsInFile), printout,
                          extent);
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
        ShowGridList(window, *print);
}

void ShowGridList(GridWindow &window, const ListPrint &print)
{
    ShowPrintout(makeList(window, print, ListPages::usualRows, ReadOn::Some));
}

void ExportGridHtml(GridWindow &window)
{
    ExportFileDialog(window, "Eksport danych do pliku HTML", "HTM", [&](const ExportFileDialog::Step &) {
        const int all = window.dataset()->recordCount();
        return readFile(
            makeList(window, {.title = {window.windowTitle()}, .frames = true}, all, ReadOn::ToTheEnd).firstFile());
    }).exec();
}
