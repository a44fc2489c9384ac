#pragma once

#include "ui/windows/queryform.h"

class QComboBox;
class QPlainTextEdit;
class QTreeWidget;

/// "ZESTAWIENIA SQL": an administrator writes a SELECT, sees its rows and keeps it under a name. What it may read is
/// told in reports/usersql.h.
class TfrmZestSQL : public T_frmQueryForm {
    Q_OBJECT

public:
    explicit TfrmZestSQL(QWidget *parent = nullptr);

protected:
    void FormShow() override;
    void FormClose() override;
    bool FormKeyDown(QKeyEvent &key) override;
    void MySetFocus() override;
    void RunQuery() override;

private:
    QLayout *makeButtons();
    QTreeWidget *makeTables();
    void execute();
    void load();
    void showNames(const QString &chosen);
    void save();
    void remove();

    QComboBox *m_names;
    QPlainTextEdit *m_text;
    QPushButton *m_remove = nullptr;
    QString m_executed; ///< whose rows show: the text may have been changed since
};
