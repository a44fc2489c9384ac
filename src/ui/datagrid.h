#pragma once

#include "engine/dataset.h"
#include <QColor>
#include <QFont>
#include <QTableView>
#include <optional>

class DatasetModel;

/// A column of a data grid. Only `field` is needed: the rest follows the field until it is given.
struct GridColumn {
    GridColumn(QString fieldName = {}, int pixels = 0, QString caption = {}) // NOLINT: a name is a column
        : field(std::move(fieldName)), width(pixels), title(std::move(caption))
    {
    }

    QString field;
    int width = 0; ///< pixels at 96 dpi; 0 by the field's display width
    QString title; ///< "" takes the field's label
    std::optional<Qt::Alignment> alignment;
    QColor color; ///< background; invalid: the grid's
    std::optional<QFont> font;
    bool readOnly = false;
    bool visible = true;
    QStringList pickList; ///< texts offered while the cell is edited
    int dropDownRows = 7;
    enum Button { Auto, Ellipsis, NoButton } button = Auto; ///< of the cell being edited: Ellipsis calls `buttonClick`
};

/// A cell about to be painted. The rule may read the row's fields and change text and colours.
struct CellPaint {
    const GridColumn &column;
    const Field *field; ///< null when the table has no such field
    int row; ///< from 0
    bool selected;
    QString text;
    QColor background; ///< invalid: the usual one
    QColor color;
    std::optional<QFont> font;
    Qt::Alignment alignment;
};

/// The rows of a dataset in columns; the current row of the one is that of the other. Shows any number of rows at once,
/// and any number of grids can stand on one dataset. Cells are edited in place where `editable` is on.
class DataGrid : public QTableView {
    Q_OBJECT

public:
    explicit DataGrid(QWidget *parent = nullptr);
    ~DataGrid() override;

    void setSource(DataSource *source);
    DataSource *source() const;
    Dataset *dataset() const; ///< null while there is none or it is closed

    /// Without columns of its own the grid shows every visible field.
    void setColumns(const QList<GridColumn> &columns);
    QList<GridColumn> columns() const; ///< as the user sees them: in this order, with these widths
    void changeColumn(const QString &field, const std::function<void(GridColumn &)> &change);
    Field *currentField() const;
    void setCurrentField(const QString &field);

    bool editable = true;
    bool isEditing() const { return state() == EditingState; } ///< the cell editor is open
    void closeEditor(bool accept);
    /// Gives the cell editor's text to the field; false, with a message, when the field refuses it.
    bool commitEditor();

    /// Every key before the grid and its cell editor. True: done with it.
    std::function<bool(QKeyEvent &)> keyDown;
    std::function<void(CellPaint &)> paintCell;
    std::function<void(const QString &field)> titleClick;
    std::function<void(const QString &field)> buttonClick;
    std::function<void()> columnsChanged; ///< the user moved or sized a column
    void setSortMarker(const QString &field, Qt::SortOrder order); ///< "" takes it away

    /// Where a column stands now, in pixels of the viewport, for a sums row under the grid.
    QRect columnRect(const QString &field) const;

private:
    std::unique_ptr<DatasetModel> m_model;
};
