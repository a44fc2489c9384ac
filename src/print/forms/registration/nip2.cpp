/*
 * Lays out the four pages of the NIP-2 notification, which legal persons and organisational units
 * file about their tax number. Each page function sends its sections to RegistrationPage from top
 * to bottom and mostly names the value that a box shows; an empty name ties the box to no value.
 * The numbers in the calls are the positions printed on the form. They run on from one page to the
 * next and the Polish instructions quote them, so a box put in or taken out shifts everything
 * after it, the quoted numbers too.
 */
#include "print/forms/registration/forms.h"
#include "print/forms/registration/legalforms.h"

namespace {

/// Check marks beside what they mean, in two columns; one of them can be set.
void statuses(RegistrationPage &p, bool shelteredWork)
{
    // The place in the array gives the printed number: these five get 1 to 5, which is why the
    // other column is told to begin at 6 and why the test below looks for 3.
    const Html left[] = {"bank lub inna instytucja finansowa", "zagraniczne przedsiębiorstwo drobnej wytwórczości",
                         "zakład pracy chronionej", "spółka z udziałem kapitału zagranicznego",
                         "jednoosobowa spółka Skarbu Państwa (samorządu terytorialnego)"};
    // Four texts, numbered 6 to 9. Literals with no comma between them join into one, so the third
    // entry is written in three pieces; a comma there would make more entries and shift the
    // numbers.
    const Html right[] = {
        "spółka prawa handlowego, w której udział Skarbu Państwa, przedsiębiorstw państwowych, spółdzielni i jednostek "
        "samorządu terytorialnego nie przekracza 50%",
        "zakład aktywności zawodowej",
        "podmiot należący do kategorii podatników, o których mowa w art.5 ust.9b ustawy z dnia 21 czerwca 1996 r. o "
        "urzędach "
        "i izbach skarbowych",
        "organizacja pożytku publicznego"};
    const auto column = [&p, shelteredWork](std::span<const Html> texts, int first) {
        Html marks;
        for (const Html &text : texts) {
            // Number 3 is the sheltered workshop in the left column. The right column starts at 6
            // and cannot meet the test, so both can share this code.
            marks += div("Naglowek", p.check(Html(first) + ". " + text, first == 3 && shelteredWork));
            ++first;
        }
        return marks;
    };
    p.row({{.to = 50, .look = {.css = "stylL", .valign = "top", .bg = CellBgWhite}, .content = column(left, 1)},
           {.look = {.css = "stylR", .valign = "top", .bg = CellBgWhite}, .content = column(right, 6)}});
}

/// One of the four who sign: name, signature, and the number that tells who he is.
void representative(RegistrationPage &p, int number)
{
    const QByteArray n = QByteArray::number(number);
    // Each person takes four positions, three in the first row and one in the second: 97 to 100
    // for the first, 109 to 112 for the fourth. That is why the office section starts at 113, and
    // why the instruction on the page names 99, 103, 107 and 111, the third box of each.
    const int box = 93 + 4 * number;
    // Which number it is matters once there is one; a form without it is filled in by hand.
    const bool given = !p.values()["eNip" + n].asString().isEmpty();
    const bool isPesel = p.values()["cbNip" + n].asInteger() == 1;
    p.item(number);
    p.boxes(box,
            {{"eImie" + n, "Imię", 30},
             {"eNazwisko" + n, "Nazwisko", 58},
             {{}, "Podpis i pieczątka osoby reprezentującej składającego"}});
    // With a number given, exactly one of the two labels is struck out, the kind that it is not.
    // Without one, both conditions are false and both labels stay for the signer to choose from.
    p.boxes(box + 3,
            {{"eNip" + n,
              struck("Identyfikator podatkowy NIP", given && isPesel) + " / " + struck("numer PESEL", given && !isPesel)
                  + " <SUP>(niepotrzebne skreślić)</SUP>"}});
}

} // namespace

