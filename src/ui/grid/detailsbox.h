#pragma once

#include "ui/grid/datagrid.h"
#include <QGroupBox>

class TDBXNavigator;

/// From a row's number, which can't be typed, to the first cell that can.
void goToFirstCell(DataGrid &grid);

/// The details of an entry in a grid, with the buttons that move through them, add and delete them.
class DetailsBox : public QGroupBox {
public:
    DetailsBox(const QString &title, Dataset &details, const QList<GridColumn> &columns, const QString &hint = {});
    ~DetailsBox() override;

    DataSource source;
    DataGrid *const grid;
    TDBXNavigator *const navigator;
};
