/*
 * Writes the sections of the PIT-36L return, each function adding its rows to the FormPage it is
 * given. No tax is computed here: the functions lay out labels, printed rules and named boxes, and
 * the values come with the page, so the order of the calls is the order on paper. A name in braces
 * within a text, as in "poz.{tax}", refers to a box of the form, often one that another section
 * prints. Editions 9 and 10 share the code and part only where p.pick or p.edition() is asked.
 * pit36lNotes closes the page's table, so sections made of rows belong before it.
 */
#include "print/forms/pit36l.h"

#include "base/dates.h"

// The sections of PIT-36L(9) and PIT-36L(10), the annual return of those who pay 19% on their business income.

void pitYear(FormPage &p, const QString &width)
{
    // The heading is the lead cell of the same strip as the year's box: it reaches to 75 and the
    // box gets the rest. It is aligned right with a small margin, so it stands next to the box
    // whatever the width.
    const FormCell lead = {.to = 75,
                           .look = {.css = "stylP", .align = "right"},
                           .content =
                               "<DIV class=\"NaglowekPIT5\" style=\"margin-right:5px;\">W ROKU PODATKOWYM</DIV>"};
    // The width is that of the whole strip, not of the box: PIT-36L passes "65%" and PIT/B "55%",
    // and the split at 75 holds within it.
    p.headBoxes({{.name = "Rok", .label = "Rok", .css = "WartoscL"}}, width, lead);
}

void pit36lHead(FormPage &p)
{
    // The numbers are right edges, not widths: NIP reaches to 60, REF_ID goes on from there to 80,
    // so it is 20 wide, and status, which names no edge, takes what is left.
    p.headBoxes({{"NIP", "Identyfikator podatkowy NIP podatnika", 60},
                 {.name = "REF_ID", .label = "Nr dokumentu", .to = 80, .bg = CellBgNormal},
                 {.name = "status", .label = "Status", .bg = CellBgNormal}},
                "100%");
    p.page().line("<DIV class=\"NaglowekPIT5\" style=\"margin-left:7px;\">PIT-36L</DIV>");
    p.page().line("<DIV class=\"NaglowekPIT5\" style=\"text-align:center;\">ZEZNANIE O WYSOKOŚCI OSIĄGNIĘTEGO DOCHODU "
                  "(PONIESIONEJ STRATY)</DIV>");
    pitYear(p, "65%");
    p.page().line(
        "<DIV style=\"font-size:x-small;font-weight:bold;text-align:justify;\">Formularz jest przeznaczony dla "
        "podatników prowadzących pozarolniczą działalność "
        "gospodarczą lub działy specjalne produkcji rolnej opodatkowane na zasadach określonych w art. 30c ustawy z "
        "dnia 26 lipca 1991 r. o podatku "
        "dochodowym od osób fizycznych (Dz.U. z 2012 r. poz. 361, z późn. zm.), zwanej dalej \"ustawą\".</DIV>");
    p.legal({{"Podstawa prawna:", "Art.45 ust.1a pkt 2 ustawy."},
             {"Termin składania:", "Do dnia 30 kwietnia roku następującego po roku podatkowym."},
             {"Miejsce składania:", "Urząd, o którym mowa w art.45 ustawy, zwany dalej \"urzędem\"."}},
            CellBgNormal);
}

