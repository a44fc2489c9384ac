/*
 * Edits one condition per offered field in a grid over a table in memory, and highlights,
 * unhighlights or filters the rows that meet them all. The constructors build the widgets, then
 * fill() makes the rows; from then on a posted row passes checkRow() before and showSql() after.
 * For a list window run() asks the user, finds the rows through findRows() and changes the
 * highlight; over a bare dataset OK only accepts, and conditions() answers what was set. Buttons
 * that use the conditions call finishRow() first, since a cell still being edited isn't posted.
 * m_filling marks the program's own changes, which skip reactions meant for the user's.
 */
#include "ui/dialogs/conditionsdialog.h"

#include "base/plurals.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "core/qztable.h"
#include "engine/query.h"
#include "engine/values.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include "ui/windows/tlform.h"
#include <QApplication>
#include <QBoxLayout>
#include <QButtonGroup>
#include <QCheckBox>
#include <QGroupBox>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QScopeGuard>
#include <QScopedValueRollback>

namespace {

/// The conditions of the last list window, for its next time.
struct LastConditions {
    QString table; ///< with its folder
    bool systemFields = false;
    QList<FieldCondition> conditions;
};

// One set for the whole program: the dialog destroyed last overwrites it, whichever table it was
// for.
LastConditions &lastConditions()
{
    static LastConditions last;
    return last;
}

// The folder is part of it, so that tables of the same name in two folders don't share their
// conditions.
QString pathOf(const QzTable &table)
{
    return table.databaseName() + '/' + table.tableName();
}

// "Pole" holds the label that the user reads, "FieldName" the name by which targetField() and
// conditions() find the field; the grid doesn't show the latter.
const QList<ColumnDef> rowColumns{
    {"@I", FieldType::Autoinc},       {"Lp", FieldType::Integer},        {"Pole", FieldType::Text, 60},
    {"Warunek", FieldType::Text, 25}, {"Wartosc", FieldType::Text, 250}, {"FieldName", FieldType::Text, 60},
};

} // namespace

// The common part of both public constructors. It leaves makeParts() and fill() to them, because
// the parts depend on m_window, which is still null here.
TQueryF::TQueryF(const Dataset &rows, bool systemFields, QWidget *parent)
    : QDialog(parent), m_target(rows), m_systemFields(systemFields), m_rows(database(), rowColumns),
      m_grid(new DataGrid)
{
    setWindowTitle("SELEKCJA");
    addHelpKey(*this, "selekcja");
    // The rows stand for the fields, so only fill() may add some; an insert that the user starts
    // in the grid is given up.
    m_rows.on.beforeInsert += [this] {
        if (!m_filling)
            throw AbortError();
    };
    m_rows.on.beforePost += [this] { checkRow(); };
    m_rows.on.afterPost += [this] { showSql(); };
    m_rows.open();
    m_source.setDataset(&m_rows);
    m_grid->setSource(&m_source);
    // The lists to choose from belong to the row's field, so they are set anew whenever the
    // current row changes.
    m_listener = m_source.listen([this](DataEvent event, Field *) {
        if (event == DataEvent::RowChanged || event == DataEvent::RowsChanged)
            followRow();
    });
}

TQueryF::TQueryF(TLForm &window, GridMenus::ConditionsMode mode)
    : TQueryF(*window.Table, window.ShowSystemColumns, &window)
{
    m_window = &window;
    m_mode = mode;
    makeParts();
    const LastConditions &last = lastConditions();
    // Conditions are taken over only for the same table with the same choice of system fields;
    // otherwise the grid starts with start values alone.
    const bool again = last.table == pathOf(*m_window->Table) && last.systemFields == m_systemFields;
    fill(again ? last.conditions : QList<FieldCondition>());
}

TQueryF::TQueryF(const Dataset &rows, bool systemFields, const QList<FieldCondition> &conditions, QWidget *parent)
    : TQueryF(rows, systemFields, parent)
{
    makeParts();
    fill(conditions);
}

