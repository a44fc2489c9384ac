#include "assets/purchases.h"

#include "assets/operationvalue.h"
#include "assets/writeoffquestions.h"
#include "base/formats.h"
#include "base/polish.h"
#include "contractors/bookedpayments.h"
#include "core/countedrows.h"
#include "core/typedrows.h"
#include <algorithm>

namespace {

/// What other assets leave of the invoice.
Currency leftOf(int entry, const EntryAmounts &amounts)
{
    const auto [taken] =
        *rowOf<Currency>(R"(SELECT sum("Kwota") FROM firm."DOKST" WHERE "@I_KSIEGI"=?1 AND "Rodzaj"=0)", {entry});
    return amounts.total() - taken;
}

/// `condition` chooses among operations "o" and entries "k".
std::vector<PossiblePurchase> possiblePurchases(const QString &condition, int key)
{
    const QString bought = R"(FROM firm."KSIEGPOZ" WHERE "Kolumna"=?2)";
    std::vector<PossiblePurchase> found;
    for (const auto &[asset, name, operation, kind, done, value, entry, number, day, position, gross, difference] :
         rowsOf<int, QString, int, OperationKind, QDate, Currency, int, QString, QDate, int, Currency, Currency>(
             R"(SELECT s."@I",s."Skrot",o."@I",o."Rodzaj",o."Data",o."Wartosc",k."@I",k."Nr dowodu",k."Data wpisu",
                  p."position",p."Netto"+coalesce(p."Vat",0),
                  (SELECT sum(abs(e."RoznicaKurs")) FROM firm."PLATNOSC" AS e WHERE e."@IDoc"=k."@I")
                FROM (SELECT "@IKsiega","@I" AS "position","Netto","Vat" )"
                 + bought + R"( AND "Netto">0
                      UNION ALL SELECT "@IKsiega",0,sum("Netto"),sum("Vat") )"
                 + bought + R"( GROUP BY "@IKsiega" HAVING count(*)>1 AND sum("Netto")>0) AS p
                JOIN firm."KSIEGA" AS k ON k."@I"=p."@IKsiega" AND coalesce(k."Zaliczka",0)=0
                JOIN firm."OPERACST" AS o ON o."Rodzaj" IN (0,3,5) AND )"
                 + isWorthPosition(R"(o."Wartosc")", "p", "firm") + R"( JOIN firm."ST" AS s ON s."@I"=o."@I_ST"
                WHERE )"
                 + condition + R"(
                  AND NOT EXISTS(SELECT 1 FROM firm."OPERDOK" AS a WHERE a."@IOper"=o."@I")
                  AND NOT EXISTS(SELECT 1 FROM firm."DOKST" AS d WHERE d."@I_ST"=s."@I" AND d."Rodzaj"=0
                                 AND coalesce(d."@I_OPERACJI",0)=0)
                  AND NOT EXISTS(SELECT 1 FROM firm."DOKST" AS n
                                 WHERE n."Nr dowodu"=k."Nr dowodu" AND coalesce(n."@I_KSIEGI",0)=0)
                ORDER BY o."@I",k."@I",p."position")",
             {key, fixedAssetColumn})) {
        const EntryAmounts amounts = amountsOf(entry, AssetDocument::Purchase, true);
        const auto own = amounts.positions.find(position);
        const Currency amount = own == amounts.positions.end() ? amounts.total() : own->second;
        if (amount > leftOf(entry, amounts))
            continue;
        const auto fit = value == amount || !amounts.partlyDeducted.isZero() || !difference.isZero()
            ? PossiblePurchase::Exact
            : value == gross ? PossiblePurchase::WithDeductedVat
                             : PossiblePurchase::Roughly;
        found.push_back({fit, asset, PolishUpperCase(name), operation, kind, done, entry, number, day, amount, value});
    }
    std::ranges::stable_sort(
        found, {}, [](const PossiblePurchase &one) { return std::pair(one.fit, qAbs(one.done.daysTo(one.day))); });
    return found;
}

} // namespace

