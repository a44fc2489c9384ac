#include "ui/grid/detailsbox.h"

#include "ui/controls/navigator.h"
#include <QApplication>
#include <QBoxLayout>

void goToFirstCell(DataGrid &grid)
{
    grid.setCurrentField(grid.columns().value(0).field);
    for (const int step : {1, -1})
        if (const QString typed = grid.editable ? grid.editableField(step) : QString(); !typed.isEmpty())
            grid.setCurrentField(typed);
}

DetailsBox::DetailsBox(const QString &title, Dataset &details, const QList<GridColumn> &columns, const QString &hint)
    : QGroupBox(title), source(&details), grid(new DataGrid), navigator(new TDBXNavigator)
{
    grid->setSource(&source);
    grid->setColumns(columns);
    grid->setToolTip(hint);
    grid->setMinimumHeight(grid->fontMetrics().lineSpacing() * 6);
    grid->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored); // the page fits a small screen
    navigator->SetVisibleButtons({nbxFirst, nbxPrior, nbxNext, nbxLast, nbxInsert, nbxDelete, nbxPost, nbxCancel});
    navigator->ConfirmDelete = false;
    navigator->SetDataSource(&source);
    navigator->OnClick = [this](TNavigateBtnX button) { // what is typed next belongs to the row
        if (button == nbxInsert || !isAncestorOf(QApplication::focusWidget()))
            grid->setFocus();
        if (button == nbxInsert)
            goToFirstCell(*grid);
    };
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(grid, 1);
    layout->addWidget(navigator, 0, Qt::AlignLeft);
}

DetailsBox::~DetailsBox()
{
    grid->setSource(nullptr); // the source goes before them
    navigator->SetDataSource(nullptr);
}