TQueryF::~TQueryF()
{
    // Kept however the dialog was closed, also after "Anuluj". The window and its table must
    // therefore outlive the dialog.
    if (m_window)
        lastConditions() = {pathOf(*m_window->Table), m_systemFields, conditions()};
    // The members m_source and m_rows go before QDialog deletes its child widgets, so the grid has
    // to let go of them here.
    m_source.ignore(m_listener);
    m_grid->setSource(nullptr);
}

// --- Parts -----------------------------------------------------------------------------------------------------------

void TQueryF::makeParts()
{
    m_grid->setColumns({{"Lp", 30}, {"Pole", 150}, {"Warunek", 125}, {"Wartosc", 170, "Wartość"}});
    m_grid->changeColumn("Pole", [](GridColumn &column) {
        column.alignment = Qt::AlignRight;
        column.readOnly = true;
    });
    m_grid->changeColumn("Lp", [](GridColumn &column) { column.readOnly = true; });
    m_grid->changeColumn("Warunek", [](GridColumn &column) {
        column.alignment = Qt::AlignHCenter;
        column.dropDownRows = 15;
    });
    m_grid->horizontalHeader()->setStretchLastSection(true);
    // Rows whose condition really chooses something stand out in blue. A comparison that still
    // lacks its value stays plain, as it has no effect on the result.
    m_grid->paintCell = [this](CellPaint &cell) {
        if (!isEffective({{}, m_rows["Warunek"].asString(), m_rows["Wartosc"].asString()}))
            return;
        cell.background = cell.selected ? QColor(0, 0, 128) : QColor(0, 0, 255);
        cell.color = Qt::white;
    };
    m_grid->keyDown = [this](QKeyEvent &key) { return gridKey(key); };

    auto *left = new QVBoxLayout;
    left->addWidget(m_grid, 1);
    // Only a list window has a table to build the SQL for. For a statement m_sql, m_meaning and
    // m_commands stay null, which showSql() respects by returning early.
    if (m_window) {
        m_sql = new QPlainTextEdit;
        m_sql->setReadOnly(true);
        m_sql->setTabChangesFocus(true);
        m_sql->setFixedHeight(m_sql->fontMetrics().lineSpacing() * 3 + 12);
        m_meaning = new QLabel;
        m_meaning->setWordWrap(true);
        m_meaning->setTextFormat(Qt::PlainText);
        left->addWidget(m_meaning);
        auto *asSql = new QCheckBox("Pokaż zapytanie &SQL");
        // The box only shows or hides the text; showSql() keeps it current even while it is
        // hidden.
        connect(asSql, &QCheckBox::toggled, m_sql, &QWidget::setVisible);
        m_sql->hide();
        left->addWidget(asSql);
        left->addWidget(m_sql);
    }
    auto *layout = new QHBoxLayout(this);
    layout->addLayout(left, 1);
    layout->addLayout(makeButtons());
    const double scale = logicalDpiX() / 96.0;
    resize(int((m_window ? 690 : 640) * scale), int((m_window ? 440 : 340) * scale));

    // Leaving the grid for another widget of this dialog posts the row, so a wrong value is
    // reported at once. A move to another window, such as a message, doesn't count, nor does one
    // between the grid and its own cell editor.
    connect(qApp, &QApplication::focusChanged, this, [this](const QWidget *from, const QWidget *to) {
        const auto inGrid = [this](const QWidget *one) { return one == m_grid || m_grid->isAncestorOf(one); };
        if (from && to && to->window() == this && inGrid(from) && !inGrid(to))
            guarded([this] { finishRow(); });
    });
}

