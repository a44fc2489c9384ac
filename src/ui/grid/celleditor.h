#pragma once

class DataGrid;
class Field;
class QWidget;
struct GridColumn;

/// Whether the cells of a column can be edited: memos, calculated values and amounts hidden from this user can't.
bool hasCellEditor(const GridColumn &column, const Field &field);

/// The control in which a cell of the grid is edited, bound to the grid's source: by the field's type, the column's
/// pick list and its button.
QWidget *makeCellEditor(DataGrid &grid, const GridColumn &column, const Field &field);
