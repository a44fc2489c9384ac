#include "print/forms/vat/vat7.h"

// The sections of VAT-7, VAT-7K and VAT-7D in all their variants. What differs is said where it stands, by edition.

namespace {

bool isD(const FormPage &p)
{
    return p.form().sister == 'D';
}

Html legalBasis(const FormPage &p)
{
    const Html paragraph = isD(p)                     ? Html("ust.3")
        : p.form().sister == 'K' && p.edition() >= 10 ? Html("ust.2 lub 3")
                                                      : Html("ust.1");
    return Html("Art.99 ") + paragraph + " ustawy z dnia 11 marca 2004 r. o podatku od towarów i usług (Dz.U. "
        + p.pick({{8, "Nr 54, poz.535"},
                  {9, "Nr 54, poz.535, z późn. zm."},
                  {13, "z 2011 r. Nr 177, poz.1054, z późn. zm."}})
        + "), zwanej dalej \"ustawą\".";
}

Html whoFiles(const FormPage &p)
{
    if (isD(p))
        return "Podatnicy, o których mowa w art.15 ustawy, inni niż mali, obowiązani do składania deklaracji za okresy "
               "kwartalne, zgodnie z art.99 ust.3 ustawy.";
    if (p.form().sister == 'K')
        return "Mali podatnicy, o których mowa w art.2 pkt 25 ustawy, obowiązani do składania deklaracji za okresy "
               "kwartalne, zgodnie z art.99 ust.2 albo 3 ustawy.";
    return "Podatnicy, o których mowa w art.15 ustawy, obowiązani do składania deklaracji za okresy miesięczne, "
           "zgodnie "
           "z art.99 ust.1 ustawy.";
}

} // namespace

void vat7Head(FormPage &p, const Declaration &print)
{
    vatHead(p,
            {.nip = isD(p) ? p.pick({{8, "Numer Identyfikacji Podatkowej podatnika"},
                                     {13, "Identyfikator podatkowy NIP podatnika"}})
                           : p.pick({{8, "Numer Identyfikacji Podatkowej podatnika"},
                                     {13, "Identyfikator podatkowy NIP Podatnika"},
                                     {14, "Identyfikator podatkowy NIP podatnika"}}),
             .document = p.pick({{8, "Numer dokumentu"}, {12, "Nr dokumentu"}}),
             .title = Html("<DIV style=\"margin-left:3%;margin-top:3px;font-size:121%;font-weight:bold;\">")
                 + Html(p.form().form) + " DEKLARACJA DLA PODATKU OD TOWARÓW I USŁUG</DIV>",
             .period = p.form().sister ? Html("Kwartał") : Html("Miesiąc")});

    if (p.edition() < 10)
        p.legal({{{}, Html("Podstawa prawna: ") + legalBasis(p)}});
    else
        p.legal({{"Podstawa prawna:", legalBasis(p)}, {"Składający:", whoFiles(p)}});

    const Html joined = "B. DANE IDENTYFIKACYJNE I ADRES SIEDZIBY*/ADRES ZAMIESZKANIA** PODATNIKA";
    const Html withPesel = "Nazwa pełna, REGON * / Nazwisko, pierwsze imię, data urodzenia, PESEL **";
    VatTaxpayerTexts texts;
    texts.identity = {
        .section = p.pick({{8, "B. DANE PODATNIKA"},
                           {13, joined},
                           {14, isD(p) ? joined : Html("B. DANE IDENTYFIKACYJNE PODATNIKA")}}),
        .identity = p.pick({{8, "B.1 DANE IDENTIFIKACYJNE"}, {10, "B.1 DANE IDENTYFIKACYJNE"}, {13, {}}}),
        .name = p.pick(
            {{8, "Nazwa pelna * / Nazwisko, pierwsze imię, data urodzenia **"},
             {10, withPesel},
             {14, isD(p) ? withPesel : Html("Nazwa pełna, REGON * / Nazwisko, pierwsze imię, data urodzenia **")}})};
    if (!isD(p))
        texts.filed = "1. złożenia deklaracji";
    if (p.edition() < 10)
        texts.corrected = "2. korekta deklaracji";
    vatTaxpayer(p, print, texts);
}

