#pragma once

#include "ui/grid/datagrid.h"
#include <QAbstractTableModel>

/// The rows of a dataset for Qt's views. Nothing is copied: a cell is read when it is painted. A row being inserted
/// stands among the others where the dataset has it.
class DatasetModel : public QAbstractTableModel {
    Q_OBJECT

public:
    void setDataset(Dataset *dataset); ///< null while there is none or it is closed
    Dataset *dataset() const { return m_dataset; }

    void setColumns(const QList<GridColumn> &columns);
    const QList<GridColumn> &columns() const { return m_columns; }
    GridColumn &column(int i) { return m_columns[i]; }
    const Field *field(int column) const { return m_fields.value(column); } ///< null when the table lacks it
    int columnOf(const QString &field) const; ///< -1: none

    void updateRows(); ///< rows came or went
    int currentRow() const; ///< the dataset's row, -1 when there is none

    QString title(int column) const;
    Qt::Alignment alignment(int column) const;
    QString text(const QModelIndex &cell) const;

    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &cell, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

private:
    Dataset *m_dataset = nullptr;
    QList<GridColumn> m_columns;
    QList<const Field *> m_fields;
    int m_rows = 0;
};

/// Every field that a user may see, as columns.
QList<GridColumn> columnsOf(const Dataset &dataset);
