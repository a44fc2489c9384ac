/*
 * Lays out three tax forms box by box, one function for each printed page. The functions have the
 * signature that `RegistrationForm::pages` holds, so `writeForm` can call them in turn, and they
 * keep no state: what they show comes from the values of the page they are given. Box numbers are
 * written out in the calls and go on from one page of a form to the next. Several printed texts
 * name boxes by these numbers, so a box that moves takes those texts with it. The helpers at the
 * top draw what the forms have in common.
 */
#include "print/forms/registration/forms.h"

// VAT-R enters a firm as a VAT payer or tells what changed, VAT-R/UE adds its trade within the EU, VAT-Z ends it.

namespace {

/// From when on something holds. A year means nothing without its quarter or month.
void period(RegistrationPage &p, int first, const Html &explanation, const QByteArray &quarter, const QByteArray &month,
            const QByteArray &year)
{
    p.text(explanation);
    std::vector<FormBox> boxes;
    // The first element is spelled out as a pair, since the type of the list is deduced from it;
    // the braces of the second one then follow.
    for (const auto &[part, label] : {std::pair(quarter, Html("Kwartał")), {month, Html("Miesiąc")}}) {
        // A caller whose form doesn't ask for a quarter or a month passes an empty name. That
        // leaves out the part together with its year, so the row uses two numbers instead of four.
        if (part.isEmpty())
            continue;
        boxes.push_back({part, label});
        // Quarter and month each have a year box, but both read the same column. The year is shown
        // only beside a part that has a value: with quarter 2 and no month, it stands after the
        // quarter, while the year after the month stays empty. An empty name keeps the box and its
        // label, so the numbering doesn't shift.
        boxes.push_back({p.values()[part].asString().isEmpty() ? QByteArray() : year, "Rok"});
    }
    p.boxes(first, std::move(boxes));
}

// Section D with the name, the contact if wanted, and the date beside the room for the signature.
// It uses six numbers with the contact and four without: 65 to 70 on VAT-R, 24 to 27 on VAT-Z. The
// caller has to start the office section right after them, at 71 or 28.
void signature(RegistrationPage &p, int first, bool withContact, const Html &date)
{
    p.section("D. OŚWIADCZENIE I PODPIS PODATNIKA LUB OSOBY REPREZENTUJĄCEJ PODATNIKA");
    p.text("Oświadczam, że są mi znane przepisy Kodeksu karnego skarbowego o odpowiedzialności za podanie danych "
           "niezgodnych "
           "z rzeczywistością.");
    p.boxes(first, {{"Imie", "Imię"}, {"Nazwisko", "Nazwisko"}});
    first += 2;
    if (withContact) {
        p.boxes(first, {{"Telefon", "Telefon kontaktowy"}, {"EMail", "Adres e-mail"}});
        first += 2;
    }
    p.height(40).boxes(
        first, {{"DataWyp", date, 40}, {{}, "Podpis (i pieczątka) podatnika lub osoby reprezentującej podatnika"}});
}

// Explains the stars in labels that serve firms and persons alike, such as "Nazwa pełna* /
// Nazwisko, pierwsze imię, drugie imię**". A form with such labels needs it before the first of
// them.
void starLegend(RegistrationPage &p)
{
    p.texts("* - dotyczy podatnika niebędącego osobą fizyczną", "** - dotyczy podatnika będącego osobą fizyczną");
}

} // namespace

