#pragma once

#include "ui/tlprform.h"

class QCheckBox;

/// The places where a firm carries on its business.
class TfrmAdrMjPD : public TLPRForm {
    Q_OBJECT

public:
    explicit TfrmAdrMjPD(QWidget *parent = nullptr);

protected:
    void FormShow() override;
    void tableMessage(QzTable &table, TableMessage message) override;
    bool LGridKeyDown(QKeyEvent &key) override;
    void ReadFormStatus() override;
    void AfterCallStatus() override;
    void SetStatusBar() override;
    void FollowRow() override;

private:
    void keepPostedVisible();

    QCheckBox *m_active; ///< which places are shown
    QCheckBox *m_inactive;
    int m_returnTo = 0;
};
