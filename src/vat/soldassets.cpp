/*
 * Finds the fixed assets sold in a period and reckons how their sale changes the VAT deducted at
 * purchase, because the years left to them count wholly as taxed or wholly as exempt. For each
 * asset the kind of sale and the years left are settled first, then its purchases are added up,
 * which depends on that kind, and assets without a resulting correction are dropped. The list that
 * remains feeds both the sum and the question to the user.
 */
#include "vat/soldassets.h"

#include "base/formats.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/codes.h"
#include "ledger/taxedshare.h"
#include "vat/storeddeclarations.h"

Currency SoldAsset::correction() const
{
    // With VAT of 2300, 60% deducted and 3 of 5 years left, a taxed sale gives 2300 * 40% * 3/5 =
    // 552 more to deduct, an exempt one 2300 * -60% * 3/5 = -828.
    return vat.share((isTaxed ? Currency(100) : Currency()) - deducted, 100).share(yearsLeft, years, 2);
}

namespace {

constexpr int improvement = 3, sale = 7; // "Rodzaj" of OPERACST

/// The share by which a declaration deducted the VAT of a day; none without a declaration.
std::optional<Currency> shareOn(QDate day)
{
    // A quarterly period covers all days of its three months, so the day is compared with both
    // ends and not with a month.
    for (const Vat7Row &row : storedDeclarations<Vat7Figures>(R"("Rok"=?1)", {day.year()}))
        if (row.period.from() <= day && day <= row.period.to())
            return row.figures.Udzial_so;
    return {};
}

/// Its VAT, as far as it was bought for taxed and exempt sales, and how much of that was deducted; what was bought for
/// taxed ones alone counts when it is sold exempt. Improvements have years of their own. An invoice for several assets
/// is divided by their amounts.
void addPurchases(SoldAsset &asset, int id)
{
    Currency deducted;
    // For a taxed sale ?2 and ?4 are the same purpose, so only purchases for mixed use are read.
    // The outer join with coalesce keeps documents that belong to no operation, while those of
    // improvements drop out.
    for (const auto &[day, purpose, vat, amount, ofEntry] : rowsOf<QDate, Purpose, Currency, Currency, Currency>(
             R"(SELECT v."Data Vat",v."Cel",v."Vat",d."Kwota",d."@Kwota ksiegi" FROM firm."DOKST" AS d
                JOIN firm."KSIEGVAT" AS v ON v."@IKsiega"=d."@I_KSIEGI" AND v."Rodzaj"=2 AND v."Cel" IN (?2,?4)
                  AND v."Debt" IS NULL AND v."Data Vat" IS NOT NULL
                LEFT JOIN firm."OPERACST" AS o ON o."@I"=d."@I_OPERACJI"
                WHERE d."@I_ST"=?1 AND d."Rodzaj"=0 AND coalesce(o."Rodzaj",0)<>?3 ORDER BY v."@I")",
             {id, int(Purpose::Sm), improvement, int(asset.isTaxed ? Purpose::Sm : Purpose::So)}))
        if (const auto share = purpose == Purpose::So ? 100 : shareOn(day)) {
            // An asset of 4000 on an entry of 10000 with VAT of 2300 gets 920. When its amount
            // isn't smaller than the entry's, it takes the whole VAT, which also keeps an entry of
            // 0 from being a divisor.
            const Currency own = amount.abs() < ofEntry.abs() ? vat.share(amount, ofEntry, 2) : vat;
            asset.vat += own;
            deducted += own.share(*share, 100);
        }
    // The share is weighted by VAT: 1000 at 60% and 500 at 90% make 1050 of 1500, thus 70%.
    // Without VAT there is nothing to divide by, and the correction stays 0.
    if (!asset.vat.isZero())
        asset.deducted = deducted.share(100, asset.vat);
}

} // namespace

