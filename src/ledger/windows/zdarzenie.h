#pragma once

#include "ui/windows/tlprform.h"

class QCheckBox;
class TdtmKsiega;

/// "Zdarzenia gospodarcze": the texts that describe entries. A fixed one brings its ledger column, VAT rate, contract,
/// days to pay and VAT settlement along.
class TfrmZdarzenie : public TLPRForm {
public:
    explicit TfrmZdarzenie(QWidget *parent = nullptr);

protected:
    void FormShow() override;
    void followRow() override;
    bool LGridKeyDown(QKeyEvent &key) override;
    void ReadFormStatus() override;
    void AfterCallStatus() override;
    void SetStatusBar() override;
    bool KeepPostedEntryVisible() override;

private:
    void showKinds(bool fixed, bool others);

    TdtmKsiega &m_ledger;
    QCheckBox *m_fixed, *m_others; ///< which events the list shows
    QWidget *m_defaults;
};
