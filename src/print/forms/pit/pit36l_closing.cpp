#include "print/forms/pit/pit36l.h"
#include "print/forms/pit/pitb.h"

// The sections of PIT-36L after the amount to pay.

namespace {

FormCell white(int to, const char *lines, const Html &content)
{
    return {.to = to, .look = {.css = lines, .valign = "top", .bg = CellBgWhite}, .content = content};
}

FormCell valueCell(int to, const char *lines, const char *align, const Html &content)
{
    FormCell cell = white(to, lines, content);
    cell.look.align = align;
    cell.look.valign = "bottom";
    cell.look.height = "16";
    return cell;
}

FormCell amountCell(const FormPage &p, const char *box)
{
    return valueCell(100, "stylLR", "right",
                     Html("<DIV class=\"WartoscL\" id=\"IdCellVal\">") + p.value(box) + "</DIV>");
}

FormBox count(const char *box, const Html &label, int to = 0)
{
    return {.name = box, .label = label, .to = to, .css = "WartoscL"};
}

/// A section with its instruction: since 2012 beside the title, before in a row of its own.
void instructed(FormPage &p, const Html &title, const Html &instruction)
{
    if (p.edition() >= 8)
        return p.section(title, instruction);
    p.section(title);
    p.text(instruction);
}

constexpr char oath[] = "Oświadczam, że są mi znane przepisy Kodeksu karnego skarbowego o odpowiedzialności za podanie "
                        "danych niezgodnych z rzeczywistością.";

void officeBoxes(FormPage &p, int width)
{
    p.boxes({{.name = "receiver", .label = "Identyfikator przyjmującego formularz", .to = width, .bg = CellBgDark},
             {.name = "receiverSignature", .label = "Podpis przyjmującego formularz", .bg = CellBgDark}});
}

} // namespace

void pit36lOtherIncome(FormPage &p)
{
    FormCell heading =
        p.shaded(68, "stylLT",
                 div("NaglowekG",
                     "<B>N. INFORMACJA O DOCHODACH (PRZYCHODACH) WYKAZYWANYCH NA PODSTAWIE ART.45 UST.3c USTAWY</B>"));
    heading.look.rowspan = 2;
    p.heavyLine();
    p.fullRow(
        {heading, white(100, "stylLTR", div("Naglowek", p.numbered("art45Income", "Kwota dochodów (przychodów)")))});
    p.fullRow({amountCell(p, "art45Income")});
}

void pit36lDonation(FormPage &p)
{
    const Html letter = p.pick({{4, "O."}, {5, "N."}, {8, "O."}});
    instructed(p, letter + " WNIOSEK O PRZEKAZANIE 1% PODATKU NALEŻNEGO NA RZECZ ORGANIZACJI POŻYTKU PUBLICZNEGO (OPP)",
               p.pick({{4, "Należy podać nazwę OPP oraz numer wpisu do Krajowego Rejestru Sądowego (KRS)."},
                       {5,
                        "Należy podać nazwę OPP, numer wpisu do Krajowego Rejestru Sądowego (KRS) oraz wysokość kwoty "
                        "dla OPP."},
                       {6,
                        "Należy podać numer wpisu do Krajowego Rejestru Sądowego (KRS) organizacji wybranej z wykazu "
                        "oraz wysokość kwoty na jej rzecz."},
                       {7,
                        "Należy podać numer wpisu do Krajowego Rejestru Sądowego (KRS) organizacji wybranej z wykazu "
                        "prowadzonego przez Ministra Pracy i Polityki Społecznej oraz wysokość kwoty na jej rzecz."},
                       {8,
                        "Należy podać numer wpisu do Krajowego Rejestru Sądowego (Numer KRS) organizacji wybranej z "
                        "wykazu prowadzonego przez Ministra Pracy i Polityki Społecznej oraz wysokość kwoty na jej "
                        "rzecz."}}));
    p.boxes({{"NazwaOPP", "Nazwa OPP"}});
    p.row({white(35, "stylLT", div("Naglowek", p.numbered("NumerKRS", "Numer KRS"))),
           p.shaded(76, "stylLT", div("Naglowek", "Wnioskowana kwota")),
           white(100, "stylLTR", div("Naglowek", p.numbered("T_opp2007", {})))});
    p.row({valueCell(35, "stylL", "center", div("WartoscT", p.value("NumerKRS"))),
           p.shaded(76, "stylL",
                    div("NagKomentarz",
                        p.fill("Kwota z poz.{T_opp2007} nie może przekroczyć 1% kwoty z poz.{taxDue}, po zaokrągleniu "
                               "do pełnych dziesiątek groszy w dół."))),
           amountCell(p, "T_opp2007")});
}

