#include "print/forms/registration/forms.h"

#include "print/formpieces.h"

namespace {

/// The numbers of the boxes whose contents changed; none is asked about the sex.
Html changedBoxes(RegistrationPage &p)
{
    Html squares;
    for (const int box : {8, 9, 10, 11, 12, 13, 14, 15, 17, 18, 19, 20})
        squares += numberedSquareHtml(p.page().printout(), box, p.isOn("chk" + QByteArray::number(box))) + blanks(4);
    return squares;
}

Html yesNo(const RegistrationPage &p, const QByteArray &answer)
{
    return p.check("1. nie", p.isFilled() && !p.isOn(answer)) + blanks(40) + p.check("2. tak", p.isOn(answer));
}

} // namespace

void WriteNIP1_6Page1(RegistrationPage &p)
{
    p.head({{"owner.NIP", "Numer Identyfikacji Podatkowej (NIP)", 50},
            p.office("Numer dokumentu", 80),
            p.office("Status")});
    const int purpose = p.isFilled() ? p.values()["RGPrzeznaczenieForm"].asInteger() : -1;
    p.title(struck("ZGŁOSZENIE IDENTYFIKACYJNE", purpose == 1) + " / "
            + struck("ZGŁOSZENIE AKTUALIZACYJNE", purpose == 0)
            + "<SUP>1)</SUP><BR>OSOBY FIZYCZNEJ PROWADZĄCEJ SAMODZIELNIE DZIAŁALNOŚĆ<BR>GOSPODARCZĄ - NIEBĘDĄCEJ "
              "PRZEDSIĘBIORCĄ");
    p.legal(
        {{"Podstawa prawna:",
          "Ustawa z dnia 13 października 1995 r. o zasadach ewidencji i identyfikacji podatników i płatników (Dz.U. z "
          "2004 r. Nr 269, poz.2681, z późn. zm.), zwana dalej \"ustawą\"."},
         {"Składający:",
          "Formularz przeznaczony dla osób fizycznych prowadzących samodzielnie działalność gospodarczą, "
          "niebędących przedsiębiorcami, z wyjątkiem osób prowadzących ją wyłącznie jako wspólnicy spółek jawnych, "
          "partnerskich, komandytowych i komandytowo-akcyjnych."},
         {"Termin składania:", "Zgodnie z art.6, 7 i 9 ustawy."},
         {"Miejsce składania:", "Naczelnik urzędu skarbowego właściwy na podstawie art.4 ustawy."}},
        CellBgNormal);

    p.section("A. CEL I MIEJSCE ZŁOŻENIA ZGŁOSZENIA");
    p.text(Html("W poz.4 należy zaznaczyć: ") + p.blackSquare() + " kwadrat nr 1 - w przypadku pierwszego zgłoszenia, "
           + p.blackSquare()
           + " kwadrat nr 2 - w przypadku aktualizacji danych. Jeżeli w poz.6 zaznaczono kwadrat nr 1, wystarczy "
             "wypełnić część B.1 oraz te części, w których nastąpiła zmiana danych.");
    p.options(4, "Przeznaczenie formularza (zaznaczyć właściwy kwadrat)", "RGPrzeznaczenieForm",
              {"1. zgłoszenie identyfikacyjne", "2. zgłoszenie aktualizacyjne"}, 20);
    p.boxes(5, {{"owner.office", "Naczelnik urzędu skarbowego, do którego adresowane jest zgłoszenie"}});
    p.boxes(6,
            {{.name = "CheckBoxZmianaWlasNaczel",
              .label = "Nastąpiła zmiana właściwości naczelnika urzędu skarbowego - wypełniać tylko w przypadku "
                       "zgłoszenia aktualizacyjnego (zaznaczyć właściwy kwadrat):",
              .content = yesNo(p, "CheckBoxZmianaWlasNaczel")}});
    p.boxes(7,
            {{"edPoprzedniNaczelnikUS",
              "Poprzednio właściwy naczelnik urzędu skarbowego (należy wypełnić tylko w przypadku zaznaczenia w poz.6 "
              "kwadratu nr 2)"}});

    p.section("B. DANE SKŁADAJĄCEGO");
    p.group("B.1. DANE IDENTYFIKACYJNE");
    p.boxes(
        8,
        {{"owner.PESEL", "Numer ewidencyjny PESEL", 34}, {"owner.Nazwisko", {}, 67}, {"owner.Imię", "Pierwsze Imię"}});
    p.boxes(11, {{"owner.Drugie imię", "Drugie Imię", 34}, {"owner.Imię ojca", {}, 67}, {"owner.Imię matki"}});
    p.boxes(14,
            {{"owner.Data urodzenia", "Data urodzenia (dzień - miesiąc - rok)", 34},
             {"owner.Miejsce urodzenia", "Miejsce (miejscowość) urodzenia", 67},
             p.choiceBox("owner.Plec", "Płeć (zaznaczyć właściwy kwadrat)", {"1. kobieta", "2. mężczyzna"})});
    p.boxes(17,
            {{"owner.Nazwisko rodowe", "Nazwisko rodowe (według aktu urodzenia)", 50},
             {"owner.document", "Rodzaj dokumentu stwierdzającego tożsamość <SUP>2)</SUP>"}});
    p.boxes(19,
            {{"owner.Seria i nr", "Seria i numer dokumentu stwierdzającego tożsamość <SUP>2)</SUP>", 50},
             {"owner.Obywatelstwo", "Obywatelstwo (należy wymienić wszystkie posiadane obywatelstwa)"}});
    p.group("B.2. INFORMACJA O ZMIANACH DANYCH WYKAZANYCH W CZĘŚCI B.1.");
    p.text("Wypełniać tylko w przypadku zgłoszenia aktualizacyjnego, jeżeli nastąpiła zmiana danych w części B.1.");
    p.boxes(21,
            {{.name = "changed",
              .label = "Numery zmienionych pozycji (należy zaznaczyć kwadraty z numerami pozycji, w których nastąpiła "
                       "zmiana danych):",
              .content = changedBoxes(p)}});
    p.group("B.3. INFORMACJA O NUMERACH IDENTYFIKACYJNYCH UZYSKANYCH W INNYCH KRAJACH");
    p.text("Należy podać numery służące identyfikacji dla celów podatkowych lub ubezpieczeń społecznych.");
    p.boxes(22, {{{}, "Kraj", 20}, {{}, "Numer", 50}, {{}, "Kraj", 70}, {{}, "Numer"}});
    p.group("B.4. ADRES MIEJSCA ZAMIESZKANIA");
    p.text("Adres ten jest również adresem do korespondencji, chyba że zaznaczono kwadrat w poz.38 lub 98.");
    p.boxes(26, {{"owner.Z Data", "Data zamieszkania (dzień - miesiąc - rok)"}});
    p.address(27, "home");
    p.footnote(
        "7pt",
        "<SUP>1)</SUP> Formularz składany jest jako zgłoszenie identyfikacyjne albo aktualizacyjne. W zgłoszeniu "
        "aktualizacyjnym w poz.1 należy podać NIP składającego.");
    p.footnote(
        "7pt",
        "<SUP>2)</SUP> Obywatele polscy podają dane dowodu osobistego, a dane innych dokumentów tylko wtedy, gdy "
        "dowodu osobistego nie posiadają.");
}

