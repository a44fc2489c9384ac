#include "print/forms/pit/pit5.h"

// The sections of PIT-5 and PIT-5L. Their boxes are those of the columns of PIT5, so a line that one of them lacks
// prints nothing there.

namespace {

bool isLinear(const FormPage &p)
{
    return p.form().form == "PIT-5L";
}

/// The text of PIT-5L, or of PIT-5.
Html either(const FormPage &p, const Html &linear, const Html &scale)
{
    return isLinear(p) ? linear : scale;
}

/// The three editions of each form changed together: 1 until 2004, 2 for 2005, 3 since 2006.
int generation(const FormPage &p)
{
    return isLinear(p) ? p.form().variant : p.form().variant - 12;
}

Html pick(const FormPage &p, const Html &first, const Html &second, const Html &third)
{
    return generation(p) == 1 ? first : generation(p) == 2 ? second : third;
}

Html small(const Html &text) ///< beside a heading
{
    return Html("<SPAN style=\"font-size:65%;\">") + text + "</SPAN>";
}

Html remark(const Html &text) ///< below a label
{
    return Html("<BR><SPAN style=\"font-size:85%;\">") + text + "</SPAN>";
}

/// The tax ordinance as the forms quote it.
Html ordinance(const FormPage &p)
{
    return pick(p, "(Dz.U. Nr 137, poz.926, z późn. zm.)", "(Dz.U. Nr 137, poz.926, z późn. zm.)",
                isLinear(p) ? Html("(Dz.U. z 2005 r. Nr 8, poz.60, z późn. zm.)")
                            : Html("(Dz.U. z 2005r. Nr 8, poz.60, z późn. zm.)"));
}

Html wholeZloty(const FormPage &p)
{
    return pick(p, " (po zaokrągleniu do pełnych złotych)", " (po zaokrągleniu do pełnych złotych)",
                " (po zaokrągleniu do pełnego złotego)");
}

constexpr char orZero[] = " Jeżeli różnica jest liczbą ujemną, należy wpisać 0.";

} // namespace

void pit5Head(FormPage &p)
{
    p.headBoxes({{"NIP", "Numer Identyfikacji Podatkowej podatnika", 50},
                 {.name = "documentNo", .label = "Numer dokumentu", .to = 80, .bg = CellBgNormal},
                 {.name = "status", .label = "Status", .bg = CellBgNormal}},
                "80%");
    p.title("DEKLARACJA NA ZALICZKĘ MIESIĘCZNĄ<BR>NA PODATEK DOCHODOWY");
    const FormCell lead = {.to = 60,
                           .look = {.css = "stylP", .align = "right"},
                           .content = "<DIV class=\"NaglowekPIT5\" style=\"margin-right:5px;\">za</DIV>"};
    p.headBoxes({{.name = "period", .label = "Miesiąc - rok", .css = "WartoscL"}}, "55%", lead);

    const Html act = "ustawy z dnia 26 lipca 1991 r. o podatku dochodowym od osób fizycznych (Dz.U. z 2000 r. Nr 14, "
                     "poz.176, z późn. zm.), zwanej dalej \"ustawą\".";
    p.legal({{{},
              either(p,
                     "<B>Formularz jest przeznaczony dla podatników prowadzących pozarolniczą działalność gospodarczą "
                     "opodatkowaną na zasadach określonych w art.30c ustawy.</B>",
                     "<B>Formularz jest przeznaczony dla podatników:</B><BR>- prowadzących pozarolniczą działalność "
                     "gospodarczą,<BR>- osiągających przychody z najmu, podnajmu lub dzierżawy oraz innych umów o "
                     "podobnym charakterze.")}},
            CellBgNormal);
    p.legal({{"Podstawa prawna:", Html("Art.44 ust.6 ") + act},
             {"Składający:", "Podatnik podatku dochodowego od osób fizycznych."},
             {"Terminy składania:",
              "Za miesiące od stycznia do listopada - do dnia 20 każdego miesiąca za miesiąc poprzedni."},
             {"Miejsce składania:",
              "Urząd skarbowy <SUP>1)</SUP> według miejsca zamieszkania lub pobytu podatnika w ostatnim dniu okresu "
              "rozliczeniowego, którego deklaracja dotyczy."}},
            CellBgNormal);

    p.section("A. MIEJSCE SKŁADANIA DEKLARACJI");
    p.boxes({{"office", "Urząd skarbowy, do którego adresowana jest deklaracja"}});
    p.section("B. DANE PODATNIKA");
    p.group("B.1  DANE IDENTIFIKACYJNE");
    p.boxes({{"surname", "Nazwisko", 43},
             {"firstName", "Pierwsze imię", 71},
             {"born", "Data urodzenia (dzień - miesiąc - rok)"}});
    p.group("B.2 ADRES ZAMIESZKANIA");
    p.address();
}

