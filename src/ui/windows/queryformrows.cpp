/*
 * Keeps the highlighted rows as pairs of "@I" and "High1", and lets painting, searching and
 * summing ask that set through currentRow. Showing only highlighted rows and ordering by a title
 * work alike: the parameter or field is set first, then RunQuery reads the rows again. Changing
 * highlights hides the sums, which were worked out with the old set. The layout is put together in
 * layers over the design, which the first applyLayout takes from the window, so that call has to
 * come before a layout is stored.
 */
#include "base/mapped.h"
#include "core/messages.h"
#include "engine/statement.h"
#include "ui/dialogs/finddialog.h"
#include "ui/dialogs/highlightsdialog.h"
#include "ui/windows/layout.h"
#include "ui/windows/newcolumns.h"
#include "ui/windows/queryform.h"
#include "ui/windows/statuspanels.h"
#include <QScopeGuard>
#include <QScreen>
#include <QSet>

// The query window: highlighting, finding, sorting, adding up and painting rows, and the columns of the list.

// --- Highlights ------------------------------------------------------------------------------------------------------

QString T_frmQueryForm::WindowName() const
{
    return objectName().isEmpty() ? IniSection : objectName();
}

/// The rows of a user's own SQL are not known by a key.
bool T_frmQueryForm::mayHighlight() const
{
    // The test for null comes first, and compare gives 0 for equal names, whatever their case.
    return rows() && rows()->findField("@I") && WindowName().compare("frmZestSQL", Qt::CaseInsensitive) != 0;
}

// "High1" is optional: without it the second half is 0, so that a row is then known by "@I" alone.
HighlightedRows::Row T_frmQueryForm::currentRow() const
{
    const Dataset &shown = Source.rows();
    const Field *high1 = shown.findField("High1");
    return {shown["@I"].asInteger(), high1 ? high1->asInteger() : 0};
}

void T_frmQueryForm::ToggleHighlight(int id, int high1)
{
    hideSums();
    if (IsHighlighted(id, high1)) {
        Highlighted.remove({id, high1});
        AfterHighlightRemove();
    } else {
        Highlighted.add({id, high1});
    }
}

/// The fields read each row in turn; the current row stays.
void T_frmQueryForm::setHighlights(const std::function<bool(const HighlightedRows::Row &row)> &wanted)
{
    hideSums();
    const Field &id = (*rows())["@I"], *high1 = rows()->findField("High1"); // once for all
    for (int i = 0; i < rows()->recordCount(); ++i) {
        const RowPeek peek(*rows(), i);
        const HighlightedRows::Row row{id.asInteger(), high1 ? high1->asInteger() : 0};
        // Each row is decided afresh, so one that isn't wanted loses the highlight it had. The
        // loop doesn't reach highlights of rows that the query doesn't show now.
        wanted(row) ? Highlighted.add(row) : Highlighted.remove(row);
    }
    AfterHighlightsChanged();
    FGrid->viewport()->update();
}

void T_frmQueryForm::HighlightCommand(QChar command)
{
    if (!mayHighlight())
        return;
    // 'A' takes all rows and 'C' turns the choice round; another command clears it. With rows 1,
    // 2, 3 and only 2 highlighted, 'C' leaves 1 and 3.
    setHighlights([&](const HighlightedRows::Row &row) {
        return command == u'A' || (command == u'C' && !Highlighted.contains(row));
    });
}

void T_frmQueryForm::ShowHighlightedRows()
{
    if (mayHighlight())
        showSelection(true);
}

void T_frmQueryForm::ShowAllRows()
{
    if (mayHighlight())
        showSelection(false);
}

void T_frmQueryForm::showSelection(bool highlightedOnly)
{
    // DataChanged is only ever set here, not cleared: a change noted earlier stays noted when the
    // parameter already has the wanted value.
    if ((tblU["Selekcja"].asInteger() == 1) != highlightedOnly)
        DataChanged = true;
    setParameter("Selekcja", highlightedOnly ? 1 : 0);
    SelectionChanged(DataChanged);
    UpdateCaption();
    UpdateButtons();
}

// The flag is not looked at: the query runs even when the parameter stayed the same, since the
// highlighted rows may be others by now.
void T_frmQueryForm::SelectionChanged(bool)
{
    RunQuery();
}

