#include "base/errors.h"
#include "readxml.h"
#include "samples.h"
#include <gmock/gmock.h>

namespace {

/// "Podmiot1" as text without the tags' ends, or the complaint.
QString subjectOf(const Taxpayer &taxpayer, Identification how, AddressRule rule)
{
    const XmlNode subject = NewDeklaracja("xsdVAT712_v10")["Podmiot1"];
    try {
        writeTaxpayer(subject, taxpayer, how, rule);
    } catch (const Error &error) {
        return error.message;
    }
    return subject.element().toString();
}

} // namespace

TEST(Taxpayer, IsAskedForAsStrictlyAsTheVariantWants)
{
    const auto complaint = [](Identification how, auto &&change) {
        Taxpayer firm = sampleOwner();
        change(firm);
        const QString text = subjectOf(firm, how, AddressRule::Plain);
        return text.startsWith('<') ? QString() : text;
    };
    const auto noNip = [](Taxpayer &t) { t.owner->nip = "- -"; };
    const auto noBirth = [](Taxpayer &t) { t.owner->born = {}; };
    const auto noFirstName = [](Taxpayer &t) { t.owner->firstName.clear(); };
    EXPECT_EQ(complaint(Identification::Lenient, noNip), "");
    EXPECT_EQ(complaint(Identification::Strict, noNip), "Brak numeru NIP podatnika: Łucja O'Żak-Łoś & Syn");
    EXPECT_EQ(complaint(Identification::Official, noNip), "Brak numeru NIP podatnika: Łucja O'Żak-Łoś & Syn");
    EXPECT_EQ(complaint(Identification::Lenient, noBirth), "Brak daty urodzenia podatnika");
    EXPECT_EQ(complaint(Identification::Strict, noBirth), "Brak daty urodzenia podatnika: Łucja O'Żak-Łoś & Syn");
    EXPECT_EQ(complaint(Identification::Plain, noFirstName), "");
    EXPECT_EQ(complaint(Identification::Strict, noFirstName),
              "Brak imienia podatnika. O'Żak-Łoś & Syn, NIP:725-100-01-23");
    EXPECT_EQ(complaint(Identification::Plain, [](Taxpayer &t) { t.owner.reset(); }), "Nieokreślony właściciel firmy.");
    const auto firm = [](const char *nip, const char *name) {
        return [=](Taxpayer &t) {
            t = sampleCompany();
            t.nip = nip;
            t.fullName = name;
        };
    };
    EXPECT_EQ(complaint(Identification::Strict, firm("", "x")), "Brak numeru NIP firmy Jaźń & Co");
    EXPECT_EQ(complaint(Identification::Strict, firm("725-1", "")), "Brak nazwy firmy: NIP - 725-1");
}

TEST(Taxpayer, WritesNumbersAsTheSchemasWantThem)
{
    Taxpayer company = sampleCompany();
    company.nip = "725-10-00";
    EXPECT_THAT(subjectOf(company, Identification::Lenient, AddressRule::Plain).toStdString(),
                testing::HasSubstr("<NIP>7251000   </NIP>"));
    company.nip = "725-100-01-234";
    EXPECT_THAT(subjectOf(company, Identification::Lenient, AddressRule::Plain).toStdString(),
                testing::HasSubstr("<NIP>7251000123</NIP>"));
    Taxpayer owner = sampleOwner();
    owner.owner->nip.clear();
    owner.owner->pesel.clear();
    const QString text = subjectOf(owner, Identification::Lenient, AddressRule::Plain);
    EXPECT_FALSE(text.contains("NIP") || text.contains("PESEL")) << text;
}

