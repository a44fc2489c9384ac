#pragma once

class DataGrid;
class Field;
class QWidget;
struct GridColumn;

/// The control in which a cell of the grid is edited, bound to the grid's source: by the field's type, the column's
/// pick list and its button. Null for fields that aren't edited in a grid.
QWidget *makeCellEditor(DataGrid &grid, const GridColumn &column, const Field &field);