// Gives a condition that begins with AND, so it must follow another one in the statement. It is
// empty while all rows are shown.
QString T_frmQueryForm::HighlightWhere() const
{
    if (tblU["Selekcja"].asInteger() != 1)
        return {};
    // With nothing highlighted the condition asks for the key -1; leaving it out would show all
    // rows instead of none.
    if (Highlighted.count() == 0)
        return R"(AND(A."@I"=-1))";
    // Only "@I" goes into the query, so rows that share it come together even if just one "High1"
    // of them is highlighted. Keys 3 and 7 go in as one JSON array, [3,7].
    const QList<int> ids = mapped(Highlighted.rows(), &HighlightedRows::Row::first);
    return QString(R"(AND(A."@I" IN(SELECT value FROM json_each('%1'))))").arg(jsonOf(ids));
}

QString T_frmQueryForm::shownRows() const
{
    return StatusBar->rowsText(0, tblU["Selekcja"].asInteger() == 1);
}

void T_frmQueryForm::UpdateCaption()
{
    // The suffix is taken off first, so that a second call doesn't add it twice.
    const QString caption = windowTitle().remove(onlyHighlighted);
    setWindowTitle(tblU["Selekcja"].asInteger() == 1 ? caption + onlyHighlighted : caption);
}

void T_frmQueryForm::saveHighlights()
{
    QList<int> ids;
    for (int i = 0; i < rows()->recordCount(); ++i) {
        // While the peek lives, currentRow answers for row i and not for the row the user stands
        // on.
        const RowPeek peek(*rows(), i);
        if (const auto row = currentRow(); Highlighted.contains(row))
            ids.append(row.first);
    }
    saveHighlightDefinition(WindowName(), ids);
}

void T_frmQueryForm::readHighlights()
{
    const auto ids = chooseHighlightDefinition(WindowName());
    // No answer differs from an empty list: the first changes nothing, the second takes the
    // highlight from the rows shown.
    if (!ids)
        return;
    const QSet<int> wanted(ids->begin(), ids->end());
    setHighlights([&](const HighlightedRows::Row &row) { return wanted.contains(row.first); });
}

// --- Finding and sorting ---------------------------------------------------------------------------------------------

void T_frmQueryForm::search(const QString &firstCharacter)
{
    if (!btnSzukaj->isEnabled())
        return;
    TFindRecDlg &dialog = TFindRecDlg::instance();
    if (const auto which = dialog.Execute(*this, firstCharacter); which != TFindRecDlg::Cancel)
        dialog.run(*this, which, [this] { return mayHighlight() && Highlighted.contains(currentRow()); });
}

void T_frmQueryForm::searchAgain()
{
    TFindRecDlg &dialog = TFindRecDlg::instance();
    // The dialog is shared by the windows, so its last search goes on only in the window where it
    // was made.
    if (btnSzukaj->isEnabled() && dialog.lastWindow() == this)
        dialog.run(*this, TFindRecDlg::Next, [this] { return mayHighlight() && Highlighted.contains(currentRow()); });
}

/// A second click on the same title turns the order round. By that column a search begins, too.
void T_frmQueryForm::sortByTitle(const QString &field)
{
    if (!Query.active())
        return WarningMsg("Nie można zmieniać sposobu uporządkowania w tym oknie");
    if (Query.isEmpty())
        return;
    const Field *sorted = Query.findField(field);
    if (!sorted || sorted->kind() != Field::Kind::Data || sorted->isConcealed()) // an order tells of amounts too
        return WarningMsg("Nie można wybrać uporządkowania wg tej kolumny.");
    setParameter("Uporzadkowanie", -1);
    // Must be worked out before SortField changes. A first click on a title gives ascending, a
    // second on the same one descending, a third ascending again; another title starts with
    // ascending.
    SortDescending = SortField == field && !SortDescending;
    SortField = SearchField = field;
    {
        TitleSortRunning = true;
        // The flag falls also when the query throws; otherwise later runs would still count as
        // sorting by a title.
        const auto done = qScopeGuard([this] { TitleSortRunning = false; });
        RunQuery();
    }
    FGrid->setSortMarker(field, SortDescending ? Qt::DescendingOrder : Qt::AscendingOrder);
}

// --- Sums ------------------------------------------------------------------------------------------------------------

