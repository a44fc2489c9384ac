#include "tax/forms.h"

#include "base/errors.h"
#include <map>
#include <vector>

namespace {

constexpr auto vat7List =
    "NIP REF_ID status Miesiac Rok office purpose kind name address:-13 " // the newest no longer ask for the address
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
    "NIP REF_ID status Miesiac Rok office purpose kind name address:-1 "
    "S_3 Vs_3 V_kf_do_odlicz V_do_zaplaty Imie Nazwisko signature Telefon Data_wyp notes receiver receiverSignature";

constexpr auto pit36lList =
    "NIP REF_ID status Rok office purpose surname firstName born PESEL:4-6 "
    "country:5-8 voivodeship:-8 county:-8 municipality:-8 street:-8 houseNo:-8 flatNo:-8 town:-8 postCode:-8 "
    "postOffice:-8 transferPrices exemption exemptionYear D_przychod D_koszty D_dochod D_strata advances "
    "farmRevenue:4 farmCosts:4 farmIncome:4 farmLoss:4 farmAdvances:4 "
    "S_straty O_spoleczne O_spoleczne_art26:5 retirementAccount:7 O_dochod "
    "lostReliefs P_zwiekszenie lossCut farmLossCut:4 lossLeft farmLossLeft:4 "
    "taxableIncome P_podstawa computedTax taxAdditions Podatek_zagr tax L_zdrowotne L_zdrowotne_art27:5 L_art27g:5 "
    "Z_po_odlicz T_remanent:-6 taxDue advancesDue taxAboveAdvances advancesAboveTax advancesPaid propertySale:4-9 "
    "lumpSumTax foreignLumpSum:4 foreignTaxPaid:4 foreignTaxPaid10:4 lumpSumAboveForeign:4 foreignAboveLumpSum "
    "toPay overpaid T_odsetki:-3 b*2.kind+regon+place+revenue+costs+income:-3 "
    "c*3.name+share+nip+regon+place+revenue+ownRevenue+costs+ownCosts+income+ownIncome:-3 "
    "revenue:-3 costs:-3 income:-3 loss:-3 pitbCount:-3 pitxCount:-3 pitzCount:-3 pitzgCount:3-3 nipCount:-3 "
    "statementCount:-3 pitzgForm:3-3 otherInformation:-3 lumpSum*12:4 interest*12:4 advance*12:4 art45Income:8 "
    "Il_pb:4-4 Il_pz:4-4 Il_pzg:4-4 Il_nip13:4-4 Il_sf:4-4 Il_sc:4-4 Informacje:4-4 NazwaOPP:4-5 NumerKRS:4 "
    "T_opp2007:4 Informacje:5-5 Informacje_cel:5 Zgoda:5 Informacje:6 Il_pb:5 Il_pz:5 Il_pzg:5 Il_nip13:5-6 Il_sf:5 "
    "Il_sc:5 signature agentSignature:4 receiver receiverSignature";

/// Two businesses, "b1" and "b2", and three partnerships, "c1" to "c3". The 10th is only sent.
constexpr auto pitbList =
    "NIP Rok Il_pb =8:-10 surname:11 firstName:11 born:11 b*2.kind+regon+place+revenue+costs+income "
    "c*3.name+share+nip+regon+place+revenue+ownRevenue+costs+ownCosts+income+ownIncome revenue costs income loss";

/// Businesses "b1" to "b4", those in a special economic zone "z1" and "z2", rentals "r1" and "r2".
constexpr auto pit5List =
    "NIP documentNo status period office surname firstName born address D_przychod D_koszty D_dochod D_strata "
    "N_przychod N_koszty N_dochod N_strata R_przychod R_koszty R_dochod R_strata S_zwolniony S_straty S_dochod "
    "O_spoleczne O_odliczenia O_ub_lata:-13 O_r_wydatki O_wydatki O_r_inne O_inne O_obnizka O_premia:-13 O_zwolniony "
    "O_dochod P_zwiekszenie P_podstawa P_podatek L_zdrowotne L_inwest L_uczniowie L_r_inne L_inne "
    "Z_po_odlicz Z_poprz_mies Z_miesiac Z_suma C_nr_decyzji C_data_decyzji C_decyzja C_poprz_dekl C_nin_dekl "
    "T_zaliczka T_remanent T_do_zaplaty T_odsetki b*2.nip+regon+name+place+share+revenue+costs+income+loss "
    "b*3-4.nip+regon+name+place+share+revenue+costs+income+loss:14 "
    "z*2.kind+nip+regon+name+place+permit+permitDate+start+rules+share+revenue+costs+income+loss+exempt+added "
    "r*2.name+place+share+revenue+costs+income+loss Il_p5a Il_p5x Il_ssem:14 Il_rem signature notes receiver "
    "receiverSignature";

constexpr auto pit5LList =
    "NIP documentNo status period office surname firstName born address D_przychod D_koszty D_dochod D_strata "
    "S_straty O_spoleczne O_dochod P_zwiekszenie P_podstawa P_podatek L_zdrowotne "
    "Z_po_odlicz Z_poprz_mies Z_miesiac Z_suma C_nr_decyzji C_data_decyzji C_decyzja C_poprz_dekl C_nin_dekl "
    "T_zaliczka T_remanent T_do_zaplaty T_odsetki b*4.nip+regon+name+place+share+revenue+costs+income+loss "
    "Il_p5a Il_p5x Il_rem signature notes receiver receiverSignature";

constexpr auto pit5aList = "NIP documentNo status from to surname firstName born "
                           "b*6.nip+regon+name+place+share+revenue+costs+income+loss revenue costs income loss "
                           "r*6.name+place+share+revenue+costs+income+loss rentRevenue rentCosts rentIncome rentLoss";

constexpr auto pit5xList =
    "NIP documentNo status period surname firstName born T0_Rpodatek T0_Rwskaznik T0_Rdochod T_remanent";

constexpr auto vatUeList =
    "NIP REF_ID_UE status Miesiac:2 Kwartal Rok office kind name address:-2 attachmentsA attachmentsB attachmentsC:2 "
    "Imie Nazwisko Telefon Data_wyp signature notes receiver receiverSignature";
constexpr auto vatUeAttachmentList = "NIP REF_ID status Miesiac:2 Kwartal Rok number kind name";
constexpr auto vatUekList = "NIP REF_ID_UEK status Miesiac:2 Kwartal Rok number office kind name address:-2 "
                            "Imie Nazwisko Telefon Data_wyp signature notes receiver receiverSignature";

constexpr auto nadZpList = "NIP REF_ID status name shortName born regon NADZP-Kwota NADZP-Uzasadnienie";
constexpr auto vatZzList = "NIP REF_ID status name shortName born regon VatZZ-Powód V_do_zwrotu VatZZ-Uzasadnienie";
constexpr auto vatZtList = "NIP REF_ID status name shortName born regon =10 V_do_zwr25 VatZT-Uzasadnienie";
constexpr auto vatZdList = "NIP REF_ID status Miesiac Kwartal Rok number kind name net vat";
constexpr auto ordZuList = "NIP otherNip REF_ID status name shortName born regon "
                           "otherName otherShortName otherBorn otherRegon reason";

constexpr auto pit28List =
    "NIP REF_ID status Rok office purpose:13 surname firstName born pesel:13-15 address "
    "D_p*6 D_razem S_p*6 S_razem N_p3 N_p6:12-14 N_razem R_p*6 R_razem A_p*6 A_razem UE_p*6 UA_p*6 "
    "O_straty O_spoleczne O_spoleczne_art26:14 O_odliczenia O_podliczenia O_odsetki O_podsetki "
    "O_mieszk O_mieszk_rok O_mieszk_nast O_ogolem OR_p*6 OA_razem PR_p*6 PA_razem Podstawa_ogolem "
    "Przychody_zagr:14-14 RR_p*6 RA_razem Ryczalt_zagr:14-14 L_ryczalt L_dolicz Podatek_zagr:14 L_dryczalt "
    "L_zdrowotne L_zdrowotne_art27:14 L_odlicz L_mieszk L_mieszk_rok L_mieszk_nast "
    "T_ryczalt T_zmniejsz:12-12 T_zryczalt:12-12 exemptYear exemptAmount exempt paid toPay overpaid I_*11 I_1_11 I_12 "
    "NazwaOPP:14-14 NumerKRS:14 T_opp2007:14 Informacje:14-14 Informacje_cel:14 Zgoda:14 Informacje:15 "
    "Il_pitO Il_pitD Il_pit2K Il_nip1:12-15 Il_nip3:12-15 Il_pit28A Il_pit28B Zal_pitD Form_pitD Nazwisko_pitD "
    "report:13 Informacje:12-13 NazwaOPP:13-13 NumerKRS:13-13 T_opp2007:13-13 "
    "signature agentSignature:13 notes receiver receiverSignature";

constexpr auto pit28aList = "NIP Rok surname firstName born pesel:12-12 kind regon:12-13 place D_p*6 N_p3 A_p*6";

/// Two partnerships, "a" and "b", and the sums of both.
constexpr auto pit28bList =
    "NIP Rok surname firstName born pesel:10-10 Il_pit28B "
    "a.name a.partner*10:10-11 a.nip a.regon:10-11 a.place:10-11 a.kind:10-11 a.share a.revenue "
    "a.recorded*6 a.article17_*6 a.ownRevenue a.ownRecorded*6 a.ownArticle17_*6 "
    "b.name b.partner*10:10-11 b.nip b.regon:10-11 b.place:10-11 b.kind:10-11 b.share b.revenue "
    "b.recorded*6 b.article17_*6 b.ownRevenue b.ownRecorded*6 b.ownArticle17_*6 "
    "ownRecorded*6 ownArticle17_*6";

constexpr int always = 0;

struct Facts {
    const char *form;
    const char *boxes;
    int firstVariant;
    std::vector<int> months; ///< from which it and each later variant are used, 200509 for September 2005
    int aheadOfVariant = 0; ///< by how much the edition is
    char sister = 0;
};

const Facts facts[] = {
    {"VAT-7", vat7List, 8, {always, 200509, 200812, 201001, 201101, 201301, 201304}},
    {"VAT-7K", vat7List, 2, {always, 200509, 200812, 201001, 201101, 201301, 201304}, 6, 'K'},
    {"VAT-7D", vat7List, 1, {always, 201001, 201101, 201301, 201304}, 9, 'D'},
    {"VAT-12", vat12List, 1, {always, 201304}},
    {"VAT-UE", vatUeList, 1, {always, 201001, 201307}},
    {"VAT-UE/A", vatUeAttachmentList, 1, {always, 201001, 201307}},
    {"VAT-UE/B", vatUeAttachmentList, 1, {always, 201001, 201307}},
    {"VAT-UE/C", vatUeAttachmentList, 1, {201001, 201307}, 1},
    {"VAT-UEK", vatUekList, 1, {always, 201001, 201307}},
    {"NAD-ZP", nadZpList, 2, {always}},
    {"VAT-ZZ", vatZzList, 5, {always}},
    {"VAT-ZT", vatZtList, 5, {always}},
    {"VAT-ZD", vatZdList, 1, {always}},
    {"ORD-ZU", ordZuList, 2, {always}},
    {"PIT-36L", pit36lList, 2, {always, 200601, 200701, 200801, 201001, 201101, 201201, 201301, 201401}},
    {"PIT-5", pit5List, 13, {always, 200501, 200601}},
    {"PIT-5L", pit5LList, 1, {always, 200501, 200601}},
    {"PIT-5/A", pit5aList, 7, {always}},
    {"PIT-5/X", pit5xList, 3, {always, 200601}},
    {"PIT/B", pitbList, 10, {always, always, 201301, 201401}},
    {"PIT-28", pit28List, 12, {always, 200701, 200801, 201001, 201101, 201301, 201401}},
    {"PIT-28/A", pit28aList, 12, {always, 201101, 201301, 201401}},
    {"PIT-28/B", pit28bList, 10, {always, 201101, 201301, 201401}},
};

const Facts &factsOf(const QString &form)
{
    for (const Facts &known : facts)
        if (form == known.form)
            return known;
    throw Error("There is no form \"" + form + '"');
}

/// Made on first use, and kept.
const FormBoxes *boxesOf(const Facts &form, int edition)
{
    static std::map<std::pair<const char *, int>, FormBoxes> made;
    const auto key = std::pair(form.form, edition);
    auto found = made.find(key);
    if (found == made.end())
        found = made.emplace(key, FormBoxes(form.boxes, edition, form.sister)).first;
    return &found->second;
}

FormVariant variantAt(const Facts &form, int place)
{
    const int variant = form.firstVariant + place, edition = variant + form.aheadOfVariant;
    return {form.form, variant, edition, form.sister, boxesOf(form, edition)};
}

} // namespace

FormVariant formOf(const QString &form, int year, int month)
{
    const Facts &known = factsOf(form);
    const auto later = std::upper_bound(known.months.begin(), known.months.end(), year * 100 + month);
    if (later == known.months.begin())
        throw Error(QString("%1: formularza za rok %2 jeszcze nie ma.").arg(form).arg(year));
    return variantAt(known, int(later - known.months.begin()) - 1);
}

FormVariant formVariant(const QString &form, int variant)
{
    const Facts &known = factsOf(form);
    const int place = variant - known.firstVariant;
    if (place < 0 || place >= int(known.months.size()))
        throw Error(QString("Formularza %1(%2) nie ma.").arg(form).arg(variant));
    return variantAt(known, place);
}

FormVariant newestForm(const QString &form)
{
    const Facts &known = factsOf(form);
    return variantAt(known, int(known.months.size()) - 1);
}