void pit5Income(FormPage &p)
{
    const Html grosze = zlotyAndGrosze();
    p.section("C. USTALENIE DOCHODU / STRATY");
    p.grid({28, 46, 64, 82, 100});
    p.titles({"Źródło przychodów", "Przychód<SUP>2)</SUP>", "Koszty uzyskania przychodu",
              Html("Dochód") + either(p, {}, "<SUP>3)</SUP>") + "<BR>(b - c)", "Strata<BR>(c - b)"});
    p.units({{}, grosze, grosze, grosze, grosze});
    p.letters();
    p.gridRow(either(p, "Pozarolnicza działalność gospodarcza", "1. Pozarolnicza działalność gospodarcza"),
              "D_przychod D_koszty D_dochod D_strata");
    if (isLinear(p))
        return;
    p.gridRow("2. Najem, podnajem lub dzierżawa oraz inne umowy o podobnym charakterze",
              "N_przychod N_koszty N_dochod N_strata");
    p.gridRow("<B>RAZEM</B><BR>Suma kwot z wierszy 1 i 2", "R_przychod R_koszty R_dochod R_strata");
}

void pit5Losses(FormPage &p)
{
    const Html losses = Html("Straty z lat ubiegłych zgodnie z art.9 ust.3 i 3a ustawy")
        + either(p,
                 pick(p, " z dnia 11 sierpnia 2001 r.", ", z uwzględnieniem art.3 ustawy z dnia 11 sierpnia 2001 r.",
                      ", z uwzględnieniem art.3 ustawy z dnia 11 sierpnia 2001 r."),
                 ", z uwzględnieniem art.3 ustawy z dnia 11 sierpnia 2001 r.")
        + " o szczególnych rozwiązaniach prawnych związanych z usuwaniem skutków powodzi z lipca i sierpnia 2001 r.";
    if (isLinear(p)) {
        p.section(pick(p, "D. ODLICZENIE STRAT I SKŁADEK NA UBEZPIECZENIA SPOŁECZNE",
                       "D. ODLICZENIE STRAT I SKŁADEK NA UBEZPIECZENIE SPOŁECZNE",
                       "D. ODLICZENIE STRAT I SKŁADEK NA UBEZPIECZENIE SPOŁECZNE"));
        p.text("Suma odliczeń w części D nie może przekroczyć kwoty z poz.{D_dochod}.", zlotyAndGrosze());
        p.amount(losses, "S_straty");
        p.amount("Składki na ubezpieczenia społeczne - na podstawie art.26 ust.1 pkt 2 lit.a ustawy <SUP>3)</SUP>",
                 "O_spoleczne");
        return;
    }
    p.section("D. DOCHÓD PO ODLICZENIU DOCHODU ZWOLNIONEGO I STRAT");
    p.text("Suma odliczeń nie może przekroczyć kwoty dochodu z poz.{R_dochod}.", zlotyAndGrosze());
    p.amount(
        Html("Dochód zwolniony od podatku - na podstawie art.21 ust.1 pkt 63a ustawy")
            + remark("Zwolnienie przysługuje wyłącznie z tytułu dochodów uzyskanych z działalności gospodarczej "
                     "prowadzonej na podstawie zezwolenia i wyłącza zwolnienie, o którym mowa w poz.{O_zwolniony}."),
        "S_zwolniony");
    p.amount(losses, "S_straty");
    p.result("Dochód po odliczeniu dochodu zwolnionego i strat",
             "Od kwoty z poz.{R_dochod} należy odjąć kwoty z poz.{S_zwolniony} i {S_straty}", "S_dochod");
}

