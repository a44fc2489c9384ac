#include "incoming/bookeddocuments.h"

#include "core/typedrows.h"

static QString keyOf(const QString &number, QDate issued, int contractor)
{
    return QString::number(contractor) + '\n' + issued.toString(Qt::ISODate) + '\n' + number;
}

BookedDocuments::BookedDocuments()
{
    for (const auto &[number, issued, contractor, gross, counted] : rowsOf<QString, QDate, int, Currency, Currency>(
             R"(SELECT "Nr dowodu","Data wystawienia","@IKontrah","Kwota brutto",coalesce("@PB",0)+coalesce("@RB",0)
                FROM firm."KSIEGA")"))
        m_booked[::keyOf(number, issued, contractor)] << (gross.isZero() ? counted : gross);
}

QString BookedDocuments::keyOf(const EntryToBook &entry)
{
    return ::keyOf(entry.number, entry.issued.isValid() ? entry.issued : entry.entered, entry.contractor);
}