void vat7OutputTax(FormPage &p, const Declaration &)
{
    const bool inGroups = p.edition() == 8;
    const std::vector<Html> columns = {"Podstawa opodatkowania w zł", "Podatek należny w zł"};
    p.section(p.pick({{8, "C. ROZLICZENIE TRANSAKCJI PODLEGAJĄCYCH OPODATKOWANIU ORAZ PODATKU NALEŻNEGO"},
                      {9,
                       "C. ROZLICZENIE TRANSAKCJI PODLEGAJĄCYCH OPODATKOWANIU ORAZ PODATKU NALEŻNEGO, A TAKŻE "
                       "TRANSAKCJI WYKONYWANYCH POZA TERYTORIUM KRAJU"},
                      {10, "C. ROZLICZENIE PODATKU NALEŻNEGO"}}));
    if (inGroups)
        p.group(Html("C.1 DOSTAWA TOWARÓW ORAZ ŚWIADCZENIE<BR>") + blanks(6) + "USŁUG", columns);
    else
        p.columns(columns);

    p.numberRows(1);
    p.tax(p.pick({{8, "Dostawa towarów oraz świadczenie usług, na terytorium kraju, zwolniona od podatku"},
                  {9, "Dostawa towarów oraz świadczenie usług, na terytorium kraju, zwolnione od podatku"}}),
          "S_zw");
    p.tax(p.pick({{9, "Dostawa towarów oraz świadczenie usług, poza terytorium kraju"},
                  {12, "Dostawa towarów oraz świadczenie usług poza terytorium kraju"}}),
          "S_eksp_usl");
    p.sub("w tym świadczenie usług, o których mowa w art.100 ust.1 pkt 4 ustawy", "s_WewExpUsl");
    p.tax(p.pick({{8, "Dostawa towarów oraz świadczenie usług, na terytorium kraju, opodatkowana stawką 0%"},
                  {9, "Dostawa towarów oraz świadczenie usług, na terytorium kraju, opodatkowane stawką 0%"}}),
          "S_0");
    p.sub("w tym dostawa towarów, o której mowa w art.129 ustawy", "S_0p");
    const auto taxed = [&p](const Html &before2011, const Html &since2011) {
        return p.pick(
            {{8,
              Html("Dostawa towarów oraz świadczenie usług, na terytorium kraju, opodatkowane stawką ") + before2011},
             {12,
              Html("Dostawa towarów oraz świadczenie usług, na terytorium kraju, opodatkowane stawką odpowiednio ")
                  + since2011},
             {13,
              Html("Dostawa towarów oraz świadczenie usług na terytorium kraju, opodatkowane stawką ") + since2011}});
    };
    p.tax(taxed("3%", "3% albo 5%"), "S_3", "Vs_3");
    p.tax(taxed("7%", "7% albo 8%"), "S_7", "Vs_7");
    p.tax(taxed("22%", "22% albo 23%"), "S_22", "Vs_22");
    p.tax("Wewnątrzwspólnotowa dostawa towarów", "S_wdt");
    p.tax(p.pick({{8, "Export towarów"}, {9, "Eksport towarów"}}), "S_eksp");
    if (inGroups)
        p.group("C.2 TRANSAKCJE POZOSTAŁE");
    p.tax("Wewnątrzwspólnotowe nabycie towarów", "S_wnt", "Vs_wnt");
    p.tax(p.pick({{10, "Import towarów, podlegający rozliczeniu zgodnie z art.33a ustawy"},
                  {13, "Import towarów podlegający rozliczeniu zgodnie z art.33a ustawy"}}),
          "S_ImpTow", "Vs_ImpTow");
    p.tax("Import usług", "S_imp", "Vs_imp");
    p.sub("w tym nabycie od podatników podatku od wartości dodanej usług, do których stosuje się art.28b ustawy",
          "s_impUsl28b", "vs_ImpUsl28b");
    const Html services =
        "Dostawa towarów oraz świadczenie usług, dla których podatnikiem jest nabywca (poz.{Vs_nab} wypełnia ";
    p.tax(p.pick({{8, "Dostawa towarów, dla której podatnikiem jest nabywca"},
                  {11, "Dostawa towarów, dla której podatnikiem jest nabywca<BR>(wypełnia nabywca towarów)"},
                  {12, services + (isD(p) ? Html("nabywca)") : Html("tylko nabywca)"))}}),
          "S_nab", "Vs_nab");
    if (inGroups)
        p.group("C.3 ROZLICZENIE PODATKU NALEŻNEGO", {"Podatek należny w zł"});
    p.tax("Kwota podatku należnego od towarów i usług objętych spisem z natury, o którym mowa w art.14 ust.5 ustawy",
          nullptr, "Vs_spis");
}

