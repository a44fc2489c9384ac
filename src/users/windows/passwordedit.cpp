#include "users/windows/passwordedit.h"

#include "base/polish.h"
#include "core/messages.h"
#include "core/session.h"
#include "users/users.h"

void typeInCapitals(QLineEdit &edit)
{
    QObject::connect(&edit, &QLineEdit::textEdited, &edit, [&edit](const QString &text) {
        const int cursor = edit.cursorPosition();
        edit.setText(PolishUpperCase(text));
        edit.setCursorPosition(cursor);
    });
}

PasswordDBEdit::PasswordDBEdit(DataSource &source, const QString &field, QWidget *parent) : QzDBEdit(parent)
{
    setEchoMode(QLineEdit::Password);
    bind(&source, field);
}

void PasswordDBEdit::showField(const Field *field)
{
    QzDBEdit::showField(field);
    const bool isConcerned = field && (IsAdministrator() || field->dataset()["@I"].asInteger() == CurrentUserNumber());
    setPlaceholderText(!isConcerned ? "" : hasPassword(field->dataset()) ? "hasło jest ustawione" : "bez hasła");
}

/// An edit left empty looks the same whether the password should go or the user only thought better of a new one.
void PasswordDBEdit::storeField(Field &field)
{
    if (!text().isEmpty() || field.isNull() || confirmed("Usunąć hasło?"))
        QzDBEdit::storeField(field);
}