// Boxes 1 to 26: the purpose of the form, the tax office and who the taxpayer is. The "subject"
// values stand for a firm or a person, whichever pays the taxes, so one box serves both and its
// label names both meanings.
void WriteVATR_11Page1(RegistrationPage &p)
{
    // All three boxes have labels, so they take the numbers 1 to 3, and the first box below the
    // title is 4.
    p.head({{"subject.NIP", "Numer Identyfikacji Podatkowej", 50},
            {.name = "sent.VAT-R", .label = "Numer dokumentu", .to = 80, .bg = CellBgNormal},
            p.office("Status")});
    p.title("ZGŁOSZENIE REJESTRACYJNE W ZAKRESIE<BR>PODATKU OD TOWARÓW I USŁUG");
    p.legal(
        {{"Podstawa prawna:",
          "Art.96 i 97 ustawy z dnia 11 marca 2004 r. o podatku od towarów i usług (Dz.U. Nr 54, poz.535, z późn. "
          "zm.), "
          "zwanej dalej \"ustawą\"."},
         {"Miejsce składania:",
          "1) Podatnicy - urząd skarbowy właściwy ze względu na miejsce wykonywania czynności podlegających "
          "opodatkowaniu; gdy czynności są wykonywane na terenie działania kilku urzędów: osoby prawne i jednostki "
          "organizacyjne - ze względu na adres siedziby, osoby fizyczne - ze względu na miejsce zamieszkania. 2) "
          "Podmioty nieprowadzące działalności gospodarczej - ze względu na adres siedziby. 3) Podmioty nieposiadające "
          "siedziby lub stałego miejsca prowadzenia działalności na terytorium kraju - Drugi Urząd Skarbowy "
          "Warszawa-Śródmieście."}},
        CellBgNormal);
    p.section(
        "A. CEL I MIEJSCE ZŁOŻENIA ZGŁOSZENIA ORAZ INFORMACJA DOTYCZĄCA WŁAŚCIWOŚCI<BR>NACZELNIKA URZĘDU SKARBOWEGO");
    p.options(4, "Cel złożenia zgłoszenia", "Aktualizacja", {"1. rejestracyjny", "2. aktualizacja danych"}, 30);
    p.boxes(5, {{"subject.office", "Naczelnik urzędu skarbowego, do którego adresowane jest zgłoszenie"}});
    // Box 7 and box 26 further down read the same column, so a change to `edtKodKraju` shows in
    // both.
    p.boxes(6,
            {{"ZagranicznyOrganPod", "Organ podatkowy oraz jego adres w państwie siedziby (dotyczy osób zagranicznych)",
              62},
             {"edtKodKraju", "Kod kraju organu podatkowego, o którym mowa w poz.6"}});
    p.text("Poz. 8 i 9 należy wypełnić tylko w przypadku zgłoszenia w celu aktualizacji danych.");
    // "Aktualizacja" is the choice of box 4, where 1 stands for the second text, the update. Both
    // marks of box 8 depend on it: a first registration sets neither, even though `moved` is false
    // then, and an update sets exactly one.
    const bool update = p.values()["Aktualizacja"].asInteger() == 1, moved = p.isOn("ZmianaWlasciwosciUS");
    // The marks are made here and not given as names of values, because each depends on two values
    // at once.
    p.markList(8, "Zakres zmiany danych",
               {p.check("1. zmiana nie spowodowała zmiany właściwości organu podatkowego", update && !moved),
                p.check("2. zmiana spowodowała zmianę właściwości organu podatkowego", update && moved)});
    p.boxes(9, {{"PoprzedniUS", "Poprzedni urząd skarbowy"}});

    p.section("B. DANE PODATNIKA");
    p.text("Pozycje wypełnia się tylko w zakresie, w jakim dotyczą składającego.");
    starLegend(p);
    p.group("B1. DANE IDENTYFIKACYJNE");
    // A foreigner is marked ahead of everything else: when "PodatnOsZagran" is on, the choice is
    // read from "foreigner", and "subject.kind" isn't looked at. Only this form offers the third
    // text; VAT-Z has the first two and reads "subject.kind" directly.
    p.options(10, "Rodzaj podatnika", p.isOn("PodatnOsZagran") ? "foreigner" : "subject.kind",
              {"1. podatnik niebędący osobą fizyczną", "2. osoba fizyczna", "3. osoba zagraniczna <SUP>1)</SUP>"}, 15);
    p.boxes(11, {{"subject.allNames", "Nazwa pełna* / Nazwisko, pierwsze imię, drugie imię**"}});
    p.boxes(12, {{"subject.shortName", "Nazwa skrócona* / Imię ojca, imię matki**"}});
    p.boxes(13,
            {{"subject.number", "Numer identyfikacyjny REGON* / Numer ewidencyjny PESEL**", 53},
             {"subject.begun", "Data rozpoczęcia działalności* / Data urodzenia**"}});
    // Writes the heading of B.2 itself and fills boxes 15 to 24, which is why no `group` call
    // stands here and the next box is 25.
    p.subjectAddress(15);
    p.group("B.3 DANE DODATKOWE PODATNIKA BĘDĄCEGO OSOBĄ ZAGRANICZNĄ");
    p.text(
        "Poz.25 i 26 wypełnia się, jeżeli podatnik jest zidentyfikowany dla potrzeb takiego podatku w tym państwie.");
    p.boxes(25,
            {{"NrIdPodatnZagr",
              "Numer identyfikacyjny podatnika w państwie siedziby (podatku od wartości dodanej lub podobnego)", 62},
             {"edtKodKraju", "Kod kraju, o którym mowa w poz.25"}});
}

