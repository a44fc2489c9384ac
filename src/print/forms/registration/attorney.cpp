#include "print/forms/registration/forms.h"

// UPL-1 gives somebody the power to sign e-declarations, OPL-1 takes it back. Both forms are alike but for their words.

namespace {

struct Wording {
    Html title, filer, sectionA, office, giver, attorney;
};

const Wording &wordingOf(const RegistrationPage &p)
{
    static const Wording power = {
        "PEŁNOMOCNICTWO DO PODPISYWANIA DEKLARACJI SKŁADANEJ ZA POMOCĄ<BR>ŚRODKÓW KOMUNIKACJI ELEKTRONICZNEJ",
        "Podatnik, płatnik lub inkasent, który zamierza składać drogą elektroniczną deklaracje podpisywane przez "
        "pełnomocnika.",
        "A. MIEJSCE SKŁADANIA PEŁNOMOCNICTWA",
        "Urząd skarbowy, do którego jest składane pełnomocnictwo",
        "B. DANE PODATNIKA, PŁATNIKA LUB INKASENTA, KTÓRY USTANAWIA PEŁNOMOCNIKA",
        "C. DANE PEŁNOMOCNIKA UPOWAŻNIONEGO DO PODPISYWANIA DEKLARACJI"};
    static const Wording revocation = {
        "ZAWIADOMIENIE O ODWOŁANIU PEŁNOMOCNICTWA DO PODPISYWANIA DEKLARACJI<BR>SKŁADANEJ ZA POMOCĄ ŚRODKÓW "
        "KOMUNIKACJI "
        "ELEKTRONICZNEJ",
        "Podatnik, płatnik lub inkasent zawiadamiający o odwołaniu pełnomocnictwa.",
        "A. MIEJSCE SKŁADANIA ZAWIADOMIENIA O ODWOŁANIU PEŁNOMOCNICTWA",
        "Urząd skarbowy, do którego jest składane zawiadomienie o odwołaniu pełnomocnictwa",
        "B. DANE PODATNIKA, PŁATNIKA LUB INKASENTA, KTÓRY ODWOŁUJE PEŁNOMOCNIKA",
        "C. DANE ODWOŁYWANEGO PEŁNOMOCNIKA UPOWAŻNIONEGO DO PODPISYWANIA DEKLARACJI"};
    return p.form().form == "UPL-1" ? power : revocation;
}

/// Somebody is known by his tax number, or without one by his personal number: the other kind is crossed out.
struct Identifier {
    Html value, label;
};

Identifier identifier(const RegistrationPage &p, const QByteArray &nip, const QByteArray &pesel)
{
    const bool hasNip = !p.values()[nip].asString().isEmpty();
    const bool hasPesel = !hasNip && !p.values()[pesel].asString().isEmpty();
    return {p.column(hasPesel ? pesel : nip),
            Html("Identyfikator podatkowy ") + struck("NIP", hasPesel) + " / " + struck("numer PESEL", hasNip)
                + " <SUP>(niepotrzebne skreślić)</SUP>"};
}

/// The persons who sign for the taxpayer.
void signers(RegistrationPage &p, int first, const Html &position)
{
    for (const int number : {1, 2, 3}) {
        const QByteArray n = QByteArray::number(number);
        p.item(number);
        p.boxes(first, {{"eNazwisko" + n, "Nazwisko", 53}, {"eImie" + n, "Imię"}});
        p.boxes(first + 2, {{"eStanowisko" + n, position, 53}, {{}, "Podpis"}});
        first += 4;
    }
    p.item(0);
}

void notes(RegistrationPage &p, std::initializer_list<Html> texts)
{
    for (const Html &text : texts)
        p.footnote("7pt", text);
}

} // namespace

