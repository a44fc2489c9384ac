#include "tax/boxes.h"

#include "base/errors.h"
#include <map>

namespace {

/// "10", "8-8" or "D" after the colon of a box.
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

/// Makes the boxes of a variant on first use.
template <typename Make> const FormBoxes &cached(int variant, Make make)
{
    static std::map<int, FormBoxes> known;
    const auto found = known.find(variant);
    return found != known.end() ? found->second : known.emplace(variant, make(variant)).first->second;
}

constexpr auto vat7List =
    "S_zw S_eksp_usl:9 s_WewExpUsl:11 S_0 S_0p:9 S_3 Vs_3 S_7 Vs_7 S_22 Vs_22 S_wdt S_eksp S_wnt Vs_wnt "
    "S_ImpTow:10 Vs_ImpTow:10 S_imp Vs_imp s_impUsl28b:11 vs_ImpUsl28b:11 S_nab Vs_nab Vs_spis Vs_sam S_razem:9 "
    "Vs_razem "
    "Vz_poprz Vz_spis Z_st Vz_st Z_pz Vz_pz Vz_kor_st Vz_kor_pz Vz_razem V_kf_do_odlicz V_zaniech V_do_zaplaty "
    "V7d_Zaliczka:D V7d_nadplata_poprzednia:D V7d_do_zaplaty:D V7d_nadplata:D nadzp:D NADZP-Kwota:D "
    "V_kf_do_zwrotu V_nadwyzka V_do_zwrotu V_do_zwr25:10 V_do_zwr60:9 V_do_zwr180 V_do_przen "
    "activities:8-8 Vi_paliwo:8-8 Vi_leasing:8-8 Czyn1:11-11 Czyn2:9 Czyn3:9 Czyn4:9 Czyn5:9 ZwiekszenieVatDebt:13 "
    "Zwrot Przyspiesz nadzp2:D vatzd:13 vatzdCount:13 Imie Nazwisko signature Telefon Data_wyp "
    "notes receiver receiverSignature";

/// The 14th variant no longer asks for the taxpayer's address.
int vat7First(int variant)
{
    return variant < 14 ? 20 : 10;
}

} // namespace

FormBoxes::FormBoxes(const char *list, int firstNumber, int variant, char sister)
    : m_first(firstNumber), m_last(firstNumber - 1)
{
    for (const QString &entry : QString::fromUtf8(list).split(u' ', Qt::SkipEmptyParts)) {
        const QString name = entry.section(u':', 0, 0);
        const bool here = variantHas(entry.section(u':', 1), variant, sister);
        if (here)
            m_names << name;
        m_numbers.insert(name.toLower(), here ? ++m_last : 0);
    }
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
    return cached(variant, [](int v) { return FormBoxes(vat7List, vat7First(v), v); });
}

/// VAT-7D(1) goes with VAT-7(10), and so on.
const FormBoxes &vat7dBoxes(int variant)
{
    return cached(variant + 9, [](int v) { return FormBoxes(vat7List, vat7First(v), v, 'D'); });
}