void pit36lTaxpayer(FormPage &p)
{
    p.section("A. MIEJSCE I CEL SKŁADANIA ZEZNANIA");
    // pitValues sets purpose to 0 for a first return and to 1 for a correction, which are the
    // places of the two texts counted from 0, so their order must stay. The mark 1) leads to the
    // note on corrections in pit36lNotes.
    p.boxes({{"office", "Urząd, do którego adresowane jest zeznanie", 62},
             {"purpose", "Cel złożenia formularza (zaznaczyć właściwy kwadrat):", 0,
              p.choice("purpose", {"1. złożenie zeznania", "2. korekta zeznania"}, 7) + "<SUP>1)</SUP>"}});
    p.section("B. DANE IDENTYFIKACYJNE");
    p.boxes({{"surname", "Nazwisko", 43},
             {"firstName", "Pierwsze imię", 71},
             {"born", "Data urodzenia (dzień - miesiąc - rok)"}});

    p.section("C. INFORMACJE DODATKOWE", "(należy zaznaczyć właściwe kwadraty):");
    // Makes one row of three cells: the number of the box, the square and the text. The first
    // statement takes the style classes with a T, for the line along the top, and the next one
    // does without, so both read as one block. The square is drawn unticked whatever the data, to
    // be marked by hand.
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
              "podatnik był obowiązany do sporządzania dokumentacji, o której mowa w art.25a ust.1 ustawy", true);
    statement("exemption",
              "podatnik korzystał w jednym z pięciu lat poprzedzających rok wykazany w poz.{Rok} ze zwolnienia na "
              "podstawie art.44 ust.7a ustawy i w roku "
              "podatkowym wykazanym w poz.{Rok} dokonuje doliczenia na podstawie art.44 ust.7f ustawy",
              false);
    // The condition is put to the reader as text. pitValues has no value for either box, so
    // exemptionYear is printed empty.
    p.text("Poz.{exemptionYear} wypełniają podatnicy, którzy zaznaczyli kwadrat w poz.{exemption}.");
    p.boxes({{"exemptionYear",
              "<B>Rok</B> (podać rok, w którym podatnik korzystał ze zwolnienia na podstawie art.44 ust.7a ustawy)"}});
}

void pit36lIncome(FormPage &p)
{
    const Html grosze = zlotyAndGrosze();
    p.section("D. DOCHODY / STRATY ZE ŹRÓDEŁ PRZYCHODÓW");
    // Six right edges make six columns. The titles and the units must each come to six as well,
    // and so must a row's label together with its five boxes.
    p.grid({23, 38, 54, 69, 85, 100});
    // The formulas call the columns by letter, the source being a, the revenue b and the costs c.
    // A column put in before the costs would make (b - c) point at the wrong amounts.
    p.titles({"Źródło przychodów", "Przychód", "Koszty uzyskania przychodów", "Dochód<SUP>2)</SUP><BR>(b - c)",
              "Strata<SUP>2)</SUP><BR>(c - b)", "Należna zaliczka"});
    // The first column holds words and has no unit. The advances are in zloty alone because
    // pitValues passes them through wholeZloty.
    p.units({{}, grosze, grosze, grosze, grosze, "zł"});
    p.letters();
    // Boxes with a capital first letter print what the declaration's row holds under that name.
    // Those in lower case have no column: pitValues fills advances itself and leaves the farm
    // boxes of the next row empty.
    p.gridRow("1. Pozarolnicza działalność gospodarcza", "D_przychod D_koszty D_dochod D_strata advances");
    p.gridRow("2. Działy specjalne produkcji rolnej", "farmRevenue farmCosts farmIncome farmLoss farmAdvances");
}

