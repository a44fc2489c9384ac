#include "print/forms/pit/pit28.h"

#include <algorithm>

// What PIT-28 asks for on its first two pages: the taxpayer, the revenue by rate, what is taken off it and what is left
// to be taxed.

const std::array<Html, 6> lumpSumRates = {"3,0%", "5,5%", "8,5%", "10%", "17%", "20%"};

static bool hasDigits(const QString &number)
{
    return std::ranges::any_of(number, [](QChar c) { return c.isDigit(); });
}

Html taxpayerNumberLabel(const Declaration &print)
{
    const bool byNip = print.WithData() && hasDigits(print.taxpayer.nip),
               byPesel = print.WithData() && !byNip && hasDigits(print.taxpayer.pesel);
    const auto struck = [](const Html &text, bool strike) {
        return strike ? Html("<STRIKE>") + text + "</STRIKE>" : text;
    };
    return struck("Identyfikator podatkowy NIP", byPesel) + " / " + struck("numer PESEL", byNip)
        + " <SUP>(niepotrzebne skreślić)</SUP> podatnika";
}

QString taxpayerNumber(const Taxpayer &taxpayer)
{
    return hasDigits(taxpayer.nip) ? taxpayer.nip : taxpayer.pesel;
}

std::vector<GridTitle> rateTitles(const Html &mark)
{
    std::vector<GridTitle> titles;
    for (const Html &rate : lumpSumRates)
        titles.emplace_back(rate + mark);
    return titles;
}

Html pit28Unit(const FormPage &p)
{
    return zlotyAndGrosze(p.edition() < 14 ? 7 : 4);
}

static void head(FormPage &p, const Declaration &print)
{
    const bool either = p.edition() >= 16; // before, only the NIP was asked for
    p.headBoxes({{"NIP", either ? taxpayerNumberLabel(print) : Html("Numer Identyfikacji Podatkowej podatnika"),
                  either ? 60 : 50},
                 {.name = "REF_ID",
                  .label = p.pick({{12, "Numer dokumentu"}, {16, "Nr dokumentu"}}),
                  .to = 80,
                  .bg = CellBgNormal},
                 {.name = "status", .label = "Status", .bg = CellBgNormal}},
                either ? "100%" : "80%");
    p.page().line(div("NagGlowP", "PIT-28"));
    const Html comma = p.pick({{12, {}}, {17, ","}});
    p.page().line(Html("<DIV class=\"NagGlowB\" style=\"margin-left:8%;\">ZEZNANIE O WYSOKOŚCI UZYSKANEGO PRZYCHODU")
                  + comma + "</DIV>");
    p.page().line("<DIV class=\"NagGlowB\" style=\"margin-left:5%;\">WYSOKOŚCI DOKONANYCH ODLICZEŃ I NALEŻNEGO "
                  "RYCZAŁTU</DIV>");
    p.headBoxes({{.name = "Rok", .label = "Rok", .css = "WartoscL"}}, "84%",
                FormCell{.to = 76,
                         .look = {.css = "stylP", .align = "right"},
                         .content = div("NagGlowB", "OD PRZYCHODÓW EWIDENCJONOWANYCH ZA ROK")});
    const Html office = p.edition() == 12
        ? Html("Urząd skarbowy ") + pit28Note(p, "correction") + " według miejsca zamieszkania podatnika."
        : Html("Urząd, o którym mowa w art.21 ust.2 ustawy") + p.pick({{13, {}}, {17, ","}})
            + " według miejsca zamieszkania podatnika, zwany dalej \"urzędem\".";
    p.legal({{"Podstawa prawna:",
              "Art.21 ust.2 pkt 2 ustawy z dnia 20 listopada 1998 r. o zryczałtowanym podatku dochodowym od niektórych "
              "przychodów osiąganych przez osoby fizyczne (Dz.U. Nr 144, poz.930, z późn. zm.), zwanej dalej "
              "\"ustawą\"."},
             {"Składający:",
              "Osoba fizyczna osiągająca przychody objęte ryczałtem od przychodów ewidencjonowanych, zwana dalej "
              "\"podatnikiem\"."},
             {"Termin składania:", "Do dnia 31 stycznia roku następującego po roku podatkowym."},
             {"Miejsce składania:", office}},
            CellBgNormal);
}

