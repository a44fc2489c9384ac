/*
 * A query window with an editor on top, where administrators write SELECTs and see the result in
 * the grid. execute copies the text to m_executed and RunQuery opens it; sorting by a title runs
 * RunQuery again on that copy, even if the editor has changed since. The text and the chosen name
 * pass through the settings from FormClose to the next FormShow, and named statements are read and
 * written by the functions of usersql.h.
 */
#include "reports/windows/zestsql.h"

#include "core/messages.h"
#include "core/settings.h"
#include "reports/usersql.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include "ui/dialogs/paneldialog.h"
#include "ui/windows/statuspanels.h"
#include <QApplication>
#include <QComboBox>
#include <QFontDatabase>
#include <QFormLayout>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScopeGuard>
#include <QScreen>
#include <QTreeWidget>

TfrmZestSQL::TfrmZestSQL(QWidget *parent) : T_frmQueryForm(parent), m_names(new QComboBox), m_text(new QPlainTextEdit)
{
    setObjectName("frmZestSQL");
    setWindowTitle("ZESTAWIENIA SQL");
    HelpTopic = "sql";
    FilterAllowed = false;
    ColumnsLayoutKept = false;
    ShowSystemColumns = true; // whoever names one wants to see it
    // Sizes are meant for 96 dpi: at 144 the scale is 1.5 and the window 1290 by 840, but never
    // above nine tenths of the free screen.
    const double scale = logicalDpiX() / 96.0;
    resize((QSize(860, 560) * scale).boundedTo(screen()->availableSize() * 0.9));

    m_text->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    // Tab leaves the editor instead of typing a tab.
    m_text->setTabChangesFocus(true);
    m_text->setPlaceholderText("SELECT A.Skrot, A.'Nazwa 1' FROM KONTRAH A WHERE A.Termin > 14");
    // `activated` comes from the user's choice and not from setCurrentIndex, so showNames never
    // overwrites the text in the editor.
    connect(m_names, &QComboBox::activated, this, [this] { guarded([this] { load(); }); });

    auto *panel = new QWidget;
    auto *layout = new QGridLayout(panel);
    layout->setContentsMargins(2, 2, 2, 2);
    layout->addLayout(makeButtons(), 0, 0, 1, 2);
    const auto add = [&](const char *text, QWidget *control, int column, int stretch) {
        layout->addWidget(labelFor(text, control), 1, column);
        layout->addWidget(control, 2, column);
        layout->setColumnStretch(column, stretch);
    };
    add("Polecenie &SQL:", m_text, 0, 3);
    add("&Tabele i kolumny:", makeTables(), 1, 2);
    setTopPanel(panel);
}

QLayout *TfrmZestSQL::makeButtons()
{
    auto *line = new QHBoxLayout;
    line->addWidget(labelFor("Z&apisane:", m_names));
    line->addWidget(m_names, 1);
    const auto add = [&](const char *icon, const char *text, const std::function<void()> &click) {
        QPushButton *button = commandButton(text, click);
        button->setIcon(themeIcon(icon));
        line->addWidget(button);
        return button;
    };
    add("document-save", "&Zapisz...", [this] { save(); });
    // Kept in a member because load and showNames switch it with the choice of a name.
    m_remove = add("edit-delete", "&Usuń", [this] { remove(); });
    add("media-playback-start", "&Wykonaj (F9)", [this] { execute(); });
    return line;
}

/// What can be asked for. Enter or a double click puts a name into the text.
QTreeWidget *TfrmZestSQL::makeTables()
{
    auto *tree = new QTreeWidget;
    tree->setColumnCount(2);
    tree->header()->hide();
    tree->setColumnWidth(0, fontMetrics().averageCharWidth() * 24);
    // A double click inserts the name, so it mustn't open the branch as well.
    tree->setExpandsOnDoubleClick(false);
    tree->setToolTip("Enter lub dwuklik wstawia nazwę do polecenia");
    for (const TableDef &table : Catalogue::instance().tables()) {
        // Not offered, since openUserSql refuses any statement that names it.
        if (table.name == "USERS")
            continue;
        auto *item = new QTreeWidgetItem(tree, {table.name, table.label});
        for (const ColumnDef &column : table.columns)
            new QTreeWidgetItem(item, {column.name, column.label.startsWith(u'@') ? QString() : column.label});
    }
    // Sorts the tables; the columns under them stay in the catalogue's order.
    tree->invisibleRootItem()->sortChildren(0, Qt::AscendingOrder);
    connect(tree, &QTreeWidget::itemActivated, this, [this](const QTreeWidgetItem *item) {
        // A table gives "KONTRAH A", a column A.'Nazwa 1'. The quotes are needed for names with
        // spaces, and the alias A is the same in both, so that they fit together.
        m_text->insertPlainText(item->parent() ? "A.'" + item->text(0) + '\'' : item->text(0) + " A");
        m_text->setFocus();
    });
    return tree;
}

// --- Life

