/*
 * Edits the columns of a statement in two lists, the offered and the active ones. The truth lies
 * in the current row of the statements' table: a change puts that row in edit, reads its columns,
 * alters them and writes them back, and showRow fills the active list from it. Labels tie a list
 * item to its column and to a field of the owner's dataset, so an owner must be set before fields
 * are looked up.
 */
#include "reports/windows/statementcolumns.h"

#include "base/mapped.h"
#include "base/polish.h"
#include "ui/controls/guarded.h"
#include "ui/dialogs/columnsdialog.h"
#include "ui/windows/tlform.h"
#include <QGridLayout>
#include <QKeyEvent>
#include <QListWidget>
#include <QPushButton>

StatementColumns::StatementColumns(TLForm &statements)
    : m_statements(statements), m_all(new QListWidget(this)), m_active(new QListWidget(this))
{
    auto *layout = new QGridLayout(this);
    const auto add = [&](const char *text, QListWidget *list, const char *hint, int column) {
        list->setToolTip(hint);
        list->installEventFilter(this);
        layout->addWidget(labelFor(text, list), 0, column);
        layout->addWidget(list, 1, column);
    };
    add("Do&stępne:", m_all, "Spacja lub Insert dodaje kolumnę", 0);
    add("Akt&ywne (zaznaczone są sumowane):", m_active,
        "Spacja włącza sumowanie, Delete usuwa kolumnę, Shift+↑ i Shift+↓ zmieniają kolejność", 2);
    layout->addLayout(makeButtons(), 1, 1);

    connect(m_all, &QListWidget::itemDoubleClicked, this, [this] { guarded([this] { addChosen(); }); });
    // showRow silences this signal while it fills the list, so what arrives here is the user's
    // ticking. The item's text is the label by which the column is found.
    connect(m_active, &QListWidget::itemChanged, this, [this](const QListWidgetItem *item) {
        guarded([&] { setSummed(item->text(), item->checkState() == Qt::Checked); });
        showRow(); // also when it was refused
    });
}

QLayout *StatementColumns::makeButtons()
{
    auto *buttons = new QVBoxLayout;
    buttons->addWidget(commandButton("&Dodaj >", [this] { addChosen(); }));
    buttons->addWidget(commandButton("< &Usuń", [this] { removeChosen(); }));
    buttons->addWidget(commandButton("W &górę", [this] { moveChosen(-1); }));
    buttons->addWidget(commandButton("W dół", [this] { moveChosen(1); }));
    buttons->addWidget(commandButton("Wyg&ląd...", [this] { editLooks(); }));
    buttons->addStretch();
    return buttons;
}

// --- Showing

void StatementColumns::setOwner(const GridWindow *owner)
{
    m_owner = owner;
    m_all->clear();
    if (!owner)
        return;
    // Put in apart from the fields, so that it stays first and out of the Polish sorting.
    m_all->addItem(rowNumberLabel);
    m_all->addItems(fieldLabels());
    m_all->setCurrentRow(0);
}

QStringList StatementColumns::fieldLabels() const
{
    QStringList labels =
        mapped(statementFields(*m_owner->dataset(), m_owner->ShowSystemColumns), &StatementField::label);
    std::ranges::sort(labels, [](const QString &a, const QString &b) { return comparePolish(a, b) < 0; });
    return labels;
}

// Null when the owner's rows have no field of that label, so callers must be ready for it.
const Field *StatementColumns::fieldOf(const QString &label) const
{
    return findStatementField(*m_owner->dataset(), label);
}

/// Items stay where they can: this runs while one of them is being ticked.
void StatementColumns::showRow()
{
    // Without an owner there is no dataset to look a label up in, so the list stays as it was.
    if (!m_owner)
        return;
    const Columns columns = readStatementColumns(*m_statements.Table);
    // Setting a text or a tick emits itemChanged, which would write to the row and call this
    // method again.
    const QSignalBlocker quiet(m_active);
    // Surplus items go from the end: with 5 items and 3 columns, items 4 and 3 go and 0 to 2 are
    // used again. takeItem hands over ownership, hence the unique_ptr.
    while (m_active->count() > columns.size())
        std::unique_ptr<QListWidgetItem>(m_active->takeItem(m_active->count() - 1)).reset();
    for (int row = 0; row < columns.size(); ++row) {
        QListWidgetItem *item = row < m_active->count() ? m_active->item(row) : new QListWidgetItem(m_active);
        const Field *field = fieldOf(columns[row].label);
        const Qt::CheckState summed = columns[row].isSummed(field) ? Qt::Checked : Qt::Unchecked;
        item->setText(columns[row].label);
        // An empty variant leaves the item without a check box, which is how fields that can't be
        // summed and unknown labels appear.
        item->setData(Qt::CheckStateRole, field && canBeSummed(*field) ? summed : QVariant());
    }
    if (m_active->currentRow() < 0)
        m_active->setCurrentRow(0);
}

// --- Changing

/// The columns are read again once the row is in edit: somebody may have changed them.
void StatementColumns::change(const std::function<void(Columns &)> &change)
{
    // When the row can't be edited, `change` isn't called at all. Otherwise it gets the list as
    // stored, which may differ from the one on screen, so callers find columns by label or check
    // the range.
    if (!m_statements.Source.edit())
        return;
    Columns columns = readStatementColumns(*m_statements.Table);
    change(columns);
    writeStatementColumns(*m_statements.Table, columns);
}

StatementColumn StatementColumns::newColumn(const QString &label) const
{
    // A field that the owner shows starts with the title, width and alignment it has there;
    // another label starts with the defaults.
    const Field *field = fieldOf(label);
    for (const GridColumn &shown : m_owner->grid().columns())
        if (field && field == m_owner->dataset()->findField(shown.field))
            return {label, shown.title, shown.width, shown.alignment.value_or(Qt::Alignment())};
    return {label};
}