void pit36lDeductions(FormPage &p)
{
    p.section("E. ODLICZENIE STRAT, SKŁADEK NA UBEZPIECZENIA SPOŁECZNE I WPŁAT NA INDYWIDUALNE KONTO ZABEZPIECZENIA "
              "EMERYTALNEGO (IKZE)");
    // checkDeductions makes the same comparison before page 1 is written, with the terms that have
    // data: S_straty and O_spoleczne against D_dochod.
    p.text("Suma kwot z poz.{S_straty}, {O_spoleczne} i {retirementAccount} nie może przekroczyć sumy kwot z "
           "poz.{D_dochod} i {farmIncome}.",
           zlotyAndGrosze());
    // The row is built from cells because its label also holds the sources of the loss.
    // ZrodlaStraty comes through p.column, as text within the label; checkDeductions warns when
    // there is a loss but no source.
    p.row(
        {{.to = 76,
          .look = {.css = "stylLT", .bg = CellBgWhite},
          .content = div("Naglowek",
                         Html("Straty z lat ubiegłych (wymienić źródła):<BR><B>") + p.column("ZrodlaStraty") + "</B>")},
         p.amountBox(100, "S_straty", "stylLTR")});
    p.amount("Składki na ubezpieczenia społeczne", "O_spoleczne");
    // A part of the amount just above, hence the indent. The rule for O_dochod names O_spoleczne
    // and not this box, since taking off both would count the foreign contributions twice.
    p.indent(2).amount("w tym zagraniczne, o których mowa w art.26 ust.1 pkt 2a ustawy", "O_spoleczne_art26");
    p.result("Wpłaty na indywidualne konto zabezpieczenia emerytalnego (IKZE)", {}, "retirementAccount");
    // With D_dochod 50 000, S_straty 5 000, O_spoleczne 8 000 and the other boxes empty, the rule
    // gives 37 000. The sentence is for the reader; the amount in the box is the stored O_dochod.
    p.result("Dochód po odliczeniach",
             "Od sumy kwot z poz.{D_dochod} i {farmIncome} należy odjąć sumę kwot z poz.{S_straty}, {O_spoleczne} i "
             "{retirementAccount}.",
             "O_dochod");

    p.section("F. KWOTY ZWIĘKSZAJĄCE PODSTAWĘ OPODATKOWANIA / ZMNIEJSZAJĄCE STRATĘ", {}, zlotyAndGrosze());
    p.result("Utrata prawa do odliczeń z tytułu ulg inwestycyjnych lub utrata prawa do odliczeń związanych z nabyciem "
             "nowych technologii albo utrata prawa do zwolnienia na "
             "podstawie przepisów wykonawczych do ustawy z dnia 20 października 1994 r. o specjalnych strefach "
             "ekonomicznych (Dz.U. z 2007 r. Nr 42, poz.274, z późn. zm.) "
             "lub art.21 ust.5b - 5c ustawy",
             "Należy wpisać kwoty dokonanych odliczeń, do których utracono prawo.", "lostReliefs");
    // This amount goes on into taxableIncome in section G. The two below it touch only the losses
    // and never reach the tax.
    p.result("Kwoty wpływające na zwiększenie podstawy opodatkowania", {}, "P_zwiekszenie");
    p.result("Kwoty wpływające na zmniejszenie straty z pozarolniczej działalności gospodarczej", {}, "lossCut");
    p.result("Kwoty wpływające na zmniejszenie straty z działów specjalnych produkcji rolnej", {}, "farmLossCut");
    // pitValues copies D_strata here unchanged, which agrees with the form while lossCut is empty,
    // as pitValues leaves it. Code that starts to fill lossCut must lower this amount too.
    p.result("Strata z pozarolniczej działalności gospodarczej po zmniejszeniach", {}, "lossLeft");
    p.result("Strata z działów specjalnych produkcji rolnej po zmniejszeniach", {}, "farmLossLeft");
}