void TfrmZestSQL::FormShow()
{
    // Asked here too, before anything is shown, whichever way the window was opened.
    checkMayUseSql();
    T_frmQueryForm::FormShow();
    showNames(IniReadString(IniSection, u"Nazwa", 1, {}));
    // Kept apart from the name, so an unsaved text comes back as it was left. A name deleted
    // meanwhile selects nothing and disables the delete button.
    m_text->setPlainText(IniReadMultiline(IniSection, u"SQL", 1, {}));
    m_text->moveCursor(QTextCursor::End);
    StatusBar->setText(0, {});
    FGrid->setColumns({});
}

void TfrmZestSQL::FormClose()
{
    T_frmQueryForm::FormClose();
    IniWriteString(IniSection, u"Nazwa", 1, m_names->currentText());
    IniWriteMultiline(IniSection, u"SQL", 1, m_text->toPlainText());
}

void TfrmZestSQL::MySetFocus()
{
    // Without an open result there is nothing to do in the grid, so the editor gets the focus.
    if (Query.active())
        T_frmQueryForm::MySetFocus();
    else
        m_text->setFocus();
}

bool TfrmZestSQL::FormKeyDown(QKeyEvent &key)
{
    if (key.key() != Qt::Key_F9)
        return T_frmQueryForm::FormKeyDown(key);
    execute();
    return true;
}

// --- Running

void TfrmZestSQL::execute()
{
    // The copy is what later sorting runs again, whatever is typed meanwhile.
    m_executed = m_text->toPlainText();
    m_text->setFocus(); // where a fault is mended
    DefaultParameters();
    RunQuery();
    const auto &fields = Query.fields();
    const auto text = std::ranges::find(fields, FieldType::Text, &Field::type);
    // The first text column becomes the search field, or the first column when none is text. An
    // open SELECT has at least one, so front() is there; a failed one has already thrown.
    SearchField = (text != fields.end() ? *text : fields.front())->name();
    if (!Query.isEmpty())
        FGrid->setFocus();
}

/// Another order keeps the columns as the user arranged them.
void TfrmZestSQL::RunQuery()
{
    QApplication::setOverrideCursor(Qt::WaitCursor);
    // Also runs when the statement fails: the cursor comes back, and a closed query leaves neither
    // columns nor a count behind.
    const auto done = qScopeGuard([this] {
        QApplication::restoreOverrideCursor();
        if (!Query.active())
            FGrid->setColumns({});
        StatusBar->setText(0, Query.active() ? "Pozycji: " + QString::number(Query.recordCount()) : QString());
    });
    // Read while the old result is still open, because openUserSql closes it. Columns count from 0
    // here and from 1 in ORDER BY, so the third one gives 3; 0 keeps the statement's own order.
    const int sortColumn = TitleSortRunning ? Query[SortField].column() + 1 : 0;
    QList<GridColumn> columns = TitleSortRunning ? FGrid->columns() : QList<GridColumn>();
    openUserSql(Query, m_executed, {sortColumn, SortDescending});
    for (const auto &field : Query.fields()) {
        // Such a label is emptied, as in the list of tables.
        if (field->displayLabel.startsWith(u'@'))
            field->displayLabel.clear();
        if (!TitleSortRunning)
            columns.append(field->name());
    }
    FGrid->setColumns(columns);
}

// --- Saved statements

/// As if it were typed: Ctrl+Z brings back what stood there.
void TfrmZestSQL::load()
{
    // Replacing a selection is one step that can be undone, while setPlainText would clear the
    // undo history.
    m_text->selectAll();
    m_text->insertPlainText(savedSql(m_names->currentText()));
    m_remove->setEnabled(true);
}

void TfrmZestSQL::showNames(const QString &chosen)
{
    m_names->clear();
    m_names->addItems(savedSqlNames());
    // A name that isn't found gives -1: nothing is chosen and nothing can be deleted.
    m_names->setCurrentIndex(m_names->findText(chosen));
    m_remove->setEnabled(m_names->currentIndex() >= 0);
}

void TfrmZestSQL::save()
{
    const QString sql = m_text->toPlainText().trimmed();
    if (sql.isEmpty())
        throw Error("Wpisz najpierw polecenie SQL.");
    QWidget panel;
    auto *edit = new QLineEdit(m_names->currentText());
    edit->setMaxLength(60);
    edit->setMinimumWidth(fontMetrics().averageCharWidth() * 45);
    (new QFormLayout(&panel))->addRow("&Nazwa:", edit);
    PanelDialog dialog("Zapis zestawienia SQL", panel, this, HelpTopic);
    dialog.onOk = [&] {
        const QString name = edit->text().trimmed();
        if (name.isEmpty())
            throw Error("Nieokreślona nazwa zestawienia");
        // An empty answer means that the name is free. The question is asked only when a different
        // text would be lost, so saving the same one again passes quietly.
        const QString before = savedSql(name);
        if (!before.isEmpty() && before != sql && !userAgrees("Zestawienie o takiej nazwie już istnieje. Nadpisać?"))
            throw AbortError();
        saveSql(name, sql);
        // Reads the names again after saving, so the new one is in the list to be chosen.
        showNames(name);
    };
    dialog.Execute();
}

void TfrmZestSQL::remove()
{
    const QString name = m_names->currentText();
    if (!confirmed("Na pewno usunąć zestawienie " + name + "?"))
        return;
    deleteSavedSql(name);
    // Nothing is chosen afterwards, but the text stays in the editor and can be saved again.
    showNames({});
}
