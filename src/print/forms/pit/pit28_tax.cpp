#include "print/forms/pit/pit28.h"

// What PIT-28 asks for on its last two pages: the tax, what is taken off it, what is left to pay, the tax of each
// month, and what is attached.

/// "8,5% kwoty z poz.82", with the footnote of those that revenue from abroad falls under.
static std::vector<GridTitle> taxedAtRates(const FormPage &p, int first, int last)
{
    std::vector<GridTitle> titles;
    for (int rate = first; rate <= last; ++rate) {
        Html title = lumpSumRates[size_t(rate - 1)] + " kwoty z poz."
            + p.fill(Html::markup("{PR_p" + QString::number(rate) + '}'));
        if (rate == 3 || rate == 6)
            title += pit28Note(p, "foreign");
        titles.emplace_back(title);
    }
    return titles;
}

void pit28Tax(FormPage &p)
{
    const Html grosze = pit28Unit(p),
               found = Html("Ryczałt od przychodów określonych przez organ podatkowy na podstawie art.17 ustawy ")
        + pit28Note(p, "tax");
    p.section(p.pick({{12, "G. OBLICZENIA RYCZAŁTU"}, {13, "G. OBLICZENIE RYCZAŁTU"}})
              + " OD PRZYCHODÓW EWIDENCJONOWANYCH WEDŁUG POSZCZEGÓLNYCH STAWEK PROCENTOWYCH, ŁĄCZNA KWOTA RYCZAŁTU - "
                "PO ODLICZENIACH OD PRZYCHODÓW");
    p.result("Przychody, o których mowa w art.6 ust.1a ustawy osiągnięte za granicą, o które zwiększona jest podstawa "
             "obliczenia podatku do ustalenia stopy procentowej (przeliczone na złote)",
             {}, "Przychody_zagr");
    if (p.edition() <= 13) {
        p.grid({27, 51, 75, 100});
        p.titles(taxedAtRates(p, 1, 4));
        p.gridRow({}, "RR_p*4");
        p.grid({27, 51, 100});
        std::vector<GridTitle> titles = taxedAtRates(p, 5, 6);
        titles.emplace_back(found);
        p.titles(titles);
        p.gridRow({}, "RR_p5 RR_p6 RA_razem");
    } else {
        p.grid({19, 35, 51, 67, 83, 100});
        p.titles(taxedAtRates(p, 1, 6));
        p.gridRow({}, "RR_p*6");
    }
    if (p.edition() == 14) {
        p.grid({51, 100});
        p.titles({found,
                  "Ryczałt od przychodów, o których mowa w art.6 ust.1a ustawy obliczony zgodnie z art.12 ust.1 pkt 3 "
                  "lit.a ustawy i art.27 ust.8 ustawy o podatku dochodowym w związku z art.12 ust.12 ustawy"});
        p.gridRow({}, "RA_razem Ryczalt_zagr");
    } else if (p.edition() >= 15) {
        p.result(found, {}, "RA_razem");
    }
    p.result("Ryczałt od przychodów ewidencjonowanych",
             p.pick({{12, "Suma kwot z poz. od {RR_p1} do {RA_razem}."},
                     {14, "Suma kwot z poz. od {RR_p1} do {Ryczalt_zagr}."},
                     {15, "Suma kwot z poz. od {RR_p1} do {RA_razem}."}}),
             "L_ryczalt");
    p.result(p.edition() == 12 ? Html("Doliczenia do ryczałtu ") + pit28Note(p, "additions")
                               : Html("Doliczenia do ryczałtu"),
             {}, "L_dolicz");
    p.result("Podatek zapłacony za granicą - zgodnie z art.27 ust.9 i 9a ustawy o podatku dochodowym w związku z "
             "art.12 ust.12 ustawy",
             {}, "Podatek_zagr");
    p.result("Ryczałt od przychodów ewidencjonowanych",
             p.pick({{12, "Suma kwot z poz.{L_ryczalt} i {L_dolicz}."},
                     {14, "Od sumy kwot z poz.{L_ryczalt} i {L_dolicz} należy odjąć kwotę z poz {Podatek_zagr}."}}),
             "L_dryczalt");

    p.section(Html("H. ODLICZENIA OD RYCZAŁTU ") + pit28Note(p, "relief"), {}, grosze);
    p.result(p.edition() == 13 ? Html("Składka na ubezpieczenie zdrowotne ") + pit28Note(p, "health")
                               : Html("Składka na ubezpieczenie zdrowotne"),
             "Odliczana kwota nie może przekroczyć kwoty ryczałtu z poz.{L_dryczalt}.", "L_zdrowotne");
    p.indent(2).result(Html("w tym składka, o której mowa w art.27b ust.1 pkt 2 ustawy o podatku dochodowym w związku "
                            "z art.13 ustawy ")
                           + pit28Note(p, "health"),
                       {}, "L_zdrowotne_art27");
    p.result("Odliczenia od ryczałtu - wykazane w części C załącznika PIT/O",
             "Odliczana kwota nie może przekroczyć kwoty ryczałtu z poz.{L_dryczalt} pomniejszonej o kwotę z "
             "poz.{L_zdrowotne}.",
             "L_odlicz");
    p.result(Html("Odliczenia od ryczałtu z tytułu ") + p.pick({{12, "podniesienia"}, {15, "poniesienia"}})
                 + " wydatków mieszkaniowych - wykazane w części C.2. załącznika PIT/D",
             {}, "L_mieszk");
    p.indent(2).result("Ulgi mieszkaniowe do odliczenia w roku podatkowym",
                       "Jeżeli kwota z poz.{L_mieszk} jest mniejsza od kwoty z poz.{L_dryczalt} pomniejszonej o kwoty "
                       "z poz.{L_zdrowotne} i {L_odlicz}, należy wpisać kwotę z poz.{L_mieszk};<BR>w przeciwnym "
                       "wypadku należy wpisać kwotę z poz.{L_dryczalt} pomniejszoną o kwoty z poz.{L_zdrowotne} i "
                       "{L_odlicz}",
                       "L_mieszk_rok");
    p.indent(4).result("Ulgi mieszkaniowe do odliczenia w latach następnych",
                       "Od kwoty z poz.{L_mieszk} należy odjąć kwotę z poz.{L_mieszk_rok}.", "L_mieszk_nast");
}

