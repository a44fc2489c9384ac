#pragma once

#include "assets/srdm.h"
#include "assets/windows/registerfilter.h"
#include "ui/windows/tlprform.h"

class QTabWidget;

/// "WYPOSAŻENIE": the register of equipment, with its yearly printout.
class TfrmWYP : public TLPRForm {
public:
    explicit TfrmWYP(QWidget *parent = nullptr);

protected:
    void followRow() override;
    bool FormKeyDown(QKeyEvent &key) override;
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
    RegisterFilter m_filter;
};