// Boxes 27 to 58: the circumstances that decide on the tax, and the returns that follow from them.
// Marks that hold from a certain time are followed by a `period` row with that time.
void WriteVATR_11Page2(RegistrationPage &p)
{
    p.section("C. OBOWIĄZEK PODATKOWY W ZAKRESIE PODATKU OD TOWARÓW I USŁUG");
    p.group("C.1 OKOLICZNOŚCI OKREŚLAJĄCE OBOWIĄZEK PODATKOWY <SUP>2)</SUP>");
    // The position in the list gives the number, not the digits in the value's name. "Og 11" is
    // third and so becomes 29, "Og 3" becomes 30 and "Og 10" ends the list as 37. A new line in
    // the middle would shift all that follow, and box 38 with them.
    p.marks(
        27,
        {{"Og 1", "podatnik nie jest podatnikiem w rozumieniu art.15 ustawy"},
         {"Og 2", "podatnik posiada siedzibę działalności gospodarczej poza terytorium kraju"},
         {"Og 11",
          "podatnik rozpoczynający działalność gospodarczą nie ma prawa do zwolnienia, o którym mowa w art.113 ustawy"},
         {"Og 3", "podatnik będzie korzystał (korzysta) ze zwolnienia, o którym mowa w art.113 ustawy"},
         {"Og 4",
          "podatnik będzie dokonywał (dokonuje) sprzedaży wyłącznie zwolnionej na podstawie art.43 i 82 ustawy"},
         {"Og 5", "podatnik będzie korzystał (korzysta) ze zwolnienia, o którym mowa w art.43 ust.1 pkt 3 ustawy"},
         {"Og 6", "podatnik rezygnuje (zrezygnował) ze zwolnienia, o którym mowa w art.113 ustawy"},
         {"Og 7", "podatnik rezygnuje (zrezygnował) ze zwolnienia, o którym mowa w art.43 ust.1 pkt 3 ustawy"},
         {"Og 8", "podatnik traci (utracił) zwolnienie, o którym mowa w art.113 ustawy"},
         {"Og 9",
          "podatnik będzie dokonywał (dokonuje) sprzedaży wysyłkowej na terytorium kraju, o której mowa w art.24 ust.4 "
          "ustawy"},
         {"Og 10",
          "podatnik rezygnuje (zrezygnował) z opodatkowania sprzedaży wysyłkowej zgodnie z art.24 ust.7 ustawy"}});
    p.boxes(
        38,
        {{"OgDataZwoln",
          "Data, od której podatnik będzie korzystał ze zwolnienia lub traci prawo do zwolnienia lub rezygnuje z tego "
          "prawa"}});
    p.markList(39, "Obowiązek podatkowy u małych podatników",
               {{"MP 1", "1. podmiot wybiera (wybrał) metodę kasową"},
                {"MP 2", "2. podatnik traci (utracił) prawo do rozliczania się metodą kasową"},
                {"MP 3", "3. podatnik rezygnuje (zrezygnował) z metody kasowej"}});
    // Quarter and month are both asked for, so this takes four numbers: 40 and 41 for the quarter
    // and its year, 42 and 43 for the month and its year.
    period(p, 40,
           "Kwartał / rok rozpoczęcia rozliczania się metodą kasową albo miesiąc lub kwartał / rok utraty prawa lub "
           "rezygnacji",
           "edtMPKwartal", "edtMPMiesiac", "edtMPRok");
    // The digits at the start of the texts are part of the texts and needn't match the names:
    // "DeklKw 3" stands beside "2.".
    p.markList(44, "Deklaracje kwartalne",
               {{"DeklKw 1", "1. podatnik wybiera (wybrał) możliwość rozliczania się za okresy kwartalne"},
                {"DeklKw 3", "2. podatnik rezygnuje (zrezygnował) ze składania deklaracji za okresy kwartalne"}});
    // Without a month only 45 and 46 are used, and the next box is 47.
    period(p, 45, "Kwartał / rok, za który zostanie złożona pierwsza albo ostatnia deklaracja kwartalna",
           "edtDeklKwKwartal", {}, "edtDeklKwRok");
    p.markList(
        47, "Szczególne procedury",
        {{"Szcz 1",
          "1. podatnik zgodnie z art.114 ust.1 ustawy wybiera (wybrał) opodatkowanie w formie ryczałtu usług "
          "taksówkowych"},
         {"Szcz 2",
          "2. podatnik zgodnie z art.114 ust.4 ustawy rezygnuje (zrezygnował) z opodatkowania w formie ryczałtu usług "
          "taksówkowych"},
         {"Szcz 3", "3. podatnik będzie korzystał (korzysta) ze zwolnienia, o którym mowa w art.122 ustawy"},
         {"Szcz 4", "4. podatnik rezygnuje (zrezygnował) ze zwolnienia zgodnie z art.123 ustawy"}});
    // The quarter is the one left out here. "edtSzczKwartal" is passed as the month and fills box
    // 48 under the label "Miesiąc"; box 49 is its year.
    period(p, 48, "Miesiąc / rok wyboru ryczałtu lub rezygnacji z niego", {}, "edtSzczKwartal", "edtSzczRok");
    p.group("C.2 INFORMACJE DOTYCZĄCE SKŁADANIA DEKLARACJI <SUP> 2) </SUP>");
    // Five marks, 50 to 54. The explanation of the period below names this range, so it has to
    // change together with the list.
    p.marks(50,
            {{"Dekl 1", "VAT-7"},
             {"Dekl 2", "VAT-7K, w przypadkach, o których mowa w art.99 ust.2 lub 3 ustawy"},
             {"chkDekl1VAT7D", "VAT-7D, w przypadkach, o których mowa w art.99 ust.3 ustawy"},
             {"Dekl 3", "VAT-8, w zakresie dokonywanych nabyć zgodnie z art.99 ust.8 ustawy"},
             {"Dekl 4", "VAT-12, w przypadkach, o których mowa w art.114 ust.3 ustawy"}});
    // Uses 55 to 58, so the next page starts at 59.
    period(p, 55, "Kwartał / rok albo miesiąc / rok, za który zostanie złożona pierwsza deklaracja z poz. od 50 do 54",
           "edtDeklKwartal", "edtDeklMiesiac", "edtDeklRok");
}