TEST(Address, IsCheckedByTheRuleOfTheVariant)
{
    struct Case {
        AddressRule rule;
        Address address;
        QString result;
    };
    const Address home = sampleCompany().address;
    Address noCommune = home, abroad{"DE", "", "", "", "", " ", "7", "Köln", "", ""}, lowerCase = home, none;
    noCommune.commune.clear();
    noCommune.postOffice.clear();
    lowerCase.country = "pl";
    const QString koln =
        "<AdresZagr><KodKraju>DE</KodKraju><Miejscowosc>Köln</Miejscowosc>%1<NrLokalu>7</NrLokalu></AdresZagr>";
    for (const Case &c : {
             Case{AddressRule::Checked, none, "Brak kraju podatnika."},
             {AddressRule::Named, none, "Brak kraju podatnika - Jaźń"},
             {AddressRule::Checked, noCommune, "Brak gminy podatnika."},
             {AddressRule::Abroad, noCommune, "Brak gminy podatnika - Jaźń"},
             {AddressRule::Listed, noCommune, "Jaźń - brak następujących pól: \r - gmina\r - poczta\r"},
             {AddressRule::Named, abroad, "Brak województwa podatnika - Jaźń"},
             {AddressRule::Abroad, abroad, koln.arg("<NrDomu> </NrDomu>")},
             {AddressRule::Listed, abroad, koln.arg("")},
             {AddressRule::Abroad, {"DE", "", "", "", "", "1", "", "", "", ""}, "Brak miejscowości podatnika - Jaźń"},
             {AddressRule::Listed, {"DE", "", "", "", "", "1", "", "", "", ""}, "Jaźń - brak miejscowości"},
             {AddressRule::Plain, none,
              "<AdresPol><KodKraju></KodKraju><Wojewodztwo></Wojewodztwo><Powiat></Powiat><Gmina></Gmina>"
              "<Miejscowosc></Miejscowosc><KodPocztowy></KodPocztowy><Poczta></Poczta></AdresPol>"},
         }) {
        const XmlNode element = NewDeklaracja("xsdVAT712_v10")["Podmiot1"]["AdresZamieszkaniaSiedziby"];
        QString result;
        try {
            writeAddress(element, c.address, c.rule, "Jaźń");
            result = element.element().children.front().toString();
        } catch (const Error &error) {
            result = error.message;
        }
        EXPECT_EQ(result, c.result) << int(c.rule);
    }
    const XmlNode element = NewDeklaracja("xsdVAT712_v10")["Podmiot1"]["AdresZamieszkaniaSiedziby"];
    writeAddress(element, lowerCase, AddressRule::Abroad, "");
    EXPECT_TRUE(element.element().child("AdresZagr"));
}

TEST(Taxpayer, ComesFromTheTables)
{
    const Row firm{{"Nazwa", "Jaźń"},  {"NIP", "725-100-01-23"}, {"Regon", "470123456"}, {"RodzajPodatnika", 0},
                   {"Województwo", 4}, {"KrajKod", "PL"},        {"Nr domu_7", "5a"},    {"Miejscowosc", "Łódź"}};
    const Row owner{{"Imię", "Łucja"},
                    {"Nazwisko", "Łoś"},
                    {"Data urodzenia", QDate(1970, 5, 31)},
                    {"ZKrajKod", "PL"},
                    {"Z Województwo", 15},
                    {"Województwo", 1},
                    {"Z Nr Domu_7", "7"},
                    {"Z Miejscowość", "Żabia Wola"}};
    const Taxpayer taxpayer = taxpayerOf(firm, "1009", owner);
    EXPECT_TRUE(taxpayer.naturalPerson);
    EXPECT_EQ(taxpayer.displayName(), "Łucja Łoś");
    EXPECT_EQ(taxpayer.address.voivodeship, "łódzkie");
    EXPECT_EQ(taxpayer.address.house + taxpayer.address.town, "5aŁódź");
    EXPECT_EQ(taxpayer.owner->address.voivodeship, "zachodnio-pomorskie");
    EXPECT_EQ(taxpayer.owner->address.house + taxpayer.owner->address.town, "7Żabia Wola");
    Row moved = owner;
    moved.set("Województwo", QVariant());
    moved.set("@KOps", 2);
    EXPECT_EQ(personOf(moved).address.voivodeship, "");
}

TEST(AuthorizationData, NameThePersonByAnyNumberThatHasDigits)
{
    Person person = *sampleOwner().owner;
    person.nip = "---";
    person.born = {};
    const QString text = authorizationData(person, -10_zl).toString();
    EXPECT_TRUE(text.contains("<podp:PESEL>70053112345</podp:PESEL>")) << text;
    EXPECT_TRUE(text.contains("<podp:DataUrodzenia></podp:DataUrodzenia>    <podp:Kwota>-10.00</podp:Kwota>")) << text;
    person.pesel = " ";
    EXPECT_THROW(authorizationData(person, 0_zl), Error);
}