void pit5HeadNotes(FormPage &p)
{
    p.footnote(
        "xx-small",
        "<SUP>1)</SUP> Ilekroć jest mowa o urzędzie skarbowym - oznacza to urząd skarbowy, którym kieruje właściwy "
        "dla podatnika naczelnik urzędu skarbowego.");
    p.footnote("xx-small", "<SUP>2)</SUP> W poz.{D_przychod} należy również wykazać kwoty zwiększające przychód.");
    if (isLinear(p))
        p.footnote(
            "xx-small",
            Html("<SUP>3)</SUP> Odliczenie nie dotyczy składek, których podstawę wymiaru stanowi dochód (przychód) "
                 "wolny od podatku na podstawie ")
                + pick(p, "art.21, 52 i 52a ustawy,", "art.21, 52, 52a i 52c ustawy,", "art.21, 52, 52a i 52c ustawy,")
                + " oraz od którego na podstawie przepisów Ordynacji podatkowej " + ordinance(p)
                + " zaniechano poboru podatku.");
    else
        p.footnote(
            "xx-small",
            "<SUP>3)</SUP> Jeżeli podatnik uzyskuje z pozarolniczej działalności gospodarczej przychody opodatkowane "
            "i zwolnione, wykazuje je łącznie.");
}

void pit5Deductions(FormPage &p)
{
    if (isLinear(p)) {
        p.section("E. DOCHÓD PO ODLICZENIACH");
        p.result("Dochód po odliczeniu strat i składek",
                 "Od kwoty z poz.{D_dochod} należy odjąć sumę kwot z poz.{S_straty} i {O_spoleczne}.", "O_dochod");
        return;
    }
    const bool first = generation(p) == 1;
    p.section("E. ODLICZENIA OD DOCHODU",
              "Suma kwot z części do E.1 do E.3 oraz F i G nie może przekroczyć kwoty z poz.{S_dochod}.");
    p.group(Html("E.1 ODLICZENIA OD DOCHODU")
            + small(first ? Html(" - NA PODSTAWIE ART.26 UST.1 PKT 2, 5-6 I 9 USTAWY")
                          : Html(" - NA PODSTAWIE ART.26 UST.1 PKT 2, 5-6a i 9 USTAWY")));
    p.text({}, zlotyAndGrosze());
    p.numberRows(1);
    p.tax(first ? Html("Składki na ubezpieczenia społeczne - na podstawie art.26 ust.1 pkt 2lit.a, z zastrzeżeniem "
                       "ust.13a ustawy<SUP>4)</SUP>")
                : Html("Składki na ubezpieczenia społeczne - na podstawie art.26 ust.1 pkt 2 lit.a, z zastrzeżeniem "
                       "ust.13a ustawy <SUP>4)</SUP>"),
          nullptr, "O_spoleczne");
    p.tax(first ? Html("Odliczenia od dochodu - na podstawie art.26 ust.1 pkt 5-6 i 9 ustawy")
                : Html("Odliczenia od dochodu - na podstawie art.26 ust.1 pkt 5-6a i 9 ustawy"),
          nullptr, "O_odliczenia");
    p.group(
        Html("E.2 ODLICZENIA OD DOCHODU WYDATKÓW MIESZKANIOWYCH - ")
        + small(first ? Html("NA PODSTAWIE ART.3 USTAWY Z DNIA 21.11.1996 R. (DZ.U. NR 137, POZ.638, Z PÓŹN. ZM.), "
                             "ART.7 UST.12 I 13 USTAWY Z DNIA 9.11.2000 R. (DZ.U. NR 104, POZ.1104, Z PÓŹN. ZM.) ORAZ "
                             "ART.3 USTAWY Z DNIA 21.11.2001 R. (DZ.U. NR 134, POZ.1509, Z PÓŹN. ZM.)")
                      : Html("NA ZASADZIE PRAW NABYTYCH")));
    p.text({}, zlotyAndGrosze());
    p.numberRows(first ? 1 : 0);
    p.tax("Wydatki poniesione w latach ubiegłych, które nie znalazły pokrycia w uzyskanych dochodach za te lata",
          nullptr, "O_ub_lata");
    p.height(38).described(first ? Html("Wydatki poniesione w roku podatkowym") : Html("Wydatki mieszkaniowe"),
                           "O_r_wydatki", "O_wydatki");
    p.group("E.3 INNE ODLICZENIA, NIEWYMIENIONE W CZĘŚCIACH OD E.1 DO E.2");
    p.numberRows(0);
    p.height(38).described("Inne odliczenia", "O_r_inne", "O_inne");

    p.section("F. ODLICZENIE Z TYTUŁU WYDATKÓW INWESTYCYJNYCH", {}, zlotyAndGrosze());
    const Html cut = Html("Dodatkowa obniżka")
        + remark(Html("- na podstawie rozporządzenia Rady Ministrów z dnia 24.01.1995 r. (Dz.U. Nr 14, poz.63, z późn. "
                      "zm.) zgodnie z art.5 ust.2 ustawy z dnia 21.11.1996 r. ")
                 + (first ? Html("(Dz.U Nr 137, poz.638, z późn. zm.)")
                          : Html("(Dz.U. Nr 137, poz.638, z późn. zm.)")));
    if (first) {
        p.numberRows(1);
        p.tax(cut, nullptr, "O_obnizka");
        p.tax(
            Html("Premia inwestycyjna do odliczenia na podstawie art.26a ustawy w brzmieniu obowiązującym przed dniem "
                 "1 stycznia 2001 r.")
                + remark("- w związku z art.7 ust.18-20 ustawy z dnia 9.11.2000 r. (Dz.U. Nr 104, poz.1104, z późn. "
                         "zm.)"),
            nullptr, "O_premia");
    } else {
        p.amount(cut, "O_obnizka");
    }
    p.section(
        "G. DOCHÓD ZWOLNIONY OD PODATKU",
        "- NA PODSTAWIE PRZEPISÓW WYKONAWCZYCH DO USTAWY Z DNIA 20.10.1994 R. O SPECJALNYCH STREFACH EKONOMICZNYCH "
        "(DZ.U. NR 123, POZ.600, Z PÓŹN. ZM.)");
    p.result("Dochód zwolniony od podatku",
             "Pozycji tej nie wypełniają podatnicy korzystający ze zwolnień, o którym mowa w poz.{S_zwolniony}",
             "O_zwolniony");
    p.section("H. DOCHÓD PO ODLICZENIACH");
    p.result(
        "Dochód po odliczeniu ulg i zwolnień",
        "Od kwoty z poz.{S_dochod} należy odjąć kwoty z poz. od {O_spoleczne} do {O_zwolniony} (bez poz.{O_r_wydatki} "
        "i {O_r_inne}).",
        "O_dochod");
}