// One amount is passed down these sections: taxableIncome, its rounded form P_podstawa, 19% of
// that, tax after the additions and the foreign tax, Z_po_odlicz after the reliefs, and taxDue. By
// the printed rules a base of 37 000 gives a computed tax of 7 030; with 3 000 of L_zdrowotne and
// nothing else to take off, Z_po_odlicz and taxDue are 4 030.
void pit36lTax(FormPage &p)
{
    p.section("G. OBLICZENIE PODATKU", {}, zlotyAndGrosze());
    p.result("Dochód do opodatkowania", "Do kwoty z poz.{O_dochod} należy dodać kwotę z poz.{P_zwiekszenie}.",
             "taxableIncome");
    // In whole zloty, unlike the box it refers to. pitValues takes it from the stored P_podstawa
    // and does not round taxableIncome for it.
    p.result("Podstawa obliczenia podatku (po zaokrągleniu do pełnych złotych)",
             "Należy wpisać kwotę z poz.{taxableIncome}.", "P_podstawa");
    p.result("Obliczony podatek - zgodnie z art.30c ust.1 ustawy przy zastosowaniu stawki 19%",
             "Należy obliczyć podatek od podstawy z poz.{P_podstawa}.", "computedTax");
    p.result("Doliczenia do podatku", {}, "taxAdditions");
    p.result("Podatek zapłacony za granicą - zgodnie z art.30c ust.4 i 5 ustawy (przeliczony na złote)", {},
             "Podatek_zagr");
    // Foreign tax can bring the result down to 0 but not below: 7 030 less 8 000 is to be written
    // as 0. pitValues therefore keeps a zero in this box, while a zero computedTax is left out.
    p.result("Podatek",
             "Do kwoty z poz.{computedTax} należy dodać kwotę z poz.{taxAdditions} i odjąć kwotę z poz.{Podatek_zagr}. "
             "Jeżeli różnica jest liczbą ujemną, należy wpisać 0.",
             "tax");

    p.section("H. ODLICZENIA OD PODATKU");
    // This limit keeps Z_po_odlicz from falling below 0, which is why the rule of that box, unlike
    // that of tax, has no word on negative results.
    p.text("Suma kwot z poz.{L_zdrowotne} i {L_art27g} nie może przekroczyć kwoty podatku wykazanej w poz.{tax}.",
           zlotyAndGrosze());
    p.result("Składki na ubezpieczenie zdrowotne", {}, "L_zdrowotne");
    // Already contained in L_zdrowotne, so it is absent from the limit above and from the
    // subtraction in Z_po_odlicz.
    p.indent(2).result("w tym zagraniczne, o których mowa w art.27b ust.1 pkt 2 ustawy", {}, "L_zdrowotne_art27");
    p.result("Ulga, o której mowa w art.27g ustawy", {}, "L_art27g");

    p.section("I. OBLICZENIE ZOBOWIĄZANIA PODATKOWEGO", {}, zlotyAndGrosze());
    // Begins with a space because it is joined to a finished sentence.
    const Html orZero = " Jeżeli różnica jest liczbą ujemną, należy wpisać 0.";
    p.result("Podatek po odliczeniach", "Od kwoty z poz.{tax} należy odjąć sumę kwot z poz.{L_zdrowotne} i {L_art27g}.",
             "Z_po_odlicz");
    p.result("Podatek należny (po zaokrągleniu do pełnych złotych)", "Kwota z poz.{Z_po_odlicz}", "taxDue");
    // pitValues fills advances and advancesDue from the same sum, as farmAdvances stays empty.
    // Farm advances, once filled, would have to be added to this box too.
    p.result("Suma należnych zaliczek za rok podatkowy", "Należy wpisać sumę kwot z poz.{advances} i {farmAdvances}.",
             "advancesDue");
    // This difference and the next are one subtraction turned round, with negative results written
    // as 0, so at most one of them is above zero. With taxDue 4 030 and advancesDue 3 500 this one
    // is 530 and the next 0; equal amounts give 0 in both.
    p.result("Różnica pomiędzy podatkiem należnym a sumą należnych zaliczek za rok podatkowy",
             Html("Od kwoty z poz.{taxDue} należy odjąć kwotę z poz.{advancesDue}.") + orZero, "taxAboveAdvances");
    p.result("Różnica pomiędzy sumą należnych zaliczek za rok podatkowy a podatkiem należnym",
             Html("Od kwoty z poz.{advancesDue} należy odjąć kwotę z poz.{taxDue}.") + orZero, "advancesAboveTax");
}