QLayout *TQueryF::makeButtons()
{
    auto *column = new QVBoxLayout;
    const auto add = [](QBoxLayout &to, const QString &text, auto click) {
        QPushButton *button = commandButton(text, click);
        to.addWidget(button);
        return button;
    };
    if (m_window) {
        auto *commands = new QGroupBox("Polecenia");
        auto *choices = new QVBoxLayout(commands);
        m_commands = new QButtonGroup(this);
        for (const char *text : {"Podświetl", "Odświetl", "Nie zmieniaj"}) {
            auto *choice = new QRadioButton(text);
            // The number of buttons so far becomes the id: 0, 1 and 2 in the order of the texts.
            // showSql() and run() use these ids as GridMenus modes, so the order here must follow
            // that enumeration.
            m_commands->addButton(choice, int(m_commands->buttons().size()));
            choices->addWidget(choice);
        }
        // Without the field "@P" there is no highlight to change; run() makes the same test before
        // it touches any row.
        commands->setEnabled(m_target.findField("@P") != nullptr);
        column->addWidget(commands);

        auto *show = new QGroupBox("Pokaż");
        auto *buttons = new QVBoxLayout(show);
        auto *highlighted = add(*buttons, "&Podświetlone", [this] { run(Highlighted); });
        auto *all = add(*buttons, "&Wszystkie", [this] { run(All); });
        // Alt+PgDn leads to the button that fits the mode: after taking highlights away, showing
        // all rows is the likely wish.
        m_first = m_mode == GridMenus::Unhighlight ? all : highlighted;
        column->addWidget(show);
    }
    column->addStretch();
    m_clear = add(*column, "W&yzeruj", [this] { clearAll(); });
    if (m_window)
        add(*column, "OK", [this] {
            // Must come before hasConditions(), or a condition still being typed would be
            // overlooked and all rows shown.
            finishRow();
            run(hasConditions() ? Highlighted : All);
        })->setToolTip("Pokazuje pozycje, które spełniają warunki; bez warunków - wszystkie");
    else
        m_first = add(*column, "OK", [this] {
            finishRow();
            accept();
        });
    add(*column, "Anuluj", [this] { reject(); });
    return column;
}

// --- Keys ------------------------------------------------------------------------------------------------------------

/// Alt+PgDn leads out of the grid, to the button that is meant.
static bool leads(const QKeyEvent &key)
{
    return key.key() == Qt::Key_PageDown && isOnly(key, Qt::AltModifier);
}

/// Enter goes from the comparison to the value and on to the next field. Delete empties the cell.
bool TQueryF::gridKey(QKeyEvent &key)
{
    const bool enter = isEnter(key);
    // Remembered before anything moves: the Enter branch below changes the current field and still
    // has to know where it began.
    const bool inComparison = m_grid->currentField() == &m_rows["Warunek"];
    if (leads(key)) {
        // Drops both the text in the editor and the unposted changes of the row. With nothing
        // being edited the key isn't handled here and goes on its usual way.
        m_first->setFocus();
    } else if (key.key() == Qt::Key_Escape && (m_grid->isEditing() || m_rows.isEditing())) {
        m_grid->closeEditor(false);
        m_rows.cancel();
    } else if (key.key() == Qt::Key_Delete && !m_grid->isEditing()) {
        // Clearing a comparison leaves the value as it was, so checkRow() sees no newly typed
        // value and doesn't put a comparison back.
        m_rows.edit();
        m_rows[inComparison ? "Warunek" : "Wartosc"].clear();
        m_rows.post();
    } else if (enter && !m_grid->isEditing()) {
        // From any column but the value, Enter starts with the comparison of the row.
        if (m_grid->currentField() != &m_rows["Wartosc"])
            m_grid->setCurrentField("Warunek");
        m_grid->openEditor();
    } else if (enter) {
        m_grid->closeEditor(true);
        // After a value the next row is made current with its comparison selected but not opened;
        // after a comparison the value's editor opens at once.
        if (!inComparison)
            m_rows.next();
        m_grid->setCurrentField(inComparison ? "Wartosc" : "Warunek");
        if (inComparison)
            m_grid->openEditor();
    } else {
        return false;
    }
    return true;
}

