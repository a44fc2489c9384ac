#include "edecl/schematable.h"

// A schema is a name at the start of a line. It takes every line of the schema after "<"; there, "-x" drops the name x
// and "x>y" renames it. Its own lines, below it, replace those with the same first word: an element, then its
// attributes (@) and children in order.
//   P_20-71   a run of elements          P_66-71#   small integers          P_110##   an unsigned integer
//   Grupa1*   an element that repeats
//   Wniosek_VAT-ZT/PozycjeSzczegolowe   the element directly in that one; Zalaczniki//Naglowek: anywhere below it;
//   Zalaczniki/?   any element directly in it
const char *const schemaTable = R"(
common
    OsobaFizyczna NIP ImiePierwsze Nazwisko DataUrodzenia PESEL
    OsobaNiefizyczna NIP PelnaNazwa REGON
    AdresZamieszkania @rodzajAdresu AdresPol AdresZagr
    AdresZamieszkaniaSiedziby @rodzajAdresu AdresPol AdresZagr
    AdresPol KodKraju Wojewodztwo Powiat Gmina Ulica NrDomu NrLokalu Miejscowosc KodPocztowy Poczta
    AdresZagr KodKraju KodPocztowy Miejscowosc Ulica NrDomu NrLokalu
    Zalaczniki/? Naglowek PozycjeSzczegolowe
    Zalaczniki//Naglowek KodFormularza WariantFormularza#
    Zalaczniki//KodFormularza @kodSystemowy
    Wniosek_VAT-ZT/PozycjeSzczegolowe P_8-11
    Wniosek_VAT-ZZ/PozycjeSzczegolowe P_8# P_9-10
    Wniosek_NAD-ZP/PozycjeSzczegolowe P_8-9
    Zalacznik_ORD-ZU/PozycjeSzczegolowe P_13

xsdVAT712_v10 < common
    Deklaracja Naglowek Podmiot1 PozycjeSzczegolowe Pouczenie Oswiadczenie Zalaczniki
    Naglowek KodFormularza WariantFormularza# CelZlozenia Rok Miesiac# KodUrzedu
    KodFormularza @kodSystemowy @kodPodatku @rodzajZobowiazania @wersjaSchemy
    CelZlozenia @poz
    Podmiot1 @rola OsobaFizyczna OsobaNiefizyczna AdresZamieszkaniaSiedziby
    PozycjeSzczegolowe P_20-65 P_66-71#
    Zalaczniki Wniosek_VAT-ZT Wniosek_VAT-ZZ Zalacznik_ORD-ZU
xsdVAT7K6_v10 < xsdVAT712_v10 Miesiac>Kwartal
xsdVAT712_2-0E < xsdVAT712_v10
    Zalaczniki Wniosek_VAT-ZZ Wniosek_VAT-ZT Zalacznik_ORD-ZU
    Zalaczniki//KodFormularza @kodSystemowy @wersjaSchemy
xsdVAT7K6_2-0E < xsdVAT712_2-0E Miesiac>Kwartal
xsdVAT713_1-0E < xsdVAT712_2-0E
    PozycjeSzczegolowe P_20-65 P_66-73# P_74
    Zalaczniki Wniosek_VAT-ZZ Wniosek_VAT-ZT Wniosek_VAT-ZD Zalacznik_ORD-ZU
    Wniosek_VAT-ZD/PozycjeSzczegolowe P_B* P_10-11
    P_B P_BB P_BC P_BD1 P_BD2 P_BE P_BF P_BG
xsdVAT7K7_1-0E < xsdVAT713_1-0E Miesiac>Kwartal
xsdVAT714_1-0E < xsdVAT713_1-0E
    Podmiot1 @rola OsobaFizyczna OsobaNiefizyczna
    PozycjeSzczegolowe P_10-55 P_56-63# P_64
xsdVAT7K8_1-0E < xsdVAT714_1-0E Miesiac>Kwartal
xsdVAT711_v10 < xsdVAT712_v10 -@wersjaSchemy
    PozycjeSzczegolowe P_20-65 P_66-72#
xsdVAT7K5_v10 < xsdVAT711_v10 Miesiac>Kwartal
xsdVAT710_v10 < xsdVAT711_v10
    PozycjeSzczegolowe P_20-62 P_63-68#
xsdVAT7K4_v10 < xsdVAT710_v10 Miesiac>Kwartal
xsdVAT79_v20 < xsdVAT711_v10 -Zalaczniki
    PozycjeSzczegolowe P_20-59 P_60-65#
xsdVAT7K3_v20 < xsdVAT79_v20 Miesiac>Kwartal

xsdVAT7D3_v10 < xsdVAT7K6_v10
    PozycjeSzczegolowe P_20-62 P_63# P_64-71 P_72-78#
    Zalaczniki Wniosek_VAT-ZT Wniosek_VAT-ZZ Wniosek_NAD-ZP Zalacznik_ORD-ZU
xsdVAT7D2_v10 < xsdVAT7D3_v10 -@wersjaSchemy
    PozycjeSzczegolowe P_20-62 P_63# P_64-71 P_72-79#
xsdVAT7D1_v10 < xsdVAT7D2_v10
    PozycjeSzczegolowe P_20-59 P_60# P_61-68 P_69-75#

xsdVAT121_v20 < xsdVAT711_v10
    Rok @poz
    Miesiac @poz
    PozycjeSzczegolowe P_20-23
    Zalaczniki Zalacznik_ORD-ZU