void pit36lPayment(FormPage &p)
{
    // The mark 3) leads to the note on how some lump-sum taxes are rounded, so this text belongs
    // to the lump-sum rows alone. The label of propertySale spells out its rounding without the
    // mark.
    const Html rounded = " (po zaokrągleniu do pełnych złotych <SUP>3)</SUP>)",
               orZero = " Jeżeli wynik jest liczbą ujemną, należy wpisać 0.";
    p.section("J. KWOTA DO ZAPŁATY / NADPŁATA");
    p.result("Suma zaliczek wpłaconych przez podatnika", {}, "advancesPaid");
    p.result("Podatek z odpłatnego zbycia nieruchomości i praw majątkowych nabytych lub wybudowanych w latach "
             "2007-2008, o którym mowa w art.30e ustawy (po zaokrągleniu do pełnych złotych)",
             {}, "propertySale");
    p.result(Html("Zryczałtowany podatek dochodowy, o którym mowa w art.29, 30 i 30a ustawy, jeżeli podatek ten nie "
                  "został pobrany przez płatnika, z wyjątkiem podatku "
                  "wykazanego w poz.{foreignLumpSum}, {foreignTaxPaid}, {foreignTaxPaid10} i w części K")
                 + rounded,
             {}, "lumpSumTax");
    p.result("Zryczałtowany podatek obliczony od przychodów (dochodów), o których mowa w art.30a ust.1 pkt 1-5 ustawy, "
             "uzyskanych poza granicami Rzeczypospolitej Polskiej",
             {}, "foreignLumpSum");
    p.result("Podatek zapłacony za granicą, o którym mowa w art.30a ust.9 ustawy (przeliczony na złote)",
             "Kwota z poz.{foreignTaxPaid} nie może przekroczyć kwoty z poz.{foreignLumpSum}.", "foreignTaxPaid");
    p.result("Podatek zapłacony za granicą, o którym mowa w art.30a ust.10 ustawy (przeliczony na złote)", {},
             "foreignTaxPaid10");
    // foreignTaxPaid is capped by foreignLumpSum but foreignTaxPaid10 has no such rule, so the two
    // together can exceed the lump sum; the next row is for that case. With a lump sum of 100,
    // payments of 60 and 20 give 20 here and 0 below, while 60 and 70 give 0 here and 30 below.
    p.result(Html("Różnica pomiędzy zryczałtowanym podatkiem a podatkiem zapłaconym za granicą") + rounded,
             Html("Od kwoty z poz.{foreignLumpSum} należy odjąć sumę kwot z poz.{foreignTaxPaid} i {foreignTaxPaid10}.")
                 + orZero,
             "lumpSumAboveForeign");
    p.result(Html("Różnica pomiędzy podatkiem zapłaconym za granicą a zryczałtowanym podatkiem") + rounded,
             Html("Od sumy kwot z poz.{foreignTaxPaid} i {foreignTaxPaid10} należy odjąć kwotę z poz.{foreignLumpSum}.")
                 + orZero,
             "foreignAboveLumpSum");
    // The taxes that make up the debt: edition 9 counts propertySale among them, edition 10 does
    // not. toPay and overpaid both use this text, so that each stays the reverse of the other.
    const Html taxes = p.pick({{9, "{taxDue}, {propertySale}, {lumpSumTax} i {lumpSumAboveForeign}"},
                               {10, "{taxDue}, {lumpSumTax} i {lumpSumAboveForeign}"}});
    // With taxDue 4 030, advancesPaid 3 500 and nothing else, toPay is 530 and overpaid 0. Had 4
    // 500 been paid, they would be 0 and 470.
    p.heavy("LTRB").result("KWOTA DO ZAPŁATY",
                           Html("Od sumy kwot z poz.") + taxes
                               + " należy odjąć sumę kwot z poz.{advancesPaid} i {foreignAboveLumpSum}." + orZero,
                           "toPay");
    p.heavy("LTRB").result(
        "NADPŁATA",
        Html("Od sumy kwot z poz.{advancesPaid} i {foreignAboveLumpSum} należy odjąć sumę kwot z poz.") + taxes + "."
            + orZero,
        "overpaid");
}

namespace {

/// Twelve boxes, called `box` with the number of the month, six to a row.
void months(FormPage &p, const Html &label, const QString &box, const std::array<Html, 12> &names)
{
    // The label takes 22 and each of the six months 13, which comes to 100. The grid is set once
    // and serves both halves of the year.
    p.grid({22, 35, 48, 61, 74, 87, 100});
    // The index of the first name in each half. The names count from 0 and the boxes from 1, so
    // the second pass joins names[6] to names[11] with boxes 7 to 12.
    for (const size_t first : {0, 6}) {
        std::vector<GridTitle> titles = {"Miesiące"};
        titles.insert(titles.end(), names.begin() + first, names.begin() + first + 6);
        p.titles(titles);
        // A pattern such as "lumpSum*1-6" stands for lumpSum1 to lumpSum6. Elsewhere the boxes go
        // by these single names, as {lumpSum1} in the notes and advance1 in pitValues.
        p.gridRow(label, box + (first == 0 ? "*1-6" : "*7-12"));
    }
}

std::array<Html, 12> romanMonths()
{
    std::array<Html, 12> names;
    // MonthRoman is asked for months 1 to 12, while months() expects January at index 0.
    for (int month = 1; month <= 12; ++month)
        names[size_t(month - 1)] = MonthRoman(month);
    return names;
}

/// "Kwota podatku (po zaokrągleniu ...)", since the 10th edition on two lines.
Html roundedLabel(const FormPage &p, const Html &what)
{
    return what + p.pick({{9, " "}, {10, "<BR>"}}) + "(po zaokrągleniu do pełnych złotych)";
}

} // namespace