// Boxes 59 to 73: trade within the EU, the signature, and what the office fills in. The footnotes
// stand here for the whole form, as this is its last page: 1) belongs to box 10 on the first page,
// 2) to the headings of C.1, C.2 and C.3, and 3) to box 60.
void WriteVATR_11Page3(RegistrationPage &p)
{
    p.group("C.3. INFORMACJE DOTYCZĄCE WYKONYWANIA TRANSAKCJI WEWNĄTRZWSPÓLNOTOWYCH <SUP> 2) </SUP>");
    p.text("Wypełniają podatnicy, o których mowa w art.97 ust.1, 2, 3 lub 13 ustawy.");
    p.text("Rejestracja podatników VAT UE (zaznaczyć właściwe kwadraty):");
    // These become 59, 60 and 61. The label of box 62, the text before box 63 and the third
    // footnote refer to them by number, so their order can't change alone.
    p.marks(
        59,
        {{"chkRej1DostTow",
          "podatnik podlegający obowiązkowi rejestracji jako podatnik VAT czynny będzie dokonywał lub dokonuje "
          "wewnątrzwspólnotowej dostawy towarów, wewnątrzwspólnotowego nabycia towarów lub będzie świadczył lub "
          "świadczy albo nabywa usługi, o których mowa w art.97 ust.3 ustawy"},
         {"chkRej3NiebPodatNabTow",
          "podatnik niepodlegający obowiązkowi rejestracji jako podatnik VAT czynny lub osoba prawna niebędąca "
          "podatnikiem w rozumieniu art.15 ustawy będzie dokonywał lub dokonuje wewnątrzwspólnotowego nabycia towarów "
          "<SUP>3)</SUP>"},
         {"chkRej4NabTow",
          "podatnik niepodlegający obowiązkowi rejestracji jako podatnik VAT czynny będzie świadczył lub świadczy "
          "usługi "
          "albo nabywa usługi, o których mowa w art.97 ust.3 ustawy"}});
    p.boxes(
        62,
        {{"edtRejestrData", "Przewidywana data rozpoczęcia dokonywania czynności wymienionych w poz.59, 60 lub 61"}});
    p.text("Zakończenie dokonywania transakcji wewnątrzwspólnotowych (wypełnia się tylko wtedy, gdy nie zaznaczono "
           "żadnego z "
           "kwadratów w poz.59, 60 i 61):");
    // A list of one, to get the same numbered row as the marks above. It follows its own value
    // only; that it excludes 59 to 61 is told in the text and has to hold in the values already.
    p.marks(63,
            {{"chkZak1Dostaw",
              "podatnik zarejestrowany jako podatnik VAT UE zaprzestał dokonywania wewnątrzwspólnotowych dostaw, "
              "wewnątrzwspólnotowych nabyć towarów oraz świadczenia lub nabywania usług"}});
    p.boxes(64, {{"edtZakOstCzynnData", "Data zaprzestania dokonywania czynności, o której mowa w poz.63"}});
    signature(p, 65, true, "Data wypełnienia (dzień - miesiąc - rok)");
    // The remarks are box 71, and the two others share a row as 72 and 73. The remarks get a
    // height of 400 here, against 80 on VAT-Z.
    p.officeSection(
        "E. ADNOTACJE URZĘDU SKARBOWEGO", 71, 400,
        {"Uwagi urzędu skarbowego", "Identyfikator przyjmującego formularz", "Podpis przyjmującego formularz"});
    p.footnote(
        "7pt",
        "<SUP>1)</SUP> Osoba zagraniczna - osoba fizyczna niemająca miejsca zamieszkania w kraju albo osoba prawna lub "
        "jednostka organizacyjna niemająca siedziby w kraju.");
    p.footnote("7pt",
               "<SUP>2)</SUP> Pozycje części C.1, C.2 i C.3 zaznacza się także w przypadku aktualizacji danych.");
    p.footnote("7pt",
               "<SUP>3)</SUP> Zaznaczenie poz.60 jest równoznaczne ze złożeniem pisemnego oświadczenia o wyborze "
               "opodatkowania "
               "wewnątrzwspólnotowego nabycia towarów na terytorium kraju.");
}