static void amountToPay(FormPage &p)
{
    const Html due = p.pick({{12, "{T_zryczalt} i {exemptAmount}"}, {13, "{T_ryczalt} i {exemptAmount}"}}),
               star = p.pick({{12, " *)"}, {17, {}}}), mark = pit28Note(p, "exempt");
    p.section(p.pick({{12, "K. OBLICZENIE KWOTY RYCZAŁTU OD PRZYCHODÓW EWIDENCJONOWANYCH,<BR>DO ZAPŁATY / NADPŁATA "},
                      {14, "K. OBLICZENIE KWOTY RYCZAŁTU OD PRZYCHODÓW EWIDENCJONOWANYCH, DO<BR>ZAPŁATY / NADPŁATA "}})
                  + mark,
              {}, p.pick({{12, zlotyAndGrosze()}, {14, {}}}));
    p.result("Kwota wpłaconego ryczałtu za miesiące od stycznia do listopada roku podatkowego lub za I, II i III "
             "kwartał roku podatkowego",
             {}, "paid");
    p.heavy("LTR").result(Html("KWOTA DO ZAPŁATY") + star,
                          Html("Od sumy kwot z poz.") + due
                              + " należy odjąć kwotę z poz.{paid}. Jeżeli różnica jest liczbą ujemną należy wpisać 0.",
                          "toPay");
    p.heavy("LRB").result("NADPŁATA",
                          Html("Od kwoty z poz.{paid} należy odjąć sumę kwot z poz.") + due
                              + ". Jeżeli różnica jest liczbą ujemną, należy wpisać 0.",
                          "overpaid");
}

void pit28Settlement(FormPage &p)
{
    p.section("I. OBLICZENIE NALEŻNEGO RYCZAŁTU OD PRZYCHODÓW EWIDENCJONOWANYCH", {},
              p.pick({{12, zlotyAndGrosze()}, {14, "zł"}}));
    p.result("Kwota należnego ryczałtu (po zaokrągleniu do pełnych złotych)",
             "Od kwoty z poz.{L_dryczalt} należy odjąć sumę kwot z poz.{L_zdrowotne}, {L_odlicz} i {L_mieszk_rok}.",
             "T_ryczalt");
    p.result(Html("Zmniejszenie ryczałtu z tytułu wpłaty na rzecz organizacji pożytku publicznego ")
                 + pit28Note(p, "donation"),
             {}, "T_zmniejsz");
    p.result("Należny ryczałt po zmniejszeniu", "Od kwoty z poz.{T_ryczalt} należy odjąć kwotę z poz.{T_zmniejsz}.",
             "T_zryczalt");
    FormCell year = p.amountBox(76, "exemptYear", "stylLT");
    year.label = p.numbered("exemptYear", Html("Rok ") + pit28Note(p, "exemptYear"));
    p.row({p.shaded(60, "stylLT",
                    div("Naglowek",
                        "20% należnego ryczałtu wykazanego w zeznaniu składanym za rok podatkowy objęty zwolnieniem, o "
                        "którym mowa w art.21 ust.6-13 ustawy")),
           year, p.amountBox(100, "exemptAmount", "stylLTR")});

    p.section("J. INFORMACJE O ZWOLNIENIU, O KTÓRYM MOWA W ART.21 UST.6-13 USTAWY");
    p.boxes({{"exempt",
              Html("Podatnik korzysta ze zwolnienia w roku podatkowym wykazanym ") + p.pick({{12, "z"}, {17, "w"}})
                  + " poz.{Rok} (zaznaczyć właściwy kwadrat):",
              0, p.choice("exempt", {"1. tak, od całości przychodów", "2. tak, od części przychodów", "3. nie"}, 30)}});
    amountToPay(p);
}

