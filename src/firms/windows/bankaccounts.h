#pragma once

#include "firms/windows/activerows.h"
#include <QPointer>

/// "Rachunki bankowe" of the firm on which `DM().FirmT` stands; it follows the card of firms.
class TBankAccountsF : public ActiveRowsForm {
    Q_OBJECT

public:
    explicit TBankAccountsF(QWidget *parent = nullptr);

    QPointer<QWidget> FirmCard; ///< where Ctrl+G leads

Q_SIGNALS:
    void closed();

protected:
    void FormShow() override;
    void FormClose() override;
    bool FormKeyDown(QKeyEvent &key) override;
    void GridPopupMenuPopup() override;
    void SetStatusBar() override;
    void FollowRow() override;

private:
    QWidget *makeAccountPage();
    QWidget *makeTransfersPage();
    QWidget *makeNumberingPage();
    void followFirm();
    void setAsDefault();

    DataSource m_firm;
    QTabWidget *m_pages;
    QList<QWidget *> m_foreign; ///< what only firms with foreign transactions see
    QWidget *m_exportSystem = nullptr;
    QWidget *m_numbering = nullptr;
};
