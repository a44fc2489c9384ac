#pragma once

#include "base/codepages.h"
#include "base/text.h"
#include "cash/invoicing/transferfile_p.h"

namespace transferfile {

inline QString textOf(const TransferField &field, const RowValue &value)
{
    if (field.kind == Kind::Day && value.isNull())
        return noDay.toString("dd-MM-yyyy");
    if (value.isNull() && field.kind != Kind::Flag)
        return {};
    switch (field.kind) {
    case Kind::Text:
    case Kind::Lines:
        return EncodeLineBreaks(value.asString()).replace(u';', u',');
    case Kind::Flag:
        return BoolToTakNie(value.asBoolean());
    case Kind::Mark:
        return value.asInteger() == 1 ? "X" : "";
    case Kind::Choice:
        return field.choices.value(value.asInteger());
    case Kind::Integer:
    case Kind::Key:
        return QString::number(value.asInteger());
    case Kind::Amount:
        return value.asCurrency().toString();
    case Kind::Rate:
        return value.asCurrency().isZero() ? "0" : value.asCurrency().toString(4);
    case Kind::Day:
        return value.asDate().toString("dd-MM-yyyy");
    case Kind::Moment:
        return value.value().toDateTime().toString("dd-MM-yyyy HH:mm");
    }
    return {};
}

inline QString lineOf(const QString &marker, const TransferFields &fields, const Row &row)
{
    QString line = marker + ';';
    for (const TransferField &field : fields)
        line += (*field.name ? textOf(field, row[field.name]) : QString()) + ';';
    return line + "\r\n";
}

/// Reports as the invoicing program writes them: every value that a row has. A ";" in a text becomes ",", because it
/// would end the field.
inline QByteArray write(const std::vector<TransferReport> &reports)
{
    QString text;
    for (const TransferReport &report : reports) {
        text += lineOf("*KB", reportFields, report.row);
        for (const TransferItem &item : report.items) {
            text += lineOf("KP", itemFields, item.row);
            for (const TransferPayment &payment : item.payments) {
                text += lineOf("KPPoz", paymentFields, payment.settled);
                for (const Row &open : payment.open)
                    text += lineOf("Platnosc", paymentFields, open);
            }
        }
    }
    return encodeWin1250(text);
}

} // namespace transferfile
