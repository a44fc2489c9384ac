#include "print/forms/pit/pit36l.h"

#include "base/dates.h"

// The sections of PIT-36L, the annual return of those who pay 19% on their business income, up to the amount to pay.
// The others are in pit36l_closing.cpp.

void pitYear(FormPage &p, const QString &width)
{
    const FormCell lead = {.to = 75,
                           .look = {.css = "stylP", .align = "right"},
                           .content =
                               "<DIV class=\"NaglowekPIT5\" style=\"margin-right:5px;\">W ROKU PODATKOWYM</DIV>"};
    p.headBoxes({{.name = "Rok", .label = "Rok", .css = "WartoscL"}}, width, lead);
}

void pit36lHead(FormPage &p)
{
    const bool wide = p.edition() >= 7;
    p.headBoxes(
        {{"NIP",
          p.pick({{2, "Numer Identyfikacji Podatkowej podatnika"}, {7, "Identyfikator podatkowy NIP podatnika"}}),
          wide ? 60 : 50},
         {.name = "REF_ID",
          .label = p.pick({{2, "Numer dokumentu"}, {4, "Nr dokumentu"}}),
          .to = 80,
          .bg = CellBgNormal},
         {.name = "status", .label = "Status", .bg = CellBgNormal}},
        wide ? "100%" : "80%");
    p.title(Html("ZEZNANIE O WYSOKOŚCI") + p.pick({{2, "<BR>"}, {7, " "}})
            + "OSIĄGNIĘTEGO DOCHODU (PONIESIONEJ STRATY)");
    pitYear(p, wide ? "65%" : "55%");
    p.page().line(
        Html("<DIV style=\"font-size:x-small;font-weight:bold;text-align:justify;\">Formularz jest przeznaczony dla "
             "podatników prowadzących pozarolniczą działalność gospodarczą ")
        + p.pick({{2, "opodatkowaną na zasadach określonych w art.30c"},
                  {4, "lub działy specjalne produkcji rolnej opodatkowane na zasadach określonych w art.30c"},
                  {9, "lub działy specjalne produkcji rolnej opodatkowane na zasadach określonych w art. 30c"}})
        + " ustawy z dnia 26 lipca 1991 r. o podatku dochodowym od osób fizycznych "
        + p.pick({{2, "(Dz.U. z 2000 r. Nr 14, poz.176, z późn. zm.)"},
                  {6, "(Dz.U. z 2010 r. Nr 51, poz.307, z późn. zm.)"},
                  {8, "(Dz.U. z 2012 r. poz. 361, z późn. zm.)"}})
        + ", zwanej dalej \"ustawą\".</DIV>");
    p.legal({{"Podstawa prawna:", "Art.45 ust.1a pkt 2 ustawy."},
             {"Termin składania:",
              p.pick({{2, "Do dnia 30 kwietnia roku następnego po roku podatkowym."},
                      {4, "Do dnia 30 kwietnia roku następującego po roku podatkowym."}})},
             {"Miejsce składania:",
              p.pick({{2,
                       "Urząd skarbowy <SUP>1)</SUP> według miejsca zamieszkania podatnika, a w przypadku "
                       "podatników, o których mowa w art.3 ust.2a ustawy - urząd skarbowy w sprawach opodatkowania "
                       "osób zagranicznych."},
                      {4, "Urząd, o którym mowa w art.45 ustawy, zwany dalej \"urzędem\"."}})}},
            CellBgNormal);
}

