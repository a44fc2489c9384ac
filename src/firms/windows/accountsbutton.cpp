#include "firms/windows/accountsbutton.h"

#include "core/session.h"
#include "firms/windows/bankaccounts.h"
#include "ui/guarded.h"
#include "ui/icons.h"
#include "ui/registry.h"

AccountsButton::AccountsButton(TLPRForm &card)
    : QPushButton(themeIcon("view-bank-account"), "Rachunki &bankowe"), m_card(card)
{
    setAutoDefault(false);
    setToolTip("Rachunki bankowe firmy (Ctrl+Enter)");
    connect(this, &QPushButton::clicked, this, [this] { guarded([this] { openAccounts(); }); });
}

void AccountsButton::openAccounts()
{
    if (!m_accounts) {
        m_accounts = static_cast<TBankAccountsF *>(kept<TBankAccountsF>());
        m_accounts->FirmCard = &m_card;
        connect(m_accounts, &TBankAccountsF::closed, this, [this] { setCheckable(false); });
    }
    const auto showState = qScopeGuard([this] {
        setCheckable(m_accounts && m_accounts->isVisible());
        setChecked(isCheckable());
    });
    if (m_accounts->isVisible() && m_accounts->objectName() == session().activeWindow) {
        m_accounts->close();
        return;
    }
    if (m_card.Table->state() == DatasetState::Insert) { // accounts belong to a stored firm; the typing goes on
        PostWithFieldCheck(*m_card.Table);
        m_card.EditOrInsert();
    }
    if (m_card.isModal()) // a firm is being chosen: nothing beside the card would take a key
        m_accounts->ShowModalView();
    else
        m_accounts->ShowWindow();
}

bool AccountsButton::closeAccounts()
{
    return !m_accounts || !m_accounts->isVisible() || m_accounts->close();
}
