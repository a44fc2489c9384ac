#pragma once

#include "firms/windows/firmrows.h"

class QStackedWidget;
class QzDBComboBox;

/// What the module of transfers adds to the card of an account: print settings that only the account's transfers have.
struct AccountPrint {
    /// A button for each kind of transfer; `click` is told which.
    std::function<QWidget *(const std::function<void(int kind)> &click)> buttons;
    std::function<void(int kind, const QString &section, QWidget *parent)> edit;
    std::function<void(const QString &section)> forget; ///< those of all accounts hold again
};
AccountPrint &accountPrint();

/// "Rachunki bankowe" of the firm on which `DM().FirmT` stands; it follows the card of firms.
class TBankAccountsF : public ActiveRowsForm {
    Q_OBJECT

public:
    explicit TBankAccountsF(QWidget *parent = nullptr);

protected:
    void GridPopupMenuPopup() override;
    void SetStatusBar() override;
    void followRow() override;
    void tableMessage(QzTable &table, TableMessage message) override;
    void followFirm() override;

private:
    QWidget *makeAccountPage();
    QWidget *makeTransfersPage();
    QWidget *makePrintBox();
    QWidget *makeNumberingPage();
    void setAsDefault();

    QTabWidget *m_pages = nullptr;
    QList<QWidget *> m_foreign; ///< what only firms with foreign transactions see
    QStackedWidget *m_ways = nullptr; ///< of transfers to the bank: on paper, by its program
    QWidget *m_printButtons = nullptr; ///< null without the module of transfers
    QzDBComboBox *m_reportLayout = nullptr;
    QWidget *m_numbering = nullptr;
};
