#pragma once

#include "firms/windows/firmrows.h"

/// "Rachunki bankowe" of the firm on which `DM().FirmT` stands; it follows the card of firms.
class TBankAccountsF : public ActiveRowsForm {
    Q_OBJECT

public:
    explicit TBankAccountsF(QWidget *parent = nullptr);

protected:
    void GridPopupMenuPopup() override;
    void SetStatusBar() override;
    void FollowRow() override;
    void followFirm() override;

private:
    QWidget *makeAccountPage();
    QWidget *makeTransfersPage();
    QWidget *makeNumberingPage();
    void setAsDefault();

    QTabWidget *m_pages = nullptr;
    QList<QWidget *> m_foreign; ///< what only firms with foreign transactions see
    QWidget *m_exportSystem = nullptr;
    QWidget *m_numbering = nullptr;
};
