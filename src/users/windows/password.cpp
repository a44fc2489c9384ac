#include "users/windows/password.h"

#include "base/errors.h"
#include "core/messages.h"
#include "ui/dialogs/paneldialog.h"
#include "users/users.h"
#include "users/windows/passwordedit.h"
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>
#include <QRandomGenerator>

/// Ten digits that nobody types by chance: OK without a word typed must not set a password.
static QString filler()
{
    return QString::number(QRandomGenerator::global()->bounded(1'000'000'000, 2'000'000'000));
}

static QLineEdit *addPasswordEdit(QFormLayout &layout, const QString &label, const QString &text = {})
{
    auto *edit = new QLineEdit(text);
    edit->setEchoMode(QLineEdit::Password);
    edit->setMinimumWidth(edit->fontMetrics().averageCharWidth() * 34);
    typeInCapitals(*edit);
    layout.addRow(label, edit);
    return edit;
}

QString askFirstPassword(const QString &user, QWidget *parent)
{
    QWidget panel;
    panel.setObjectName("frmFirstPass");
    auto *layout = new QFormLayout(&panel);
    layout->setContentsMargins({});
    layout->addRow(new QLabel("Hasła użytkowników nie zostaną przeniesione. Podaj hasło użytkownika " + user + '.'));
    const QLineEdit *fresh = addPasswordEdit(*layout, "&Nowe hasło:");
    const QLineEdit *repeated = addPasswordEdit(*layout, "&Powtórz hasło:");
    PanelDialog dialog("Hasło użytkownika " + user, panel, parent);
    dialog.onOk = [&] {
        if (fresh->text() != repeated->text())
            throw Error("Nieprawidłowe powtórzenie hasła");
        if (fresh->text().isEmpty())
            throw Error("Podaj hasło");
        checkNewPassword(fresh->text());
    };
    if (dialog.Execute() != PanelDialog::Ok)
        throw AbortError();
    return fresh->text();
}

TfrmPass::TfrmPass()
{
    setObjectName("frmPass");
    auto *layout = new QFormLayout(this);
    layout->setContentsMargins({});
    m_old = addPasswordEdit(*layout, "&Stare hasło:");
    m_new = addPasswordEdit(*layout, "&Nowe hasło:", filler());
    m_repeated = addPasswordEdit(*layout, "&Powtórz hasło:", filler());
}

bool TfrmPass::Execute(QWidget *parent)
{
    PanelDialog dialog("Zmiana hasła użytkownika", *this, parent, "1402");
    dialog.cancelButton->setText("Powrót");
    if (dialog.Execute() != PanelDialog::Ok)
        return false;
    try {
        changePassword(m_old->text(), m_new->text(), m_repeated->text());
    } catch (const AbortError &) {
        return false;
    } catch (const Error &error) {
        ErrorMsg(error.message);
        return false;
    }
    InfoMsg("Hasło zostało pomyślnie zmienione");
    return true;
}
