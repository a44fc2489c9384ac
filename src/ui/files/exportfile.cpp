/*
 * Saves a window's rows to a file the user names. The dialog deals with the name and the progress,
 * while the function passed to it builds the bytes and calls `step` after each row.
 */
#include "ui/files/exportfile.h"

#include "base/mapped.h"
#include "core/sharedfiles.h"
#include "engine/table.h"
#include "ui/controls/icons.h"
#include "ui/files/dbffile.h"
#include "ui/windows/gridwindow.h"

static QString tableName(const GridWindow &window)
{
    // A dataset that is no `Table` has no name of its own to offer for the file.
    const auto *table = dynamic_cast<const Table *>(window.dataset());
    return table ? table->tableName() : "Zestaw";
}

ExportFileDialog::ExportFileDialog(GridWindow &window, const QString &caption, const QString &suffix, Contents contents)
    : FileTransferDialog(caption, File::Write, "Pliki ." + suffix + " (*." + suffix + " *." + suffix.toLower() + ")",
                         "Export:", &window),
      m_rows(window.dataset()->recordCount()), m_contents(std::move(contents))
{
    setWindowIcon(themeIcon("document-export"));
    setSettings(new QWidget); // there are none
    setFileName(folderForFiles() + '/' + tableName(window) + '.' + suffix);
}

void ExportFileDialog::transfer()
{
    writeFile([this] {
        // Rows count from 0 and progress from 1, so row 99 of 100 reports 100.
        return m_contents([this](int row) { step(row + 1, m_rows, "Export przerwany przez użytkownika"); });
    });
}

void exportDbf(GridWindow &window)
{
    ExportFileDialog(window, "Eksport danych w formacie .DBF", "DBF", [&](const ExportFileDialog::Step &step) {
        // The grid's columns decide which fields are exported, not the dataset's full list.
        return dbfFile(*window.dataset(), mapped(window.grid().columns(), &GridColumn::field), step);
    }).exec();
}