void pit36lLumpSums(FormPage &p)
{
    p.section("K. ZRYCZAŁTOWANY PODATEK DOCHODOWY, O KTÓRYM MOWA W ART.44 UST.1b USTAWY");
    p.text("Wypełniają osoby niemające miejsca zamieszkania na terytorium Rzeczypospolitej Polskiej uzyskujące "
           "przychody, o których mowa w art.29 ustawy, bez pośrednictwa płatników.");
    // pitValues has no amounts for these boxes, so they are printed empty. The notes speak of them
    // and of the interest in section L as one range, {lumpSum1}-{interest12}, which holds only
    // while K and L follow each other.
    months(p, roundedLabel(p, "Kwota podatku"), "lumpSum", romanMonths());
}

void pit36lInterestAndAdvances(FormPage &p)
{
    p.section("L. ODSETKI NALICZONE ZGODNIE Z ART.22e UST.1 PKT 4 i UST.2 USTAWY");
    months(p, roundedLabel(p, "Kwota odsetek"), "interest", romanMonths());
    p.section("M. NALEŻNE ZALICZKI, O KTÓRYCH MOWA W ART.44 UST.1 PKT 1 USTAWY<SUP>4)</SUP>");
    // The last month of each quarter also carries the quarter in its title, so quarterly advances
    // fit the same twelve boxes: that of the first quarter goes to advance3. The place in the list
    // decides the box, so the order must not change.
    months(p, roundedLabel(p, "Należna zaliczka"), "advance",
           {"I", "II", "III / I kwartał", "IV", "V", "VI / II kwartał", "VII", "VIII", "IX / III kwartał", "X", "XI",
            "XII / IV kwartał"});
}

