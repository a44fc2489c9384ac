#pragma once

#include "ui/dialogs/conditions.h"
#include "ui/windows/tlprform.h"

class QLabel;
class QzDBComboBox;
class StatementColumns;
class T_frmQueryForm;

/// "ZESTAWIENIA": the statements of one window, its owner. They are defined here, and printed over the rows that the
/// owner shows at that moment: after the user's rights, its period, properties and highlights. The owner doesn't move.
class TZestawF : public TLPRForm {
    Q_OBJECT

public:
    explicit TZestawF(QWidget *parent = nullptr);

    // Modal.
    void ShowForList(TLForm &window);
    void ShowForQuery(T_frmQueryForm &window);

protected:
    void tableMessage(QzTable &table, TableMessage message) override;
    void followRow() override;
    void PrintMenuPopup() override;

private:
    QWidget *makeRowsPage();
    QWidget *makeTerms(const QString &title, const QString &field, int firstDesc, bool sums);
    QWidget *makeMerged();
    QWidget *makeConditions();
    QWidget *makePaperPage();
    QzDBComboBox *fieldCombo(const QString &field);

    void showFor(GridWindow &window, const QString &owner);
    QList<FieldCondition> conditions() const;
    QString conditionsText() const;
    void editConditions();
    void print();

    GridWindow *m_owner = nullptr; ///< while the window shows
    QTabWidget *m_pages;
    StatementColumns *m_columns = nullptr;
    QList<QzDBComboBox *> m_fieldCombos;
    QLabel *m_conditions = nullptr;
    QPushButton *m_print;
};
