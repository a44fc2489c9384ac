#include "checks/storedchecks.h"

#include "base/dates.h"
#include "base/formats.h"
#include "base/row.h"
#include "core/settings.h"
#include "core/typedrows.h"
#include "data/codes.h"
#include "data/vatmodes.h"
#include <set>

void CheckOnlyStocktaking(QDate date, int entry)
{
    if (!database()
             .value(R"(SELECT 1 FROM firm."KSIEGA" WHERE "Data wpisu"=?1 AND "Rodzaj"=12 AND "@I"<>?2)", {date, entry})
             .isNull())
        throw Error("Remanent z datą " + formatDate(date)
                    + " został już wprowadzony. Nie można utworzyć dwóch remanentów z tą samą datą!");
}

void CheckPurposes(int entry)
{
    if (!ProgIniReadBool(u"Ksiega", u"WholeNettoFromCar"))
        return;
    std::set<Purpose> purposes;
    for (const auto &[purpose] :
         rowsOf<Purpose>(R"(SELECT DISTINCT "Cel" FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1)", {entry}))
        purposes.insert(purpose);
    if (purposes.contains(Purpose::So) && purposes.contains(Purpose::Sm) && purposes.contains(Purpose::Bl))
        throw Error("We wpisie dotyczącym zakupu/leasingu samochodu nie mogą występować jednocześnie cele SO i SM.");
}

void CheckBadDebtMonths(int entry)
{
    const QString month =
        database()
            .value(R"(SELECT substr("Data Vat",1,7) FROM firm."KSIEGVAT" WHERE "@IKsiega"=?1 AND "Data Vat" IS NOT NULL
                      GROUP BY 1 HAVING count(DISTINCT coalesce("Debt",0))>1 ORDER BY 1 LIMIT 1)",
                   {entry})
            .toString();
    if (!month.isEmpty())
        throw Error(
            "Na zakładce \"Rozliczenie VAT\" znajdują się błędne wpisy. Pozycje dotyczące złych długów nie mogą "
            "mieć daty rozliczenia VAT należącej do tego samego okresu ("
            + MonthName(month.right(2).toInt()).toLower() + ' ' + month.left(4) + ") co zwykłe pozycje.");
}

void CheckUnlinked(const Row &entry)
{
    QString links;
    for (const auto &[column, window] :
         {std::pair{"Powiazanie_ST", "DOKUMENTY środków trwałych"}, std::pair{"Powiazanie_WYP", "WYPOSAŻENIE"}})
        if (const int count = entry[column].asInteger(); count > 0)
            links +=
                "- " + QString::number(count) + (count == 1 ? " wpisem" : " wpisami") + " w oknie " + window + "\r";
    if (!links.isEmpty())
        throw Error("Tego wpisu nie można usunąć. Jest on powiązany z:\r" + links);
    QString corrections;
    for (const auto &[number, entered] : rowsOf<QString, QDate>(
             R"(SELECT "Nr dowodu","Data wpisu" FROM firm."KSIEGA" WHERE "@KorektaDoI"=?1 ORDER BY "Data wpisu")",
             {entry["@I"].value()}))
        corrections += "\r- " + number + " z " + formatDate(entered);
    if (!corrections.isEmpty())
        throw Error("Do tej faktury zaksięgowano już faktury korygujące:" + corrections
                    + "\r\rUsuń najpierw te faktury i spróbuj ponownie.");
}
