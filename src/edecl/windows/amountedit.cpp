#include "edecl/windows/amountedit.h"

#include "base/formats.h"

AmountEdit::AmountEdit(QWidget *parent) : QLineEdit(parent)
{
    setAlignment(Qt::AlignRight);
    connect(this, &QLineEdit::editingFinished, this, [this] { setValue(value()); });
}

Currency AmountEdit::value() const
{
    return Currency::fromText(text()).value_or(0);
}

void AmountEdit::setValue(Currency value)
{
    setText(formatAmount(value));
}