// The same key for when the focus is outside the grid, where gridKey() isn't asked.
void TQueryF::keyPressEvent(QKeyEvent *event)
{
    if (leads(*event))
        m_first->setFocus();
    else
        QDialog::keyPressEvent(event);
}

void TQueryF::showEvent(QShowEvent *event)
{
    QDialog::showEvent(event);
    m_grid->setFocus();
    m_grid->setCurrentField("Warunek");
}

// --- Rows ------------------------------------------------------------------------------------------------------------

void TQueryF::fill(const QList<FieldCondition> &conditions)
{
    {
        // The block ends before followRow() and showSql() are called below, because both return at
        // once while m_filling is set.
        const ControlsDisabled frozen(m_rows);
        // Lets append() past beforeInsert and stops checkRow() from choosing a comparison: the
        // start value "0" of a number would otherwise become the condition "= 0".
        const QScopedValueRollback filling(m_filling, true);
        for (const Field *field : conditionFields(m_target, m_systemFields)) {
            m_rows.append();
            m_rows["Lp"] = m_rows.recordCount() + 1;
            m_rows["Pole"] = field->label();
            m_rows["FieldName"] = field->name();
            m_rows["Wartosc"] = startValue(*field);
            // A condition whose field isn't offered finds no row and is dropped. Of several for
            // one field the last one stays.
            for (const FieldCondition &condition : conditions)
                if (condition.field == field->name()) {
                    m_rows["Warunek"] = condition.comparison;
                    m_rows["Wartosc"] = condition.value;
                }
            // Posting runs checkRow(), which looks up the field by "FieldName", so that column
            // must be set by now. A given value that doesn't suit its field throws from here.
            m_rows.post();
        }
        m_rows.first();
    }
    followRow();
    showSql();
}

// The field of the searched table that the current row of the grid stands for.
const Field &TQueryF::targetField() const
{
    return m_target[m_rows["FieldName"].asString()];
}

/// What can be chosen depends on the row's field.
void TQueryF::followRow()
{
    // While a row is being edited its field stays the same, so the lists already fit.
    if (m_filling || m_rows.isEmpty() || m_rows.isEditing())
        return;
    m_grid->changeColumn("Warunek", [this](GridColumn &column) { column.pickList = comparisonsFor(targetField()); });
    m_grid->changeColumn("Wartosc", [this](GridColumn &column) { column.pickList = targetField().codedValues; });
}

void TQueryF::checkRow()
{
    const Field &typed = m_rows["Wartosc"];
    // A value typed without a comparison gets the usual one: "Ab" in a text field becomes "zawiera
    // Ab", 100 in a number field "= 100". The comparison with the old value limits this to values
    // changed in this edit.
    if (!m_filling && m_rows["Warunek"].isNull() && !typed.isNull() && typed.value() != typed.oldValue())
        m_rows["Warunek"] = isTextual(targetField().type()) ? "zawiera" : "=";
    // Throws for a value that the field can't have, before the row is posted. Otherwise it answers
    // the form to be kept, which replaces what was typed if it differs.
    const QString value = checkedValue(targetField(), {{}, m_rows["Warunek"].asString(), m_rows["Wartosc"].asString()});
    if (value != m_rows["Wartosc"].asString())
        m_rows["Wartosc"] = value;
}

void TQueryF::finishRow()
{
    // The focus returns to the grid so that the user can correct the row, and the exception goes
    // on, so that the calling command doesn't run with the old conditions.
    try {
        m_rows.finishEdit();
    } catch (...) {
        m_grid->setFocus();
        throw;
    }
}

QList<FieldCondition> TQueryF::conditions() const
{
    QList<FieldCondition> conditions;
    // Peeking reads each row in turn without moving the grid's current row. Rows with a comparison
    // but no value are included; hasConditions() tells whether any has an effect.
    for (int row = 0; row < m_rows.recordCount(); ++row) {
        const RowPeek peek(m_rows, row);
        if (!m_rows["Warunek"].isNull())
            conditions.append(
                {m_rows["FieldName"].asString(), m_rows["Warunek"].asString(), m_rows["Wartosc"].asString()});
    }
    return conditions;
}

