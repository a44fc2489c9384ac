#include "base/errors.h"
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
    const auto noNip = [](Taxpayer &t) { t.nip = "- -"; };
    const auto noBirth = [](Taxpayer &t) { t.born = {}; };
    const auto noFirstName = [](Taxpayer &t) { t.firstName.clear(); };
    EXPECT_EQ(complaint(Identification::Lenient, noNip), "");
    EXPECT_EQ(complaint(Identification::Strict, noNip), "Brak numeru NIP podatnika: Łucja O'Żak-Łoś & Syn");
    EXPECT_EQ(complaint(Identification::Official, noNip), "Brak numeru NIP podatnika: Łucja O'Żak-Łoś & Syn");
    EXPECT_EQ(complaint(Identification::Lenient, noBirth), "Brak daty urodzenia podatnika");
    EXPECT_EQ(complaint(Identification::Strict, noBirth), "Brak daty urodzenia podatnika: Łucja O'Żak-Łoś & Syn");
    EXPECT_EQ(complaint(Identification::Plain, noFirstName), "");
    EXPECT_EQ(complaint(Identification::Strict, noFirstName),
              "Brak imienia podatnika. O'Żak-Łoś & Syn, NIP:725-100-01-23");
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
    owner.nip.clear();
    owner.pesel.clear();
    const QString text = subjectOf(owner, Identification::Lenient, AddressRule::Plain);
    EXPECT_FALSE(text.contains("NIP") || text.contains("PESEL")) << text;
}

TEST(Taxpayer, OfIncomeTaxIsKnownByTheDigitsOfANumber)
{
    const auto written = [](const char *schema, PersonNumber number, const char *nip, const char *pesel) {
        Taxpayer person = sampleOwner();
        person.nip = nip;
        person.pesel = pesel;
        const XmlNode subject = NewDeklaracja(schema)["Podmiot1"];
        try {
            writePitTaxpayer(subject, person, number, AddressRule::Listed);
        } catch (const Error &error) {
            return error.message;
        }
        return subject.element().toString();
    };
    const QString name = "<ImiePierwsze>Łucja</ImiePierwsze><Nazwisko>O'Żak-Łoś &amp; Syn</Nazwisko>"
                         "<DataUrodzenia>1970-05-31</DataUrodzenia>";
    EXPECT_EQ(written("xsdPIT36L10_v10", PersonNumber::Nip, "725-100-01-23", "70053112345"),
              "<Podmiot1 rola=\"Podatnik\"><OsobaFizyczna><NIP>7251000123</NIP>" + name
                  + "</OsobaFizyczna></Podmiot1>");
    EXPECT_EQ(written("xsdPIT36L10_v10", PersonNumber::Nip, "---", "70053112345"), "Brak numeru NIP podatnika");
    EXPECT_EQ(written("xsdPIT2818_v10", PersonNumber::NipOrPesel, "---", "-"), "Brak numeru NIP podatnika");
    EXPECT_TRUE(written("xsdPIT2816_v10", PersonNumber::NipOrPesel, "---", "700531-12345")
                    .startsWith("<Podmiot1 rola=\"Podatnik\" poz=\"P_1A\"><OsobaFizyczna><PESEL>70053112345</PESEL>"
                                + name + "</OsobaFizyczna><AdresZamieszkania rodzajAdresu=\"RAD\"><AdresPol>"));
    EXPECT_TRUE(written("xsdPIT36L6_v10", PersonNumber::NipAndPesel, "7251000123", "70053112345")
                    .contains("</DataUrodzenia><PESEL>70053112345</PESEL></OsobaFizyczna>"));
}

TEST(Address, IsCheckedByTheRuleOfTheVariant)
{
    const Taxpayer home = sampleCompany();
    Taxpayer nowhere, noMunicipality = home, abroad, noTown, lowerCase = home;
    noMunicipality.municipality.clear();
    noMunicipality.postOffice.clear();
    lowerCase.countryCode = "pl";
    abroad.countryCode = noTown.countryCode = "DE";
    abroad.houseNo = " ";
    abroad.flatNo = "7";
    abroad.town = "Köln";
    for (Taxpayer *taxpayer : {&nowhere, &abroad, &noTown})
        taxpayer->shortName = "Jaźń";
    const QString koln =
        "<AdresZagr><KodKraju>DE</KodKraju><Miejscowosc>Köln</Miejscowosc>%1<NrLokalu>7</NrLokalu></AdresZagr>";
    struct Case {
        AddressRule rule;
        const Taxpayer &taxpayer;
        QString result;
    };
    for (const Case &c : {
             Case{AddressRule::Checked, nowhere, "Brak kraju podatnika."},
             {AddressRule::Named, nowhere, "Brak kraju podatnika - Jaźń"},
             {AddressRule::Checked, noMunicipality, "Brak gminy podatnika."},
             {AddressRule::Abroad, noMunicipality, "Brak gminy podatnika - Jaźń & Co"},
             {AddressRule::Listed, noMunicipality, "Firma Jaźń & Co - brak następujących pól: \r - gmina\r - poczta\r"},
             {AddressRule::Named, abroad, "Brak województwa podatnika - Jaźń"},
             {AddressRule::Abroad, abroad, koln.arg("<NrDomu> </NrDomu>")},
             {AddressRule::Listed, abroad, koln.arg("")},
             {AddressRule::Abroad, noTown, "Brak miejscowości podatnika - Jaźń"},
             {AddressRule::Listed, noTown, "Firma Jaźń - brak miejscowości"},
             {AddressRule::Plain, nowhere,
              "<AdresPol><KodKraju></KodKraju><Wojewodztwo></Wojewodztwo><Powiat></Powiat><Gmina></Gmina>"
              "<Miejscowosc></Miejscowosc><KodPocztowy></KodPocztowy><Poczta></Poczta></AdresPol>"},
         }) {
        const XmlNode element = NewDeklaracja("xsdVAT712_v10")["Podmiot1"]["AdresZamieszkaniaSiedziby"];
        QString result;
        try {
            writeAddress(element, c.taxpayer, c.rule);
            result = element.element().children.front().toString();
        } catch (const Error &error) {
            result = error.message;
        }
        EXPECT_EQ(result, c.result) << int(c.rule);
    }
    const XmlNode element = NewDeklaracja("xsdVAT712_v10")["Podmiot1"]["AdresZamieszkaniaSiedziby"];
    writeAddress(element, lowerCase, AddressRule::Abroad);
    EXPECT_TRUE(element.element().child("AdresZagr"));
}

TEST(AuthorizationData, NameThePersonByAnyNumberThatHasDigits)
{
    Taxpayer person = sampleOwner();
    person.nip = "---";
    person.born = {};
    const QString text = authorizationData(person, -10_zl).toString();
    EXPECT_TRUE(text.contains("<podp:PESEL>70053112345</podp:PESEL>")) << text;
    EXPECT_TRUE(text.contains("<podp:DataUrodzenia></podp:DataUrodzenia>    <podp:Kwota>-10.00</podp:Kwota>")) << text;
    person.pesel = " ";
    EXPECT_THROW(authorizationData(person, 0_zl), Error);
}
