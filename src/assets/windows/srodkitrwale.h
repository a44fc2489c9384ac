#pragma once

#include "assets/windows/recordwindow.h"
#include "assets/windows/registerfilter.h"

class QLineEdit;
class QTabWidget;

/// "ŚRODKI TRWAŁE": the register of fixed assets, with windows for the documents, operations, parts and depreciation of
/// each.
class TfrmST : public MasterForm {
public:
    explicit TfrmST(QWidget *parent = nullptr);

protected:
    void FormShow() override;
    void followRow() override;
    void SetDate() override;
    void GridPopupMenuPopup() override;
    void PrintMenuPopup() override;
    void ReadFormStatus() override;
    void WriteFormStatus() override;
    void BeforeCallStatus() override;
    void CancelCallStatus() override;
    void AfterCallStatus() override;
    void SetStatusBar() override;
    bool KeepPostedEntryVisible() override;

private:
    QWidget *makeTracks();

    QTabWidget *m_tabs = nullptr;
    std::array<QList<QWidget *>, 2> m_trackParts; ///< what shows only while the tracks are separate
    RegisterFilter m_filter;
    QLineEdit *m_symbol; ///< the first digits of the classification
    QString m_filterSymbol;
};