void pit36lInformation(FormPage &p)
{
    p.section(p.pick({{5, "O."}, {8, "P."}}) + " INFORMACJE UZUPEŁNIAJĄCE");
    const Html since2010 = Html("Podatnicy, którzy wypełnili część ") + p.pick({{6, "N"}, {8, "O"}})
        + ", w poz.{Informacje_cel} mogą podać cel szczegółowy 1%, a zaznaczając kwadrat w poz.{Zgoda} wyrazić zgodę "
          "na "
          "przekazanie OPP swojego imienia, nazwiska i adresu wraz z informacją o kwocie z poz.{T_opp2007}. W "
          "poz.{Informacje} można podać dodatkowe informacje, np. ułatwiające kontakt z podatnikiem (telefon, e-mail).";
    p.text(p.pick({{5,
                    "W poz.{Informacje} można podać m.in. dane ułatwiające kontakt z podatnikiem, w "
                    "poz.{Informacje_cel} cel szczegółowy 1% oraz poprzez zaznaczenie kwadratu w poz.{Zgoda} wyrazić "
                    "zgodę na przekazanie OPP danych, o których mowa w art.45c ust.5 ustawy, tj. imienia, nazwiska, "
                    "adresu oraz wysokości kwoty z poz.{T_opp2007}."},
                   {6, since2010}}));
    if (p.edition() == 5)
        p.boxes({{"Informacje", {}}});
    p.boxes({{"Informacje_cel", p.pick({{5, {}}, {6, "Cel szczegółowy 1%"}}), 80},
             {"Zgoda", "Wyrażam zgodę", 0, p.tick("Zgoda", {})}});
    if (p.edition() > 5)
        p.boxes({{"Informacje", {}}});
}

void pit36lAttachments(FormPage &p)
{
    instructed(p, p.pick({{4, "N."}, {5, "P."}, {8, "R."}}) + " INFORMACJE O ZAŁĄCZNIKACH",
               p.pick({{4, "W poz.od "}, {5, "W poz."}}) + "{Il_pb}-{Il_sc} należy podać liczbę załączników.");
    if (p.has("Il_nip13"))
        p.boxes({count("Il_pb", "PIT/B"), count("Il_pz", "PIT/Z"), count("Il_pzg", "PIT/ZG"),
                 count("Il_nip13", "NIP-1 lub NIP-3")});
    else
        p.boxes({count("Il_pb", "PIT/B", 27), count("Il_pz", "PIT/Z", 60), count("Il_pzg", "PIT/ZG")});
    p.boxes({count("Il_sf", "Sprawozdanie finansowe", 46),
             count("Il_sc", "Sprawozdanie o realizacji uznanej metody ustalania ceny transakcyjnej")});
    if (p.edition() == 4)
        p.boxes({{"Informacje", "Inne informacje, w tym ułatwiające kontakt z podatnikiem"}});
}

void pit36lSignature(FormPage &p)
{
    p.section(p.pick({{4, "P. OŚWIADCZENIE I PODPIS"},
                      {5, "R. OŚWIADCZENIE I PODPIS"},
                      {8, "S. OŚWIADCZENIE I PODPIS"},
                      {9, "S. PODPIS"}})
              + " PODATNIKA / PEŁNOMOCNIKA");
    if (p.edition() < 9)
        p.text(oath);
    p.boxes({{"signature", "Podpis podatnika", 46}, {"agentSignature", "Imię i nazwisko oraz podpis pełnomocnika"}});
    p.section(p.pick({{4, "R."}, {5, "S."}, {8, "T."}}) + " ADNOTACJE URZĘDU");
    officeBoxes(p, 46);
}

