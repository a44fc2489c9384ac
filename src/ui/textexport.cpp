/*
 * Turns fields and rows into single lines of text for export: one value, a bank with tabs, or a
 * contractor with commas.
 */
#include "ui/textexport.h"

#include "base/formats.h"
#include "core/fieldhelpers.h"
#include "ui/textlines.h"

QString exportedText(const Field &field)
{
    Formats plain = formats();
    // Amounts must carry no thousands separator, so changed formats apply while the text is made.
    plain.thousands = QChar();
    const FormatsGuard guard(plain);
    const bool hidden = field.displayFormat == "?"; // from this user
    if (field.type() == FieldType::Currency && !field.isNull() && !hidden)
        return formatMoney(field.asCurrency());
    QString text = field.type() == FieldType::Memo ? field.asString() : field.displayText();
    // A memo must stay on one line: "A\r\nB" becomes "A B".
    return text.replace(u'\r', u' ').remove(u'\n');
}

QString multiCashBank(const Dataset &bank)
{
    return bank["Nr banku"].asString().left(8) + '\t' + bank["Nazwa"].asString() + "\tNie";
}

/// The bank's number stands without quotes.
QString multiCashContractor(const Dataset &contractor)
{
    // The account loses its first nine characters: "12345678-99" gives "99".
    QStringList texts(contractor["Skrot"].asString());
    for (int line = 1; line <= 4; ++line)
        texts.append(MemoFieldLine(contractor["Dane"], line));
    const QString bank = contractor["BankNr"].asString().left(8);
    return textLine(texts, {}) + ',' + bank + ','
        + textLine({contractor["BankKonto"].asString().mid(9, 100), contractor["BankNazwa"].asString()}, {});
}
