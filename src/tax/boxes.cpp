#include "tax/boxes.h"

#include "base/errors.h"
#include <map>

namespace {

/// "10", "8-8", "-13" or "D" after the colon of a box.
bool variantHas(const QString &mark, int variant, char sister)
{
    if (mark.isEmpty())
        return true;
    if (mark[0].isLetter())
        return mark[0] == QLatin1Char(sister);
    const int from = mark.section(u'-', 0, 0).toInt();
    const int to = mark.contains(u'-') ? mark.section(u'-', 1).toInt() : variant;
    return variant >= from && variant <= to;
}

// The head of every VAT declaration.
constexpr auto taxpayerList = "NIP REF_ID status Miesiac Rok office purpose kind name ";

// The newest forms no longer ask for the address.
constexpr auto vat7List =
    "country:-13 voivodeship:-13 county:-13 municipality:-13 street:-13 houseNo:-13 flatNo:-13 town:-13 postCode:-13 "
    "postOffice:-13 "
    "S_zw S_eksp_usl:9 s_WewExpUsl:11 S_0 S_0p:9 S_3 Vs_3 S_7 Vs_7 S_22 Vs_22 S_wdt S_eksp S_wnt Vs_wnt "
    "S_ImpTow:10 Vs_ImpTow:10 S_imp Vs_imp s_impUsl28b:11 vs_ImpUsl28b:11 S_nab Vs_nab Vs_spis Vs_sam "
    "S_razem:9 Vs_razem Vz_poprz Vz_spis Z_st Vz_st Z_pz Vz_pz Vz_kor_st Vz_kor_pz Vz_razem "
    "V_kf_do_odlicz V_zaniech V_do_zaplaty "
    "V7d_Zaliczka:D V7d_nadplata_poprzednia:D V7d_do_zaplaty:D V7d_nadplata:D nadzp:D NADZP-Kwota:D "
    "V_kf_do_zwrotu V_nadwyzka V_do_zwrotu V_do_zwr25:10 V_do_zwr60:9 V_do_zwr180 V_do_przen "
    "activities:8-8 Vi_paliwo:8-8 Vi_leasing:8-8 Czyn1:11-11 Czyn2:9 Czyn3:9 Czyn4:9 Czyn5:9 ZwiekszenieVatDebt:13 "
    "Zwrot Przyspiesz nadzp2:D vatzd:13 vatzdCount:13 Imie Nazwisko signature Telefon Data_wyp "
    "notes receiver receiverSignature";

constexpr auto vat12List =
    "country:-1 voivodeship:-1 county:-1 municipality:-1 street:-1 houseNo:-1 flatNo:-1 town:-1 postCode:-1 "
    "postOffice:-1 "
    "S_3 Vs_3 V_kf_do_odlicz V_do_zaplaty Imie Nazwisko signature Telefon Data_wyp notes receiver receiverSignature";

constexpr auto pit36lList =
    "NIP REF_ID status Rok office purpose surname firstName born transferPrices exemption exemptionYear "
    "D_przychod D_koszty D_dochod D_strata advances farmRevenue farmCosts farmIncome farmLoss farmAdvances "
    "S_straty O_spoleczne O_spoleczne_art26 retirementAccount O_dochod "
    "lostReliefs P_zwiekszenie lossCut farmLossCut lossLeft farmLossLeft "
    "taxableIncome P_podstawa computedTax taxAdditions Podatek_zagr tax L_zdrowotne L_zdrowotne_art27 L_art27g "
    "Z_po_odlicz taxDue advancesDue taxAboveAdvances advancesAboveTax advancesPaid propertySale:-9 lumpSumTax "
    "foreignLumpSum foreignTaxPaid foreignTaxPaid10 lumpSumAboveForeign foreignAboveLumpSum toPay overpaid "
    "lumpSum*12 interest*12 advance*12 art45Income NumerKRS T_opp2007 Informacje_cel Zgoda Informacje "
    "Il_pb Il_pz Il_pzg Il_sf Il_sc signature agentSignature receiver receiverSignature";

/// Makes the boxes of a variant on first use.
template <char sister = 0> const FormBoxes &cached(const char *head, const char *list, int variant)
{
    static std::map<std::pair<const char *, int>, FormBoxes> known;
    const auto found = known.find({list, variant});
    if (found != known.end())
        return found->second;
    return known.emplace(std::pair(list, variant), FormBoxes(QString::fromUtf8(head) + list, variant, sister))
        .first->second;
}

} // namespace

FormBoxes::FormBoxes(const QString &list, int variant, char sister)
{
    for (const QString &entry : list.split(u' ', Qt::SkipEmptyParts)) {
        const QString name = entry.section(u':', 0, 0).section(u'*', 0, 0);
        const bool here = variantHas(entry.section(u':', 1), variant, sister);
        const int run = entry.section(u'*', 1).toInt();
        if (run == 0)
            add(name, here);
        for (int i = 1; i <= run; ++i)
            add(name + QString::number(i), here);
    }
}

void FormBoxes::add(const QString &name, bool here)
{
    if (here)
        m_names << name;
    m_numbers.insert(name.toLower(), here ? last() : 0);
}

int FormBoxes::number(const QString &box) const
{
    const auto found = m_numbers.find(box.toLower());
    if (found == m_numbers.end())
        throw Error("The form has no box \"" + box + "\"");
    return *found;
}

const FormBoxes &vat7Boxes(int variant)
{
    return cached(taxpayerList, vat7List, variant);
}

/// VAT-7D(1) goes with VAT-7(10), and so on.
const FormBoxes &vat7dBoxes(int variant)
{
    return cached<'D'>(taxpayerList, vat7List, variant + 9);
}

const FormBoxes &vat12Boxes(int variant)
{
    return cached(taxpayerList, vat12List, variant);
}

const FormBoxes &pit36lBoxes(int variant)
{
    return cached("", pit36lList, variant);
}

const FormBoxes &pitbBoxes()
{
    static const FormBoxes boxes = [] {
        QString list = "NIP Rok Il_pb surname firstName born";
        const auto add = [&list](const QString &firm, const QString &parts) {
            for (const QString &part : parts.split(u' '))
                list += ' ' + firm + part;
        };
        for (const char *business : {"b1", "b2"})
            add(business, "kind regon place revenue costs income");
        for (const char *partnership : {"c1", "c2", "c3"})
            add(partnership, "name share nip regon place revenue ownRevenue costs ownCosts income ownIncome");
        return FormBoxes(list + " revenue costs income loss", 13);
    }();
    return boxes;
}
