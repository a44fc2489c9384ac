#pragma once

#include "reports/definition.h"
#include <QWidget>

class GridWindow;
class QListWidget;
class TLForm;

/// The columns of the statement that a window stands on: those that it can have, and those that it has, ticked where
/// they are added up. Insert or Space adds one, Delete takes one away, Shift+Up and Shift+Down move it.
class StatementColumns : public QWidget {
public:
    explicit StatementColumns(TLForm &statements);

    /// The window whose rows are printed, null for none. Its columns are how those of a statement begin.
    void setOwner(const GridWindow *owner);
    QStringList fieldLabels() const; ///< of its rows, in Polish order
    QList<StatementColumn> ownersColumns() const; ///< "Lp." and what that window shows
    void showRow();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    using Columns = QList<StatementColumn>;
    QLayout *makeButtons();
    bool listKey(const QListWidget *list, const QKeyEvent &key);
    void change(const std::function<void(Columns &columns)> &change);
    StatementColumn newColumn(const QString &label) const;
    const Field *fieldOf(const QString &label) const;
    void addChosen();
    void removeChosen();
    void setSummed(const QString &label, bool summed);
    void moveChosen(int step);
    void editLooks();

    TLForm &m_statements;
    const GridWindow *m_owner = nullptr;
    QListWidget *m_all;
    QListWidget *m_active;
};
