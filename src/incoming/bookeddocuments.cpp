#include "incoming/bookeddocuments.h"

#include "core/typedrows.h"
#include "data/currencies.h"

static QString keyOf(const QString &number, QDate issued, int contractor)
{
    return QString::number(contractor) + '\n' + issued.toString(Qt::ISODate) + '\n' + number.trimmed();
}

void BookedDocuments::readNew()
{
    for (const auto &[id, number, issued, contractor, gross, currency, inPln, foreign] :
         rowsOf<int, QString, QDate, int, Currency, int, Currency, Currency>(
             R"(SELECT "@I","Nr dowodu","Data wystawienia","@IKontrah","Kwota brutto","@IWaluta",
                       coalesce("@PB",0)+coalesce("@RB",0),coalesce("@PBWal",0)+coalesce("@RBWal",0)
                FROM firm."KSIEGA" WHERE "@I">?1 ORDER BY "@I")",
             {m_last})) {
        m_last = id;
        const Currency counted = isForeignCurrency(currency) ? foreign : inPln;
        m_booked[::keyOf(number, issued, contractor)] << (gross.isZero() ? counted : gross);
    }
}

QString BookedDocuments::keyOf(const EntryToBook &entry)
{
    return ::keyOf(entry.number, entry.issued.isValid() ? entry.issued : entry.entered, entry.contractor);
}
