#include "firms/vatofdocuments.h"

#include "base/formats.h"
#include "core/messages.h"
#include "core/typedrows.h"
#include "data/codes.h"
#include "entries/vatperiods.h"
#include "firms/firmfiles.h"

void warnOfDocumentsWithOtherVat(int firm, const std::vector<VatPeriod> &before, const QString &reason)
{
    const QString folder = folderOfFirm(firm);
    if (!database().tableExists(folder, "KSIEGA"))
        return;
    const std::vector<VatPeriod> now = vatPeriodsOf(firm);
    QDate first, last;
    int count = 0;
    bool withVat = false;
    for (const auto &[day, hasVat, documents] : rowsOf<QDate, bool, int>(QString(R"(SELECT day,has_vat,count(*) FROM (
                            SELECT "Data wpisu" AS day,CASE WHEN "@I" IN (SELECT "@IKsiega" FROM %1."KSIEGVAT") THEN 1
                                                            ELSE 0 END AS has_vat
                            FROM %1."KSIEGA" WHERE "Rodzaj" IN (%2,%3)) AS typed
                        GROUP BY day,has_vat ORDER BY day)")
                                                                             .arg(database().schema(folder))
                                                                             .arg(int(EntryKind::Sale))
                                                                             .arg(int(EntryKind::Purchase)))) {
        const bool paysVat = vatStatusAt(now, day).vatPayer;
        if (vatStatusAt(before, day).vatPayer == paysVat || hasVat == paysVat)
            continue;
        first = first.isValid() ? first : day;
        last = day;
        count += documents;
        withVat = hasVat;
    }
    if (count > 0)
        WarningMsg(reason
                   + QString(" (%1, od %2 do %3). Wpisano je %4 VAT i takie pozostają. Jeżeli powinno być inaczej, "
                             "popraw ich pozycje.")
                         .arg(QString::number(count), formatDate(first), formatDate(last), withVat ? "z" : "bez"));
}