void vat7TransportTax(FormPage &p, const Declaration &)
{
    p.numberRows(p.edition() == 8 ? 12 : p.edition() == 9 ? 13 : 14);
    p.tax(
        Html("Kwota podatku należnego od wewnątrzwspólnotowego nabycia środków transportu, wykazanego w poz.{Vs_wnt}, ")
            + p.pick({{8, "zapłacona przed dniem założenia deklaracji"},
                      {9, "podlegająca wpłacie w terminie, o którym mowa w art. 103 ust.4 ustawy"},
                      {10, "podlegająca wpłacie w terminie, o którym mowa w art.103 ust.3, w związku z ust.4 ustawy"}}),
        nullptr, "Vs_sam");
}

void vat7OutputTotals(FormPage &p, const Declaration &)
{
    switch (p.edition()) {
    case 8:
        p.heavy("LTRB").result("Razem podatek należny",
                               "Od sumy kwot z poz.{Vs_3}, {Vs_7}, {Vs_22}, {Vs_wnt}, {Vs_imp}, {Vs_nab}, i {Vs_spis} "
                               "należy odjąć kwotę z poz.{Vs_sam}.",
                               "Vs_razem");
        break;
    case 9:
        p.heavy("LTRB").result(
            "Razem",
            "Podstawa opodatkowania - suma kwot z poz.{S_zw}, {S_eksp_usl}, {S_0}, {S_3}, {S_7}, {S_22}, {S_wdt}, "
            "{S_eksp}, {S_wnt}, {S_imp} i {S_nab}.<BR>"
            "Podatek należny - suma kwot z poz.{Vs_3}, {Vs_7}, {Vs_22}, {Vs_wnt}, {Vs_imp}, {Vs_nab}, {Vs_spis} "
            "pomniejszona o kwotę z pozycji {Vs_sam}.",
            "Vs_razem", "S_razem");
        break;
    default:
        p.total("<B>Razem:</B> ( <B>Poz.{S_razem}=</B>suma kwot z poz.{S_zw}, {S_eksp_usl}, {S_0}, {S_3}, {S_7}, "
                "{S_22}, {S_wdt}, "
                "{S_eksp}, {S_wnt}, {S_ImpTow}, {S_imp} i {S_nab}; <B>Poz.{Vs_razem}=</B> suma kwot z poz.{Vs_3}, "
                "{Vs_7}, {Vs_22}, "
                "{Vs_wnt}, {Vs_ImpTow}, {Vs_imp}, {Vs_nab}, {Vs_spis} pomniejszona o kwotę z pozycji {Vs_sam})",
                "S_razem", "Vs_razem");
    }
}

void vat7CarriedTax(FormPage &p, const Declaration &)
{
    p.section("D. ROZLICZENIE PODATKU NALICZONEGO");
    p.group("D.1 PRZENIESIENIA", {"Podatek do odliczenia w zł"});
    p.result("Kwota nadwyżki z poprzedniej deklaracji",
             "Kwota z poz.\"Kwota do przeniesienia na następny okres rozliczeniowy\" z poprzedniej deklaracji lub "
             "wynikająca z decyzji.",
             "Vz_poprz");
    p.amount("Kwota podatku naliczonego wynikającego ze spisu z natury, o którym mowa w art.113 ust.5 ustawy",
             "Vz_spis");
}

void vat7InputTax(FormPage &p, const Declaration &)
{
    p.group("D.2 NABYCIE TOWARÓW I USŁUG ORAZ PODATEK NALICZONY Z UWZGLĘDNIENIEM KOREKT",
            {"Wartość netto w zł", "Podatek naliczony w zł"});
    p.numberRows(p.edition() == 8 ? 1 : 0);
    p.tax("Nabycie towarów i usług zaliczanych u podatnika do środków trwałych", "Z_st", "Vz_st");
    p.tax("Nabycie towarów i usług pozostałych", "Z_pz", "Vz_pz");

    p.group("D.3 PODATEK NALICZONY - DO ODLICZENIA (w zł)");
    p.amount("Korekta podatku naliczonego od nabycia środków trwałych", "Vz_kor_st");
    p.amount("Korekta podatku naliczonego od pozostałych nabyć", "Vz_kor_pz");
    p.heavy().result("Razem kwota podatku naliczonego do odliczenia",
                     Html("Należy wpisać sumę kwot z poz.{Vz_poprz}, {Vz_spis}, {Vz_st}, {Vz_pz}, {Vz_kor_st}")
                         + p.pick({{8, ", i {Vz_kor_pz}"}, {10, " i {Vz_kor_pz}"}, {11, " i {Vz_kor_pz}."}}),
                     "Vz_razem");
}