void pit36lTaxpayer(FormPage &p)
{
    p.section("A. MIEJSCE I CEL SKŁADANIA ZEZNANIA");
    p.boxes(
        {{"office",
          p.pick({{2, "Urząd skarbowy, do którego adresowane jest zeznanie"},
                  {4, "Urząd, do którego adresowane jest zeznanie"}}),
          62},
         {"purpose", "Cel złożenia formularza (zaznaczyć właściwy kwadrat):", 0,
          p.choice("purpose", {"1. złożenie zeznania", "2. korekta zeznania"}, 7) + p.pick({{4, "<SUP>1)</SUP>"}})}});
    p.section(p.pick({{2, "B. DANE IDENTYFIKACYJNE I ADRES"},
                      {5, "B. DANE IDENTYFIKACYJNE I ADRES ZAMIESZKANIA"},
                      {9, "B. DANE IDENTYFIKACYJNE"}}),
              p.pick({{2, "(adres zamieszkania w ostatnim dniu roku podatkowego, za który składane jest zeznanie)"},
                      {5, {}}}));
    const FormBox born = {"born", "Data urodzenia (dzień - miesiąc - rok)", 52};
    if (p.has("PESEL")) {
        p.boxes({{"surname", "Nazwisko", 52}, {"firstName", "Pierwsze imię"}});
        p.boxes({born, {"PESEL", "PESEL"}});
    } else {
        p.boxes({{"surname", "Nazwisko", 43}, {"firstName", "Pierwsze imię", 71}, born});
    }
    p.address();

    p.section("C. INFORMACJE DODATKOWE", "(należy zaznaczyć właściwe kwadraty):");
    const auto statement = [&p](const char *box, const Html &text, bool first) {
        p.row({{.to = 7,
                .look = {.css = first ? "stylLT" : "stylL", .valign = "top", .bg = CellBgWhite},
                .content = div("Naglowek", p.numbered(box, {}))},
               {.to = 10,
                .look = {.css = first ? "stylT" : "stylP", .valign = "top", .bg = CellBgWhite},
                .content = p.check({}, false)},
               {.look = {.css = first ? "stylTR" : "stylR", .valign = "top", .bg = CellBgWhite},
                .content = div("Naglowek", p.fill(text))}});
    };
    statement("transferPrices",
              Html("podatnik był obowiązany do ") + p.pick({{2, "sporządzenia"}, {5, "sporządzania"}})
                  + " dokumentacji, o której mowa w art.25a ust.1 ustawy",
              true);
    statement("exemption",
              Html("podatnik korzystał w jednym z pięciu lat poprzedzających rok wykazany w poz.{Rok} ze zwolnienia na "
                   "podstawie art.44 ust.7a ustawy i w roku "
                   "podatkowym wykazanym w poz.{Rok} dokonuje doliczenia na podstawie art.44 ust.7f ustawy")
                  + p.pick({{2, "."}, {4, {}}}),
              false);
    p.text("Poz.{exemptionYear} wypełniają podatnicy, którzy zaznaczyli kwadrat w poz.{exemption}.");
    p.boxes({{"exemptionYear",
              "<B>Rok</B> (podać rok, w którym podatnik korzystał ze zwolnienia na podstawie art.44 ust.7a ustawy)"}});
}

void pit36lIncome(FormPage &p)
{
    const Html grosze = zlotyAndGrosze();
    p.section(p.pick({{2, "D. DOCHÓD / STRATA Z POZAROLNICZEJ DZIAŁALNOŚCI GOSPODARCZEJ"},
                      {4, "D. DOCHODY / STRATY ZE ŹRÓDEŁ PRZYCHODÓW"}}));
    if (p.edition() < 4)
        p.text("Przed wpisaniem kwot w części D, należy wypełnić części od K do M.");
    p.grid({23, 38, 54, 69, 85, 100});
    p.titles({"Źródło przychodów", "Przychód",
              p.pick({{2, "Koszty uzyskania przychodu"}, {4, "Koszty uzyskania przychodów"}}),
              "Dochód<SUP>2)</SUP><BR>(b - c)", "Strata<SUP>2)</SUP><BR>(c - b)", "Należna zaliczka"});
    p.units({{}, grosze, grosze, grosze, grosze, p.pick({{2, grosze}, {4, "zł"}})});
    p.letters();
    p.gridRow(p.pick({{2, "Pozarolnicza działalność gospodarcza"}, {4, "1. Pozarolnicza działalność gospodarcza"}}),
              "D_przychod D_koszty D_dochod D_strata advances");
    p.gridRow("2. Działy specjalne produkcji rolnej", "farmRevenue farmCosts farmIncome farmLoss farmAdvances");
}