bool TQueryF::hasConditions() const
{
    const QList<FieldCondition> all = conditions();
    return std::any_of(all.begin(), all.end(), isEffective);
}

/// "Nazwa zaczyna się od „Ab” i Kwota > „100”"
QString TQueryF::meaning() const
{
    QStringList parts;
    for (int row = 0; row < m_rows.recordCount(); ++row) {
        const RowPeek peek(m_rows, row);
        const QString comparison = m_rows["Warunek"].asString(), value = m_rows["Wartosc"].asString();
        // Comparisons ending in "puste" ask about emptiness and take no value, so none is quoted
        // after them.
        if (isEffective({{}, comparison, value}))
            parts << m_rows["Pole"].asString() + ' ' + comparison
                    + (comparison.endsWith("puste") ? QString() : " „" + value + "”");
    }
    return parts.isEmpty() ? QString("Bez warunków: wszystkie pozycje.")
                           : "Pozycje, w których " + parts.join(" i ") + '.';
}

// Needs m_window, so it may be called only in the dialog of a list window.
QString TQueryF::sql() const
{
    return conditionsSql(*m_window->Table, conditions());
}

/// With conditions there is something to do with the rows they find, so "Nie zmieniaj" goes.
void TQueryF::showSql()
{
    // fill() and clearAll() post many rows; they call this once themselves when they are done.
    if (m_filling)
        return;
    const bool some = hasConditions();
    m_clear->setEnabled(some);
    if (!m_window)
        return;
    m_meaning->setText(meaning());
    m_sql->setPlainText(sql());
    // If "Nie zmieniaj" is already shown or hidden as it should be, the user's own choice of a
    // command stays. Only at the first call, when nothing is checked, or when the first condition
    // comes or the last one goes, is a command chosen anew.
    if (m_commands->button(GridMenus::Leave)->isHidden() == some && m_commands->checkedId() >= 0)
        return;
    m_commands->button(GridMenus::Leave)->setHidden(some);
    // Opened with Leave, for instance, the dialog changes to Highlight at the first condition and
    // back to Leave when the last is removed.
    m_commands->button(some && m_mode == GridMenus::Leave ? GridMenus::Highlight : m_mode)->setChecked(true);
}

void TQueryF::clearAll()
{
    finishRow();
    if (!userAgrees("Wyzerować wszystkie warunki i wartości?"))
        return;
    {
        const ControlsDisabled frozen(m_rows);
        const Bookmark position = m_rows.bookmark();
        // Without this, setting "5" back to "0" in a row just cleared of its comparison would
        // count as a typed value and bring "=" back.
        const QScopedValueRollback filling(m_filling, true);
        for (m_rows.first(); !m_rows.eof(); m_rows.next()) {
            m_rows.edit();
            m_rows["Warunek"].clear();
            m_rows["Wartosc"] = startValue(targetField());
            m_rows.post();
        }
        m_rows.gotoBookmark(position);
    }
    followRow();
    showSql();
}

// --- Running ---------------------------------------------------------------------------------------------------------

/// The "@I" of the rows that the users' SQL finds, in the whole table.
static QList<int> keysFoundBy(const QString &sql, const QzTable &table)
{
    Query query(table.database(), Query::Dialect::User);
    // Table names in the users' SQL are looked up in the folder of this table.
    query.databaseName = table.databaseName();
    query.sql = QStringList(sql);
    query.open();
    QList<int> keys;
    for (; !query.eof(); query.next())
        keys.append(query["@I"].asInteger());
    return keys;
}

