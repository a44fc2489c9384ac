/*
 * Shows a dBase file in a grid and writes each edit back to it. Grid, navigator and table meet in
 * one data source: `gridKey` turns keys into navigator buttons, these change the table's state,
 * and the table's own events ask before a post or a delete goes on. Closing passes through
 * `reject`, which first finishes the row being typed.
 */
#include "ui/files/dbfpreview.h"

#include "base/errors.h"
#include "core/messages.h"
#include "ui/controls/guarded.h"
#include "ui/controls/navigator.h"
#include "ui/grid/datagrid.h"
#include "ui/windows/gridwindow.h"
#include <QBoxLayout>
#include <QKeyEvent>

void TDbfPreviewF::ShowFile(const QString &file, CodePage page, QWidget *parent)
{
    TDbfPreviewF(file, page, parent).exec();
}

TDbfPreviewF::TDbfPreviewF(const QString &file, CodePage page, QWidget *parent)
    : QDialog(parent), m_table(file, page), m_navigator(new TDBXNavigator(this)), m_grid(new DataGrid(this))
{
    setWindowTitle("PLIK: " + file);
    m_table.on.beforePost += [this] {
        if (confirmed("Wprowadzić zmiany?"))
            return;
        m_table.cancel();
        throw AbortError();
    };
    m_table.on.beforeDelete += [] {
        if (!confirmed("Usunąć rekord?"))
            throw AbortError();
    };

    m_navigator->SetVisibleButtons(
        {nbxFirst, nbxPrior, nbxNext, nbxLast, nbxInsert, nbxDelete, nbxEdit, nbxPost, nbxCancel});
    // `beforeDelete` already asks; with both there would be two questions for one record.
    m_navigator->ConfirmDelete = false;
    m_navigator->SetDataSource(&m_source);
    m_grid->setSource(&m_source);
    m_grid->paintCell = [this](CellPaint &cell) { paint(cell); };
    m_grid->keyDown = [this](QKeyEvent &key) { return gridKey(key); };
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(m_navigator, 0, Qt::AlignLeft);
    layout->addWidget(m_grid);
    m_grid->setFocus();
    resize(fontMetrics().averageCharWidth() * 120, fontMetrics().lineSpacing() * 28);
}

TDbfPreviewF::~TDbfPreviewF()
{
    m_grid->setSource(nullptr); // the source goes before them
    m_navigator->SetDataSource(nullptr);
}

/// What can't be read, and would end an import, shows as "###".
void TDbfPreviewF::paint(CellPaint &cell) const
try {
    paintValue(cell);
    // A field shows an unreadable value as null, so an empty cell may be blank or corrupt; only
    // the exact reading throws and tells them apart. A row being inserted has no record yet to
    // read.
    if (cell.text.isEmpty() && m_table.state() != DatasetState::Insert)
        m_table.exactValue(cell.row, *cell.field);
} catch (const Error &) {
    cell.text = "###";
}

bool TDbfPreviewF::gridKey(const QKeyEvent &key)
{
    const auto press = [this](TNavigateBtnX button) {
        // The key counts as handled even when its button is disabled.
        if (m_navigator->isButtonEnabled(button))
            m_navigator->BtnClick(button);
        return true;
    };
    if (isEnter(key))
        return press(m_table.isEditing() ? nbxPost : nbxEdit);
    if (key.key() == Qt::Key_Insert && !isSingleModifier(key))
        return press(nbxInsert);
    // Inside an open cell editor Delete belongs to the text, not to the record.
    if (key.key() == Qt::Key_Delete && !m_grid->isEditing())
        return press(nbxDelete);
    if (key.key() != Qt::Key_Escape || !(m_table.isEditing() || m_grid->isEditing()))
        return false;
    m_table.cancel();
    m_grid->closeEditor(false);
    return true;
}

void TDbfPreviewF::reject()
{
    guarded([this] { m_table.finishEdit(); });
    // A row that couldn't be posted leaves the table editing, and the dialog stays open; a row
    // refused in `beforePost` was cancelled, so the dialog closes.
    if (!m_table.isEditing())
        QDialog::reject();
}