/// Only handed out blank.
void WriteVATRUE_1Page(RegistrationPage &p)
{
    // The office's box has no label and so takes no number. The taxpayer's number is box 1, and
    // the form goes on with 2.
    p.head({{{}, "Numer Identyfikacji Podatkowej podatnika", 60}, p.office({})});
    p.title("INFORMACJA DOTYCZĄCA OBOWIĄZKU PODATKOWEGO<BR>W ZAKRESIE TRANSAKCJI WEWNĄTRZWSPÓLNOTOWYCH");
    p.legal({{{}, "Załącznik do zgłoszenia rejestracyjnego VAT-R."},
             {{}, "Informację składają podatnicy, o których mowa w art. 97 ust. 1, 2 i 3 ustawy."}});
    p.section("A. DANE PODATNIKA");
    starLegend(p);
    p.group("A.1 DANE IDENTYFIKACYJNE");
    p.options(2, "Rodzaj podatnika (zaznaczyć właściwy kwadrat):", {},
              {"1. podatnik niebędący osobą fizyczną", "2. osoba fizyczna"}, 30);
    p.boxes(3, {{{}, "Nazwa pełna* / Nazwisko, pierwsze imię, data urodzenia**"}});
    p.section("B. INFORMACJE DOTYCZĄCE WYKONYWANIA TRANSAKCJI WEWNĄTRZWSPÓLNOTOWYCH");
    // `obliged` ends with "będzie", while `notObliged` stops before the verb. The latter also
    // begins the last line of box 6, which goes on with "rezygnuje", so the third line of box 4
    // has to add "będzie" itself.
    const Html obliged = "podatnik podlegający obowiązkowi rejestracji jako podatnik VAT czynny będzie ",
               notObliged = "podatnik niepodlegający obowiązkowi rejestracji jako podatnik VAT czynny lub osoba prawna "
                            "niebędąca podatnikiem w rozumieniu art.15 ustawy ",
               services = "usługi, o których mowa w art.28 ust.3, 4, 6 i 7 ustawy";
    // The names are empty because no value belongs to these marks; the sheet is filled in by hand.
    p.markList(
        4, "Rejestracja podatników VAT UE (zaznaczyć właściwe kwadraty, także w przypadku aktualizacji)",
        {{{}, Html("1. ") + obliged + "dokonywał / dokonuje <SUP>1)</SUP> wewnątrzwspólnotowej dostawy towarów"},
         {{}, Html("2. ") + obliged + "dokonywał / dokonuje <SUP>1)</SUP> wewnątrzwspólnotowego nabycia towarów"},
         {{},
          Html("3. ") + notObliged + "będzie dokonywał / dokonuje <SUP>1)</SUP> wewnątrzwspólnotowego nabycia towarów"},
         {{}, Html("4. ") + obliged + "nabywał / nabywa <SUP>1)</SUP> " + services}});
    p.boxes(5, {{{}, "Przewidywana data rozpoczęcia dokonywania czynności wymienionych w poz.4"}});
    p.markList(6, "Informacje o zakończeniu dokonywania transakcji wewnątrzwspólnotowych",
               {{{}, "1. podatnik zaprzestał dokonywania wewnątrzwspólnotowych dostaw"},
                {{}, "2. podatnik zaprzestał dokonywania wewnątrzwspólnotowego nabycia towarów"},
                {{}, "3. podatnik zaprzestał nabywania usług, o których mowa w art.28 ust.3, 4, 6 i 7 ustawy"},
                {{}, Html("4. ") + notObliged + "rezygnuje z opodatkowania zgodnie z art.10 ust.8 ustawy"}});
    p.boxes(7, {{{}, "Data dokonania ostatniej czynności, o której mowa w poz.6"}});
    p.options(8, "Podatnik złożył u naczelnika urzędu skarbowego kaucję, zgodnie z art.97 ust.7 ustawy", {},
              {"1. tak", "2. nie"}, 20);
    // Belongs to the pairs such as "dokonywał / dokonuje" in box 4. Both verbs are printed, and
    // whoever fills in the sheet crosses out one.
    p.footnote("7pt", "<SUP> 1) </SUP> Niepotrzebne skreślić.");
}