void pit5Base(FormPage &p)
{
    p.section(either(p, "F. USTALENIE PODSTAWY OBLICZENIA PODATKU", "I. USTALENIE PODSTAWY OBLICZENIA PODATKU"));
    const int tall = isLinear(p) ? 48 : 38;
    p.height(tall).amount(
        Html("Kwoty zwiększające podstawę opodatkowania / zmniejszające stratę z tytułu utraty prawa do:")
            + remark(" - zwolnienia - na podstawie przepisów wykonawczych do ustawy z dnia 20 października 1994 r. o "
                     "specjalnych strefach ekonomicznych,<BR> - ulg inwestycyjnych"),
        "P_zwiekszenie");
    p.height(tall).result(
        Html("Podstawa obliczenia podatku") + wholeZloty(p),
        Html("Jeżeli kwota z poz.{D_dochod} jest większa od 0, należy wpisać kwotę z poz.{O_dochod} powiększoną o "
             "kwotę z poz.{P_zwiekszenie}. Jeżeli kwota z poz.{D_dochod} jest równa 0, a kwota z poz.{D_strata} jest "
             "równa 0 bądź mniejsza od kwoty z poz.{P_zwiekszenie}, należy wpisać ")
            + either(p,
                     "kwotę z poz.{P_zwiekszenie} pomniejszoną o kwotę z poz.{D_strata}. W pozostałych przypadkach "
                     "należy wpisać 0.",
                     "kwotę z poz.{O_dochod} powiększoną o różnicę kwot z poz.{P_zwiekszenie} i {D_strata}. W "
                     "pozostałych przypadkach należy wpisać kwotę z poz.{O_dochod}."),
        "P_podstawa");
    p.section(either(p, "G. OBLICZENIE NALEŻNEGO PODATKU", "J. OBLICZENIE NALEŻNEGO PODATKU"));
    p.group(either(p, "G.1 OBLICZENIE NALEŻNEGO PODATKU", "J.1 OBLICZENIE PODATKU"));
    p.amount(either(p, "Podatek od podstawy z poz.{P_podstawa}, obliczony według stawki 19%",
                    "Podatek od podstawy z poz.{P_podstawa}, obliczony według skali określonej w art.27 ustawy"),
             "P_podatek");
}