xsdVATUE2_v10 < common
    Deklaracja Naglowek Podmiot1 PozycjeSzczegolowe Oswiadczenie
    Naglowek KodFormularza WariantFormularza# Rok CelZlozenia# Miesiac# Kwartal# KodUrzedu
    KodFormularza @kodSystemowy
    Podmiot1 @rola OsobaFizyczna OsobaNiefizyczna AdresZamieszkaniaSiedziby
    PozycjeSzczegolowe Grupa1* Grupa2* Grupa3*
    Grupa1 P_Da P_Db P_Dc P_Dd#
    Grupa2 P_Na P_Nb P_Nc P_Nd#
    Grupa3 P_Ua P_Ub P_Uc
xsdVATUE1_v20 < xsdVATUE2_v10 -Miesiac -Grupa3
xsdVATUEK2_v10 < xsdVATUE2_v10 -CelZlozenia
    Grupa1 P_DBa P_DBb P_DBc P_DBd# P_DJa P_DJb P_DJc P_DJd#
    Grupa2 P_NBa P_NBb P_NBc P_NBd# P_NJa P_NJb P_NJc P_NJd#
    Grupa3 P_UBa P_UBb P_UBc P_UJa P_UJb P_UJc
xsdVATUEK1_v20 < xsdVATUEK2_v10 -Miesiac -Grupa3

xsdPIT36L6_v10 < common
    Deklaracja Naglowek Podmiot1 PozycjeSzczegolowe Pouczenie Oswiadczenie Zalaczniki
    Naglowek KodFormularza WariantFormularza# CelZlozenia Rok KodUrzedu
    KodFormularza @kodSystemowy @kodPodatku @rodzajZobowiazania @wersjaSchemy
    CelZlozenia @poz
    Podmiot1 @rola OsobaFizyczna AdresZamieszkania
    PozycjeSzczegolowe P_21-22# P_23-33 P_34A P_34-107 P_108# P_109 P_110## P_111# P_112## P_113# P_114-115##
    Zalaczniki Zalacznik_PIT_B* Zalacznik_PIT_Z Zalacznik_PIT_ZG* Zalacznik_ORD-ZU
    Zalacznik_PIT_B/PozycjeSzczegolowe P_3 P_8-56
    Zalacznik_PIT_Z/PozycjeSzczegolowe P_24-36
    Zalacznik_PIT_ZG/PozycjeSzczegolowe P_8 P_30-31
xsdPIT36L5_v10 < xsdPIT36L6_v10 -@wersjaSchemy
    PozycjeSzczegolowe P_21-22# P_23-33 P_34A P_34-109 P_110-116##
xsdPIT36L7_v10 < xsdPIT36L6_v10
    Deklaracja Naglowek Podmiot1 PozycjeSzczegolowe Pouczenie1 Pouczenie2 Oswiadczenie Zalaczniki
    PozycjeSzczegolowe P_20-21# P_22-32 P_33A P_33-106 P_107# P_108 P_109## P_110# P_111-113##
    Zalaczniki//KodFormularza @kodSystemowy @wersjaSchemy
    Zalacznik_PIT_B/PozycjeSzczegolowe P_3 P_7-55
xsdPIT36L8_v10 < xsdPIT36L7_v10
    PozycjeSzczegolowe P_20-21# P_22-32 P_33A P_33-107 P_108# P_109 P_110## P_111# P_112-114##
xsdPIT36L9_v10 < xsdPIT36L7_v10
    Deklaracja Naglowek Podmiot1 PozycjeSzczegolowe Pouczenie1 Pouczenie2 Pouczenie3 Zalaczniki
    Podmiot1 @rola OsobaFizyczna
    PozycjeSzczegolowe P_10-11# P_12-22 P_23A P_23-97 P_98# P_99 P_100## P_101# P_102-104##
xsdPIT36L10_v10 < xsdPIT36L9_v10
    Deklaracja Naglowek Podmiot1 PozycjeSzczegolowe Pouczenie1 Pouczenie2 Zalaczniki
    PozycjeSzczegolowe P_10-11# P_12-22 P_23A P_23-96 P_97# P_98 P_99## P_100# P_101-103##

xsdPIT2815_v10 < xsdPIT36L6_v10
    PozycjeSzczegolowe P_21-62 P_UDZ P_63-108 P_109# P_110-128 P_129# P_130 P_131-135## P_136# P_137## P_138-139# P_140 P_141##
    Zalaczniki Zalacznik_PIT-28_A Zalacznik_PIT-28_B* Zalacznik_ORD-ZU
    Zalacznik_PIT-28_A//KodFormularza @kodSystemowy @wersjaSchemy
    Zalacznik_PIT-28_A/PozycjeSzczegolowe P_7-22
    Zalacznik_PIT-28_B/PozycjeSzczegolowe P_7-103
xsdPIT2816_v10 < xsdPIT2815_v10
    Podmiot1 @rola @poz OsobaFizyczna AdresZamieszkania
    OsobaFizyczna NIP PESEL ImiePierwsze Nazwisko DataUrodzenia
    PozycjeSzczegolowe P_20-61 P_UDZ P_62-107 P_108# P_109-127 P_128# P_129 P_130-132## P_133# P_134## P_135-136# P_137 P_138##
    Zalaczniki//KodFormularza @kodSystemowy @wersjaSchemy
    Zalacznik_PIT-28_A/PozycjeSzczegolowe P_6-21
    Zalacznik_PIT-28_B/PozycjeSzczegolowe P_6-102
xsdPIT2817_v10 < xsdPIT2816_v10
    Deklaracja Naglowek Podmiot1 PozycjeSzczegolowe Pouczenie1 Pouczenie2 Zalaczniki
    Zalacznik_PIT-28_A/PozycjeSzczegolowe P_6-20
    Zalacznik_PIT-28_B/PozycjeSzczegolowe P_6-76
xsdPIT2818_v10 < xsdPIT2817_v10
    Podmiot1 @rola OsobaFizyczna AdresZamieszkania
)";