void pit28Taxpayer(FormPage &p, const Declaration &print)
{
    head(p, print);
    p.section("A. MIEJSCE SKŁADANIA ZEZNANIA");
    p.boxes(
        {{"office", "Urząd, do którego adresowane jest zeznanie", 60},
         {"purpose", Html("Cel złożenia formularza (zaznaczyć właściwy kwadrat)") + p.pick({{13, {}}, {17, ":"}}), 0,
          p.choice("purpose", {"1. złożenie zeznania", Html("2. korekta zeznania ") + pit28Note(p, "correction")},
                   10)}});

    p.section(p.pick({{12, "B. DANE IDENTYFIKACYJNE I ADRES ZAMIESZKANIA PODATNIKA"},
                      {16, "B. DANE IDENTYFIKACYJNE I AKTUALNY ADRES ZAMIESZKANIA PODATNIKA"}}));
    const FormBox surname = {"surname", "Nazwisko"}, firstName = {"firstName", "Pierwsze imię"},
                  born = {"born", "Data urodzenia (dzień - miesiąc - rok)"};
    if (p.edition() >= 16) {
        p.boxes({surname, firstName, born});
    } else if (p.has("pesel")) {
        p.boxes({surname, firstName});
        p.boxes({born, {"pesel", "PESEL"}});
    } else {
        p.boxes({surname});
        p.boxes({firstName, born});
    }
    p.address();
}

void pit28Revenue(FormPage &p)
{
    p.section("C. PRZYCHODY PODATNIKA OBJĘTE RYCZAŁTEM");
    p.grid({19, 30, 41, 52, 63, 74, 85, 100});
    p.titles({{"Przychody:", 1, 3}, {"według stawki:", 6}, {"<B>Ogółem<BR>przychody</B>", 1, 2}});
    p.titles(rateTitles(pit28Note(p, "rates")));
    p.units({pit28Unit(p)});

    constexpr int height = 48;
    p.height(height).gridRow("1. Z działalności prowadzonej na własne nazwisko", "D_p*6 D_razem");
    p.height(height).gridRow(
        "2. Z działalności prowadzonej w formie spółki (ek) osób fizycznych, w której (ych) podatnik jest wspólnikiem",
        "S_p*6 S_razem");
    p.height(height).gridRow("3. Z najmu, podnajmu, dzierżawy, poddzierżawy lub innych umów o podobnym charakterze",
                             "- - N_p3 - - N_p6 N_razem");
    p.height(height).heavy("TR").gridRow("4. RAZEM<BR>Suma kwot z wierszy od 1 do 3.", "R_p*6 R_razem");
    p.height(height).heavy("TR").gridRow("5. Określone przez organ podatkowy na podstawie art.17 ustawy",
                                         "A_p*6 A_razem");
    const auto share = [&](const char *of, const char *boxes) {
        p.height(height).after(" %").gridRow(
            Html("Udział procentowy kwot z poz. od ") + Html::markup(of)
                + ", w sumie kwot z poz.{R_razem} i {A_razem}<BR>(należy podać z dokładnością do "
                  "dwóch miejsc po przecinku)",
            boxes);
    };
    p.gridAside("<DIV style=\"font-size:x-large;\">100%</DIV>", 2);
    share("{R_p1} do {R_p6}", "UE_p*6");
    share("{A_p1} do {A_p6}", "UA_p*6");
}

void pit28Deductions(FormPage &p)
{
    const Html grosze = pit28Unit(p);
    p.section("D. ODLICZENIA OD PRZYCHODÓW");
    p.group(Html("D.1 ODLICZENIA OD PRZYCHODÓW NA PODSTAWIE ART. 11 USTAWY ") + pit28Note(p, "article11"));
    p.text("Suma odliczeń nie może przekroczyć sumy przychodów z poz.{R_razem} i {A_razem}.", grosze);
    p.result("Straty z lat ubiegłych", "Strata obliczona zgodnie z art.9 ust.3 i 3a ustawy o podatku dochodowym.",
             "O_straty");
    p.result(p.has("O_spoleczne_art26") ? Html("Składki na ubezpieczenia społeczne")
                                        : Html("Składki na ubezpieczenia społeczne ") + pit28Note(p, "social"),
             {}, "O_spoleczne");
    p.indent(2).result(Html("w tym składki, o których mowa w art.26 ust. 1 pkt 2a ustawy o podatku dochodowym w "
                            "związku z art.11 ustawy ")
                           + pit28Note(p, "social"),
                       {}, "O_spoleczne_art26");
    p.result("Odliczenia od przychodów - wykazane w części B załącznika PIT/O", {}, "O_odliczenia");
    p.result("Przychód po odliczeniach",
             "Od sumy kwot z poz.{R_razem} i {A_razem} należy odjąć sumę kwot z poz. {O_straty}, {O_spoleczne} i "
             "{O_odliczenia}.",
             "O_podliczenia");

    p.group("D.2 ODLICZENIA OD PRZYCHODÓW WYDATKÓW MIESZKANIOWYCH");
    p.text({}, grosze);
    p.result("Ulga odsetkowa - wykazana w części B.1 załącznika PIT/D",
             "Kwota odliczanych odsetek nie może być większa niż kwota z poz.{O_podliczenia}.", "O_odsetki");
    p.result("Przychód po odliczeniu odsetek", "Od kwoty z poz.{O_podliczenia} należy odjąć kwotę z poz.{O_odsetki}.",
             "O_podsetki");
    p.result("Odliczenia od przychodów wydatków mieszkaniowych - wykazane w części B.3. załącznika PIT/D", {},
             "O_mieszk");
    p.indent(2).result("Wydatki mieszkaniowe do odliczenia w roku podatkowym",
                       "Jeżeli kwota z poz.{O_mieszk} jest mniejsza od kwoty z poz.{O_podsetki}, należy wpisać kwotę z "
                       "poz.{O_mieszk}; w przeciwnym wypadku należy wpisać kwotę z poz.{O_podsetki}.",
                       "O_mieszk_rok");
    p.indent(4).result("Wydatki mieszkaniowe do odliczenia w latach następnych",
                       "Od kwoty z poz.{O_mieszk} należy odjąć kwotę z poz.{O_mieszk_rok}.", "O_mieszk_nast");

    p.group("D.3 ODLICZENIA OGÓŁEM W ROKU PODATKOWYM");
    p.result("Odliczenia ogółem",
             "Suma kwot z poz.{O_straty}, {O_spoleczne}, {O_odliczenia}, {O_odsetki} i {O_mieszk_rok}.", "O_ogolem");
}

