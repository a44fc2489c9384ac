#pragma once

#include <QPointer>
#include <QPushButton>

class TBankAccountsF;
class TLPRForm;

/// "Rachunki bankowe" on the card of a firm: opens their window beside the card, and is held down while that is open.
class AccountsButton : public QPushButton {
public:
    explicit AccountsButton(TLPRForm &card);

    void openAccounts();
    bool closeAccounts(); ///< false when their window refuses

private:
    TLPRForm &m_card;
    QPointer<TBankAccountsF> m_accounts;
};