void WriteUPL1_3Page1(RegistrationPage &p)
{
    const Wording &words = wordingOf(p);
    const Identifier taxpayer = identifier(p, "subject.NIP", "subject.PESEL");
    p.head({{.name = "taxpayer",
             .label = taxpayer.label + " podatnika, płatnika lub inkasenta",
             .content = taxpayer.value,
             .css = "WartoscT"}});
    p.title(words.title);
    p.legal(
        {{"Podstawa prawna:", "Art.80a § 5 ustawy z dnia 29 sierpnia 1997 r. - Ordynacja podatkowa."},
         {"Składający:", words.filer},
         {"Miejsce składania:", "Urząd skarbowy <SUP>1)</SUP> właściwy w sprawach ewidencji podatników i płatników."}},
        CellBgNormal);
    p.section(words.sectionA);
    p.boxes(2, {{"subject.office", words.office}});
    p.section(words.giver);
    p.group("B.1. DANE IDENTYFIKACYJNE");
    p.texts("* - dotyczy podmiotu niebędącego osobą fizyczną", "** - dotyczy podmiotu będącego osobą fizyczną");
    p.options(3, "Rodzaj podmiotu (zaznaczyć właściwy kwadrat):", "subject.kind",
              {"1. podmiot niebędący osobą fizyczną", "2. osoba fizyczna"}, 30);
    p.boxes(4, {{"subject.name", "Nazwa pełna * / Nazwisko, pierwsze imię **"}});
    p.subjectAddress(5);
    p.group("B.3. KONTAKT <SUP>2)</SUP>");
    p.boxes(15, {{"subject.phone", "Telefon"}, {"subject.fax", "Faks"}, {"subject.mail", "E-mail"}});

    const Identifier attorney = identifier(p, "eNIP", "ePESEL");
    p.section(words.attorney + "<BR>SKŁADANEJ ZA POMOCĄ ŚRODKÓW KOMUNIKACJI ELEKTRONICZNEJ");
    p.group("C.1. DANE IDENTYFIKACYJNE");
    p.boxes(18, {{.name = "attorney", .label = attorney.label, .content = attorney.value, .css = "WartoscT"}});
    p.boxes(19, {{"eNazwiskop", "Nazwisko"}});
    p.boxes(20, {{"eImieP", "Pierwsze Imię"}});
    notes(p,
          {"<SUP>1)</SUP> Urząd skarbowy, którego naczelnik jest właściwy w sprawach ewidencji podatników i płatników "
           "dla "
           "podatnika lub płatnika.",
           "<SUP>2)</SUP> Wypełnienie części B.3 nie jest obowiązkowe."});
}

void WriteUPL1_3Page2(RegistrationPage &p)
{
    const bool power = p.form().form == "UPL-1";
    p.group("C.2. ADRES DO DORĘCZEŃ");
    p.address(21, {"eKraj", "eWoj", "ePowiat", "eGmina", "eUlica", "eDom", "eLokal", "eMsc", "eKod", "ePoczta"});
    p.group("C.3. KONTAKT <SUP>3)</SUP>");
    p.boxes(31, {{"eTelefon", "Telefon"}, {"eFaks", "Faks"}, {"eEmail", "E-mail"}});
    if (power) {
        p.section("D. OKRES OBOWIĄZYWANIA PEŁNOMOCNICTWA");
        p.boxes(34,
                {{"eDataBegin", "Ważne od (dzień - miesiąc - rok)", 50},
                 {"eDataEnd", "Ważne do (dzień - miesiąc - rok) <SUP>4)</SUP>"}});
        p.section("E. OŚWIADCZENIE PODATNIKA (PŁATNIKA LUB INKASENTA)");
        p.text(
            "Upoważniam osobę wymienioną w części C do podpisywania deklaracji składanej za pomocą środków komunikacji "
            "elektronicznej.");
    } else {
        p.section("D. ZAWIADOMIENIE PODATNIKA (PŁATNIKA LUB INKASENTA) O ODWOŁANIU PEŁNOMOCNICTWA");
        const bool dated = !p.values()["eDataEnd"].isNull();
        p.row({{.look = {.css = "stylLTR", .bg = CellBgWhite},
                .content = div("Naglowek",
                               Html("34. Zawiadamiam, że z dniem ")
                                   + (dated ? Html("<B>") + p.column("eDataEnd") + "</B>" : Html(".................."))
                                   + " odwołuję pełnomocnictwo udzielone<BR>osobie wymienionej w części C.")}});
    }
    const int first = power ? 36 : 35;
    signers(p, first, Html("Stanowisko <SUP>") + (power ? "5)" : "4)") + "</SUP>");
    p.boxes(first + 12, {{"eDataWyp", "Data (dzień - miesiąc - rok)"}});
    const Html received =
        power ? Html(" przyjmującego pełnomocnictwo") : Html(" przyjmującego zawiadomienie o odwołaniu pełnomocnictwa");
    p.officeSection("F. ADNOTACJE URZĘDU SKARBOWEGO", first + 13, 320,
                    {"Uwagi urzędu skarbowego", Html("Identyfikator") + received, Html("Podpis") + received});
    if (power)
        notes(
            p,
            {"Pełnomocnictwo jest zwolnione z opłaty skarbowej na podstawie ustawy z dnia 16 listopada 2006 r. o "
             "opłacie "
             "skarbowej (część IV, kolumna 4, pkt 5 załącznika do ustawy).",
             "<SUP>3)</SUP> Wypełnienie części C.3 nie jest obowiązkowe.",
             "<SUP>4)</SUP> Niewypełnienie pozycji 35 oznacza udzielenie pełnomocnictwa bezterminowo.",
             "<SUP>5)</SUP> Pozycje 38, 42 i 46 wypełnia się gdy pełnomocnictwo jest udzielane przez osobę prawną lub "
             "jednostkę niemającą osobowości prawnej."});
    else
        notes(p,
              {"<SUP>3)</SUP> Wypełnienie części C.3 nie jest obowiązkowe.",
               "<SUP>4)</SUP> Poz. 37, 41 i 45 wypełnia się gdy pełnomocnictwo jest udzielane przez osobę prawną lub "
               "jednostkę niemającą osobowości prawnej."});
}
