#pragma once

#include "assets/srdm.h"
#include "ui/windows/tlprform.h"

class QComboBox;
class QTabWidget;

/// "WYPOSAŻENIE": the register of equipment, with its yearly printout.
class TfrmWYP : public TLPRForm {
public:
    explicit TfrmWYP(QWidget *parent = nullptr);

protected:
    void FollowRow() override;
    void PrintMenuPopup() override;
    void tableMessage(QzTable &table, TableMessage message) override;
    void ReadFormStatus() override;
    void WriteFormStatus() override;
    void BeforeCallStatus() override;
    void CancelCallStatus() override;
    void AfterCallStatus() override;
    void SetStatusBar() override;
    bool KeepPostedEntryVisible() override;

private:
    QTabWidget *m_tabs;
    QComboBox *m_group, *m_status;
    int m_filterGroup = 0; ///< 0: all
    int m_filterStatus = -1; ///< -1: all
};