// Positions 1 to 38, of which the head takes the first three. The values under "firm." come from
// registrationValues(), but it does not set chkNazwa, chkRegon and chkKRS: those marks have to
// arrive with the answers.
void WriteNIP2_9Page1(RegistrationPage &p)
{
    p.head({{"firm.NIP", "Identyfikator podatkowy NIP", 50}, p.office("Numer dokumentu", 80), p.office("Status")});
    p.title("ZGŁOSZENIE IDENTYFIKACYJNE / ZGŁOSZENIE AKTUALIZACYJNE <SUP>1)</SUP><BR>OSOBY PRAWNEJ LUB JEDNOSTKI "
            "ORGANIZACYJNEJ NIEMAJĄCEJ<BR>OSOBOWOŚCI PRAWNEJ, BĘDĄCEJ PODATNIKIEM LUB PŁATNIKIEM");
    p.legal(
        {{{},
          "Formularz przeznaczony dla osób prawnych i jednostek organizacyjnych niemających osobowości prawnej, "
          "będących "
          "podatnikami lub płatnikami."},
         {"Podstawa prawna:",
          "Ustawa z dnia 13 października 1995 r. o zasadach ewidencji i identyfikacji podatników i płatników, zwana "
          "dalej \"ustawą\"."},
         {"Termin składania:", "Zgodnie z art.6, 7 i 9 ustawy."},
         {"Miejsce składania:", "Naczelnik właściwego urzędu skarbowego."}},
        CellBgNormal);
    p.section("A. CEL I MIEJSCE ZŁOŻENIA ZGŁOSZENIA");
    p.text("W poz. 4 należy zaznaczyć właściwy kwadrat: nr 1 - w przypadku pierwszego zgłoszenia, nr 2 - w przypadku "
           "aktualizacji danych, nr 3 - gdy NIP przechodzi na następcę prawnego.");
    p.options(4, "Przeznaczenie formularza (zaznaczyć właściwy kwadrat):", "RGPrzeznaczenieForm",
              {"1. zgłoszenie identyfikacyjne", "2. zgłoszenie aktualizacyjne",
               "3. zgłoszenie aktualizacyjne związane z przejściem NIP na następcę prawnego"});
    p.boxes(5, {{"firm.office", "Naczelnik urzędu skarbowego, do którego jest adresowane zgłoszenie"}});

    p.section("B. DANE SKŁADAJĄCEGO");
    p.text("Jeżeli składający zgłasza zmianę nazwy, REGON lub danych o rejestracji (część B.4) - zaznaczyć właściwy "
           "kwadrat "
           "(poz. 7, 10, 35).");
    p.group("B.1. DANE IDENTYFIKACYJNE");
    // A mark for a change takes a position of its own: the name is 6 and its mark 7. The mark's
    // label quotes the number of its box as plain text, so the two have to be altered together.
    p.boxes(6, {{"firm.NazwaPelnaPIT", "Nazwa pełna", 82}, p.mark("chkNazwa", "Zmiana w poz.6")});
    p.boxes(8,
            {{"firm.Nazwa", "Nazwa skrócona", 52}, {"firm.Regon", "REGON", 82}, p.mark("chkRegon", "Zmiana w poz.9")});
    p.group("B.2. ADRES SIEDZIBY");
    p.address(11, "seat");
    p.group("B.3. ADRES DO KORESPONDENCJI");
    p.text("Wypełnić tylko wtedy, gdy adres jest inny niż w części B.2.");
    // registrationValues() sets nothing under this name. An address fills ten positions, here 21
    // to 30, as the seat did from 11 to 20.
    p.address(21, "none");
    p.group("B.4. DANE O REJESTRACJI W KRAJOWYM REJESTRZE SĄDOWYM LUB W INNYM REJESTRZE");
    p.text("Dane o rejestracji podają składający, którzy podlegają wpisowi do rejestru.");
    p.boxes(
        31,
        {{"firm.OrganRejestrowy", "Nazwa organu prowadzącego rejestr", 52}, {"firm.NazwaRejestru", "Nazwa rejestru"}});
    p.boxes(33,
            {{"firm.DataRejestracji", "Data rejestracji lub zmiany (dzień - miesiąc - rok)", 52},
             {"firm.NumerWRejestrze", "Numer w rejestrze", 82},
             p.mark("chkKRS", "Zmiana w części B.4")});
    p.group("B.5. KONTAKT");
    p.boxes(36, {{"firm.Telefon"}, {"firm.Fax", "Faks"}, {"firm.Email", "E-mail"}});
    p.footnote(
        "7pt",
        "<SUP>1)</SUP> Formularz składany jest jako zgłoszenie identyfikacyjne albo aktualizacyjne. W zgłoszeniu "
        "aktualizacyjnym w poz.1 należy podać NIP składającego.");
}

