/*
 * Tells the user when a stored or deleted ledger entry no longer agrees with internal documents
 * made earlier. After storing, tellOfInternalDocuments picks the check by the kind of entry: sales
 * against summaries, purchases against cost corrections, booked documents against their own
 * source. Deletion takes two steps, as a GoingEntry has to be made while the entry is still
 * current and speaks once it is gone. Most of this reads and warns, but two paths also write:
 * corrections are tied to a purchase typed again, and a farm document's mark is put back.
 */
#include "internal/lateentries.h"

#include "base/formats.h"
#include "core/detailrows.h"
#include "core/messages.h"
#include "core/typedrows.h"
#include "internal/baddebtcosts.h"
#include "internal/changeddocuments.h"
#include "vat/baddebts.h"
#include <set>

/// "nr 3/2014 z dnia 31-03-2014", the last one of that kind that covers the day; "" without one.
static QString documentCovering(InternalKind kind, QDate day)
{
    // Both ends of the period count. If several documents cover the day, the one with the highest
    // key is taken, whatever its date.
    const auto found = rowOf<QString, QDate>(
        R"(SELECT "Nr dowodu","Data" FROM firm."DOWWEW" WHERE "Rodzaj"=?1 AND "DataOd"<=?2 AND "DataDo">=?2
           ORDER BY "@I" DESC LIMIT 1)",
        {int(kind), day});
    return found ? "nr " + std::get<0>(*found) + " z dnia " + formatDate(std::get<1>(*found)) : QString();
}

static void tellOfSummary(const QzTable &sale)
{
    // A sale that a summary already holds leads to that summary, and the rest is skipped. The
    // warning below is for periodic sales kept just in the VAT register. When no summary covers
    // the day nothing is said, as one made later can still take the sale in.
    if (const int summary = sale["@IDowod"].asInteger(); summary > 0)
        return OfferToFollow(summary);
    if (!sale["Sprzedaz_okresowa"].asBoolean() || !sale["Tylko rejestr VAT"].asBoolean())
        return;
    if (const QString earlier = documentCovering(InternalKind::SalesSummary, sale["Data wpisu"].asDate());
        !earlier.isEmpty())
        WarningMsg("Tej sprzedaży nie ma w zestawieniu sprzedaży " + earlier
                   + ". Żeby znalazła się w przychodach, wystaw za ten okres jeszcze jedno zestawienie.");
}

/// One that was deleted and is typed again has its corrections back, which stood alone.
static bool takesCorrectionsBack(const QzTable &purchase)
{
    // The description is the sole trace of the deleted purchase, so the same text is built from
    // number, date and contractor and cut to the length allowed for positions. A difference in any
    // of the three parts within that length means no match.
    const QString text = correctedPurchase(purchase["Nr dowodu"].asString(), purchase["Data wpisu"].asDate(),
                                           purchase["Kontrahent"].asString());
    // Takes over just the corrections whose entry no longer exists; those of a purchase still in
    // the ledger stay with it. The result is true if at least one position was moved.
    return database().exec(R"(UPDATE firm."DWPOZ" SET "@IKsiegaPitDebt"=?1 WHERE "Opis"=?2 AND "@IKsiegaPitDebt">0
                              AND NOT EXISTS (SELECT 1 FROM firm."KSIEGA" WHERE "@I"="DWPOZ"."@IKsiegaPitDebt"))",
                           {purchase["@I"].value(), text.left(InternalPosition::longestDescription)})
        > 0;
}

/// An instalment whose costs that document would have taken back.
static void tellOfCostCorrection(const QzTable &purchase)
{
    if (purchase["Tylko rejestr VAT"].asBoolean() || purchase["Rozchod"].asCurrency() <= 0)
        return;
    // Unpaid instalments by due date, with a missing "Paid" taken as 0. If a correction already
    // names this purchase, the query gives no rows and nothing is told.
    for (const auto &[due] : rowsOf<QDate>(
             R"(SELECT "Termin" FROM firm."PLATNOSC" WHERE "@IDoc"=?1 AND "Rodzaj"=1 AND coalesce("Paid",0)=0
                  AND "Termin" IS NOT NULL AND NOT EXISTS (SELECT 1 FROM firm."DWPOZ" WHERE "@IKsiegaPitDebt"=?1)
                ORDER BY "Termin","@I")",
             {purchase["@I"].value()})) {
        const QDate deadline =
            costDeadline(purchase["Data wystawienia"].asDate(), due, purchase["Data wpisu"].asDate());
        // An instalment whose deadline falls in no existing correction needs no warning, since a
        // document for that period can still include it; the next one is tried.
        const QString earlier = documentCovering(InternalKind::BadDebts, deadline);
        if (earlier.isEmpty())
            continue;
        // Tried before the warning: once old corrections belong to this purchase again, its costs
        // are already corrected and another document would be wrong advice.
        if (takesCorrectionsBack(purchase))
            return;
        WarningMsg("Koszty tego niezapłaconego zakupu podlegają korekcie od " + formatDate(deadline)
                   + ", a nie ma ich w korekcie kosztów " + earlier
                   + ". Wystaw za tamten okres jeszcze jedną korektę (\"DW - Złe długi - korekta kosztów\").");
        // One warning is enough for a purchase, even if several instalments are late.
        return;
    }
}