void pit5TaxDeductions(FormPage &p)
{
    const Html direct = "Składka na powszechne ubezpieczenie zdrowotne opłacona od początku roku bezpośrednio przez "
                        "podatnika, zgodnie z przepisami o powszechnym ubezpieczemiu w Narodowym Fumduszu Zdrowia, z "
                        "zastrzeżeniem art.27b ust.2 ustawy ";
    if (isLinear(p)) {
        p.group("G.2 ODLICZENIE OD PODATKU");
        const Html since2005 = "Składka na ubezpieczenie zdrowotne, o której mowa w art.27b ust.1 pkt 1 ustawy, z "
                               "zastrzeżeniem art.27b ust.2 ustawy <SUP>3)</SUP>, opłacona od początku roku";
        p.amount(pick(p, direct + "<SUP>3)</SUP>", since2005, since2005), "L_zdrowotne");
        return;
    }
    p.group("J.2 ODLICZENIA OD PODATKU");
    p.text("Suma odliczeń nie może przekroczyć kwoty z poz.{P_podatek}.", zlotyAndGrosze());
    p.numberRows(1);
    p.tax(pick(p, direct + "<SUP>4)</SUP>",
               "Składka na powszechne ubezpieczenie zdrowotne o której mowa w art.27b ust.1 pkt 1 ustawy z "
               "zastrzeżeniem art.27b ust.2, ustawy <SUP>4)</SUP>, opłacona od początku roku",
               "Składka na ubezpieczenie zdrowotne, o której mowa w art.27b ust.1 pkt 1 ustawy z zastrzeżeniem "
               "art.27b ust.2 ustawy <SUP>4)</SUP>, opłacona od początku roku"),
          nullptr, "L_zdrowotne");
    p.tax(Html("Ulgi inwestycyjne przyznane ") + pick(p, "prze", "przed", "przed")
              + " dniem 1 stycznia 1992 r. i niewykorzystane w latach ubiegłych",
          nullptr, "L_inwest");
    p.tax("Ulgi za wyszkolenie uczniów lub z tytułu zatrudnienia pracowników - na podstawie decyzji organu "
          "podatkowego",
          nullptr, "L_uczniowie");
    p.height(38).described("Inne odliczenia niewymienione w wierszach od 1 do 3", "L_r_inne", "L_inne");
}