void pit36lDeductions(FormPage &p)
{
    p.section(p.pick({{2, "E. ODLICZENIE STRAT I SKŁADEK NA UBEZPIECZENIA SPOŁECZNE"},
                      {7,
                       "E. ODLICZENIE STRAT I SKŁADEK NA UBEZPIECZENIA SPOŁECZNE I WPŁAT NA INDYWIDUALNE KONTO "
                       "ZABEZPIECZENIA EMERYTALNEGO (IKZE)"},
                      {8,
                       "E. ODLICZENIE STRAT, SKŁADEK NA UBEZPIECZENIA SPOŁECZNE I WPŁAT NA INDYWIDUALNE KONTO "
                       "ZABEZPIECZENIA EMERYTALNEGO (IKZE)"}}));
    const Html deducted =
        p.pick({{2, "{S_straty} i {O_spoleczne}"}, {7, "{S_straty}, {O_spoleczne} i {retirementAccount}"}});
    p.text(Html("Suma kwot z poz.") + deducted + " nie może przekroczyć "
               + p.pick({{2, "kwoty z poz.{D_dochod}."}, {4, "sumy kwot z poz.{D_dochod} i {farmIncome}."}}),
           zlotyAndGrosze());
    const Html sources =
        p.edition() < 4 ? Html() : Html(" (wymienić źródła):<BR><B>") + p.column("ZrodlaStraty") + "</B>";
    p.row({{.to = 76,
            .look = {.css = "stylLT", .bg = CellBgWhite},
            .content = div("Naglowek", Html("Straty z lat ubiegłych") + sources)},
           p.amountBox(100, "S_straty", "stylLTR")});
    p.amount("Składki na ubezpieczenia społeczne", "O_spoleczne");
    p.indent(2).amount("w tym zagraniczne, o których mowa w art.26 ust.1 pkt 2a ustawy", "O_spoleczne_art26");
    p.result("Wpłaty na indywidualne konto zabezpieczenia emerytalnego (IKZE)",
             p.pick({{7, "Poz.{retirementAccount} nie wypełniają podatnicy składający zeznanie za 2011 r."}, {9, {}}}),
             "retirementAccount");
    p.result("Dochód po odliczeniach",
             p.pick({{2, "Od kwoty z poz.{D_dochod}"}, {4, "Od sumy kwot z poz.{D_dochod} i {farmIncome}"}})
                 + " należy odjąć sumę kwot z poz." + deducted + ".",
             "O_dochod");
}

void pit36lBaseChanges(FormPage &p)
{
    p.section("F. KWOTY ZWIĘKSZAJĄCE PODSTAWĘ OPODATKOWANIA / ZMNIEJSZAJĄCE STRATĘ", {}, zlotyAndGrosze());
    p.result(
        Html("Utrata prawa do odliczeń z tytułu ulg inwestycyjnych ")
            + p.pick({{2, "albo"}, {4, "lub utrata prawa do odliczeń związanych z nabyciem nowych technologii albo"}})
            + " utrata prawa do zwolnienia na podstawie przepisów wykonawczych do ustawy z dnia 20 października "
              "1994 r. o specjalnych strefach ekonomicznych "
            + p.pick({{2, "(Dz.U. Nr 123, poz.600, z późn. zm.) lub art.21 ust.5b i 5c ustawy"},
                      {4, "(Dz.U. Nr 123, poz.600, z późn. zm.) lub art.21 ust.5b - 5c ustawy"},
                      {8, "(Dz.U. z 2007 r. Nr 42, poz.274, z późn. zm.) lub art.21 ust.5b - 5c ustawy"}}),
        "Należy wpisać kwoty dokonanych odliczeń, do których utracono prawo.", "lostReliefs");
    p.result("Kwoty wpływające na zwiększenie podstawy opodatkowania", {}, "P_zwiekszenie");
    p.result(p.pick({{2, "Kwoty wpływające na zmniejszenie straty"},
                     {4, "Kwoty wpływające na zmniejszenie straty z pozarolniczej działalności gospodarczej"}}),
             {}, "lossCut");
    p.result("Kwoty wpływające na zmniejszenie straty z działów specjalnych produkcji rolnej", {}, "farmLossCut");
    p.result("Strata z pozarolniczej działalności gospodarczej po zmniejszeniach", {}, "lossLeft");
    p.result("Strata z działów specjalnych produkcji rolnej po zmniejszeniach", {}, "farmLossLeft");
}