void pit36lOtherIncomeAndDonation(FormPage &p)
{
    const auto white = [](int to, const char *lines, const Html &content) {
        return FormCell{.to = to, .look = {.css = lines, .valign = "top", .bg = CellBgWhite}, .content = content};
    };
    // Starts from a white cell and moves the content to the bottom at a set height. amountCell
    // builds on it and ends at 100, so it can only be the last cell of a row.
    const auto valueCell = [&](int to, const char *lines, const char *align, const Html &content) {
        FormCell cell = white(to, lines, content);
        cell.look.align = align;
        cell.look.valign = "bottom";
        cell.look.height = "16";
        return cell;
    };
    const auto amountCell = [&](const char *box) {
        return valueCell(100, "stylLR", "right",
                         Html("<DIV class=\"WartoscL\" id=\"IdCellVal\">") + p.value(box) + "</DIV>");
    };

    FormCell heading =
        p.shaded(68, "stylLT",
                 div("NaglowekG",
                     "<B>N. INFORMACJA O DOCHODACH (PRZYCHODACH) WYKAZYWANYCH NA PODSTAWIE ART.45 UST.3c USTAWY</B>"));
    // The heading covers two rows, which is why the second fullRow below holds nothing but the
    // amount: the space up to 68 is already taken. This must be set before the heading goes into
    // the first row, since the list takes a copy.
    heading.look.rowspan = 2;
    p.heavyLine();
    p.fullRow(
        {heading, white(100, "stylLTR", div("Naglowek", p.numbered("art45Income", "Kwota dochodów (przychodów)")))});
    p.fullRow({amountCell("art45Income")});

    p.section("O. WNIOSEK O PRZEKAZANIE 1% PODATKU NALEŻNEGO NA RZECZ ORGANIZACJI POŻYTKU PUBLICZNEGO (OPP)",
              "Należy podać numer wpisu do Krajowego Rejestru Sądowego (Numer KRS) organizacji wybranej z wykazu "
              "prowadzonego przez Ministra Pracy i Polityki Społecznej oraz wysokość kwoty na jej rzecz.");
    // Labels stand in this row and values in the next, with the same edges 35, 76 and 100, so each
    // pair looks like one box. Only the upper row has the classes with a T; in the lower one they
    // would draw a line through the boxes.
    p.row({white(35, "stylLT", div("Naglowek", p.numbered("NumerKRS", "Numer KRS"))),
           p.shaded(76, "stylLT", div("Naglowek", "Wnioskowana kwota")),
           white(100, "stylLTR", div("Naglowek", p.numbered("T_opp2007", {})))});
    // The limit is 1% of taxDue cut down to tens of grosze: a taxDue of 4 037 gives 40.37, so at
    // most 40.30. The amount beside the text is the stored T_opp2007, and the box is empty when
    // that is zero.
    p.row({valueCell(35, "stylL", "center", div("WartoscT", p.value("NumerKRS"))),
           p.shaded(76, "stylL",
                    div("NagKomentarz",
                        p.fill("Kwota z poz.{T_opp2007} nie może przekroczyć 1% kwoty z poz.{taxDue}, po zaokrągleniu "
                               "do pełnych dziesiątek groszy w dół."))),
           amountCell("T_opp2007")});

    p.section("P. INFORMACJE UZUPEŁNIAJĄCE");
    p.text("Podatnicy, którzy wypełnili część O, w poz.{Informacje_cel} mogą podać cel szczegółowy 1%, a zaznaczając "
           "kwadrat w poz.{Zgoda} wyrazić zgodę na przekazanie OPP swojego imienia, "
           "nazwiska i adresu wraz z informacją o kwocie z poz.{T_opp2007}. W poz.{Informacje} można podać dodatkowe "
           "informacje, np. ułatwiające kontakt z podatnikiem (telefon, e-mail).");
    // The 0 stands for no right edge of its own, so Zgoda takes the row from 80 on. Its content is
    // the square from p.tick instead of a plain value.
    p.boxes({{"Informacje_cel", "Cel szczegółowy 1%", 80}, {"Zgoda", "Wyrażam zgodę", 0, p.tick("Zgoda", {})}});
    p.boxes({{"Informacje", {}}});
}

void pit36lAttachmentsAndSignature(FormPage &p)
{
    // Without an edge the box takes the rest of the row, so only the last one in a row may leave
    // it out.
    const auto count = [](const char *box, const Html &label, int to = 0) {
        return FormBox{.name = box, .label = label, .to = to, .css = "WartoscL"};
    };
    // The range is right only while Il_pb is the first and Il_sc the last of the five boxes.
    // pitValues sets all five as integers.
    p.section("R. INFORMACJE O ZAŁĄCZNIKACH", "W poz.{Il_pb}-{Il_sc} należy podać liczbę załączników.");
    p.boxes({count("Il_pb", "PIT/B", 27), count("Il_pz", "PIT/Z", 60), count("Il_pzg", "PIT/ZG")});
    p.boxes({count("Il_sf", "Sprawozdanie finansowe", 46),
             count("Il_sc", "Sprawozdanie o realizacji uznanej metody ustalania ceny transakcyjnej")});
    p.section("S. PODPIS PODATNIKA / PEŁNOMOCNIKA");
    p.boxes({{"signature", "Podpis podatnika", 46}, {"agentSignature", "Imię i nazwisko oraz podpis pełnomocnika"}});
    p.section("T. ADNOTACJE URZĘDU");
    p.boxes({{.name = "receiver", .label = "Identyfikator przyjmującego formularz", .to = 46, .bg = CellBgDark},
             {.name = "receiverSignature", .label = "Podpis przyjmującego formularz", .bg = CellBgDark}});
}