/// The boxes of the six rates and of what the tax office found, one below the other, with one label beside them all.
/// "#" in a rate's comment is its number.
static void rateRows(FormPage &p, const Html &label, const Html &comment, const QString &family, const Html &article17)
{
    const auto box = [&](const QByteArray &name) { return p.amountBox(100, name, "stylLTR"); };
    const auto middle = [&](const Html &text) {
        FormCell cell = p.shaded(76, "stylLT", text);
        cell.look.align = "center";
        return cell;
    };
    for (int rate = 1; rate <= 6; ++rate) {
        const QString number = QString::number(rate);
        std::vector<FormCell> cells;
        if (rate == 1) {
            cells.push_back(p.shaded(20, "stylLT", div("Naglowek", label)));
            cells.back().look.rowspan = 7;
        }
        const Html text = Html::markup(QString(comment.text()).replace(u'#', number));
        cells.push_back(middle(Html("<DIV id=\"IdNagGlowB\">") + lumpSumRates[size_t(rate - 1)] + "</DIV>"
                               + div("NagKomentarz", p.fill(text))));
        cells.push_back(box((family + "_p" + number).toUtf8()));
        p.row(std::move(cells));
    }
    p.row({middle(div("Naglowek", article17)), box((family.left(1) + "A_razem").toUtf8())});
}

void pit28Base(FormPage &p)
{
    p.section("E. OBLICZENIE KWOT PRZYSŁUGUJĄCYCH ODLICZEŃ OD PRZYCHODÓW");
    p.text(p.edition() >= 15 ? Html("Kwoty przysługujących obliczeń od przychodów obliczone zgodnie z art.11 ust.3 "
                                    "ustawy.")
                             : Html(),
           pit28Unit(p));
    rateRows(p, "Kwota wydatków<BR>podlegająca<BR>odliczeniu<BR>od przychodów<BR>opodatkowanych<BR>stawką ryczałtu:",
             p.pick({{12, "Kwota z poz.{O_ogolem}, pomnożona przez udział z poz.{UE_p#}."},
                     {17, "Kwota z poz.{O_ogolem} pomnożona przez udział z poz.{UE_p#}."}})
                 + "<BR>Kwota wydatków podlegająca odliczeniu nie może przekroczyć kwoty przychodu z poz.{R_p#}.",
             "OR",
             Html("Kwota wydatków podlegająca odliczeniu od przychodów określonych przez organ<BR>podatkowy na "
                  "podstawie art.17 ustawy ")
                 + pit28Note(p, "deductions"));

    p.section("F. PODSTAWA OPODATKOWANIA",
              "(przychody po odliczeniach należy podać po zaokrągleniu do pełnych złotych; od przychodów "
              "opodatkowanych poszczególnymi stawkami należy odjąć przypadające na nie odliczenia z części E)",
              p.pick({{12, "zł"}, {14, {}}}));
    rateRows(p, "Kwota<BR>przychodów<BR>po odliczeniach,<BR>opodatkowanych<BR>stawką ryczałtu:",
             "Kwota z poz.{R_p#} minus kwota z poz.{OR_p#}.", "PR",
             Html("Kwota przychodów określonych przez organ podatkowy<BR>na podstawie art.17 ustawy - po odliczeniach ")
                 + pit28Note(p, "base"));
    p.result("Łączna kwota przychodów po odliczeniach", "Suma kwot z poz. od {PR_p1} do {PA_razem}.",
             "Podstawa_ogolem");
}
