#include "ui/grid/celleditor.h"

#include "ui/controls/dateedit.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include "ui/controls/lookupcombo.h"
#include "ui/grid/datagrid.h"
#include <QAction>
#include <QKeyEvent>

/// A text of the user's own, or one from the list. Letters that begin one are completed; Delete leaves them alone.
class TextCombo : public QComboBox, public DBControl {
public:
    TextCombo(DataSource &source, const GridColumn &column, QWidget *parent)
        : QComboBox(parent), DBControl(static_cast<QWidget &>(*this))
    {
        setEditable(true);
        addItems(column.pickList);
        connect(this, &QComboBox::activated, this, [this] { guarded([this] { typedAndDone(); }); });
        connect(lineEdit(), &QLineEdit::textEdited, this, [this] { guarded([this] { typed(); }); });
        bind(&source, column.field);
    }

protected:
    void showField(const Field *field) override
    {
        const QString text = field ? field->asString() : QString();
        setCurrentIndex(findText(text));
        setEditText(text);
        lineEdit()->setMaxLength(field ? field->size() : 0);
        lineEdit()->selectAll();
    }
    void storeField(Field &field) override { field.setText(currentText()); }
    void keyPressEvent(QKeyEvent *event) override
    {
        if (event->key() == Qt::Key_PageDown || event->key() == Qt::Key_PageUp)
            event->ignore(); // these are the window's
        else
            QComboBox::keyPressEvent(event);
    }
};

static QWidget *makeEdit(DataGrid &grid, const GridColumn &column)
{
    auto *edit = new QzDBEdit(*grid.source(), column.field, grid.viewport());
    if (column.button == GridColumn::Ellipsis) {
        QAction *action = edit->addAction(themeIcon("view-more-horizontal-symbolic"), QLineEdit::TrailingPosition);
        QObject::connect(action, &QAction::triggered, &grid, [&grid, field = column.field] {
            if (grid.buttonClick)
                guarded([&] { grid.buttonClick(field); });
        });
    }
    return edit;
}

static QWidget *makeLookup(DataGrid &grid, const GridColumn &column)
{
    auto *list = new QzDBLookupComboBox(*grid.source(), column.field, grid.viewport());
    const LookupCell cell = grid.lookupCells.value(column.field);
    if (cell.dictionary)
        cell.dictionary(*list);
    list->ListFields = cell.listFields;
    list->OnDropDown = cell.beforeDropDown;
    list->OnCloseUp = cell.afterCloseUp;
    list->DropDownRows = column.dropDownRows;
    return list;
}

bool hasCellEditor(const GridColumn &column, const Field &field)
{
    const bool memo = field.type() == FieldType::Memo || field.type() >= FieldType::FormattedMemo;
    return !column.readOnly && !field.readOnly && field.kind() != Field::Kind::Calculated && !field.isConcealed()
        && !memo;
}

QWidget *makeCellEditor(DataGrid &grid, const GridColumn &column, const Field &field)
{
    DataSource &source = *grid.source();
    QWidget *parent = grid.viewport();
    if (const auto make = grid.cellEditors.value(column.field))
        return make(source, parent);
    if (!column.pickList.isEmpty() && column.button == GridColumn::Ellipsis)
        return new TextCombo(source, column, parent);
    if (!column.pickList.isEmpty() || !field.codedValues.isEmpty()) {
        auto *combo = new QzDBComboBox(source, column.field, parent);
        if (!column.pickList.isEmpty())
            combo->SetItems(column.pickList);
        combo->setMaxVisibleItems(column.dropDownRows);
        return combo;
    }
    if (field.kind() == Field::Kind::Lookup)
        return makeLookup(grid, column);
    if (field.type() == FieldType::Boolean) {
        auto *box = new DBCheckBox(source, column.field, {}, parent);
        box->setAutoFillBackground(true);
        return box;
    }
    if (field.type() == FieldType::Date && column.button != GridColumn::Ellipsis)
        return new QzDBDate(source, column.field, parent);
    return makeEdit(grid, column);
}