void WriteNIP1_6Page2(RegistrationPage &p)
{
    p.group("B.5. ADRES MIEJSCA ZAMELDOWANIA (stałego lub czasowego, jeżeli brak stałego)");
    p.text("Poz. od 38 do 49 wypełnia się tylko wtedy, gdy adres zameldowania jest inny niż adres zamieszkania.");
    p.marks(
        37,
        {{"owner.unregistered", "Kwadrat należy zaznaczyć, jeżeli składający nie posiada adresu miejsca zameldowania"},
         {"chkKorespNaAdresZameldowania",
          "Kwadrat należy zaznaczyć, jeżeli korespondencja ma być wysyłana na niżej podany adres miejsca "
          "zameldowania"}});
    p.boxes(39, {{"owner.Data", "Data zameldowania (dzień-miesiąc-rok)"}});
    p.address(40, p.isOn("owner.@ZOps") ? "registered" : "none");
    p.group("B.6. KONTAKT");
    p.boxes(50, {{"owner.Telefon"}, {"owner.Fax", "Faks"}, {"owner.E-mail"}});
    p.group("B.7. OSOBISTY RACHUNEK BANKOWY");
    p.text("Podanie rachunku nie jest obowiązkowe. Posiadaczem lub współposiadaczem rachunku musi być składający. "
           "Podanie rachunku aktualizuje poprzednie dane. Zaznaczenie poz.57 oznacza rezygnację ze zwrotów na rachunek "
           "osobisty. Poz.53 wypełnia się tylko dla rachunków prowadzonych za granicą.");
    p.account(53, "owner", {"CheckBoxRezygnacja", "Rezygnacja"});

    p.section("C. DANE DOTYCZĄCE PROWADZONEJ SAMODZIELNIE DZIAŁALNOŚCI GOSPODARCZEJ");
    p.text("Zakończenie prowadzenia działalności zgłasza się na formularzu NIP-3.");
    p.group("C.1. DATA ROZPOCZĘCIA DZIAŁALNOŚCI, NUMER IDENTYFIKACYJNY REGON, RODZAJ DZIAŁALNOŚCI, STATUS SZCZEGÓLNY "
            "DZIAŁALNOŚCI");
    p.boxes(58,
            {{"firm.Data rozp. działalności", "Data rozpoczęcia działalności (dzień - miesiąc - rok)", 50},
             {"firm.Regon", "Numer Identyfikacyjny REGON nadany składającemu"}});
    p.boxes(60,
            {{"firm.RodzajDzialalnosci",
              "Rodzaj przeważającej działalności (należy podać rodzaj przeważającej działalności gospodarczej, w "
              "przypadku rozpoczynających - rodzaj planowanej działalności, według Polskiej Klasyfikacji Działalności "
              "(PKD)) <SUP>3)</SUP>",
              80},
             {"firm.EKD", "Kod PKD"}});
    p.boxes(62,
            {p.choiceBox("firm.ZPCHR", "Status szczególny działalności (zaznaczyć właściwe kwadraty)",
                         {"1. prowadzi zakład pracy chronionej", "2. nie prowadzi zakładu pracy chronionej",
                          "3. prowadzi zagraniczne przedsiębiorstwo drobnej wytwórczości"})});
    p.group("C.2. RACHUNKI ZWIĄZANE Z DZIAŁALNOŚCIĄ GOSPODARCZĄ");
    p.text("Kraj siedziby banku (oddziału) należy podać, gdy rachunek jest prowadzony za granicą.");
    p.group("C.2.1 RACHUNEK NA KTÓRY BĘDZIE DOKONYWANY ZWROT PODATKU");
    p.account(63, "account1");
    p.text(
        "W przypadku zmiany rachunku, na który ma być dokonywany zwrot podatku, należy podać numer rachunku poprzednio "
        "wskazanego.");
    p.boxes(67, {{"ePoprzedniZwrot", "Numer rachunku bankowego poprzednio wskazanego do zwrotu"}});
    p.footnote("7pt",
               "<SUP>3)</SUP> Rodzaj przeważającej działalności ustala się zgodnie z rozporządzeniem Rady Ministrów w "
               "sprawie Polskiej Klasyfikacji Działalności (PKD).");
}

