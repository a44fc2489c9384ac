/*
 * Checks whether the first declaration of a year carries the right yearly correction for the year
 * before. The final share of that year is compared with the one each of its declarations deducted
 * by, the differences are summed apart for fixed assets and for other purchases, and both sums are
 * held against the typed amounts. What doesn't fit ends up in one text for the user, and an empty
 * text means there is nothing to ask.
 */
#include "vat/sharecorrection.h"

#include "base/formats.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "ledger/taxedshare.h"
#include "ledger/vatperiods.h"
#include "vat/storeddeclarations.h"

ShareCorrection correctionByShare(std::span<const Vat7Row> year, Currency share)
{
    ShareCorrection correction;
    for (const Vat7Row &row : year) {
        const Vat7Figures &f = row.figures;
        // Rows without such VAT are skipped too, so that `taken` names only shares by which
        // something was deducted.
        if (f.Udzial_so == share || (f.Vzm_st.isZero() && f.Vzm_pz.isZero()))
            continue;
        if (!correction.taken.contains(f.Udzial_so))
            correction.taken << f.Udzial_so;
        // With 1000 of VAT deducted by 80% and a final share of 90%, 1000 * 10 / 100 = 100 may
        // still be deducted; with a final 70% it is -100.
        correction.assets += f.Vzm_st.share(share - f.Udzial_so, 100);
        correction.others += f.Vzm_pz.share(share - f.Udzial_so, 100);
    }
    return correction;
}

namespace {

/// In a declaration they are whole złotys.
bool isNear(Currency typed, Currency reckoned)
{
    return (typed - reckoned).abs() < 1;
}

/// How much of the correction belongs into one year depends on the value of each asset.
bool canBeOfAssets(Currency typed, Currency ofYear)
{
    // For 1000 reckoned, about 1000, 200 or 100 is accepted; a mixture such as 500 is not.
    return isNear(typed, ofYear) || isNear(typed, ofYear.share(1, 5)) || isNear(typed, ofYear.share(1, 10));
}

/// Those of assets from earlier years are typed together with this year's, and only their user knows them.
bool hadAssetsBefore(int year)
{
    return hasRows(R"(firm."VAT7" WHERE "Rok"<?1 AND coalesce("Vzm_st",0)<>0)", {year});
}

} // namespace

QString doubtAboutShareCorrection(const Vat7Row &closing, Currency ofSold)
{
    const int before = closing.period.year - 1;
    if (closing.period.from() != QDate(before + 1, 1, 1))
        return {};
    const std::optional<Currency> share = closing.typedOver.contains("Udzial_so")
        ? closing.figures.Udzial_so
        : TaxedShareOf(session().firm().number, before);
    const auto year = storedDeclarations<Vat7Figures>(R"("Rok"=?1)", {before});
    if (!share || year.empty())
        return {};
    const ShareCorrection correction = correctionByShare(year, *share);
    // The part of sold assets is taken off only when something was typed: 300 with 100 of sold
    // ones leaves 200 to compare, but an empty field must stay 0 and not become -100, which would
    // look typed.
    const Currency others = closing.figures.Vz_kor_pz, typedOfAssets = closing.figures.Vz_kor_st,
                   assets = typedOfAssets.isZero() ? typedOfAssets : typedOfAssets - ofSold;
    const bool isWhole = year.front().period.from() == QDate(before, 1, 1); // else some was deducted elsewhere
    // A typed amount is doubted only when the stored year begins in January and has VAT of that
    // kind; otherwise it may rest on purchases that aren't stored here.
    const auto hasAny = [&](Currency Vat7Figures::*vat) {
        return isWhole && std::ranges::any_of(year, [&](const Vat7Row &row) { return !(row.figures.*vat).isZero(); });
    };
    QStringList wrong, taken;
    const auto tell = [&](const QString &name, Currency reckoned, const QString &rest, Currency typed) {
        wrong << name + ": " + formatMoney(reckoned) + rest
                + (typed.isZero() ? QString() : " (wpisano " + formatMoney(typed) + ')');
    };
    if (others.isZero() ? !correction.others.isZero()
                        : hasAny(&Vat7Figures::Vzm_pz) && !isNear(others, correction.others))
        tell("Korekta podatku od pozostałych zakupów", correction.others, {}, others);
    // The query for earlier assets stands last, so it runs only when the typed amount fits none of
    // the accepted parts.
    if (assets.isZero()
            ? !correction.assets.isZero()
            : hasAny(&Vat7Figures::Vzm_st) && !canBeOfAssets(assets, correction.assets) && !hadAssetsBefore(before))
        tell("Korekta podatku od środków trwałych", correction.assets,
             ", ale od droższych niż 15 000 zł tylko 1/5 tej kwoty, a od nieruchomości 1/10", assets);
    if (wrong.isEmpty())
        return {};
    for (const Currency other : correction.taken)
        taken << percent(other);
    return QString(
               "Udział sprzedaży opodatkowanej za rok %1 wynosi %2, a podatek od zakupów do sprzedaży opodatkowanej "
               "i zwolnionej odliczano w nim według %3. Roczną korektę (art.91) wpisuje się w tej deklaracji na "
               "zakładce Podatek naliczony:\r- %4")
        .arg(QString::number(before), percent(*share), taken.isEmpty() ? "tego samego" : taken.join(", "),
             wrong.join("\r- "));
}