void pit36lNotes(FormPage &p)
{
    p.closeTable();
    FormTable table;
    int number = 0;
    const auto note = [&](const Html &text) {
        table.row({{.to = 3,
                    .look = {.css = "stylP", .align = "right", .valign = "top"},
                    .content = Html("<DIV style=\"font-size:x-small;\"><SUP>") + ++number + ")</SUP></DIV>"},
                   {.look = {.css = "stylP"}, .content = div("LegendaMala", p.fill(text))}});
    };
    const Html act = "ustawy z dnia 29 sierpnia 1997 r. ";
    const Html correction = Html("Zgodnie z art.81 ") + act + "- Ordynacja podatkowa "
        + p.pick({{3, "(Dz.U. z 2005 r. Nr 8, poz.60 z późn.zm.)"}, {8, "(Dz.U. z 2012 r. poz.749, z późn. zm.),"}})
        + " podatnik może skorygować złożoną deklarację poprzez złożenie deklaracji korygującej wraz z dołączonym "
          "pisemnym uzasadnieniem przyczyn korekty.";
    const Html exempted =
        Html("Sposób obliczenia dochodu (straty) nie ma zastosowania do podatników, którzy zaznaczyli "
             "kwadrat w poz.{exemption} ")
        + p.pick({{2, "(wypeŁniają informacje"}, {4, "(wypełniają informacje"}, {8, "(wypełniają informację"}})
        + " PIT/Z).";
    if (p.edition() < 4)
        note(
            "Ilekroć jest mowa o urzędzie skarbowym - oznacza to urząd skarbowy, którym kieruje właściwy dla podatnika "
            "naczelnik urzędu skarbowego.");
    if (p.edition() > 2)
        note(correction);
    note(exempted);
    if (p.edition() == 2)
        note("Podany sposób zaokrąglenia dotyczy formularza składanego od dnia 1 stycznia 2006 r. Do dnia 31 grudnia "
             "2005 r. podatek zaokrągla się do pełnych dziesiątek groszy.");
    if (p.edition() >= 8)
        note(Html("Zgodnie z art.63 §1a ") + act
             + "– Ordynacja podatkowa (Dz.U. z 2012 r. poz.749, z późn. zm.), w przypadku zryczałtowanego podatku "
               "dochodowego, o którym mowa w art.30a ust.1 pkt 1-3 ustawy, kwotę należy zaokrąglić do pełnych groszy w "
               "górę.");
    if (p.edition() >= 4)
        note("W części M podatnicy nie wykazują należnych zaliczek uiszczanych w uproszczonej formie na podstawie "
             "art.44 ust.6b ustawy.");
    table.write(p.page());
}

void pit36lInstruction(FormPage &p)
{
    const Html order = "zeznanie stanowi podstawę do wystawienia tytułu wykonawczego, ",
               enforcement =
                   "zgodnie z przepisami ustawy z dnia 17 czerwca 1966 r. o postępowaniu egzekucyjnym w administracji ",
               act = p.pick({{2, "(Dz.U. z 2002 r. Nr 110, poz.968, z późn. zm.)"},
                             {3, "(Dz.U. z 2005 r. Nr 229, poz.1954, z późn. zm.)"},
                             {8, "(Dz.U. z 2012 r. poz.1015)"},
                             {9, "(Dz.U. z 2012 r. poz.1015, z późn.zm.)"},
                             {10, "(Dz.U. z 2014 r. poz.1619)"}});
    p.footnoteHeading("x-small", p.pick({{2, "*) Pouczenie"}, {4, "Pouczenie"}, {9, "Pouczenia"}}));
    if (p.edition() < 4) {
        p.footnote("xx-small",
                   Html("W przypadku niewpłacenia w obowiązującym terminie kwoty z poz.{toPay} i kwoty z "
                        "poz.{T_odsetki} lub wpłacenia ich w niepełnej wysokości niniejsze ")
                       + order + enforcement + act + ".");
        return;
    }
    const Html unpaid = p.pick({{4, "*) "}, {9, {}}})
        + "W przypadku niewpłacenia w obowiązujących terminach kwot z poz.{toPay}, {lumpSum1}-{interest12} lub "
          "wpłacenia ich w niepełnej wysokości niniejsze ";
    if (p.edition() < 10) {
        p.footnote("xx-small", unpaid + order + enforcement + act + ".");
        p.footnote("xx-small",
                   p.pick({{4, "**) "}, {9, {}}}) + "Niniejsze " + order + enforcement + act
                       + ", na odsetki od wykazanych i nieuiszczonych w obowiązujących terminach lub uiszczonych w "
                         "niepełnej wysokości kwot z poz.{advance1}-{advance12}.");
    } else {
        p.footnote("xx-small",
                   unpaid + order + "w tym również na odsetki od kwot wykazanych w poz.{advance1}-{advance12}, "
                       + enforcement + act + ".");
    }
    if (p.edition() >= 9)
        p.footnote("xx-small",
                   "Za podanie nieprawdy lub zatajenie prawdy i przez to narażenie podatku na uszczuplenie grozi "
                   "odpowiedzialność przewidziana w Kodeksie karnym skarbowym.");
}

