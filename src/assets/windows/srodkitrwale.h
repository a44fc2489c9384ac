#pragma once

#include "assets/windows/recordwindow.h"

class QComboBox;
class QLineEdit;
class QTabWidget;

/// "ŚRODKI TRWAŁE": the register of fixed assets. Four windows beside it show documents, operations, parts and
/// depreciation of the asset on which it stands; they go with it.
class TfrmST : public TLPRForm {
public:
    explicit TfrmST(QWidget *parent = nullptr);

protected:
    void FormShow() override;
    bool FormCloseQuery() override;
    void FormActivate() override;
    void FormDeactivate() override;
    bool FormKeyDown(QKeyEvent &key) override;
    void FollowRow() override;
    void SetDate() override;
    void GridPopupMenuPopup() override;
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
    struct Records {
        const char *caption, *icon;
        Qt::Key key; ///< with Ctrl and Shift
        std::pair<TLForm *, BesideAssets *> (*make)(QWidget *parent);
        TLForm *window = nullptr;
        BesideAssets *beside = nullptr;
        QAction *button = nullptr;

        bool isOpen() const { return window && window->isVisible(); }
    };
    void toggle(Records &records);
    void open(Records &records);
    bool closeRecords();
    bool recordKey(const QKeyEvent &key);
    QWidget *makeTracks();

    std::array<Records, 4> m_records;
    Records *m_lastLeft = nullptr; ///< its window was the active one until now
    std::vector<Records *> m_closed; ///< while an asset is typed in

    QTabWidget *m_tabs = nullptr;
    QWidget *m_taxTrack = nullptr;
    QComboBox *m_group, *m_status;
    QLineEdit *m_symbol; ///< the first digits of the classification
    int m_filterGroup = 0, m_filterStatus = -1;
    QString m_filterSymbol;
};