void pit36lTax(FormPage &p)
{
    const Html rounded =
        p.pick({{2, " (po zaokrągleniu do pełnego złotego)"}, {4, " (po zaokrągleniu do pełnych złotych)"}});
    p.section("G. OBLICZENIE PODATKU", {}, zlotyAndGrosze());
    p.result("Dochód do opodatkowania", "Do kwoty z poz.{O_dochod} należy dodać kwotę z poz.{P_zwiekszenie}.",
             "taxableIncome");
    p.result(Html("Podstawa obliczenia podatku") + rounded, "Należy wpisać kwotę z poz.{taxableIncome}.", "P_podstawa");
    p.result("Obliczony podatek - zgodnie z art.30c ust.1 ustawy przy zastosowaniu stawki 19%",
             "Należy obliczyć podatek od podstawy z poz.{P_podstawa}.", "computedTax");
    p.result("Doliczenia do podatku", {}, "taxAdditions");
    p.result(Html("Podatek zapłacony za granicą - zgodnie z art.30c ust.4 i ") + p.pick({{2, "5a"}, {3, "5"}})
                 + " ustawy (przeliczony na złote)",
             {}, "Podatek_zagr");
    p.result("Podatek",
             Html("Do ") + p.pick({{2, "kwot"}, {4, "kwoty"}})
                 + " z poz.{computedTax} należy dodać kwotę z poz.{taxAdditions} i odjąć kwotę z poz.{Podatek_zagr}. "
                   "Jeżeli różnica jest liczbą ujemną, należy wpisać 0.",
             "tax");

    p.section(p.pick({{2, "H. ODLICZENIE OD PODATKU"}, {5, "H. ODLICZENIA OD PODATKU"}}));
    p.text(p.pick({{2, "Odliczenie nie może przekroczyć kwoty podatku wykazanej w poz.{tax}."},
                   {5,
                    "Suma kwot z poz.{L_zdrowotne} i {L_art27g} nie może przekroczyć kwoty podatku wykazanej w "
                    "poz.{tax}."}}),
           zlotyAndGrosze());
    p.result(p.pick({{2, "Składka na ubezpieczenie zdrowotne"}, {5, "Składki na ubezpieczenie zdrowotne"}}), {},
             "L_zdrowotne");
    p.indent(2).result("w tym zagraniczne, o których mowa w art.27b ust.1 pkt 2 ustawy", {}, "L_zdrowotne_art27");
    p.result("Ulga, o której mowa w art.27g ustawy", {}, "L_art27g");

    p.section("I. OBLICZENIE ZOBOWIĄZANIA PODATKOWEGO", {}, zlotyAndGrosze());
    const Html orZero = " Jeżeli różnica jest liczbą ujemną, należy wpisać 0.";
    p.result(p.pick({{2, "Podatek po odliczeniu"}, {7, "Podatek po odliczeniach"}}),
             Html("Od kwoty z poz.{tax} należy odjąć ")
                 + p.pick({{2, "kwotę z poz.{L_zdrowotne}."}, {5, "sumę kwot z poz.{L_zdrowotne} i {L_art27g}."}}),
             "Z_po_odlicz");
    p.result("Zryczałtowany podatek dochodowy od dochodu z remanentu likwidacyjnego",
             p.pick({{2, "Kwota z poz.9 załącznika PIT/X."}, {4, {}}}), "T_remanent");
    p.result(Html("Podatek należny") + rounded + p.pick({{2, " <SUP>3)</SUP>"}, {3, {}}}),
             p.pick({{2, "Suma kwot z poz.{Z_po_odlicz} i {T_remanent}."}, {7, "Kwota z poz.{Z_po_odlicz}"}}),
             "taxDue");
    p.result("Suma należnych zaliczek za rok podatkowy",
             p.pick({{2, "Należy wpisać kwotę z poz.{advances}."},
                     {4, "Należy wpisać sumę kwot z poz.{advances} i {farmAdvances}."}}),
             "advancesDue");
    p.result("Różnica pomiędzy podatkiem należnym a sumą należnych zaliczek za rok podatkowy",
             Html("Od kwoty z poz.{taxDue} należy odjąć kwotę z poz.{advancesDue}.") + orZero, "taxAboveAdvances");
    p.result("Różnica pomiędzy sumą należnych zaliczek za rok podatkowy a podatkiem należnym",
             Html("Od kwoty z poz.{advancesDue} należy odjąć kwotę z poz.{taxDue}.") + orZero, "advancesAboveTax");
}