QList<StatementColumn> StatementColumns::ownersColumns() const
{
    const Dataset &rows = *m_owner->dataset();
    const QList<StatementField> offered = statementFields(rows);
    Columns columns{{rowNumberLabel}};
    // Follows the order of the owner's grid and skips what isn't offered to statements.
    for (const GridColumn &shown : m_owner->grid().columns())
        if (const auto found = std::ranges::find(offered, rows.findField(shown.field), &StatementField::field);
            found != offered.end())
            columns.append(newColumn(found->label));
    return columns;
}

void StatementColumns::addChosen()
{
    const QString label = m_all->currentItem()->text();
    change([&](Columns &columns) {
        // A label that is already there isn't added twice. The row number goes to the front,
        // anything else to the end.
        if (!std::ranges::count(columns, label, &StatementColumn::label))
            columns.insert(label == rowNumberLabel ? 0 : columns.size(), newColumn(label));
    });
    // Relies on showRow having put the new column in the list. If the edit was refused and the
    // label isn't there, value(0) is null and no item is current.
    m_active->setCurrentItem(m_active->findItems(label, Qt::MatchExactly).value(0));
}

void StatementColumns::removeChosen()
{
    // The label is copied first, because showRow may reuse or delete the item once the row is
    // written.
    if (const QListWidgetItem *item = m_active->currentItem())
        change([label = item->text()](Columns &columns) {
            columns.removeIf([&](const StatementColumn &column) { return column.label == label; });
        });
}

void StatementColumns::setSummed(const QString &label, bool summed)
{
    change([&](Columns &columns) {
        for (StatementColumn &column : columns)
            if (column.label == label)
                column.summed = summed;
    });
}

void StatementColumns::moveChosen(int step)
{
    // Without a current item `from` is -1. Row 0 moved up gives -1, and row 3 of 4 moved down
    // gives 4; both are turned away.
    const int from = m_active->currentRow();
    const int to = from + step;
    if (from < 0 || to < 0 || to >= m_active->count())
        return;
    change([&](Columns &columns) {
        // Checked again on the columns just read, which can be fewer than the list shows.
        if (std::max(from, to) < columns.size())
            columns.move(from, to);
    });
    m_active->setCurrentRow(to);
}

/// The columns dialog, on a grid that nobody sees.
void StatementColumns::editLooks()
{
    const StatementDefinition statement = readStatement(*m_statements.Table);
    QList<GridColumn> before;
    for (const StatementColumn &column : statement.columns)
        if (const Field *field = fieldOf(column.label)) {
            GridColumn &shown = before.emplace_back(field->name(), column.widthFor(field), column.title);
            // A column without an alignment of its own shows the field's, so the dialog starts
            // from what applies.
            shown.alignment = column.alignment ? column.alignment : field->alignment;
            shown.font = QFont(statement.fontName, statement.fontSize, column.bold ? QFont::Bold : -1, column.italic);
            shown.color = column.background ? QColor(*column.background) : QColor();
        }
    if (before.isEmpty())
        return;
    // Declared before the grid that points to it, so it is destroyed after it.
    DataSource source(m_owner->dataset());
    DataGrid grid;
    grid.setColumns(before);
    grid.setSource(&source);
    TChangeColsDlg dialog(m_statements, grid, statement.fontName, statement.fontSize);
    if (dialog.Execute() != TChangeColsDlg::Apply)
        return;
    // Matched by field and not by position, since the columns are read anew. Those without a field
    // never reached the dialog and keep their looks.
    change([&](Columns &columns) {
        for (StatementColumn &column : columns)
            for (const GridColumn &shown : dialog.columns()) {
                if (fieldOf(column.label) != m_owner->dataset()->findField(shown.field))
                    continue;
                column.title = shown.title;
                column.width = shown.width;
                column.alignment = shown.alignment.value_or(Qt::Alignment());
                column.bold = shown.font && shown.font->bold();
                column.italic = shown.font && shown.font->italic();
                // The mask drops the alpha byte: 0xFFFFCC00 is stored as 0xFFCC00. An invalid
                // colour means no background.
                column.background = shown.color.isValid() ? std::optional(shown.color.rgb() & 0xFFFFFF) : std::nullopt;
            }
    });
}

// --- Keys

bool StatementColumns::listKey(const QListWidget *list, const QKeyEvent &key)
{
    // True means that the key is used up. Space in the active list isn't taken here: the list
    // itself toggles the tick, which arrives as itemChanged. Arrows without Shift move the
    // selection as usual.
    const int code = key.key();
    if (list == m_all && (code == Qt::Key_Insert || code == Qt::Key_Space))
        addChosen();
    else if (list == m_active && code == Qt::Key_Delete)
        removeChosen();
    else if (list == m_active && isOnly(key, Qt::ShiftModifier) && (code == Qt::Key_Up || code == Qt::Key_Down))
        moveChosen(code == Qt::Key_Up ? -1 : 1);
    else
        return false;
    return true;
}

bool StatementColumns::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() != QEvent::KeyPress)
        return false;
    const auto &key = static_cast<QKeyEvent &>(*event);
    if (key.key() == Qt::Key_PageDown) { // confirms the entry, as in every control
        // Returning true keeps the list from scrolling, while the ignored event still travels on
        // to the parent widget.
        event->ignore();
        return true;
    }
    // The cast holds because this filter is installed on the two lists and nothing else.
    return guardedKey([&] { return listKey(static_cast<QListWidget *>(watched), key); });
}