std::vector<int> TQueryF::findRows() const
{
    const QzTable &table = *m_window->Table;
    const QString text = sql();
    QApplication::setOverrideCursor(Qt::WaitCursor);
    // Also restores the cursor when one of the calls below throws.
    const auto restore = qScopeGuard([] { QApplication::restoreOverrideCursor(); });
    try {
        auto where = rowCondition(table, conditions()); // asks the list's rows only
        // A field that looks into an open table can't be asked in the row's own SQL. Then the
        // users' query runs over the whole table, and its keys become a condition that rowsWhere()
        // applies to the list.
        if (!where)
            where = keyCondition("\"@I\"", keysFoundBy(text, table));
        return table.rowsWhere(where->sql, where->values);
    } catch (const Error &error) {
        // These two kinds come from values that don't fit their fields, so the user gets a hint
        // about dates; other errors pass unchanged.
        if (error.kind != ErrorKind::TypeMismatch && error.kind != ErrorKind::InvalidDate)
            throw;
        throw Error("Błąd wyrażenia SQL. Zwróć uwagę czy pola typu data mają zadane prawidłowe wartości. Daty powinny "
                    "być wprowadzane w formacie DD.MM.RRRR");
    }
}

/// Highlights these rows, or takes their highlight away, and tells how many there were.
static void highlightFound(QzTable &table, const std::vector<int> &rows, bool on)
{
    const QString work = on ? "Podświetlanie" : "Odświetlanie";
    int found = 0;
    QList<int> changed;
    bool broken = false;
    {
        // The inner block closes the progress window before a message appears.
        Progress progress(50, int(rows.size()), work, work + " znalezionych pozycji");
        const std::vector<int> highlighted = table.highlightedRows();
        for (auto row = rows.begin(); row != rows.end() && !progress.broken(); ++row, ++found) {
            const RowPeek peek(table, *row);
            // Collects only rows whose state differs from the wanted one. If 10 rows are found and
            // 4 are highlighted already, highlighting reports 10 found and 6 changed. The binary
            // search relies on highlightedRows() being in ascending order.
            if (std::ranges::binary_search(highlighted, *row) != on)
                changed.append(table.bookmark().key.value(0).toInt()); // without reading the row
            progress.step();
        }
        broken = progress.broken();
    }
    // Runs after an interruption too, for the rows passed until then; the message gives their
    // number.
    table.highlightRows(changed, on);
    const QString count = QString::number(found);
    const QString changes = "\r\nZmieniono podświetlenie " + QString::number(changed.size()) + " pozycji";
    if (broken)
        WarningMsg(work + " przerwane\r\nZnaleziono " + count + " pozycji" + changes);
    else
        InfoMsg("OK. Znaleziono " + count + " " + AccusativePozycja(found) + "." + changes + ".");
}

// Serves the list window only, as it needs m_commands and m_window. Nothing is changed until the
// user agrees to the question, which names both the command and what will be shown.
void TQueryF::run(Result shown)
{
    finishRow();
    const int command = m_commands->checkedId();
    const bool some = hasConditions();
    const bool only = shown == Highlighted;
    const QString question = command == GridMenus::Leave
        ? QString(only ? "Pokazać TYLKO PODŚWIETLONE WCZEŚNIEJ pozycje?" : "Pokazać WSZYSTKIE pozycje?")
        : QString(command == GridMenus::Highlight ? "Podświetlić " : "Odświetlić ")
            + (some ? "znalezione" : "WSZYSTKIE") + " pozycje"
            + (only ? " i pokazać TYLKO PODŚWIETLONE?" : " i pokazać WSZYSTKIE?");
    if (!userAgrees(question))
        return;
    QzTable &table = *m_window->Table;
    if (command != GridMenus::Leave && table.findField("@P")) {
        // The search asks only the rows in the list, so those hidden for lack of a highlight have
        // to come back first.
        m_window->ShowHighlightedOnly(false);
        // Without an effective condition the command applies to the whole table, and no search is
        // needed.
        if (some)
            highlightFound(table, findRows(), command == GridMenus::Highlight);
        else if (command == GridMenus::Highlight)
            table.HighlightAll();
        else
            table.UnhighlightAll();
    }
    // Comes after the change of highlights, so that the window filters by the new ones.
    m_window->ShowHighlightedOnly(only);
    done(shown);
}
