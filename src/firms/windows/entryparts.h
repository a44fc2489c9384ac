#pragma once

#include "engine/dataset.h"
#include "ui/controls/fieldcontrols.h"
#include "ui/grid/datagrid.h"
#include <QGroupBox>

class QTabWidget;
class TDBXNavigator;

// What the cards of firms, owners and shareholders are put together from.

QWidget *column(const QList<QWidget *> &parts); ///< a page: its parts one under the other
QWidget *beside(QWidget *left, QWidget *right);
/// Pages with their titles. Turning to one puts the keyboard into its first field.
QTabWidget *tabsOf(std::initializer_list<std::pair<QWidget *, const char *>> pages);
/// A block of fields in whose edits the first letter becomes a capital, as in names; not in e-mail addresses.
QWidget *namesBlock(FieldControls &fields, const QList<EntryField> &entries, int columns = 1,
                    const QString &title = {});

void showWithLabel(QWidget &control, bool shown); ///< a control of such a block

/// Lets others share the place of a control that lies in a layout.
void putBehind(QWidget &control, const QList<QWidget *> &others);
/// Puts a button "..." behind such a control. Ctrl+Enter in that control presses it, and in every
/// other one that is given the answered action.
QAction *addDotsButton(QWidget &control, const QString &hint, const std::function<void()> &click);

/// The details of an entry in a grid, with the buttons that move through them, add and delete them.
class DetailsBox : public QGroupBox {
public:
    DetailsBox(const QString &title, Dataset &details, const QList<GridColumn> &columns, const QString &hint = {});
    ~DetailsBox() override;

    DataSource source;
    DataGrid *const grid;
    TDBXNavigator *const navigator;
    std::function<bool(QKeyEvent &key)> keyDown; ///< as the grid's own, but it may throw: the user is told
};
