/*
 * Edits for passwords: what is typed turns into capitals, and a field's edit tells by its
 * placeholder whether a password is set.
 */
#include "data/windows/passwordedit.h"

#include "base/polish.h"

void typeInCapitals(QLineEdit &edit)
{
    QObject::connect(&edit, &QLineEdit::textEdited, &edit, [&edit](const QString &text) {
        // `setText` moves the cursor to the end, so its place is restored. It emits no
        // `textEdited`, so this doesn't call itself.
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
    setPlaceholderText(!field ? "" : field->isNull() ? "bez hasła" : "hasło jest ustawione");
}