void pit28Months(FormPage &p)
{
    const Html rounded = "Kwota ryczałtu (po zaokrągleniu do pełnych złotych)";
    p.section(
        Html("L. KWOTY RYCZAŁTU OD PRZYCHODÓW EWIDENCJONOWANYCH, OBLICZONE I WYKAZANE PRZEZ PODATNIKA W EWIDENCJI "
             "PRZYCHODÓW W POSZCZEGÓLNYCH MIESIĄCACH (KWARTAŁACH), A TAKŻE OBLICZONE PRZEZ PODATNIKA, O KTÓRYM "
             "MOWA W ART.15 UST.3 USTAWY"),
        Html("(PO DOKONANYCH ODLICZENIACH) ") + pit28Note(p, "exempt") + pit28Note(p, "quarters")
            + p.pick({{12, " *)"}, {17, {}}}));
    p.group("L.1. OD STYCZNIA DO LISTOPADA (LUB ZA I, II i III KWARTAŁ)");
    p.grid({22, 35, 48, 61, 74, 87, 100});
    p.titles({"Miesiące", "I", "II", "III / I kwartał", "IV", "V", "VI / II kwartał"});
    p.gridRow(rounded, "I_*6");
    p.titles({"Miesiące", "VII", "VIII", "IX / III kwartał", "X", "XI", Html()});
    p.gridRow(rounded, "I_*7-11 -");
    p.result("Łączna kwota ryczałtu od stycznia do listopada (lub za I, II i III kwartał)",
             Html("Suma kwot z poz. od {I_1} do {I_11} lub ") + p.pick({{12, {}}, {16, "z "}})
                 + "poz.{I_3}, {I_6} i {I_9}.",
             "I_1_11");
    p.group("L.2 ZA GRUDZIEŃ (LUB ZA IV KWARTAŁ)");
    p.result(rounded, {}, "I_12");
}

static void donation(FormPage &p, const Html &letter)
{
    p.section(letter + ". WNIOSEK O PRZEKAZANIE 1% PODATKU NALEŻNEGO NA RZECZ ORGANIZACJI POŻYTKU PUBLICZNEGO (OPP)");
    p.text(p.pick(
        {{13, "Należy podać nazwę OPP, numer wpisu do Krajowego Rejestru Sądowego (KRS) oraz wysokość kwoty dla OPP."},
         {15,
          "Należy podać numer wpisu do Krajowego Rejestru Sądowego (Numer KRS) organizacji wybranej z wykazu oraz "
          "wysokość kwoty na jej rzecz."},
         {16,
          "Należy podać numer wpisu do Krajowego Rejestru Sądowego (Numer KRS) organizacji wybranej z wykazu "
          "prowadzonego przez Ministra Pracy i Polityki Społecznej oraz wysokość kwoty na jej rzecz."}}));
    p.boxes({{"NazwaOPP", "Nazwa OPP"}});
    p.boxes({{"NumerKRS", "Numer KRS", 40},
             {.name = "T_opp2007",
              .label = "Wnioskowana kwota<BR>Kwota z poz.{T_opp2007} nie może przekroczyć 1% kwoty z poz.{T_ryczalt}, "
                       "po zaokrągleniu do pełnych dziesiątek groszy w dół.",
              .css = "WartoscL"}});
}

static void information(FormPage &p)
{
    p.section(p.pick({{12, "N. DODATKOWE INFORMACJE"}, {14, "N. INFORMACJE UZUPEŁNIAJĄCE"}}));
    if (p.edition() <= 13) {
        p.height(41).boxes(
            {{"Informacje", "Inne informacje, np. ułatwiające kontakt z podatnikiem (telefon, e-mail)"}});
        return;
    }
    p.text("Podatnicy, którzy wypełnili część M, w poz.{Informacje_cel} mogą podać cel szczegółowy 1%, a zaznaczając "
           "kwadrat w poz.{Zgoda} wyrazić zgodę na przekazanie OPP swojego imienia, nazwiska i adresu wraz z "
           "informacją o kwocie z poz.{T_opp2007}. W poz.{Informacje} można podać dodatkowe informacje, np. "
           "ułatwiające kontakt z podatnikiem (telefon, e-mail).");
    const FormBox other = {"Informacje", {}};
    if (p.edition() == 14)
        p.boxes({other});
    p.boxes({{"Informacje_cel", p.pick({{14, {}}, {15, "Cel szczegółowy 1%"}, {17, "Cel szczególny 1%"}}), 80},
             {"Zgoda", "Wyrażam zgodę", 0, p.tick("Zgoda", {})}});
    if (p.edition() >= 15)
        p.boxes({other});
}