// Positions 39 to 47. What the squares say about the kind of firm comes from addBooks(), which
// works out legalPerson, firm.fullAccounting and firm.ZPCHR as yes or no from the firm's columns.
void WriteNIP2_9Page2(RegistrationPage &p)
{
    p.group("B.6. DATY DOTYCZĄCE PROWADZONEJ DZIAŁALNOŚCI ORAZ JEJ ZAKOŃCZENIA");
    p.height(34).boxes(39,
                       {p.choiceBox("RGRodzajDaty", "Rodzaj daty (zaznaczyć właściwy kwadrat):",
                                    {"1. rozpoczęcie działalności", "2. zawieszenie działalności<BR>",
                                     "3. wznowienie działalności", "4. ustanie bytu prawnego"},
                                    66, 7),
                        {"dtData", "Data (dzień - miesiąc - rok)"}});
    p.group("B.7. FORMA ORGANIZACYJNO-PRAWNA");
    p.text(
        "Do zgłoszenia identyfikacyjnego należy dołączyć: NIP-2/A - jednostka macierzysta, która zaznaczyła w poz.41 "
        "kwadrat nr 1, NIP-D - podatkowa grupa kapitałowa, która zaznaczyła kwadrat nr 4; do zgłoszenia "
        "aktualizacyjnego - "
        "stosownie do okoliczności.");
    // The value "filled" is true in each row that registrationValues() makes, so a form filled
    // from one gets square 3, a subject without separate internal units. The other squares have no
    // value behind them.
    p.markList(
        41, "Forma organizacyjna (zaznaczyć właściwy kwadrat):",
        {{{},
          "1. podmiot mający wyodrębnione jednostki wewnętrzne podlegające obowiązkowi ewidencyjnemu - jednostka "
          "macierzysta"},
         {{}, "2. wyodrębniona jednostka wewnętrzna podlegająca obowiązkowi ewidencyjnemu"},
         {"filled", "3. podmiot niebędący wyodrębnioną jednostką wewnętrzną i niemający takich jednostek"},
         {{}, "4. podatkowa grupa kapitałowa"}});
    p.options(42, "Podstawowa forma prawna (zaznaczyć właściwy kwadrat):", "legalPerson",
              {"1. osoba prawna", "2. jednostka organizacyjna niemająca osobowości prawnej"}, 20);
    // The content is built here from the code in firm.SzFormaPrawna, since registrationValues()
    // sets no value called legalForm. The two lists in the row below belong to this same position
    // and use up no number.
    p.boxes(
        43,
        {{.name = "legalForm",
          .label = "Szczególna forma prawna - wg &sect;8 rozporządzenia Rady Ministrów z dnia 27 lipca 1999 r. w "
                   "sprawie sposobu i metodologii prowadzenia i aktualizacji rejestru podmiotów gospodarki narodowej",
          .content = Html("Kod <SPAN class=\"WartoscT\">") + legalFormCode(p.values()["firm.SzFormaPrawna"].value())
              + "</SPAN>"}});
    p.row({{.to = 50, .look = {.css = "stylLT", .valign = "top", .bg = CellBgWhite}, .content = legalFormList(0)},
           {.look = {.css = "stylTR", .valign = "top", .bg = CellBgWhite}, .content = legalFormList(1)}});
    p.text("<SPAN>***</SPAN>Należy dołączyć na formularzu NIP-D informacje o wszystkich wspólnikach; w zgłoszeniu "
           "aktualizacyjnym - stosownie do okoliczności i zmian.");
    p.group("B.8. INFORMACJE UZUPEŁNIAJĄCE");
    p.options(44, "Podmiot sporządzający bilans (zaznaczyć właściwy kwadrat):", "firm.fullAccounting",
              {"1. tak", "2. nie"}, 20);
    p.row({{.look = {.css = "stylLTR", .bg = CellBgWhite},
            .content =
                div("Naglowek",
                    "45. Status szczególny (należy wpisać znak plus, a w przypadku utraty statusu - znak minus)")}});
    // The heading of position 45 and these marks are rows of their own that do not go through
    // boxes(), so the next call has to be told 46.
    statuses(p, p.isOn("firm.ZPCHR"));
    p.height(35).boxes(46,
                       {{"firm.RodzajDzialalnosci",
                         "Rodzaj przeważającej działalności (według Polskiej Klasyfikacji Działalności (PKD))", 80},
                        {"firm.EKD", "Kod PKD"}});
}