namespace {

/// What VAT-7D adds: the advances of the quarter, and what becomes of an overpayment.
void vat7Advances(FormPage &p)
{
    p.amount("Suma zaliczek na podatek wpłaconych w kwartale, którego deklaracja dotyczy", "V7d_Zaliczka");
    p.amount(
        "Kwota nadpłaty wynikająca z rozliczenia za poprzedni kwartał, w takiej części, w jakiej została zaliczona "
        "na poczet zaliczek w kwartale, którego deklaracja dotyczy.",
        "V7d_nadplata_poprzednia");
    p.heavy().result(
        "DO ZAPŁATY<SUP>***)</SUP> - Różnica pomiędzy należnym zobowiązaniem podatkowym podlegającym wpłacie do urzędu",
        "skarbowego a sumą zaliczek wpłaconych<BR>Od kwoty z poz.{V_do_zaplaty} należy odjąć sumę kwot z "
        "poz.{V7d_Zaliczka} i {V7d_nadplata_poprzednia}. Jeżeli różnica jest liczbą ujemną, należy wpisać 0.",
        "V7d_do_zaplaty");
    p.heavy("LR").result("NADPŁATA - Różnica pomiędzy sumą zaliczek wpłaconych a należnym zobowiązaniem podatkowym",
                         "podlegającym wpłacie do urzędu skarbowego<BR>Od sumy kwot z poz.{V7d_Zaliczka} i "
                         "{V7d_nadplata_poprzednia} należy odjąć kwotę z poz.{V_do_zaplaty}. Jeżeli różnica jest "
                         "liczbą ujemną, należy wpisać 0.",
                         "V7d_nadplata");
    p.row({{.to = 53,
            .look = {.css = "stylLT", .bg = CellBgLight},
            .content = div("Naglowek", "Zaliczenie nadpłaty na poczet przyszłych zobowiązań podatkowych:")},
           {.to = 76,
            .look = {.css = "stylLT", .bg = CellBgWhite},
            .content = div("Naglowek", p.numbered("nadzp", {}))
                + Html("<DIV class=\"Naglowek\" style=\"text-align:center;\">") + p.yesNo("nadzp", 5) + "</DIV>"},
           p.amountBox(100, "NADZP-Kwota", "stylLTR")});
}

} // namespace

