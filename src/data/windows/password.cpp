/*
 * Asks for the old password once and the new one twice, and gives the three texts to
 * `ChangePassword`, which refuses by throwing. `Execute` puts the form into a dialog and tells the
 * caller whether the password was changed.
 */
#include "data/windows/password.h"

#include "base/errors.h"
#include "core/messages.h"
#include "data/users.h"
#include "data/windows/passwordedit.h"
#include "ui/dialogs/paneldialog.h"
#include <QFormLayout>
#include <QPushButton>
#include <QRandomGenerator>

/// Ten digits that nobody types by chance: OK without a word typed must not set a password.
static QString filler()
{
    // The upper bound is left out, so the number runs from 1,000,000,000 to 1,999,999,999 and has
    // ten digits. Each of the two fields draws its own.
    return QString::number(QRandomGenerator::global()->bounded(1'000'000'000, 2'000'000'000));
}

TfrmPass::TfrmPass() : m_old(new QLineEdit), m_new(new QLineEdit(filler())), m_repeated(new QLineEdit(filler()))
{
    setObjectName("frmPass");
    auto *layout = new QFormLayout(this);
    layout->setContentsMargins({});
    for (const auto &[label, edit] :
         {std::pair{"&Stare hasło:", m_old}, {"&Nowe hasło:", m_new}, {"&Powtórz hasło:", m_repeated}}) {
        edit->setEchoMode(QLineEdit::Password);
        edit->setMinimumWidth(fontMetrics().averageCharWidth() * 34);
        typeInCapitals(*edit);
        layout->addRow(label, edit);
    }
}

bool TfrmPass::Execute(QWidget *parent)
{
    PanelDialog dialog("Zmiana hasła użytkownika", *this, parent);
    dialog.cancelButton->setText("Powrót");
    dialog.HelpTopic = "1402";
    if (dialog.Execute() != PanelDialog::Ok)
        return false;
    try {
        // Both kinds of failure end in false, as leaving the dialog does. An `AbortError` says
        // nothing to the user, an `Error` shows its message first.
        ChangePassword(m_old->text(), m_new->text(), m_repeated->text());
    } catch (const AbortError &) {
        return false;
    } catch (const Error &error) {
        ErrorMsg(error.message);
        return false;
    }
    InfoMsg("Hasło zostało pomyślnie zmienione");
    return true;
}