// `purchase` is declared before `summary` and so is set first; the choice of column relies on that
// order. A purchase is held through "@IDW_VatRR", other entries through "@IDowod".
GoingEntry::GoingEntry(const CurrentEntry &entry)
    : purchase(isPurchase(entry.Kind()) ? entry.id() : 0),
      summary(entry.tblKsiega[purchase ? "@IDW_VatRR" : "@IDowod"].asInteger())
{
}

static void tellOfCorrections(int deleted)
{
    // A sum without grouping gives a row even when no position matches, so the amount has to be
    // tested too. Corrections that cancel out, such as 500 and -500, leave nothing to tell.
    const auto corrected = rowOf<Currency, QString>(
        R"(SELECT sum("Kwota"),max("Opis") FROM firm."DWPOZ" WHERE "@IKsiegaPitDebt"=?1)", {deleted});
    if (!corrected || std::get<0>(*corrected).isZero())
        return;
    const auto &[amount, purchase] = *corrected;
    WarningMsg("Zakupu " + purchase + " już nie ma, ale w kosztach jest jego korekta: " + formatMoney(amount)
               + ". Zniesie ją następny dowód wewnętrzny \"Złe długi - korekta kosztów\": pamiętaj, aby utworzyć go na "
                 "koniec miesiąca. Jeżeli wpiszesz ten zakup jeszcze raz tak samo, korekta znów będzie do niego "
                 "należeć.");
}

// Works from the two kept keys alone, because the entry's row can't be read any more.
void GoingEntry::tellWhatStays() const
{
    if (summary > 0)
        OfferToFollow(summary);
    if (purchase > 0)
        tellOfCorrections(purchase);
}

/// The document that an entry was made from can't change any more while it is booked.
static void tellOfOwnDocument(const QzTable &entry)
{
    const auto document = rowOf<int, QString, QDate>(
        R"(SELECT "@I","Nr dowodu","Data" FROM firm."DOWWEW" WHERE "@I_KSIEGI"=?1)", {entry["@I"].value()});
    if (!document)
        return;
    const auto &[id, number, date] = *document;
    const auto amounts = [](const QString &sql, int of) { return rowsOf<int, Currency>(sql, {of}); };
    // Amounts are compared per column, sorted alike on both sides, so the split into positions
    // doesn't matter: 100 and 50 in one column equal a single 150. The same total in another
    // column does count as a difference.
    if (date != entry["Data wpisu"].asDate()
        || amounts(R"(SELECT "@IKolumna",sum("Kwota") FROM firm."DWPOZ" WHERE "@IDW"=?1 GROUP BY 1 ORDER BY 1)", id)
            != amounts(
                R"(SELECT "Kolumna",sum("Brutto") FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1 GROUP BY 1 ORDER BY 1)",
                entry["@I"].asInteger()))
        WarningMsg("Ten wpis pochodzi z dowodu wewnętrznego nr " + number
                   + ", a ma inną kwotę, kolumnę lub datę. Żeby się zgadzały, usuń wpis, popraw dowód i zaksięguj go "
                     "ponownie.");
}

/// Those that cover the days on which VAT of a farmer's invoice became a cost. A correction took the mark of `before`
/// off the entry (editchecks.cpp): it comes back where they still fit.
static void tellOfFarmDocuments(const QzTable &purchase, int before)
{
    // The set keeps a document from being offered twice when it is both `before` and found by the
    // query. 0 stands for no earlier document and is taken out again below.
    std::set<int> documents{before};
    // A VAT row without its own date is placed by the due date of the purchase.
    for (const auto &[document] : rowsOf<int>(
             R"(SELECT "d"."@I" FROM firm."KSIEGVAT" AS "v" JOIN firm."DOWWEW" AS "d"
                  ON coalesce("v"."Data Vat",?2) BETWEEN "d"."DataOd" AND "d"."DataDo" AND "d"."Rodzaj"=?3
                WHERE "v"."@IKsiega"=?1 AND "v"."Cel"=0)",
             {purchase["@I"].value(), purchase["Termin"].value(), int(InternalKind::FarmPurchases)}))
        documents.insert(document);
    documents.erase(0);
    // A document that would now come out different is offered to the user. If nothing changes, the
    // mark is restored for the earlier document alone; others found by date are passed over.
    for (const int document : documents)
        if (changeOf(document))
            OfferToFollow(document);
        else if (document == before)
            UpdateRow("KSIEGA", purchase["@I"].asInteger(), {{"@IDW_VatRR", document}});
}

// Imports pass without messages. The farm check comes in addition to the one by kind, and also
// runs when the entry had such a document before but is no longer from a farmer.
void tellOfInternalDocuments(TdtmKsiega &ledger, int farmDocument)
{
    if (ledger.ImportMode)
        return;
    if (farmDocument > 0 || ledger.current.isFromFarmer())
        tellOfFarmDocuments(ledger.tblKsiega, farmDocument);
    const EntryKind kind = ledger.current.Kind();
    if (isSale(kind))
        tellOfSummary(ledger.tblKsiega);
    else if (isPurchase(kind))
        tellOfCostCorrection(ledger.tblKsiega);
    else if (kind == EntryKind::InternalDocument)
        tellOfOwnDocument(ledger.tblKsiega);
}