void vat7Settlement(FormPage &p, const Declaration &)
{
    const bool advances = isD(p);
    p.section("E. OBLICZENIE WYSOKOŚCI ZOBOWIĄZANIA PODATKOWEGO LUB KWOTY ZWROTU (w zł)");
    // The 8th edition names a wrong box here: 37 for 38.
    p.amount("Kwota wydatkowana na zakup kas rejestrujących, do odliczenia w danym okresie rozliczeniowym",
             Html("Kwota wykazana w poz.{V_kf_do_odlicz} nie może być wyższa od różnicy kwot z poz.")
                 + p.pick({{8, "37"}, {9, "{Vs_razem}"}})
                 + " i {Vz_razem}.<BR>Jeżeli różnica kwot pomiędzy poz.{Vs_razem} i {Vz_razem} jest mniejsza lub równa "
                   "0, wówczas należy wpisać 0.",
             "V_kf_do_odlicz");
    p.amount("Kwota podatku objęta zaniechaniem poboru",
             "Kwota ta nie może byc wyższa niż różnica pomiędzy kwotą z poz.{Vs_razem} a sumą kwot z poz.{Vz_razem} i "
             "{V_kf_do_odlicz}. "
             "Jeżeli różnica kwot pomiędzy poz.{Vs_razem} i {Vz_razem} pomniejszona o kwotę z poz.{V_kf_do_odlicz} "
             "jest mniejsza od 0, "
             "wówczas należy wpisać 0.",
             "V_zaniech");

    const Html toPay = Html("Jeżeli różnica kwot ") + p.pick({{8, "między"}, {10, "pomiędzy"}})
        + " poz.{Vs_razem} i {Vz_razem} jest większa od 0, wówczas poz.{V_do_zaplaty}=poz.{Vs_razem} - "
        + p.pick({{8, "poz.{V_zaniech}"},
                  {9, "poz.{Vz_razem} - poz{V_kf_do_odlicz} - poz.{V_zaniech}"},
                  {10, "poz.{Vz_razem} - poz.{V_kf_do_odlicz} - poz.{V_zaniech}"}})
        + ", w przeciwnym wypadku należy wpisać 0.";
    if (advances) {
        p.amount("Należne zobowiązanie podatkowe podlegające wpłacie do urzędu skarbowego", toPay, "V_do_zaplaty");
        vat7Advances(p);
    } else {
        p.heavy("LTRB").result(p.pick({{8, "Kwota podatku podlegająca wpłacie do urzędu skarbowego ***)"},
                                       {10, "Kwota podatku podlegającego wpłacie do urzędu skarbowego ***)"}}),
                               toPay, "V_do_zaplaty");
    }

    p.amount("Kwota wydatkowana na zakup kas rejestrujących, przysługująca do zwrotu w danym okresie rozliczeniowym",
             "V_kf_do_zwrotu");
    p.amount("Nadwyżka podatku naliczonego nad należnym",
             Html("Jeżeli różnica kwot ") + p.pick({{8, "z"}, {10, "pomiędzy"}})
                 + " poz.{Vz_razem} i {Vs_razem} jest większa lub równa 0"
                 + (advances && p.edition() > 10 ? Html(",") : Html())
                 + " wówczas poz.{V_nadwyzka}=poz.{Vz_razem} - poz.{Vs_razem} + poz.{V_kf_do_zwrotu}, w przeciwnym "
                   "wypadku należy wpisać 0.",
             "V_nadwyzka");
    p.indent().heavy("LTRB").result("Kwota do zwrotu na rachunek bankowy wskazany przez podatnika", {}, "V_do_zwrotu");
    if (p.edition() == 8)
        p.parts("w tym: Kwota do zwrotu w terminie 180 dni", {{"V_do_zwr180", {}}});
    else
        p.parts(p.pick({{9, "wy tym kwota do zwrotu"}, {10, "w tym kwota do zwrotu"}}),
                {{"V_do_zwr25", "w terminie 25 dni"},
                 {"V_do_zwr60", "w terminie 60 dni"},
                 {"V_do_zwr180", "w terminie 180 dni"}});
    p.indent().result("Kwota do przeniesienia na następny okres rozliczeniowy",
                      "Od kwoty z poz.{V_nadwyzka} należy odjąć kwotę z poz.{V_do_zwrotu}.", "V_do_przen");
}

void vat7Activities(FormPage &p, const Declaration &)
{
    p.section("F. INFORMACJE DODATKOWE");
    if (p.edition() == 8) {
        p.boxes(
            {{"activities",
              "Podatnik wykonał w okresie rozliczeniowym czynności, o których mowa w (zaznaczyć właściwy kwadrat):", 0,
              p.tick("Czyn1", "1. art.86 ust.8 pkt 1 ustawy") + blanks(3) + p.tick("Czyn2", "2. art.119 ustawy")
                  + blanks(7) + p.tick("Czyn3", "3. art.120 ust.4 ustawy") + blanks(5)
                  + p.tick("Czyn4", "4. art.122 ustawy") + blanks(3) + p.tick("Czyn5", "5. art.136 ustawy")}});
        p.showGrosze(true);
        p.amount("Kwota podatku naliczonego od paliw silnikowych, oleju napędowego oraz gazu, która nie podlega "
                 "odliczeniu od podatku "
                 "należnego zgodnie z art.88 ust.1 pkt 3 ustawy",
                 "Vi_paliwo");
        p.amount("Kwota podatku VAT zapłaconego przy nabyciu, imporcie, najmie, dzierżawie, lub leasingu, pojazdów "
                 "samochodowych, "
                 "która nie stanowi podatku naliczonego",
                 "Vi_leasing");
        return;
    }
    const Html question = Html("Podatnik ") + p.pick({{9, "wykonał"}, {10, "wykonywał"}})
        + " w okresie rozliczeniowym czynności, o których mowa w (zaznaczyć właściwe kwadraty):";
    const bool beside = p.edition() == 13 || (p.edition() == 14 && isD(p));
    if (!beside)
        p.text(question);
    p.ticks({{"Czyn1", isD(p) ? Html("1. art.86 ust.8 pkt 1 ustawy") : Html("art.86 ust.8 pkt 1 ustawy")},
             {"Czyn2", "art.119 ustawy"},
             {"Czyn3", "art.120 ust.4 lub 5 ustawy"},
             {"Czyn4", "art.122 ustawy"},
             {"Czyn5", "art.136 ustawy"}},
            beside ? question : Html());
    p.boxes(
        {{"ZwiekszenieVatDebt",
          "Podatnik w okresie rozliczeniowym dokonał zwiększenia podatku naliczonego na podstawie art.89b ust.4 ustawy "
          "(zaznaczyć właściwy kwadrat):",
          0, p.yesNo("ZwiekszenieVatDebt")}});
}