void pit36lNotes(FormPage &p)
{
    // The notes stand outside the frame of the form in a table of their own, so the form's table
    // has to end first.
    p.closeTable();
    FormTable table;
    // Only gathers a row: the notes reach the page with table.write, which must follow the last of
    // them. p.fill deals with box names in the text, such as {exemption} in note 2.
    const auto note = [&](const Html &mark, const Html &text) {
        table.row({{.to = 3,
                    .look = {.css = "stylP", .align = "right", .valign = "top"},
                    .content = Html("<DIV style=\"font-size:x-small;\"><SUP>") + mark + "</SUP></DIV>"},
                   {.look = {.css = "stylP"}, .content = div("LegendaMala", p.fill(text))}});
    };
    const Html act = "ustawy z dnia 29 sierpnia 1997 r. ";
    // The marks must match those in the sections: 1) at the purpose, 2) at income and loss, 3) at
    // the rounding of lump sums, 4) in the title of section M. They are typed in both places, so
    // renumbering means changing both.
    note("1)",
         Html("Zgodnie z art.81 ") + act
             + "- Ordynacja podatkowa (Dz.U. z 2012 r. poz.749, z późn. zm.), podatnik może skorygować złożoną "
               "deklarację poprzez złożenie deklaracji korygującej wraz z dołączonym pisemnym uzasadnieniem przyczyn "
               "korekty.");
    note("2)",
         "Sposób obliczenia dochodu (straty) nie ma zastosowania do podatników, którzy zaznaczyli kwadrat w "
         "poz.{exemption} (wypełniają informację PIT/Z).");
    note("3)",
         Html("Zgodnie z art.63 §1a ") + act
             + "– Ordynacja podatkowa (Dz.U. z 2012 r. poz.749, z późn. zm.), w przypadku zryczałtowanego podatku "
               "dochodowego, o którym mowa w art.30a ust.1 pkt 1-3 ustawy, kwotę należy zaokrąglić do pełnych groszy w "
               "górę.");
    note("4)",
         "W części M podatnicy nie wykazują należnych zaliczek uiszczanych w uproszczonej formie na podstawie art.44 "
         "ust.6b ustawy.");
    table.write(p.page());

    // Pieces of sentences that both editions put together in their own way. Each relies on the
    // next to go on, as unpaid ends in "niniejsze " and order begins with "zeznanie", so the
    // spaces at the ends matter.
    const Html order = "zeznanie stanowi podstawę do wystawienia tytułu wykonawczego, ",
               enforcement =
                   "zgodnie z przepisami ustawy z dnia 17 czerwca 1966 r. o postępowaniu egzekucyjnym w administracji ";
    const Html unpaid = "W przypadku niewpłacenia w obowiązujących terminach kwot z poz.{toPay}, "
                        "{lumpSum1}-{interest12} lub wpłacenia ich w niepełnej wysokości niniejsze ";
    p.footnoteHeading("x-small", "Pouczenia");
    // Edition 9 has two paragraphs, one on unpaid amounts and one on interest on advances; the
    // other branch folds both into one and cites a later publication of the act. An edition other
    // than 9 lands there.
    if (p.edition() == 9) {
        p.footnote("xx-small", unpaid + order + enforcement + "(Dz.U. z 2012 r. poz.1015, z późn.zm.).");
        p.footnote(
            "xx-small",
            Html("Niniejsze ") + order + enforcement
                + "(Dz.U. z 2012 r. poz.1015, z późn.zm.), na odsetki od wykazanych i nieuiszczonych w obowiązujących "
                  "terminach lub uiszczonych w niepełnej wysokości kwot z poz.{advance1}-{advance12}.");
    } else {
        p.footnote("xx-small",
                   unpaid + order + "w tym również na odsetki od kwot wykazanych w poz.{advance1}-{advance12}, "
                       + enforcement + "(Dz.U. z 2014 r. poz.1619).");
    }
    p.footnote("xx-small",
               "Za podanie nieprawdy lub zatajenie prawdy i przez to narażenie podatku na uszczuplenie grozi "
               "odpowiedzialność przewidziana w Kodeksie karnym skarbowym.");
}