void WriteNIP1_6Page3(RegistrationPage &p)
{
    p.group("C.2.2. RACHUNKI ZWIĄZANE Z DZIAŁALNOŚCIĄ (z wyjątkiem rachunku wskazanego do zwrotów w poz. 63-66 części "
            "C.2.1)");
    p.text("W przypadku braku miejsca na wpisanie dalszych rachunków należy wypełnić formularz NIP-B.");
    for (const int number : {1, 2}) {
        p.item(number);
        const QByteArray account = "account" + QByteArray::number(number + 1);
        p.account(63 + 5 * number, account, {account + ".closed", "Likwidacja rachunku"});
    }
    p.item(0);
    p.group("C.3. RODZAJ PROWADZONEJ DOKUMENTACJI RACHUNKOWEJ I MIEJSCE JEJ PRZECHOWYWANIA");
    p.group("C.3.1 PROWADZENIE DOKUMENTACJI RACHUNKOWEJ");
    p.options(78, "Rodzaj prowadzonej dokumentacji rachunkowej (zaznaczyć właściwy kwadrat)", "books",
              {"1. księgi rachunkowe", "2. podatkowa księga przychodów i rozchodów", "3. inne ewidencje",
               "4. nie jest prowadzona"});
    const bool office = p.values()["firm.B Dokumentacja"].asInteger() == 1;
    p.options(79, "Prowadzenie dokumentacji rachunkowej (zaznaczyć właściwy kwadrat)", "booksInOffice",
              {"1. w biurze rachunkowym lub przez inny podmiot", "2. we własnym zakresie"}, 30);
    p.group("C.3.2. BIURO RACHUNKOWE (lub inny podmiot prowadzący dokumentację rachunkową składającego)");
    p.text("Wypełnia się tylko w przypadku zaznaczenia w poz.79 kwadratu nr 1.");
    p.texts("* dotyczy podmiotu niebędącego osobą fizyczną", "** dotyczy podmiotu będącego osobą fizyczną");
    p.boxes(80,
            {{office ? "firm.B NIP" : "", "NIP", 34},
             {office ? "firm.B Nazwa" : "", "Nazwa pełna * / Nazwisko i imię **"}});
    p.group("C.3.3. ADRES MIEJSCA PRZECHOWYWANIA DOKUMENTACJI RACHUNKOWEJ");
    p.address(82, "books");
    p.group("C.4. DANE WYNIKAJĄCE Z WPISU DO EWIDENCJI DZIAŁALNOŚCI GOSPODARCZEJ LUB REJESTRU");
    p.boxes(92,
            {{"firm.OrganRejestrowy", "Nazwa organu prowadzącego ewidencję lub rejestr", 50},
             {"firm.NazwaRejestru", "Nazwa ewidencji lub rejestru"}});
    p.boxes(94,
            {{"firm.DataRejestracji", "Data rejestracji lub data zmiany (dzień - miesiąc - rok)", 50},
             {"firm.NumerWRejestrze", "Numer w ewidencji lub w rejestrze"}});
    p.boxes(96, {{"firm.NazwaPelnaPIT", "Nazwa pełna (firma)", 62}, {"firm.Nazwa", "Nazwa skrócona"}});
    p.group("C.5. ADRESY MIEJSC PROWADZENIA DZIAŁALNOŚCI");
    p.group("C.5.1 ADRES GŁÓWNEGO MIEJSCA PROWADZENIA DZIAŁALNOŚCI");
    p.text("Jeżeli nie można wskazać głównego miejsca prowadzenia działalności, należy podać adres zamieszkania.");
    p.marks(
        98,
        {{"ckbKorespondencja", "Kwadrat należy zaznaczyć, jeżeli korespondencja ma być wysyłana na poniższy adres."}});
    p.boxes(99, {{"place1.Wazny_od", "Adres ważny od (dzień - miesiąc - rok)"}});
    p.address(100, "place1");
}