// A single page that tells when and why the taxable activity ended, and for which period the last
// return is filed. Head, identity, address and signature are built as on VAT-R, with the same
// "subject" values.
void WriteVATZ_4Page(RegistrationPage &p)
{
    p.head({{"subject.NIP", "Numer Identyfikacji Podatkowej", 50},
            {.name = "sent.VAT-Z", .label = "Numer dokumentu", .to = 80, .bg = CellBgNormal},
            p.office("Status")});
    p.title(
        "ZGŁOSZENIE O ZAPRZESTANIU WYKONYWANIA CZYNNOŚCI<BR>PODLEGAJĄCYCH OPODATKOWANIU PODATKIEM OD TOWARÓW I USŁUG",
        12);
    p.legal({{"Podstawa prawna:", "Art.96 ust.6 ustawy z dnia 11 marca 2004 r. o podatku od towarów i usług."},
             {"Miejsce składania:",
              "Naczelnik urzędu skarbowego właściwy dla podatnika w ostatnim dniu wykonywania czynności podlegających "
              "opodatkowaniu."}},
            CellBgNormal);
    p.section("A. MIEJSCE SKŁADANIA ZGŁOSZENIA");
    p.boxes(4, {{"subject.office", "Naczelnik urzędu skarbowego, do którego adresowane jest zgłoszenie"}});
    p.section("B. DANE PODATNIKA");
    starLegend(p);
    p.group("B.1. DANE IDENTYFIKACYJNE * / DANE PERSONALNE **");
    // Only two texts, so "subject.kind" is enough and nothing has to be decided first as in box 10
    // of VAT-R.
    p.options(5, "Rodzaj podatnika (zaznaczyć właściwy kwadrat):", "subject.kind",
              {"1. podatnik niebędący osobą fizyczną", "2. osoba fizyczna"}, 30);
    p.boxes(6, {{"subject.nameAndBirth", "Nazwa pełna * / Nazwisko, pierwsze imię, data urodzenia **"}});
    p.subjectAddress(7);
    p.section(
        "C. ZGŁOSZENIE O ZAPRZESTANIU WYKONYWANIA CZYNNOŚCI PODLEGAJĄCYCH OPODATKOWANIU PODATKIEM OD TOWARÓW I USŁUG");
    p.boxes(20, {{"DataZaprzestania", "Data zaprzestania wykonywania czynności (dzień - miesiąc - rok)"}});
    p.options(21, "Przyczyna zaprzestania wykonywania czynności (zaznaczyć właściwy kwadrat):", "Przyczyna",
              {"1. likwidacja", "2. upadłość", "3. śmierć podatnika", "4. inna"}, 12);
    // An office of its own: "subject.vatOffice" is where the last return was filed, while box 4
    // shows "subject.office", to which this form is addressed.
    p.boxes(22,
            {{"subject.vatOffice",
              "Urząd skarbowy, w którym złożono ostatnią deklarację podatkową dla podatku od towarów i usług"}});
    // One box shows two columns, the quarter or month and the year, with a slash between them. A
    // single name can't do that, so the content is put together here.
    const Html lastPeriod = p.column("OstDeklOkres") + "/" + p.column("OstDeklRok");
    // On a form that isn't filled the slash would still be printed between two empty columns, so a
    // blank takes the place of the whole content.
    p.boxes(23,
            {{.name = "OstDeklOkres",
              .label = "Kwartał, miesiąc/rok, za który podatnik złożył (złoży) ostatnią deklarację podatkową",
              .content = p.isFilled() ? lastPeriod : Html("&nbsp;"),
              .css = "WartoscT"}});
    // Without the contact boxes this takes 24 to 27, and the office section follows at 28.
    signature(p, 24, false, "Data wypełnienia zgłoszenia");
    p.officeSection(
        "E. ADNOTACJE URZĘDU SKARBOWEGO", 28, 80,
        {"Uwagi urzędu skarbowego", "Identyfikator przyjmującego formularz", "Podpis przyjmującego formularz"});
}