std::vector<PossiblePurchase> purchasesFor(int operation)
{
    return possiblePurchases(R"(o."@I"=?1)", operation);
}

std::vector<PossiblePurchase> purchasesIn(int entry)
{
    return possiblePurchases(R"(k."@I"=?1)", entry);
}

void join(const PossiblePurchase &purchase)
{
    const bool isTooHigh = purchase.fit == PossiblePurchase::WithDeductedVat;
    const Row entry = StoredRows("KSIEGA", R"("@I"=?1)", {purchase.entry}).value(0);
    Transaction together(database(), folderOf("DOKST"));
    const int document = InsertCountedRow(
        "DOKST",
        {{"@I_ST", purchase.asset},
         {"Rodzaj", int(AssetDocument::Purchase)},
         {"Data", purchase.day},
         {"Nr dowodu", purchase.number},
         {"@I_KONTRAHENTA", entry["@IKontrah"].value()},
         {"@I_KSIEGI", purchase.entry},
         {"Lp ksiega", entry["Lp"].value()},
         {"Kwota", QVariant::fromValue(isTooHigh ? purchase.value : purchase.amount)},
         {"@Kwota ksiegi", QVariant::fromValue(amountsOf(purchase.entry, AssetDocument::Purchase, true).total())}});
    if (purchase.kind != OperationKind::Acceptance && purchase.amount == purchase.value)
        assign({document}, purchase.operation); // also when it was bought on the day of the acceptance
    assignWaiting(purchase.asset);
    countLinks({purchase.entry});
    together.commit();
    if (isTooHigh)
        lowerToInvoice(purchase.asset, purchase.entry, purchase.amount);
}

static QString questionAbout(const PossiblePurchase &purchase)
{
    const QString what = purchase.kind == OperationKind::Acceptance ? "to zakup środka "
        : purchase.kind == OperationKind::Improvement               ? "dotyczy modernizacji środka "
                                                                    : "dotyczy korekty środka ";
    return "Czy faktura nr " + purchase.number + " z dnia " + formatDate(purchase.day) + " ("
        + formatAmount(purchase.amount)
        + (purchase.fit == PossiblePurchase::WithDeductedVat ? " zł bez odliczonego VAT) " : " zł) ") + what
        + purchase.name + "?\r\rBędzie wśród jego dokumentów, a jej korekty zmienią także jego wartość.";
}

bool offerToJoin(std::vector<PossiblePurchase> purchases)
{
    constexpr int farthest = 92; // days between an invoice and the acceptance: others are older assets of that price
    constexpr int mostQuestions = 3;
    std::erase_if(purchases, [](const PossiblePurchase &one) {
        return one.fit == PossiblePurchase::Roughly || qAbs(one.done.daysTo(one.day)) > farthest;
    });
    bool isAnyJoined = false;
    for (int asked = 0; !purchases.empty() && asked < mostQuestions; ++asked) {
        const PossiblePurchase first = purchases.front();
        const bool isJoined = agrees(questionAbout(first));
        if (isJoined)
            join(first);
        isAnyJoined = isAnyJoined || isJoined;
        std::erase_if(purchases, [&](const PossiblePurchase &one) {
            return (one.operation == first.operation && one.entry == first.entry)
                || (isJoined
                    && (one.operation == first.operation
                        || one.amount > leftOf(one.entry, amountsOf(one.entry, AssetDocument::Purchase, true))));
        });
    }
    return isAnyJoined;
}

void countLinks(const QVariantList &entries)
{
    for (const QVariant &entry : entries)
        if (entry.toInt() > 0)
            database().exec(R"(UPDATE firm."KSIEGA" SET
                "Powiazanie_ST"=(SELECT nullif(count(*),0) FROM firm."DOKST" WHERE "@I_KSIEGI"=?1),
                "Powiazanie_WYP"=(SELECT nullif(count(*),0) FROM firm."WYP" WHERE "@I_KSIEGI"=?1 OR "@I_KsiegiS"=?1)
                WHERE "@I"=?1)",
                            {entry});
}