// Positions 48 to 74. Two of the firm's accounts are printed here, account1 and account2, and
// mainFormOf() gives the same number for a firm that is not a natural person. NIP-B goes on from
// that number, so changing only one of them would leave an account out or print it twice.
void WriteNIP2_9Page3(RegistrationPage &p)
{
    const Html bank = "Pełna nazwa banku (oddziału) / SKOK";
    p.group("B.9. INFORMACJA O NUMERACH IDENTYFIKACYJNYCH UZYSKANYCH W INNYCH KRAJACH");
    p.text(
        "Wypełnia tylko składający, który posiada numery służące identyfikacji dla celów podatkowych lub ubezpieczeń "
        "społecznych uzyskane w innych krajach. W przypadku braku miejsca należy dołączyć listę; nie dotyczy to "
        "zgłoszeń składanych drogą elektroniczną.");
    p.boxes(48,
            {{{}, "Kraj", 30},
             {{}, "Numer", 55},
             p.choiceBox(
                 {}, "Powód zgłoszenia (zaznaczyć właściwy kwadrat):", {"1. numer aktualny", "2. numer nieaktualny"})});
    p.section("B.10 RACHUNKI ZWIĄZANE Z PROWADZONĄ DZIAŁALNOŚCIĄ GOSPODARCZĄ");
    p.text("Kraj siedziby banku (oddziału) należy podać, gdy rachunek jest prowadzony za granicą.");
    p.group("B.10.1 RACHUNEK DO ZWROTU PODATKU LUB NADPŁATY");
    // accountsToPrint() puts default accounts first, which is what makes account1 the one for
    // refunds. Without a closing mark an account takes four positions, 51 to 54; account2 below
    // has the mark and takes five, 56 to 60.
    p.account(51, "account1", {}, bank);
    p.text(
        "W przypadku zmiany rachunku do zwrotu należy podać w poz.55 numer rachunku poprzednio wskazanego do zwrotu.");
    p.boxes(55, {{"ePoprzedniZwrot", "Numer rachunku poprzednio wskazanego do zwrotu"}});
    p.group("B.10.2 RACHUNKI ZWIĄZANE Z DZIAŁALNOŚCIĄ");
    p.text("Należy podać wszystkie pozostałe rachunki związane z prowadzoną działalnością. W przypadku braku miejsca "
           "należy "
           "dołączyć listę.");
    p.account(56, "account2", {"account2.closed", "Likwidacja rachunku"}, bank);
    p.group("B.11 INNE RACHUNKI");
    p.group("B.11.1 RACHUNEK WŁAŚCIWY DO PRZEKAZANIA 1% PODATKU NA RZECZ ORGANIZACJI POŻYTKU PUBLICZNEGO");
    p.text("Wypełniają organizacje pożytku publicznego w rozumieniu ustawy z dnia 24 kwietnia 2003 r. o działalności "
           "pożytku "
           "publicznego i o wolontariacie.");
    p.account(61, "none", {}, bank);
    p.group("B.12. ADRES MIEJSCA PRZECHOWYWANIA DOKUMENTACJI RACHUNKOWEJ");
    p.address(65, "books");
}