/// "(po zaokrągleniu ...)", since 2012 with a note on how.
static Html roundedTax(const FormPage &p)
{
    return p.pick(
        {{2, " (po zaokrągleniu do pełnych złotych)"}, {8, " (po zaokrągleniu do pełnych złotych <SUP>3)</SUP>)"}});
}

void pit36lPayment(FormPage &p)
{
    p.section("J. KWOTA DO ZAPŁATY / NADPŁATA", {}, p.pick({{2, zlotyAndGrosze()}, {4, {}}}));
    p.result("Suma zaliczek wpłaconych przez podatnika", {}, "advancesPaid");
    p.result(Html("Podatek z odpłatnego zbycia nieruchomości i praw majątkowych")
                 + p.pick({{4, ", "}, {5, " nabytych lub wybudowanych w latach 2007-2008, "}})
                 + "o którym mowa w art.30e ustawy (po zaokrągleniu do pełnych złotych)",
             {}, "propertySale");
    const Html lumpSum = "Zryczałtowany podatek dochodowy, o którym mowa w art.29, 30 i 30a ustawy, jeżeli podatek ten "
                         "nie został pobrany przez płatnika";
    p.result(lumpSum
                 + p.pick({{2, {}},
                           {4,
                            ", z wyjątkiem podatku wykazanego w poz.{foreignLumpSum}, {foreignTaxPaid}, "
                            "{foreignTaxPaid10} i w części K"}})
                 + p.pick({{2, {}}, {4, roundedTax(p)}}),
             p.pick({{2, "Suma kwot z poz.10 i 14 załącznika PIT/X."}, {4, {}}}), "lumpSumTax");
    p.result(Html("Zryczałtowany podatek obliczony od przychodów (dochodów), o których mowa w art.30a ust.1 pkt 1-5 "
                  "ustawy, uzyskanych poza granicami ")
                 + p.pick({{4, "Rzeczpospolitej"}, {5, "Rzeczypospolitej"}}) + " Polskiej",
             {}, "foreignLumpSum");
    p.result("Podatek zapłacony za granicą, o którym mowa w art.30a ust.9 ustawy (przeliczony na złote)",
             "Kwota z poz.{foreignTaxPaid} nie może przekroczyć kwoty z poz.{foreignLumpSum}.", "foreignTaxPaid");
    p.result("Podatek zapłacony za granicą, o którym mowa w art.30a ust.10 ustawy (przeliczony na złote)", {},
             "foreignTaxPaid10");
}