// ---- The firms, until 2006

void pit36lFirms(FormPage &p)
{
    p.section("K. DOCHODY / STRATY Z POZAROLNICZEJ DZIAŁALNOŚCI GOSPODARCZEJ, ZWANEJ DALEJ \"DZIAŁALNOŚCIĄ "
              "GOSPODARCZĄ\"");
    p.text(
        "Jeżeli podatnik wykonuje różne rodzaje działalności lub wykonuje działalność w wielu miejscach i zgodnie z "
        "przepisami w sprawie prowadzenia podatkowej księgi przychodów i rozchodów (ksiąg rachunkowych), wszystkie "
        "operacje gospodarcze ujmuje w jednej księdze - wypełnia część K.1.; w przypadku prowadzenia większej liczby "
        "ksiąg należy wypełnić część K.2. lub załączniki PIT/B.");
    for (const char *n : {"1", "2"}) {
        p.group(Html("K.") + QString(n) + " DANE DOTYCZĄCE DZIAŁALNOŚCI GOSPODARCZEJ");
        pitbBusinessBoxes(p, n, "K");
    }
    p.section(
        "L. PRZYCHODY, KOSZTY I DOCHODY / STRATY W SPÓŁCE NIEBĘDĄCEJ OSOBĄ PRAWNĄ, W KTÓREJ PODATNIK JEST WSPÓLNIKIEM");
    pitbPartnershipBoxes(p, "1", "L");
    pitbPartnershipFigures(p, "1", "L");
    pitbPartnershipBoxes(p, "2", "L");
}

void pit36lMoreFirms(FormPage &p)
{
    pitbPartnershipFigures(p, "2", "L");
    pitbPartnershipBoxes(p, "3", "L");
    pitbPartnershipFigures(p, "3", "L");
    p.section(
        "M. ŁĄCZNY PRZYCHÓD, KOSZTY, DOCHÓD LUB STRATA PODATNIKA Z DZIAŁALNOŚCI GOSPODARCZEJ (w zł i "
        "gr)<SUP>4)</SUP>",
        "<BR>Kwoty wynikające z poz. od {revenue} do {loss} należy wpisać odpowiednio w części D, a jeżeli podatnik "
        "zaznaczył kwadrat w poz.{exemption} - w części C.1. informacji PIT/Z.");
    pitbTotalBoxes(p);
}

void pit36lFirstClosing(FormPage &p)
{
    p.section("N. INFORMACJE O ZAłĄCZNIKACH",
              Html("W poz.{pitbCount}-{statementCount} należy podać liczbę załączników.")
                  + p.pick({{2, {}},
                            {3,
                             " Poz.{pitzgForm} wypełnia podatnik, który załącznik(i) PIT/ZG dołączył do innego niż "
                             "składane zeznanie."}}));
    p.boxes({count("pitbCount", "PIT/B"), count("pitxCount", "PIT/X"), count("pitzCount", "PIT/Z"),
             count("pitzgCount", "PIT/ZG"), count("nipCount", "NIP-1 lub NIP-2"),
             count("statementCount", "Sprawozdanie finansowe")});
    p.boxes({{"pitzgForm", "Kod formularza, do którego dołączono załacznik(i) PIT/ZG (zaznaczyć właściwy kwadrat):", 0,
              p.choice("pitzgForm", {"1. PIT-36", "2. PIT-38"}, 14)}});
    p.height(40).boxes({{"otherInformation", "Inne informacje, w tym ułatwiające kontakt z podatnikiem"}});
    p.section("O. OŚWIADCZENIE I PODPIS PODATNIKA");
    p.text(oath);
    p.boxes({{"signature", "Podpis podatnika"}});
    p.section("P. ADNOTACJE URZĘDU SKARBOWEGO");
    p.height(40);
    officeBoxes(p, 46);
    p.footnote("xx-small",
               "<SUP>4)</SUP> W przypadku gdy podatnik składa załącznik/i PIT/B, w części M w poz.{revenue} i {costs} "
               "należy wpisać sumę odpowiednich kwot z części K i L oraz ze wszystkich składanych załączników.");
}