std::vector<SoldAsset> soldAssets(const DeclarationPeriod &period)
{
    std::vector<SoldAsset> assets;
    // The first two counts look at sale documents linked to the asset. The third finds exempt
    // sales of the period that are linked to none, by a net amount equal to the value in the sale
    // operation. An asset without a known group gets 9 and so counts as no real estate.
    for (const auto &[id, name, accepted, group, exempt, taxed, exemptWithoutDocument] :
         rowsOf<int, QString, QDate, int, int, int, int>(
             R"(SELECT s."@I",s."Skrot",s."Data przyjecia",coalesce(k."@I_GRUPY",9),
                  (SELECT count(*) FROM firm."DOKST" AS d JOIN firm."KSIEGVAT" AS v ON v."@IKsiega"=d."@I_KSIEGI"
                   WHERE d."@I_ST"=s."@I" AND d."Rodzaj"=1 AND v."Vat%"=?3),
                  (SELECT count(*) FROM firm."DOKST" AS d JOIN firm."KSIEGVAT" AS v ON v."@IKsiega"=d."@I_KSIEGI"
                   WHERE d."@I_ST"=s."@I" AND d."Rodzaj"=1 AND v."Vat%"<>?3),
                  (SELECT count(*) FROM firm."KSIEGA" AS e JOIN firm."KSIEGVAT" AS v ON v."@IKsiega"=e."@I"
                   WHERE e."Data wpisu" BETWEEN ?1 AND ?2 AND v."Rodzaj"=1 AND v."Vat%"=?3
                     AND round(v."Netto"-o."WartoscSprz",2)=0)
                FROM firm."ST" AS s JOIN firm."OPERACST" AS o ON o."@I_ST"=s."@I" AND o."Rodzaj"=?4
                LEFT JOIN bin."RKST" AS k ON k."@I"=s."@I_KST"
                WHERE o."Data" BETWEEN ?1 AND ?2 AND s."Wartosc poczatkowa">15000 ORDER BY o."Data",s."@I")",
             {period.from(), period.to(), int(VatRate::Zw), sale})) {
        constexpr int lastOfRealEstate = 2; // land, buildings, structures
        // One taxed entry is enough for a taxed sale, and so is the absence of any exempt one.
        SoldAsset asset{.name = name,
                        .years = group <= lastOfRealEstate ? 10 : 5,
                        .isTaxed = taxed > 0 || exempt + exemptWithoutDocument == 0};
        // The year of the sale counts as left: accepted in 2021 for 5 years and sold in 2023
        // leaves 3, sold in 2026 leaves 0 and is skipped.
        asset.yearsLeft = accepted.year() + asset.years - period.year;
        if (!accepted.isValid() || asset.yearsLeft <= 0)
            continue;
        addPurchases(asset, id);
        if (!asset.correction().isZero())
            assets.push_back(asset);
    }
    return assets;
}

Currency correctionBySales(const std::vector<SoldAsset> &sold)
{
    Currency sum;
    for (const SoldAsset &asset : sold)
        sum += asset.correction();
    return sum;
}

QString doubtAboutSoldAssets(const std::vector<SoldAsset> &sold, const Vat7Row &closing)
{
    // Any amount already typed in that field silences the question; it isn't compared with the sum
    // here.
    if (sold.empty() || !closing.figures.Vz_kor_st.isZero())
        return {};
    QStringList assets;
    for (const SoldAsset &asset : sold)
        assets << QString("%1: %2 (sprzedaż %3, odliczono %4, pozostało lat: %5 z %6)")
                      .arg(asset.name, formatMoney(asset.correction()), asset.isTaxed ? "opodatkowana" : "zwolniona",
                           percent(asset.deducted.rounded(0)))
                      .arg(asset.yearsLeft)
                      .arg(asset.years);
    return "Sprzedaż środków trwałych w tym okresie zmienia VAT, który odliczono przy ich zakupie. Korektę podatku za "
           "wszystkie lata, które im pozostały (art.91), wpisuje się w tej deklaracji na zakładce Podatek naliczony, w "
           "polu \"Korekta podatku od środków trwałych\":\r- "
        + assets.join("\r- ");
}
