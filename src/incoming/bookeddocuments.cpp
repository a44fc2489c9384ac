#include "incoming/bookeddocuments.h"

#include "core/typedrows.h"
#include "data/currencies.h"

static QString keyOf(const QString &number, QDate issued, int contractor)
{
    return QString::number(contractor) + '\n' + issued.toString(Qt::ISODate) + '\n' + number.trimmed();
}

BookedDocuments::BookedDocuments()
{
    for (const auto &[number, issued, contractor, gross, currency, inPln, foreign] :
         rowsOf<QString, QDate, int, Currency, int, Currency, Currency>(
             R"(SELECT "Nr dowodu","Data wystawienia","@IKontrah","Kwota brutto","@IWaluta",
                       coalesce("@PB",0)+coalesce("@RB",0),coalesce("@PBWal",0)+coalesce("@RBWal",0)
                FROM firm."KSIEGA")")) {
        const Currency counted = isForeignCurrency(currency) ? foreign : inPln;
        m_booked[::keyOf(number, issued, contractor)] << (gross.isZero() ? counted : gross);
    }
}

QString BookedDocuments::keyOf(const EntryToBook &entry)
{
    return ::keyOf(entry.number, entry.issued.isValid() ? entry.issued : entry.entered, entry.contractor);
}
