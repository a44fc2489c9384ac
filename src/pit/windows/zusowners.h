#pragma once

#include "pit/dtmpit.h"
#include "ui/windows/tlprform.h"

class QCheckBox;

/// What an owner has to pay for his insurance month by month, and his payments.
class TfrmZusOwners : public TLPRForm {
public:
    explicit TfrmZusOwners(QWidget *parent = nullptr);

protected:
    void FormShow() override;
    void followRow() override;
    bool KeepPostedEntryVisible() override;
    void ReadFormStatus() override;
    void WriteFormStatus() override;
    void AfterCallStatus() override;
    void SetStatusBar() override;

private:
    void computeDue();

    QComboBox *m_kind, *m_type, *m_dueYear, *m_paidYear;
    QCheckBox *m_unpaid;
};