void vat7Attachments(FormPage &p, const Declaration &)
{
    const Html attached = "Do niniejszej deklaracji dołączono (zaznaczyć właściwy kwadrat):";
    const bool oneLine = isD(p) && p.edition() == 14;
    p.section("G. INFORMACJA O ZAŁĄCZNIKACH", oneLine ? attached : Html());
    if (!oneLine)
        p.text(attached);
    p.boxes({{"Zwrot", "Wniosek o zwrot podatku", 0, p.yesNo("Zwrot")},
             {"Przyspiesz", "Wniosek o przyspieszenie terminu zwrotu podatku", 0, p.yesNo("Przyspiesz")},
             {"nadzp2", "Wniosek o zaliczenie nadpłaty na poczet przyszłych zobowiązań podatkowych", 0,
              p.yesNo("nadzp2")}});
    p.boxes({{"vatzd", "Zawiadomienie o skorygowaniu podstawy opodatkowania oraz kwoty podatku należnego (VAT-ZD)", 0,
              p.yesNo("vatzd")},
             {"vatzdCount", "Jeżeli w poz.{vatzd} zaznaczono kwadrat nr 1, należy podać liczbę załączników VAT-ZD"}});
}

void vat7Notes(FormPage &p, const Declaration &)
{
    // The paragraphs stand in the size and with the words of each year's print.
    const bool small = p.edition() >= 12 && !(isD(p) && p.edition() < 14);
    const QString size = small ? "7px" : "xx-small";
    if (p.edition() >= 10)
        p.footnote(size,
                   Html("<SUP>1)</SUP>&nbsp;Zgodnie z art.81 ustawy Ordynacja podatkowa")
                       + (isD(p) && p.edition() > 10 ? Html() : Html(","))
                       + " podatnik może skorygować złożoną deklarację poprzez złożenie deklaracji korygującej wraz z "
                         "dołączonym pisemnym "
                         "uzasadnieniem przyczyn korekty.");
    p.footnoteHeading(p.edition() < 10 ? "x-small" : size,
                      p.pick({{8, "**) Pouczenie:"}, {9, "***) Pouczenie:"}, {12, "***) Pouczenie"}}));
    const bool wWypadku = isD(p) ? p.edition() == 10 : p.edition() >= 10 && p.edition() <= 12;
    p.footnote(size,
               Html(wWypadku ? Html("W wypadku") : Html("W przypadku"))
                   + " niewpłacenia w obowiązującym terminie kwoty z poz."
                   + (isD(p) ? Html("{V7d_do_zaplaty}") : Html("{V_do_zaplaty}")) + " lub "
                   + p.pick({{8, "wypłacenia"}, {10, "wpłacenia"}})
                   + " jej w niepełnej wysokości, niniejsza deklaracja stanowi podstawę do wystawienia tytułu "
                     "wykonawczego, zgodnie z przepisami "
                     "ustawy z dnia 17 czerwca 1966 r. o postępowaniu egzekucyjnym w administracji ("
                   + p.pick({{8, "Dz.U. z 2002 r. Nr 110, poz.968, z późn. zm."},
                             {10, "Dz.U. z 2005 r. Nr 229, poz. 1954, z późn. zm."},
                             {13, "Dz. U. z 2012 r. poz. 1015, z późn. zm."}})
                   + ").");
}

void vat7Statement(FormPage &p, const Declaration &)
{
    vatStatement(p, 'H');
}

void vat7OfficeNotes(FormPage &p, const Declaration &)
{
    // What the page has room for.
    const int height = isD(p) ? std::array{350, 600, 600, 600, 17}[size_t(p.edition() - 10)]
                              : std::array{19, 19, 19, 350, 17, 17, 60}[size_t(p.edition() - 8)];
    vatOfficeNotes(p, 'I', height);
}