void WriteNIP1_6Page4(RegistrationPage &p)
{
    p.group("C.5.2 ADRESY POZOSTAŁYCH MIEJSC PROWADZENIA DZIAŁALNOŚCI");
    p.text(
        "Należy podać adresy wszystkich pozostałych miejsc prowadzenia działalności. W przypadku braku miejsca należy "
        "wypełnić formularz NIP-C lub dołączyć listę. Adresy nietypowe należy opisać możliwie dokładnie.");
    p.place(110, "place2", "Powód zgłoszenia adresu (zaznaczyć właściwy kwadrat)",
            "Określenie opisowe adresu nietypowego");

    p.section("D. INFORMACJA O ZAŁĄCZNIKACH");
    p.group("D.1. DOŁĄCZONE FORMULARZE");
    p.text("W każdej pozycji należy podać liczbę dołączonych formularzy.");
    p.boxes(122, {{"NIP-B", "NIP-B"}, {"NIP-C", "NIP-C lub lista, o której mowa w części C.5.2"}});
    p.group("D.2. DOŁĄCZONE DOKUMENTY ALBO ICH UWIERZYTELNIONE LUB POŚWIADCZONE URZĘDOWO KOPIE");
    p.text("Należy dołączyć pełnomocnictwo albo postanowienie sądu o ustanowieniu kuratora, jeżeli zgłoszenie składa "
           "osoba "
           "reprezentująca składającego.");
    p.options(124, "Dołączone dokumenty (zaznaczyć właściwy kwadrat)", {},
              {"1. pełnomocnictwo", "2. postanowienie sądu o ustanowieniu kuratora"}, 30);

    p.section("E. PODPIS SKŁADAJĄCEGO / DANE I PODPIS OSOBY REPREZENTUJĄCEJ SKŁADAJĄCEGO");
    p.text("Poz. od 125 do 128 wypełnia tylko osoba reprezentująca składającego.");
    p.boxes(125,
            {{"firm.Imię os. reprez.", "Imię", 34},
             {"firm.Nazwisko os. reprez.", "Nazwisko", 72},
             {"firm.NIPOsReprez", "NIP"}});
    p.boxes(128, {{"firm.AdresKOsReprez", "Adres do korespondencji"}});
    p.height(80).boxes(129,
                       {{"today", "Data wypełnienia zgłoszenia (dzień - miesiąc - rok)", 40},
                        {{},
                         "Podpis (i pieczątka) składającego / osoby reprezentującej składającego (niepotrzebne "
                         "skreślić)"}});
    p.officeSection("F. ADNOTACJE URZĘDU SKARBOWEGO", 131, 100,
                    {"Uwagi urzędu skarbowego", "Identyfikator przyjmującego formularz",
                     "Podpis przyjmującego formularz", "Data rejestracji w systemie (dzień - miesiąc - rok)",
                     "Identyfikator rejestrującego formularz w systemie",
                     "Podpis rejestrującego formularz w systemie"});
    p.penalties();
}