void pit5InsuranceNote(FormPage &p)
{
    p.footnote(
        "xx-small",
        Html("<SUP>4)</SUP> Odliczenie nie dotyczy składek, których podstawę wymiaru stanowi dochód (przychód) wolny "
             "od podatku na podstawie ")
            + pick(p, "art.21, 52 i 52a ustawy", "art.21, 52, 52a i 52c ustawy", "art.21, 52, 52a i 52c ustawy")
            + " oraz od którego na podstawie przepisów Ordynacji podatkowej " + ordinance(p)
            + " zaniechano poboru podatku.");
}

void pit5Advance(FormPage &p)
{
    const Html part = either(p, "G.", "J.");
    p.group(part + "3 OBLICZENIE NALEŻNEJ ZALICZKI");
    if (!isLinear(p))
        p.text({}, zlotyAndGrosze());
    p.result("Podatek po odliczeniach od początku roku",
             either(p, "Od kwoty z poz.{P_podatek} należy odjąć kwotę z poz.{L_zdrowotne}.",
                    "Od kwoty z poz.{P_podatek} należy odjąć sumę kwot z poz. od {L_zdrowotne} do {L_inne} (bez "
                    "poz.{L_r_inne}).")
                 + orZero,
             "Z_po_odlicz");
    p.result("Suma należnych zaliczek za poprzednie miesiące",
             "Należy wpisać kwotę z poz.{Z_suma} <B>\"Suma należnych zaliczek od początku roku\"</B> z deklaracji za "
             "poprzedni miesiąc; składając deklarację po raz pierwszy w danym roku podatkowym, należy wpisać 0.",
             "Z_poprz_mies");
    const Html tens =
        either(p, " (po zaokrągleniu do pełnych dziesiątek groszy)", " (po zaokrągleniu do pełnych dzisiątek groszy)");
    p.result(Html("Należna zaliczka za miesiąc") + pick(p, tens, tens, " (po zaokrągleniu do pełnego złotego)"),
             Html("Od kwoty z poz.{Z_po_odlicz} należy odjąć kwotę z poz.{Z_poprz_mies}.") + orZero, "Z_miesiac");
    const Html sum = "Suma należnych zaliczek od początku roku",
               addends = "Suma kwot z poz.{Z_poprz_mies} i {Z_miesiac}.";
    p.result(sum, either(p, addends, pick(p, sum, addends, addends)), "Z_suma");

    p.group(
        part
        + "4 OGRANICZENIE POBORU ZALICZEK - NA PODSTAWIE ART.22 §2A USTAWY Z DNIA 29.08.1997 R. - ORDYNACJA PODATKOWA "
        + pick(p, "(DZ.U. NR 137, POZ.926, Z PÓŹN. ZM.)", "(DZ.U. NR 137, POZ.926, Z PÓŹN. ZM.)",
               "(DZ.U. Z 2005 R. NR 8, POZ.60, Z PÓŹN. ZM.)"));
    p.height(isLinear(p) ? 58 : 38)
        .boxes({{"C_nr_decyzji", "Numer(-y) decyzji organu podatkowego", 52},
                {"C_data_decyzji", "Data(-y) decyzji organu podatkowego (dzień - miesiąc - rok)"}});
    p.amount("Kwota wynikajaca z decyzji organu podatkowego", "C_decyzja");
    p.amount("Kwota zrealizowana w poprzednich miesiącach", "C_poprz_dekl");
    p.result("Kwota do zrealizowania w niniejszej deklaracji",
             "Podana kwota nie może przekroczyć kwoty wykazanej w poz.{Z_miesiac} \"Należna zaliczka za miesiąc\".",
             "C_nin_dekl");

    p.group(part + "5 OBLICZENIE ZOBOWIĄZANIA PRZYPADAJĄCEGO DO ZAPŁATY");
    p.text({}, either(p, zlotyAndGrosze(), pick(p, zlotyAndGrosze(), zlotyAndGrosze(), "zł")));
    p.result("Zaliczka po ograniczeniu", "Od kwoty z poz.{Z_miesiac} należy odjąć kwotę z poz.{C_nin_dekl}.",
             "T_zaliczka");
    p.result("Należny zryczałtowany podatek dochodowy od dochodu z remanentu likwidacyjnego",
             "Należy wpisać kwotę z poz.11 załącznika PIT-5/X. Wypełnia się tylko w miesiącu likwidacji działalności "
             "gospodarczej.",
             "T_remanent");
    p.heavy("LTRB").result("Kwota do zapłaty <SUP>*)</SUP>", "Suma kwot z poz.{T_zaliczka} i {T_remanent}.",
                           "T_do_zaplaty");
    p.amount("Kwota odsetek naliczonych od dnia zaliczenia do kosztów uzyskania przychodów wydatków na nabycie lub "
             "wytworzenie we własnym zakresie składników majątku - zgodnie z art.22e ust.1 pkt 4 i ust.2 ustawy "
             "<SUP>*)</SUP>",
             "T_odsetki");
}

