#include "checks/corrections.h"

#include "base/formats.h"
#include "base/row.h"
#include "core/typedrows.h"
#include "entries/currententry.h"

void checkUnlinked(const Row &entry)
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

void checkCorrectedEntry(const CurrentEntry &entry, const Field &corrected)
{
    if (corrected.asInteger() == 0)
        return;
    const auto found = rowsOf<int, int>(R"(SELECT "@IKontrah","@KorektaDoI" FROM firm."KSIEGA"
                                           WHERE "@I"=?1 AND "@I"<>?2 AND "Rodzaj"=5)",
                                        {corrected.value(), entry.tblKsiega["@I"].value()});
    if (found.empty())
        throw Error("Nie można znaleźć korygowanego wpisu.");
    const auto &[contractor, corrects] = found.front();
    if (contractor != entry.tblKsiega["@IKontrah"].asInteger())
        throw Error("To jest faktura od innego kontrahenta.");
    if (corrects > 0)
        throw Error("Nie można korygować faktury korygującej. Koryguje się zawsze pierwotną fakturę.");
}
