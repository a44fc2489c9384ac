/*
 * Checks how taxpayers, addresses and authorization data become XML, and the message thrown when
 * something in them is missing or wrong. The taxpayer and address cases start from a fresh
 * declaration, let a writer fill one element and compare its text; an Error is caught and its
 * message compared in the same place. A number without any digit counts as missing and not as
 * wrong, whatever signs it holds.
 */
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

TEST(Taxpayer, IsNotWrittenWithoutWhatTheGatewayWants)
{
    // Only the copy is changed, so the cases don't touch each other. Written XML begins with "<"
    // and is turned into an empty text, so a taxpayer who gets through fails the comparison with
    // the message.
    const auto complaint = [](Identification how, Taxpayer taxpayer, auto &&change) {
        change(taxpayer);
        const QString text = subjectOf(taxpayer, how, AddressRule::Plain);
        return text.startsWith('<') ? QString() : text;
    };
    const auto ofOwner = [&](auto &&change) { return complaint(Identification::Official, sampleOwner(), change); };
    const auto ofFirm = [&](auto &&change) { return complaint(Identification::Strict, sampleCompany(), change); };
    EXPECT_EQ(ofOwner([](auto &t) { t.nip = "- -"; }), "Brak numeru NIP podatnika: Łucja O'Żak-Łoś & Syn");
    EXPECT_EQ(ofOwner([](auto &t) { t.born = {}; }), "Brak daty urodzenia podatnika: Łucja O'Żak-Łoś & Syn");
    EXPECT_EQ(ofOwner([](auto &t) { t.firstName.clear(); }),
              "Brak imienia podatnika. O'Żak-Łoś & Syn, NIP:725-100-01-36");
    EXPECT_EQ(ofOwner([](auto &t) { t.pesel = "7005311234"; }), "Niepoprawny numer PESEL podatnika: 7005311234");
    // The first ten digits weigh 98 in the PESEL sum, so the last has to be 10 - 8 = 2, not 3.
    EXPECT_EQ(ofOwner([](auto &t) { t.pesel = "70053112343"; }), "Niepoprawny numer PESEL podatnika: 70053112343");
    // The NIP sum is 7*6 + 2*5 + 5*7 + 1*2 + 1*6 + 3*7 = 116, and 116 mod 11 = 6 has to be the
    // last digit, so 7 is refused.
    EXPECT_EQ(ofOwner([](auto &t) { t.nip = "725-100-01-37"; }), "Niepoprawny numer NIP podatnika: 725-100-01-37");
    EXPECT_EQ(ofFirm([](auto &t) { t.nip = ""; }), "Brak numeru NIP firmy Jaźń & Co");
    EXPECT_EQ(ofFirm([](auto &t) { t.nip = "025-100-01-23"; }), "Niepoprawny numer NIP podatnika: 025-100-01-23");
    EXPECT_EQ(ofFirm([](auto &t) { t.fullName = ""; }), "Brak nazwy firmy: NIP - 725-10-00-136");
    // Eight digits, where a REGON has 9 or 14.
    EXPECT_EQ(ofFirm([](auto &t) { t.regon = "470 123 45"; }), "Niepoprawny numer REGON podatnika: 470 123 45");
}

