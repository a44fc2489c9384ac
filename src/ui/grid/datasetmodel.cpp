#include "ui/grid/datasetmodel.h"

#include "base/errors.h"

void DatasetModel::setDataset(Dataset *dataset)
{
    beginResetModel();
    m_dataset = dataset;
    m_fields.clear();
    for (const GridColumn &column : m_columns)
        m_fields.append(m_dataset ? m_dataset->findField(column.field) : nullptr);
    m_rows = m_dataset ? m_dataset->recordCount() + (m_dataset->state() == DatasetState::Insert) : 0;
    endResetModel();
}

void DatasetModel::setColumns(const QList<GridColumn> &columns)
{
    m_columns = columns;
    setDataset(m_dataset);
}

int DatasetModel::columnOf(const QString &field) const
{
    for (int i = 0; i < m_columns.size(); ++i)
        if (m_columns[i].field.compare(field, Qt::CaseInsensitive) == 0)
            return i;
    return -1;
}

/// Which row is which is read while painting, so only their number matters here.
void DatasetModel::updateRows()
{
    const int rows = m_dataset ? m_dataset->recordCount() + (m_dataset->state() == DatasetState::Insert) : 0;
    if (rows > m_rows) {
        beginInsertRows({}, m_rows, rows - 1);
        m_rows = rows;
        endInsertRows();
    } else if (rows < m_rows) {
        beginRemoveRows({}, rows, m_rows - 1);
        m_rows = rows;
        endRemoveRows();
    }
}

int DatasetModel::currentRow() const
{
    return m_dataset && m_rows > 0 ? m_dataset->recNo() - 1 : -1;
}

QString DatasetModel::title(int column) const
{
    const GridColumn &c = m_columns[column];
    const Field *f = field(column);
    return !c.title.isEmpty() || !f ? c.title : f->label();
}

Qt::Alignment DatasetModel::alignment(int column) const
{
    const Field *f = field(column);
    const auto horizontal = m_columns[column].alignment.value_or(f ? f->alignment : Qt::Alignment(Qt::AlignLeft));
    return (horizontal & Qt::AlignHorizontal_Mask) | Qt::AlignVCenter;
}

QString DatasetModel::text(const QModelIndex &cell) const
{
    const Field *f = field(cell.column());
    if (!f)
        return {};
    const RowPeek row(*m_dataset, cell.row());
    return f->displayText();
}

int DatasetModel::rowCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : m_rows;
}

int DatasetModel::columnCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : int(m_columns.size());
}

QVariant DatasetModel::data(const QModelIndex &cell, int role) const
try {
    if (role == Qt::DisplayRole)
        return text(cell);
    if (role == Qt::TextAlignmentRole)
        return int(alignment(cell.column()));
    return {};
} catch (const Error &) {
    return {}; // a row that vanished: the next refresh shows it
}

QVariant DatasetModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation == Qt::Horizontal && role == Qt::DisplayRole)
        return title(section);
    if (orientation == Qt::Horizontal && role == Qt::TextAlignmentRole)
        return int(alignment(section));
    return {};
}

QList<GridColumn> columnsOf(const Dataset &dataset)
{
    QList<GridColumn> columns;
    for (const auto &field : dataset.fields())
        if (field->visible && !field->label().startsWith(u'@'))
            columns.append(field->name());
    return columns;
}
