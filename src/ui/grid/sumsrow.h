#pragma once

#include "base/currency.h"
#include <QHash>
#include <QWidget>
#include <functional>

class DataGrid;
class Dataset;
class Field;
class QzTable;

/// Sums by field name. Whole numbers and fractions are kept in ten-thousandths like amounts.
using Sums = QHash<QString, Currency>;

/// Adds up the numeric fields named: of all rows, or only of those for which `highlighted` answers true as soon as
/// there is one. Row numbers and keys count the rows. The dataset doesn't move; the user may break it, and then the
/// sums are those so far.
Sums sumRows(const Dataset &dataset, const QStringList &fields, const std::function<bool()> &highlighted);

/// The same for a table with its user's highlights: by one statement where no field has to be reckoned row by row.
Sums sumRows(const QzTable &table, const QStringList &fields);

/// As it stands under the field's column; "" where a sum means nothing.
QString sumText(const Field &field, Currency sum);

/// The row of sums under a grid, each under its column.
class SumsRow : public QWidget {
public:
    explicit SumsRow(DataGrid &grid);
    void setTexts(const QHash<QString, QString> &texts); ///< by field

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    DataGrid &m_grid;
    QHash<QString, QString> m_texts;
};