TEST(Taxpayer, IsWrittenWithTheDigitsOfHisNumbers)
{
    Taxpayer company = sampleCompany();
    company.regon = "470-123-456";
    const QString written = subjectOf(company, Identification::Strict, AddressRule::Plain);
    EXPECT_TRUE(written.contains("<NIP>7251000136</NIP>")) << written;
    EXPECT_TRUE(written.contains("<REGON>470123456</REGON>")) << written;
    // A blank REGON leaves the element out instead of stopping the writer, unlike one with too few
    // digits.
    company.regon = " ";
    EXPECT_FALSE(subjectOf(company, Identification::Strict, AddressRule::Plain).contains("REGON"));
    Taxpayer owner = sampleOwner();
    owner.pesel.clear();
    EXPECT_FALSE(subjectOf(owner, Identification::Strict, AddressRule::Plain).contains("PESEL"));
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
    // Only the NIP is written: neither the PESEL nor the address gets in, though the person has
    // both and the rule is Listed.
    EXPECT_EQ(written("xsdPIT36L10_v10", PersonNumber::Nip, "725-100-01-36", "70053112342"),
              "<Podmiot1 rola=\"Podatnik\"><OsobaFizyczna><NIP>7251000136</NIP>" + name
                  + "</OsobaFizyczna></Podmiot1>");
    // The PESEL at hand does not stand in for the NIP here.
    EXPECT_EQ(written("xsdPIT36L10_v10", PersonNumber::Nip, "---", "70053112342"), "Brak numeru NIP podatnika");
    EXPECT_EQ(written("xsdPIT2818_v10", PersonNumber::NipOrPesel, "---", "-"), "Brak numeru NIP podatnika");
    // With NipOrPesel the PESEL is used when the NIP has no digits, and it loses its dash.
    EXPECT_TRUE(written("xsdPIT2816_v10", PersonNumber::NipOrPesel, "---", "700531-12342")
                    .startsWith("<Podmiot1 rola=\"Podatnik\" poz=\"P_1A\"><OsobaFizyczna><PESEL>70053112342</PESEL>"
                                + name + "</OsobaFizyczna><AdresZamieszkania rodzajAdresu=\"RAD\"><AdresPol>"));
    EXPECT_TRUE(written("xsdPIT2816_v10", PersonNumber::NipOrPesel, "7251000136", "70053112343")
                    .contains("<NIP>7251000136</NIP>"))
        << "a wrong PESEL that isn't written";
    EXPECT_TRUE(written("xsdPIT36L6_v10", PersonNumber::NipAndPesel, "7251000136", "70053112342")
                    .contains("</DataUrodzenia><PESEL>70053112342</PESEL></OsobaFizyczna>"));
}

TEST(Address, IsCheckedByTheRuleOfTheVariant)
{
    const Taxpayer home = sampleCompany();
    // nowhere, abroad and noTown start empty, the other two as copies of a complete address. The
    // blank house number given to abroad shows a difference between the rules: Abroad writes it,
    // Listed leaves it out.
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
    // For the address without municipality and post office, Abroad names only the first lack,
    // Listed both in one message. Checked gives no name, and Plain writes empty elements without a
    // complaint. Named asks for a voivodeship even when the country is DE.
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
        // A fresh declaration for each case, since the first child is compared and would otherwise
        // be that of an earlier one.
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
    // The country code is taken as it stands: "pl" is not Poland and gives the element for foreign
    // addresses.
    const XmlNode element = NewDeklaracja("xsdVAT712_v10")["Podmiot1"]["AdresZamieszkaniaSiedziby"];
    writeAddress(element, lowerCase, AddressRule::Abroad);
    EXPECT_TRUE(element.element().child("AdresZagr"));
}

TEST(AuthorizationData, NameThePersonByAnyNumberThatHasDigits)
{
    Taxpayer person = sampleOwner();
    person.nip = "---";
    // Without a date of birth the element stays empty here, while writeTaxpayer() refuses such an
    // owner in the first test.
    person.born = {};
    const QString text = authorizationData(person, 10_zl).toString();
    EXPECT_TRUE(text.contains("<podp:PESEL>70053112342</podp:PESEL>")) << text;
    EXPECT_TRUE(text.contains("<podp:DataUrodzenia></podp:DataUrodzenia>    <podp:Kwota>10.00</podp:Kwota>")) << text;
    // A negative amount is refused even when it is a single grosz.
    EXPECT_THROW(authorizationData(person, -0.01_zl), Error);
    // Now neither NIP nor PESEL has a digit, so no number names the person.
    person.pesel = " ";
    EXPECT_THROW(authorizationData(person, 0_zl), Error);
}