/// Long names are written smaller: the form has little room for them.
static FormBox firmName(const FormPage &p, const QByteArray &box)
{
    const qsizetype length = p.values()[box].asString().size();
    const int percent = length <= 33 ? 100 : length <= 65 ? 94 : 85;
    return {.name = box,
            .label = "Nazwa pełna",
            .to = 50,
            .content = Html("<SPAN style=\"font-size:") + percent + "%;\">" + p.value(box) + "</SPAN>",
            .css = "WartoscT"};
}

void pit5FirmBoxes(FormPage &p, const QString &firm, bool rental)
{
    const auto box = [&firm](const char *part) { return (firm + part).toLatin1(); };
    if (!p.has(box("name")))
        return;
    const auto amount = [&](const char *part, const Html &label, int to = 0) {
        return FormBox{.name = box(part), .label = label, .to = to, .right = true};
    };
    p.item(firm.mid(1).toInt());
    if (rental) {
        p.boxes({{box("name"), "Źródło przychodu", 50}, {box("place"), "Miejsce położenia źródła przychodu"}});
    } else {
        p.boxes({{box("nip"), "Numer Identyfikacji Podatkowej", 50}, {box("regon"), "Identyfikator REGON"}});
        p.boxes({firmName(p, box("name")), {box("place"), "Miejsce prowadzenia działalności"}});
    }
    FormBox share = amount("share", "Udział", 18);
    share.content = p.value(box("share")) + "<SPAN style=\"font-weight:normal;\"> %</SPAN>";
    p.boxes({share, amount("revenue", "Przychód", 39), amount("costs", "Koszty", 60), amount("income", "Dochód", 80),
             amount("loss", "Strata")});
    p.item(0);
}

void pit5Businesses(FormPage &p)
{
    p.section(either(p, "H.", "K.") + " POZAROLNICZA DZIAŁALNOŚĆ GOSPODARCZA",
              "(W TYM RÓWNIEŻ UDZIAŁ W SPÓŁKACH NIEMAJĄCYCH OSOBOWOŚCI PRAWNEJ)");
    for (const char *firm : {"b1", "b2", "b3", "b4"})
        pit5FirmBoxes(p, firm, false);
}

void pit5Zone(FormPage &p)
{
    p.section("L. POZAROLNICZA DZIAŁALNOŚĆ GOSPODARCZA PROWADZONA NA TERENIE SPECJALNEJ STREFY EKONOMICZNEJ",
              "(W TYM RÓWNIEŻ UDZIAŁ W SPÓŁKACH NIEMAJĄCYCH OSOBOWOŚCI PRAWNEJ)");
    for (const QByteArray firm : {"z1", "z2"}) {
        p.item(firm.mid(1).toInt());
        p.boxes({{firm + "kind", "Rodzaj działalności"}});
        p.boxes({{firm + "nip", "Numer Identyfikacji Podatkowej", 50}, {firm + "regon", "Identyfikator REGON"}});
        p.boxes({{firm + "name", "Nazwa pełna", 50}, {firm + "place", "Miejsce prowadzenia działalności"}});
        p.boxes({{firm + "permit", "Numer zezwolenia", 34},
                 {firm + "permitDate", "Data wydania zezwolenia (dzień - miesiąc - rok)", 66},
                 {firm + "start", "Data rozpoczęcia działalności (dzień - miesiąc - rok)"}});
        p.boxes({{firm + "rules", "Zasady prowadzenia działalności gospodarczej (zaznaczyć właściwy kwadrat):", 0,
                  p.choice(firm + "rules",
                           {"1. Podatnik nie korzysta ze zwolnień i preferencji", "2. Podatnik korzysta z preferencji",
                            "3. Podatnik korzysta ze zwolnienia"})}});
        p.boxes({{firm + "share", "Udział", 18},
                 {firm + "revenue", "Przychód", 39},
                 {firm + "costs", "Koszty", 60},
                 {firm + "income", "Dochód", 80},
                 {firm + "loss", "Strata"}});
        p.boxes({{firm + "exempt", "Dochód zwolniony od podatku", 50},
                 {firm + "added", "Kwota zwiększająca podstawę opodatkowania / zmniejszająca stratę"}});
        p.item(0);
    }
}

