#pragma once

#include "ui/tlprform.h"

class QCheckBox;

/// A window whose rows are "Aktywny" or not. Its properties say which of them it shows, and Shift+F4 switches between
/// all and the active ones. A row that is stored stays in sight.
class ActiveRowsForm : public TLPRForm {
protected:
    ActiveRowsForm(const QString &activeHint, QWidget *parent);

    void tableMessage(QzTable &table, TableMessage message) override;
    bool LGridKeyDown(QKeyEvent &key) override;
    void ReadFormStatus() override;
    void AfterCallStatus() override;
    void CancelCallStatus() override;
    void SetStatusBar() override;

private:
    void keepPostedVisible();

    QCheckBox *m_active; ///< which rows are shown
    QCheckBox *m_inactive;
    int m_returnTo = 0;
};