void T_frmQueryForm::toggleSums()
{
    // isHidden tells whether the row of sums itself was hidden, whatever the state of the window
    // around it.
    if (!m_sums->isHidden() || !rows() || page() == Pozycja)
        return hideSums();
    QStringList fields;
    for (const GridColumn &column : FGrid->columns())
        if (const Field *field = rows()->findField(column.field); field && field->isNumeric() && !field->isInternal())
            fields.append(field->name());
    RowSums = sumsOf(fields);
    QHash<QString, QString> texts;
    for (const QString &name : fields)
        texts[name] = sumText((*rows())[name], RowSums[name]);
    m_sums->setTexts(texts);
    m_sums->show();
    m_sum->setCheckable(true);
    m_sum->setChecked(true);
}

// sumRows gets the test for highlighted rows along with the fields, which is why ToggleHighlight
// and setHighlights hide sums already shown.
Sums T_frmQueryForm::sumsOf(const QStringList &fields) const
{
    return sumRows(*rows(), fields, [this] { return mayHighlight() && Highlighted.contains(currentRow()); });
}

void T_frmQueryForm::hideSums()
{
    RowSums.clear();
    m_sum->setCheckable(false);
    m_sums->hide();
}

// --- Painting --------------------------------------------------------------------------------------------------------

void T_frmQueryForm::drawCell(CellPaint &cell)
{
    // The column names a field that the rows don't have. That counts as broken only where the
    // window keeps its own columns.
    if (!cell.field) {
        m_columnsBroken = ColumnsLayoutKept;
        return;
    }
    paintValue(cell);
    if (mayHighlight() && Highlighted.contains(currentRow()))
        paintHighlight(cell);
}

// --- Columns and layout ----------------------------------------------------------------------------------------------

void T_frmQueryForm::columnsDialog()
{
    if (m_columns->isEnabled() && rows())
        runColumnsDialog([this] { applyLayout(true); });
}

// Columns stay empty in a window that doesn't keep them, so none are stored for it.
WindowLayout T_frmQueryForm::layoutNow() const
{
    WindowLayout layout;
    notePlace(layout);
    layout.searchField = SearchField;
    layout.systemColumns = ShowSystemColumns;
    if (ColumnsLayoutKept)
        layout.columns = FGrid->columns();
    return layout;
}

void T_frmQueryForm::applyLayout(bool defaults)
{
    IniStore shared = defaultLayouts(3, *this);
    // Only the first call sees the window as it was built, before a stored layout is put on it.
    if (!m_design) {
        m_design = std::make_unique<WindowLayout>(layoutNow());
        writeFirstLayout(shared, IniSection, *m_design);
    }
    const QSize screen = this->screen()->virtualSize(); // of all monitors
    WindowLayout layout = *m_design;
    QList<GridColumn> noted;
    // Each reading falls back on the one before: design, then shared defaults, then the user's
    // own. The noted columns are those the design had when the layout was stored, so a column
    // added since can be told from one the user removed.
    const auto read = [&](const IniFile &ini) {
        layout = readLayout(ini, IniSection, layout, screen);
        noted = notedColumns(ini, IniSection, noted.isEmpty() ? layout.columns : noted);
        layout.columns = withNewColumns(layout.columns, noted, m_design->columns);
    };
    read(shared.read());
    if (!defaults)
        read(queryIni().read());
    place(layout);
    SearchField = layout.searchField;
    ShowSystemColumns = layout.systemColumns;
    if (!ColumnsLayoutKept) {
        if (!defaults)
            return;
        // Such a window goes back to all offered fields, chosen by the ShowSystemColumns set just
        // above.
        layout.columns.clear();
        for (const Field *field : offeredFields(ShowSystemColumns))
            layout.columns.append(field->name());
    }
    if (layout.columns != FGrid->columns())
        FGrid->setColumns(layout.columns, DataGrid::AsGiven);
}

void T_frmQueryForm::saveLayout()
{
    // The layout is noted while the window is still maximized; after showNormal that state would
    // be lost.
    writeWithNote(queryIni(), IniSection, layoutNow(), m_design->columns);
    if (isMaximized())
        showNormal();
}

void T_frmQueryForm::storeDefaultLayout()
{
    IniStore shared = defaultLayouts(3, *this);
    // Without a section of this window in the shared file nothing is stored, and no message says
    // it was.
    if (!shared.read().hasSection(IniSection))
        return;
    writeWithNote(shared, IniSection, layoutNow(), m_design->columns);
    InfoMsg(defaultLayoutStored(IniSection, *this));
}