static void attachments(FormPage &p, const Html &letter)
{
    p.section(letter + ". INFORMACJA O ZAŁĄCZONYCH FORMULARZACH");
    p.text(Html("W poz. od {Il_pitO} do {Il_pit28B}") + p.pick({{12, {}}, {13, " i {report}"}})
           + " należy podać liczbę załączników. Poz.{Zal_pitD} i {Form_pitD} wypełniają podatnicy, którzy dołączyli "
             "załącznik PIT/D do innego zeznania niż niniejsze, a poz.{Nazwisko_pitD}, jeżeli w poz.{Zal_pitD} "
             "zaznaczono kwadrat nr 2.");
    std::vector<FormBox> counts;
    for (const auto &[box, form] : std::initializer_list<std::pair<const char *, Html>>{{"Il_pitO", "PIT/O"},
                                                                                        {"Il_pitD", "PIT/D"},
                                                                                        {"Il_pit2K", "PIT-2K"},
                                                                                        {"Il_nip1", "NIP-1"},
                                                                                        {"Il_nip3", "NIP-3"},
                                                                                        {"Il_pit28A", "PIT-28/A"},
                                                                                        {"Il_pit28B", "PIT-28/B"}})
        counts.push_back({.name = box, .label = form, .css = "WartoscL"});
    if (p.edition() == 12)
        counts[0].label += " " + pit28Note(p, "forms");
    p.boxes(counts);

    const Html mark = "<BR><SPAN style=\"font-size:85%;\">(zaznaczyć właściwy kwadrat):</SPAN>",
               comma = p.pick({{12, {}}, {17, ","}});
    p.boxes({{"Zal_pitD", Html("Załącznik PIT/D dołącza do swojego zeznania") + mark, 46,
              p.choice("Zal_pitD", {"1. podatnik", p.pick({{12, "2. malżonek"}, {14, "2. małżonek"}})}, 7)},
             {"Form_pitD", Html("Kod formularza") + comma + " do którego został dołączony załącznik PIT/D" + mark, 0,
              p.choice("Form_pitD", {"1. PIT-28", "2. PIT-36", "3. PIT-37"})}});
    p.boxes({{"Nazwisko_pitD",
              p.pick({{12,
                       "NIP, nazwisko i imię małżonka oraz urząd skarbowy, do którego został złożony załącznik "
                       "PIT/D"},
                      {16,
                       "Identyfikator podatkowy, nazwisko i imię małżonka oraz urząd, do którego został złożony "
                       "załącznik PIT/D"}})}});
    p.boxes({{"report", "Sprawozdanie o realizacji uznanej metody ustalania ceny transakcyjnej"}});
}

static void signature(FormPage &p, const Html &letter)
{
    const bool statement = p.edition() <= 16;
    p.section(letter + (statement ? Html(". OŚWIADCZENIE I") : Html(".")) + " PODPIS PODATNIKA"
              + p.pick({{12, {}}, {14, "/PEŁNOMOCNIKA"}}));
    if (statement)
        p.text("Oświadczam, że są mi znane przepisy Kodeksu karnego skarbowego o odpowiedzialności za podanie danych "
               "niezgodnych z rzeczywistością.");
    p.boxes({{"signature", "Podpis podatnika"}, {"agentSignature", "Imię i nazwisko oraz podpis pełnomocnika"}});
}

static void office(FormPage &p, const Html &letter)
{
    p.section(letter + ". ADNOTACJE URZĘDU" + p.pick({{12, " SKARBOWEGO"}, {14, {}}}));
    p.height(26).boxes({{.name = "notes", .label = "Uwagi urzędu", .bg = CellBgLight}});
    p.boxes({{.name = "receiver", .label = "Identyfikator przyjmującego formularz", .bg = CellBgLight},
             {.name = "receiverSignature", .label = "Podpis przyjmującego formularz", .bg = CellBgLight}});
}

void pit28Attachments(FormPage &p)
{
    const bool donationFirst = p.edition() >= 14;
    if (donationFirst)
        donation(p, "M");
    else
        attachments(p, "M");
    information(p);
    if (donationFirst)
        attachments(p, "O");
    else if (p.has("NazwaOPP"))
        donation(p, "O");
    signature(p, p.pick({{12, "O"}, {13, "P"}}));
    office(p, p.pick({{12, "P"}, {13, "R"}}));
}