void pit36lSettlement(FormPage &p)
{
    const Html orZero = " Jeżeli wynik jest liczbą ujemną, należy wpisać 0.";
    p.result(Html("Różnica pomiędzy zryczałtowanym podatkiem a podatkiem zapłaconym za granicą") + roundedTax(p),
             Html("Od kwoty z poz.{foreignLumpSum} należy odjąć sumę kwot z poz.{foreignTaxPaid} i {foreignTaxPaid10}.")
                 + orZero,
             "lumpSumAboveForeign");
    const Html abroad = "Różnica pomiędzy podatkiem zapłaconym za granicą ",
               attachment = " zryczałtowanym podatkiem , o "
                            "której mowa w części B.3. załącznika PIT/X.";
    p.result(abroad
                 + p.pick({{2, Html("z") + attachment},
                           {3, Html("a") + attachment},
                           {4, Html("a zryczałtowanym podatkiem") + roundedTax(p)}}),
             p.pick({{2, "Kwota z poz.15 załącznika PIT/X."},
                     {4,
                      Html("Od sumy kwot z poz.{foreignTaxPaid} i {foreignTaxPaid10} należy odjąć kwotę z "
                           "poz.{foreignLumpSum}.")
                          + orZero}}),
             "foreignAboveLumpSum");
    const Html taxes = p.pick({{2, "{taxDue} i {lumpSumTax}"},
                               {4, "{taxDue}, {propertySale}, {lumpSumTax} i {lumpSumAboveForeign}"},
                               {10, "{taxDue}, {lumpSumTax} i {lumpSumAboveForeign}"}});
    p.heavy("LTRB").result(Html("KWOTA DO ZAPŁATY") + p.pick({{2, " *)"}, {9, {}}}),
                           Html("Od sumy kwot z poz.") + taxes
                               + " należy odjąć sumę kwot z poz.{advancesPaid} i {foreignAboveLumpSum}." + orZero,
                           "toPay");
    p.heavy("LTRB").result(
        "NADPŁATA",
        Html("Od sumy kwot z poz.{advancesPaid} i {foreignAboveLumpSum} należy odjąć sumę kwot z poz.") + taxes + "."
            + orZero,
        "overpaid");
    p.result("Kwota odsetek naliczonych zgodnie z art.22e ust.1 pkt 4 i ust.2 ustawy, niewykazanych w trakcie roku "
             "podatkowego w deklaracjach PIT-5L *)",
             {}, "T_odsetki");
}

namespace {

/// Twelve boxes, called `box` with the number of the month, six to a row.
void months(FormPage &p, const Html &what, const QString &box, const std::array<Html, 12> &names)
{
    const Html label = what + p.pick({{2, " "}, {10, "<BR>"}}) + "(po zaokrągleniu do pełnych złotych)";
    p.grid({22, 35, 48, 61, 74, 87, 100});
    for (const size_t first : {0, 6}) {
        std::vector<GridTitle> titles = {"Miesiące"};
        titles.insert(titles.end(), names.begin() + first, names.begin() + first + 6);
        p.titles(titles);
        p.gridRow(label, box + (first == 0 ? "*1-6" : "*7-12"));
    }
}

std::array<Html, 12> romanMonths()
{
    std::array<Html, 12> names;
    for (int month = 1; month <= 12; ++month)
        names[size_t(month - 1)] = MonthRoman(month);
    return names;
}

/// Until 2012 the instruction on the first page belongs to it.
Html marked(const FormPage &p, const Html &title)
{
    return title + p.pick({{2, " *)"}, {9, {}}});
}

} // namespace

void pit36lLumpSums(FormPage &p)
{
    p.section(marked(p, "K. ZRYCZAŁTOWANY PODATEK DOCHODOWY, O KTÓRYM MOWA W ART.44 UST.1b USTAWY"));
    p.text(Html("Wypełniają osoby niemające miejsca zamieszkania na terytorium ")
           + p.pick({{4, "Rzeczpospolitej"}, {5, "Rzeczypospolitej"}})
           + " Polskiej uzyskujące przychody, o których mowa w art.29 ustawy, bez pośrednictwa płatników.");
    months(p, "Kwota podatku", "lumpSum", romanMonths());
}

void pit36lInterestAndAdvances(FormPage &p)
{
    p.section(marked(p, "L. ODSETKI NALICZONE ZGODNIE Z ART.22e UST.1 PKT 4 i UST.2 USTAWY"));
    months(p, "Kwota odsetek", "interest", romanMonths());
    p.section(Html("M. NALEŻNE ZALICZKI, O KTÓRYCH MOWA W ART.44 UST.1 PKT 1 USTAWY")
              + p.pick({{4, "<SUP>3) **)</SUP>"}, {8, "<SUP>4) **)</SUP>"}, {9, "<SUP>4)</SUP>"}}));
    months(p, "Należna zaliczka", "advance",
           {"I", "II", "III / I kwartał", "IV", "V", "VI / II kwartał", "VII", "VIII", "IX / III kwartał", "X", "XI",
            "XII / IV kwartał"});
}
