#pragma once

#include "ui/dialogs/conditions.h"
#include "ui/grid/datagrid.h"
#include "ui/windows/gridmenus.h"
#include <QDialog>

class QButtonGroup;
class QLabel;
class QPlainTextEdit;
class QPushButton;

/// "SELEKCJA": one condition for each field of a table. The rows that meet them all are highlighted or lose their
/// highlight, and the window then shows the highlighted rows or all. The conditions stay for the next time on the same
/// table.
class TQueryF : public QDialog {
    Q_OBJECT

public:
    /// For the rows of a list window.
    TQueryF(TLForm &window, GridMenus::ConditionsMode mode);
    /// For a statement over `rows`, which keeps its conditions itself; OK closes the dialog.
    TQueryF(const Dataset &rows, bool systemFields, const QList<FieldCondition> &conditions, QWidget *parent);
    ~TQueryF() override;

    enum Result { Cancel = 0, Highlighted = 1, All = 4 };
    QList<FieldCondition> conditions() const; ///< those that have a comparison
    QString meaning() const; ///< in words
    QString sql() const; ///< for the rows of a list window

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void showEvent(QShowEvent *event) override;

private:
    TQueryF(const Dataset &rows, bool systemFields, QWidget *parent);
    void makeParts();
    QLayout *makeButtons();
    bool gridKey(QKeyEvent &key);
    void fill(const QList<FieldCondition> &conditions);
    void checkRow();
    void followRow();
    void showSql();
    void clearAll();
    void finishRow();
    void run(Result shown);
    const Field &targetField() const;
    bool hasConditions() const;
    std::vector<int> findRows() const; ///< of the window, from 0 and in order, that meet the conditions

    const Dataset &m_target;
    TLForm *m_window = nullptr; ///< null for a statement
    GridMenus::ConditionsMode m_mode = GridMenus::Highlight;
    bool m_systemFields;
    bool m_filling = false;
    MemoryTable m_rows;
    DataSource m_source;
    DataGrid *m_grid;
    QLabel *m_meaning = nullptr;
    QPlainTextEdit *m_sql = nullptr;
    QButtonGroup *m_commands = nullptr;
    QPushButton *m_clear = nullptr;
    QPushButton *m_first = nullptr; ///< where Alt+PgDn leads
    int m_listener = 0;
};
