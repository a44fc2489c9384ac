#include "vat/sharecorrection.h"

#include "base/formats.h"
#include "core/session.h"
#include "ledger/taxedshare.h"
#include "ledger/vatperiods.h"
#include "vat/storeddeclarations.h"

ShareCorrection correctionByShare(std::span<const Vat7Row> year, Currency share)
{
    ShareCorrection correction;
    for (const Vat7Row &row : year) {
        const Vat7Figures &f = row.figures;
        if (f.Udzial_so == share || (f.Vzm_st.isZero() && f.Vzm_pz.isZero()))
            continue;
        if (!correction.taken.contains(f.Udzial_so))
            correction.taken << f.Udzial_so;
        correction.assets += f.Vzm_st.share(share - f.Udzial_so, 100);
        correction.others += f.Vzm_pz.share(share - f.Udzial_so, 100);
    }
    return correction;
}

QString questionAboutShareCorrection(const Vat7Row &closing)
{
    const int before = closing.period.year - 1;
    if (closing.period.from() != QDate(before + 1, 1, 1))
        return {};
    const std::optional<Currency> share = closing.typedOver.contains("Udzial_so")
        ? closing.figures.Udzial_so
        : TaxedShareOf(session().firm().number, before);
    if (!share)
        return {};
    const ShareCorrection correction =
        correctionByShare(storedDeclarations<Vat7Figures>(R"("Rok"=?1)", {before}), *share);
    QStringList missing, taken;
    if (!correction.others.isZero() && closing.figures.Vz_kor_pz.isZero())
        missing << "Korekta podatku od pozostałych zakupów: " + formatMoney(correction.others);
    if (!correction.assets.isZero() && closing.figures.Vz_kor_st.isZero())
        missing << "Korekta podatku od środków trwałych: " + formatMoney(correction.assets)
                + ", ale od droższych niż 15 000 zł tylko 1/5 tej kwoty, a od nieruchomości 1/10";
    if (missing.isEmpty())
        return {};
    for (const Currency other : correction.taken)
        taken << percent(other);
    return QString(
               "Udział sprzedaży opodatkowanej za rok %1 wynosi %2, a podatek od zakupów do sprzedaży opodatkowanej "
               "i zwolnionej odliczano w nim według %3. Roczną korektę (art.91) wpisuje się w tej deklaracji na "
               "zakładce Podatek naliczony:\r- %4\r\rZamknąć bez niej?")
        .arg(QString::number(before), percent(*share), taken.join(", "), missing.join("\r- "));
}