// Positions 75 to 112 are for the taxpayer and those from 113 for the office. One place of
// business is printed, place1, in step with mainFormOf(); further ones go on NIP-C.
void WriteNIP2_9Page4(RegistrationPage &p)
{
    p.group("B.13. ADRESY MIEJSC PROWADZENIA DZIAŁALNOŚCI");
    p.text("W zgłoszeniu identyfikacyjnym należy podać wszystkie miejsca prowadzenia działalności, w tym magazyny. W "
           "przypadku braku miejsca należy dołączyć listę z zakresem danych poz. od 75 do 86. Adresy nietypowe należy "
           "opisać "
           "możliwie dokładnie.");
    p.place(75, "place1",
            "Powód zgłoszenia adresu (zaznaczyć właściwy kwadrat):", "Określenie opisowe adresu nietypowego");
    p.section("C. DANE IDENTYFIKACYJNE JEDNOSTKI MACIERZYSTEJ");
    p.text("Wypełniają tylko wyodrębnione jednostki wewnętrzne (poz.41 kwadrat nr 2).");
    p.boxes(87, {{{}, "Identyfikator podatkowy NIP", 34}, {{}, "Nazwa pełna"}});
    p.section("D. INFORMACJA O ZAŁĄCZNIKACH");
    p.text("W poz. od 89 do 93 należy podać liczbę dołączonych formularzy, w poz.94 - dołączone dokumenty.");
    // The fourth and fifth boxes, 92 and 93, show how many NIP-B and NIP-C attachments there are,
    // as registrationValues() counted them. The first three have no value behind them.
    p.boxes(89,
            {{{}, "NIP-2/A", 14},
             {{}, "NIP-D", 25},
             {{}, "Lista, o której mowa w części B.9.", 50},
             {"NIP-B", "Lista, o której mowa w części B.10.2.", 75},
             {"NIP-C", "Lista, o której mowa w części B.13."}});
    p.options(94, "Dołączone dokumenty (zaznaczyć właściwy kwadrat)", {},
              {"1. pełnomocnictwo", "2. postanowienie sądu o ustanowieniu kuratora"}, 30);
    p.section("E. DANE I PODPISY OSÓB REPREZENTUJĄCYCH SKŁADAJĄCEGO",
              "(spośród osób uprawnionych do reprezentowania składającego)");
    p.text("W poz. 99, 103, 107 i 111 należy wskazać funkcję osoby uprawnionej do reprezentowania składającego, np. "
           "członek "
           "zarządu, wspólnik, prokurent.");
    p.height(50).boxes(
        95, {{{}, "Pieczęć składającego", 58}, {"today", "Data wypełnienia formularza (dzień - miesiąc - rok)"}});
    for (const int number : {1, 2, 3, 4})
        representative(p, number);
    // representative() sets the item and does not clear it, so it is put back to 0 once, after the
    // fourth person and before the office section.
    p.item(0);
    p.officeSection("F. ADNOTACJE URZĘDU SKARBOWEGO", 113, 20,
                    {"Uwagi urzędu skarbowego", "Identyfikator przyjmującego formularz",
                     "Podpis przyjmującego formularz", "Data rejestracji w systemie (dzień - miesiąc - rok)",
                     "Identyfikator rejestrującego formularz w systemie",
                     "Podpis rejestrującego formularz w systemie"});
    p.penalties();
}