void pit5Rentals(FormPage &p)
{
    p.section("M. NAJEM, PODNAJEM, DZIERŻAWA ORAZ INNE UMOWY O PODOBNYM CHARAKTERZE, A TAKŻE WSPÓŁWŁASNOŚĆ I WSPÓLNE "
              "POSIADANIE");
    for (const char *firm : {"r1", "r2"})
        pit5FirmBoxes(p, firm, true);
}

void pit5Closing(FormPage &p)
{
    const auto count = [&p](const char *box, const Html &label) {
        return FormBox{.name = box, .label = label, .css = "WartoscL", .right = isLinear(p)};
    };
    p.section(
        either(p, "I.", "N.") + " INFORMACJA O ZAŁĄCZNIKACH",
        "W każdej z poniższych rubryk należy podać liczbę dołączonych formularzy o podanym symbolu (remanentów):");
    std::vector<FormBox> counts = {count("Il_p5a", "PIT-5/A"), count("Il_p5x", "PIT-5/X")};
    if (!isLinear(p))
        counts.push_back(count("Il_ssem", "SSE-M"));
    counts.push_back(count("Il_rem", "Remanent likwidacyjny"));
    p.boxes(std::move(counts));
    p.section(either(p, "J.", "O.") + " OŚWIADCZENIE I PODPIS PODATNIKA");
    p.text("Oświadczam, że są mi znane przepisy Kodeksu karnego skarbowego o odpowiedzialności za podanie danych "
           "niezgodnie "
           "z rzeczywistością i przez to narażenie na uszczuplenie podatku.");
    p.boxes({{"signature", "Podpis podatnika"}});
    p.section(either(p, "K.", "P.") + " ADNOTACJE URZĘDU SKARBOWEGO");
    p.height(isLinear(p) ? generation(p) == 1 ? 140 : 190 : 47)
        .boxes({{.name = "notes", .label = "Uwagi urzędu skarbowego", .bg = CellBgDark}});
    p.boxes({{.name = "receiver", .label = "Identyfikator przyjmującego formularz", .to = 46, .bg = CellBgDark},
             {.name = "receiverSignature", .label = "Podpis przyjmującego formularz", .bg = CellBgDark}});
    p.footnoteHeading("x-small", "*) Pouczenie");
    p.footnote(
        "xx-small",
        Html("W przypadku niewpłacenia w obowiązującym terminie kwot z poz.{T_do_zaplaty} i {T_odsetki} lub wypłacenia "
             "ich w niepełnej wysokości, niniejsza deklaracja stanowi podstawę do wystawienia tytułu wykonawczego, "
             "zgodnie z przepisami ustawy z dnia 17 czerwca 1966 r. o postępowaniu egzekucyjnym w administracji ")
            + pick(p, "(Dz.U. z 2002 r. Nr 110, poz.968, z późn. zm.).",
                   "(Dz.U. z 2002 r. Nr 110, poz.968, z późn. zm.).", "(Dz.U. z 2005 r. Nr 229, poz.1954)."));
}
