/*
 * Writes PIT-36L declarations with MakeEPit36L and compares the XML with what the form of each
 * year should hold. Most tests take the empty or the filled sample, change it and read the file
 * back through writtenPit as lines of a path and a value; positions are then joined into one
 * string, so that a missing, extra or moved one shows at once. The others look at the raw bytes,
 * where the namespace prefixes matter, or at the complaint that stops the writing. The year in the
 * row chooses the form, and the tests name the schema that belongs to it.
 */
#include "edecl/pit36l.h"

#include "readxml.h"
#include "samples.h"
#include <QRegularExpression>
#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

// Has no amounts, no months and no firms, so that tests can add just what they are about.
Declaration emptyYear(int year)
{
    return {.row = Row{{"Rok", year}, {"Miesiac", 11}}, .taxpayer = sampleOwner()};
}

/// Every column has a value of its own; no advance was settled in February, none was due in March.
Declaration filledYear(int year)
{
    Declaration declaration = emptyYear(year);
    // Each of these is rounded differently in the file: the due 16500.40 becomes 16500 and the
    // paid 16400.50 becomes 16401, while the exact 16500.40 is kept in the settlement of the year.
    // The 1012 equals the advance of December.
    declaration.options.advances = {.due = 16500.4_zl, .last = 1012, .paid = 16400.5_zl};
    Row &row = declaration.row;
    row.set({{"ZrodlaStraty", "handel & usługi"},
             {"NazwaOPP", "Fundacja <Jaźń>"},
             {"NumerKRS", "0000123456"},
             {"Informacje_cel", "na leczenie"},
             {"Informacje", "tel. 22 1234"},
             {"Zgoda", true}});
    // The amounts fit together, so keep the chain when changing one. Income 119999.75 - 5000 -
    // 9000.10 = 105999.65, and with the increase of 100 it is 106099.65, rounded to 106100. The
    // tax of 19% is 20159, less 11 from abroad 20148, less 3089.50 and 13 it is 17045.50. The
    // columns ending in art26 and art27 are parts of the contributions before them and are not
    // deducted again.
    for (const auto &[column, amount] :
         std::initializer_list<std::pair<const char *, Currency>>{{"D_przychod", 200000},
                                                                  {"D_koszty", 80000.25_zl},
                                                                  {"D_dochod", 119999.75_zl},
                                                                  {"D_strata", 1.5_zl},
                                                                  {"S_straty", 5000},
                                                                  {"O_spoleczne", 9000.1_zl},
                                                                  {"O_spoleczne_art26", 10},
                                                                  {"O_dochod", 105999.65_zl},
                                                                  {"P_zwiekszenie", 100},
                                                                  {"P_podstawa", 106100},
                                                                  {"P_podatek", 20148},
                                                                  {"Podatek_zagr", 11},
                                                                  {"L_zdrowotne", 3089.5_zl},
                                                                  {"L_zdrowotne_art27", 12},
                                                                  {"L_art27g", 13},
                                                                  {"Z_po_odlicz", 17045.5_zl},
                                                                  {"T_remanent", 14.4_zl},
                                                                  {"T_opp2007", 170.5_zl}})
        row.set(column, amount);
    // Gives 1 to 6 in the order of the list. The forms since 2011 have no place for Il_nip13, so
    // the 4 is missing from their expected positions.
    int count = 0;
    for (const char *column : {"Il_pb", "Il_pz", "Il_pzg", "Il_nip13", "Il_sf", "Il_sc"})
        row.set(column, ++count);
    // February stays without a value and March has a zero; neither may appear in the file. In 2009
    // January is at 93 and April at 96, with nothing at 94 and 95.
    for (int month = 1; month <= 12; ++month)
        if (month != 2)
            declaration.months[size_t(month - 1)] = Pit36lMonth{.advance = month == 3 ? 0 : 1000 + month};
    return declaration;
}

// Fails to fit the schema if the year in the declaration belongs to another form, so both have to
// be changed together.
QStringList writtenPit(const char *schema, const Declaration &declaration)
{
    return written(schema, [&](auto &path) { MakeEPit36L(path, declaration); });
}

} // namespace

TEST(Pit36l, FillsThePositionsOfItsYear)
{
    // Both texts have to match completely, so they also prove which positions are left out.
    struct Case {
        int year;
        const char *schema, *filled, *empty;
    };
    // Up to 2010 T_remanent is added to the tax: 17045.50 + 14.40 = 17059.90, rounded to 17060.
    // Less the due 16500.40 this leaves 559.60, and less the paid 16401 it leaves 659. Since 2011
    // it isn't added: 17045.50 becomes 17046, and the differences are 545.60 and 645.
    for (const Case &c : {
             // Only this element names its type; the type of the whole list is deduced from it, so
             // a case put in front has to name it too.
             Case{2009, "xsdPIT36L5_v10",
                  "24=200000.00|25=80000.25|26=119999.75|27=1.50|28=16500|34A=handel & usługi|34=5000.00|"
                  "35=9000.10|36=10.00|37=105999.65|39=100.00|42=1.50|44=106099.65|45=106100|46=20159.00|48=11.00|"
                  "49=20148.00|50=3089.50|51=12.00|52=13.00|53=17045.50|54=14.40|55=17060|56=16500.40|57=559.60|"
                  "59=16401|67=659|93=1001|96=1004|97=1005|98=1006|99=1007|100=1008|101=1009|102=1010|103=1011|"
                  "104=1012|105=Fundacja <Jaźń>|106=0000123456|107=170.50|108=tel. 22 1234|109=na leczenie|110=1|"
                  "111=1|112=2|113=3|114=4|115=5|116=6",
                  "24=0.00|25=0.00|26=0.00|28=0|35=0.00|37=0.00|44=0.00|45=0|46=0.00|49=0.00|50=0.00|53=0.00|55=0|"
                  "56=0.00|58=0.00|59=0|68=0"},
             {2010, "xsdPIT36L6_v10",
              "24=200000.00|25=80000.25|26=119999.75|27=1.50|28=16500|34A=handel & usługi|34=5000.00|"
              "35=9000.10|36=10.00|37=105999.65|39=100.00|42=1.50|44=106099.65|45=106100|46=20159.00|48=11.00|"
              "49=20148.00|50=3089.50|51=12.00|52=13.00|53=17045.50|54=14.40|55=17060|56=16500.40|57=559.60|"
              "59=16401|67=659|93=1001|96=1004|97=1005|98=1006|99=1007|100=1008|101=1009|102=1010|103=1011|"
              "104=1012|105=0000123456|106=170.50|107=na leczenie|108=1|109=tel. 22 1234|110=1|111=2|112=3|"
              "113=4|114=5|115=6",
              "24=0.00|25=0.00|26=0.00|28=0|35=0.00|37=0.00|44=0.00|45=0|46=0.00|49=0.00|50=0.00|53=0.00|55=0|"
              "56=0.00|58=0.00|59=0|68=0"},
             {2011, "xsdPIT36L7_v10",
              "23=200000.00|24=80000.25|25=119999.75|26=1.50|27=16500|33A=handel & usługi|33=5000.00|"
              "34=9000.10|35=10.00|37=105999.65|39=100.00|42=1.50|44=106099.65|45=106100|46=20159.00|48=11.00|"
              "49=20148.00|50=3089.50|51=12.00|52=13.00|53=17045.50|54=17046|55=16500.40|56=545.60|58=16401|"
              "65=0|66=645|92=1001|95=1004|96=1005|97=1006|98=1007|99=1008|100=1009|101=1010|102=1011|"
              "103=1012|104=0000123456|105=170.50|106=na leczenie|107=1|108=tel. 22 1234|109=1|110=2|111=3|"
              "112=5|113=6",
              "23=0.00|24=0.00|25=0.00|27=0|34=0.00|37=0.00|44=0.00|45=0|46=0.00|49=0.00|50=0.00|53=0.00|54=0|"
              "55=0.00|57=0.00|58=0|65=0|67=0"},
             {2012, "xsdPIT36L8_v10",
              "23=200000.00|24=80000.25|25=119999.75|26=1.50|27=16500|33A=handel & usługi|33=5000.00|"
              "34=9000.10|35=10.00|37=105999.65|39=100.00|42=1.50|44=106099.65|45=106100|46=20159.00|48=11.00|"
              "49=20148.00|50=3089.50|51=12.00|52=13.00|53=17045.50|54=17046|55=16500.40|56=545.60|58=16401|"
              "65=0.00|66=645.00|92=1001|95=1004|96=1005|97=1006|98=1007|99=1008|100=1009|101=1010|102=1011|"
              "103=1012|105=0000123456|106=170.50|107=na leczenie|108=1|109=tel. 22 1234|110=1|111=2|112=3|"
              "113=5|114=6",
              "23=0.00|24=0.00|25=0.00|27=0|34=0.00|37=0.00|44=0.00|45=0|46=0.00|49=0.00|50=0.00|53=0.00|54=0|"
              "55=0.00|57=0.00|58=0|65=0.00|67=0.00"},
             {2013, "xsdPIT36L9_v10",
              "13=200000.00|14=80000.25|15=119999.75|16=1.50|17=16500|23A=handel & usługi|23=5000.00|"
              "24=9000.10|25=10.00|27=105999.65|29=100.00|32=1.50|34=106099.65|35=106100|36=20159.00|38=11.00|"
              "39=20148.00|40=3089.50|41=12.00|42=13.00|43=17045.50|44=17046|45=16500.40|46=545.60|48=16401|"
              "55=0.00|56=645.00|82=1001|85=1004|86=1005|87=1006|88=1007|89=1008|90=1009|91=1010|92=1011|"
              "93=1012|95=0000123456|96=170.50|97=na leczenie|98=1|99=tel. 22 1234|100=1|101=2|102=3|103=5|"
              "104=6",
              "13=0.00|14=0.00|15=0.00|17=0|24=0.00|27=0.00|34=0.00|35=0|36=0.00|39=0.00|40=0.00|43=0.00|44=0|"
              "45=0.00|47=0.00|48=0|55=0.00|57=0.00"},
             {2015, "xsdPIT36L10_v10",
              "13=200000.00|14=80000.25|15=119999.75|16=1.50|17=16500|23A=handel & usługi|23=5000.00|"
              "24=9000.10|25=10.00|27=105999.65|29=100.00|32=1.50|34=106099.65|35=106100|36=20159.00|38=11.00|"
              "39=20148.00|40=3089.50|41=12.00|42=13.00|43=17045.50|44=17046|45=16500.40|46=545.60|48=16401|"
              "54=0.00|55=645.00|81=1001|84=1004|85=1005|86=1006|87=1007|88=1008|89=1009|90=1010|91=1011|"
              "92=1012|94=0000123456|95=170.50|96=na leczenie|97=1|98=tel. 22 1234|99=1|100=2|101=3|102=5|"
              "103=6",
              "13=0.00|14=0.00|15=0.00|17=0|24=0.00|27=0.00|34=0.00|35=0|36=0.00|39=0.00|40=0.00|43=0.00|44=0|"
              "45=0.00|47=0.00|48=0|54=0.00|56=0.00"},
         }) {
        // The numbers shift as a block between some forms: the revenue is at 24 in 2010, at 23 in
        // 2011 and at 13 in 2013. In 2015 the positions from 54 on stand one lower than in 2013.
        // Format changes as well: the difference at 66 is 645 in 2011 and 645.00 in 2012. The name
        // of the supported organisation is written only in 2009.
        EXPECT_EQ(positionsIn(writtenPit(c.schema, filledYear(c.year))), c.filled) << c.year;
        // A zero difference goes to the position after the one for a positive amount: 58 and 68
        // are written here in 2009, where the filled year has 57 and 67.
        EXPECT_EQ(positionsIn(writtenPit(c.schema, emptyYear(c.year))), c.empty) << c.year;
    }
}

TEST(Pit36l, NamesItsSchemaAndTheTaxpayer)
{
    // Drops the positions and the instructions, which leaves the header and the taxpayer.
    const auto head = [](const char *schema, int year) {
        QStringList lines = writtenPit(schema, emptyYear(year));
        lines.removeIf([](const QString &line) { return line.startsWith("Pozycje") || line.startsWith("Poucz"); });
        return lines.join('|').toStdString();
    };
    // Starts in the middle of a path, so that both forms can be compared with it, each with its
    // own text around. The name has an apostrophe, an ampersand and Polish letters, which must
    // survive the writing and reading.
    const std::string person = "ImiePierwsze=Łucja|Podmiot1/OsobaFizyczna/Nazwisko=O'Żak-Łoś & Syn|"
                               "Podmiot1/OsobaFizyczna/DataUrodzenia=1970-05-31";
    // The whole head is compared, so the text also proves that this form ends with the date of
    // birth, without PESEL or address.
    EXPECT_EQ(head("xsdPIT36L10_v10", 2014),
              "@xmlns=http://crd.gov.pl/wzor/2014/12/12/1925/|@xmlns:etd=http://crd.gov.pl/xml/schematy/dziedzinowe/mf/"
              "2011/06/21/eD/DefinicjeTypy/|Naglowek/KodFormularza@kodSystemowy=PIT36L "
              "(10)|Naglowek/KodFormularza@kodPodatku=PPL|Naglowek/KodFormularza@rodzajZobowiazania=Z|Naglowek/"
              "KodFormularza@wersjaSchemy=1-0E|Naglowek/KodFormularza=PIT-36L|Naglowek/WariantFormularza=10|Naglowek/"
              "CelZlozenia@poz=P_6|Naglowek/CelZlozenia=1|Naglowek/Rok=2014|Naglowek/KodUrzedu=1009|Podmiot1@rola="
              "Podatnik|Podmiot1/OsobaFizyczna/NIP=7251000136|Podmiot1/OsobaFizyczna/"
                  + person);
    // The form of 2009 also serves 2007, and the header must keep the year of the declaration. Its
    // list starts with the form code, without the namespaces that the newer one has in front.
    const std::string first = head("xsdPIT36L5_v10", 2007);
    EXPECT_THAT(first, testing::StartsWith("Naglowek/KodFormularza@kodSystemowy=PIT36L (5)|"));
    EXPECT_THAT(first, HasSubstr("|Naglowek/Rok=2007|"));
    EXPECT_THAT(first, HasSubstr(person + "|Podmiot1/OsobaFizyczna/PESEL=70053112342|Podmiot1/AdresZamieszkania@"));

    // The lines above show names without their prefixes, so these have to be looked up in the
    // bytes.
    const auto bytes = [](int year) {
        return bytesOf([&](auto &path) { MakeEPit36L(path, emptyYear(year)); }).toStdString();
    };
    EXPECT_THAT(bytes(2011), testing::StartsWith("<?xml"));
    EXPECT_THAT(bytes(2012), HasSubstr("<etd:OsobaFizyczna>"));
    // Since this year the prefix is on the data inside OsobaFizyczna and no longer on the element
    // itself.
    EXPECT_THAT(bytes(2013), HasSubstr("<OsobaFizyczna>  <etd:NIP>"));
}

TEST(Pit36l, ListsTheFirmsOnAsManyAttachmentsAsTheyNeed)
{
    Declaration declaration = emptyYear(2010);
    // Replaces all options. The reason has a line break, which must become a space, and angle
    // brackets, which must come back as they were.
    declaration.options = {.correction = true, .reason = "Pomyłka\r\nw <kwocie>"};
    const PitbFirm shop = {.regon = "123-456-789",
                           .kind = "Handel & usługi",
                           .place = "Łódź",
                           .periods = {{.revenue = 100, .costs = 40, .income = 60}}};
    // Three copies, because a PIT/B holds two businesses of one's own: the third goes to a second
    // sheet. It has no REGON, and its position 9 is left out there.
    declaration.businesses = {shop, shop, shop};
    declaration.businesses[2].regon.clear();
    // The share of 33.5% applies to both amounts: 1000 gives 335 and 2000 gives 670. Income is
    // then -1000 for the partnership and -335 for the owner, written with the sign.
    declaration.partnerships = {{.name = "A & B",
                                 .nip = "725-100-01-36",
                                 .place = "Żary",
                                 .periods = {{.revenue = 1000, .costs = 2000, .share = 33.5_zl}}}};

    // Keeps the positions and the form code of each attachment. The code marks where the next
    // sheet starts, so the order of the lines must stay as it is in the file.
    const auto attachments = [&](const char *schema) {
        QStringList lines = below(writtenPit(schema, declaration), "Zalaczniki");
        lines.removeIf([](const QString &line) { return !line.contains("/P_") && !line.contains("@kodSystemowy"); });
        // Cuts the path up to the number or the code: a line ending in /P_9=123456789 becomes
        // 9=123456789.
        return lines.replaceInStrings(QRegularExpression("^.*/(P_|KodFormularza@kodSystemowy=)"), "")
            .join('|')
            .toStdString();
    };
    const std::string first =
        "3=2|8=Handel & usługi|9=123456789|10=Łódź|11=100.00|12=40.00|13=60.00|14=Handel & usługi|"
        "15=123456789|16=Łódź|17=100.00|18=40.00|19=60.00|20=A & B|21=33.50|22=7251000136|24=Żary|"
        "25=1000.00|26=335.00|27=2000.00|28=670.00|29=-1000.00|30=-335.00|";
    // The totals stand only on the last sheet and cover both. Revenue is 3 * 100 + 335 = 635 and
    // costs are 3 * 40 + 670 = 790. The loss of 155 has its own position without a sign, and the
    // income beside it is 0.00.
    EXPECT_EQ(attachments("xsdPIT36L6_v10"),
              "PIT/B (10)|" + first
                  + "PIT/B (10)|3=2|8=Handel & usługi|10=Łódź|11=100.00|12=40.00|13=60.00|53=635.00|54=790.00|55=0.00|"
                    "56=155.00|ORD-ZU (2)|13=Pomyłka w <kwocie>");
    // The attachments lambda sees this change through its reference. The newer PIT/B has the same
    // totals one position lower.
    declaration.row.set("Rok", 2014);
    EXPECT_THAT(attachments("xsdPIT36L10_v10"), HasSubstr("|52=635.00|53=790.00|54=0.00|55=155.00|ORD-ZU (2)|13="));
    EXPECT_THAT(attachments("xsdPIT36L10_v10"), testing::StartsWith("PIT/B (13)|3=2|7=Handel & usługi|8=123456789|"));
}

TEST(Pit36l, SaysWhatIsMissingOrWrong)
{
    // Every call starts from a fresh filled declaration, so the cases don't affect each other. An
    // empty result means that nothing was wrong.
    const auto complaint = [](int year, auto &&change) {
        Declaration declaration = filledYear(year);
        change(declaration);
        return complaintOf([&](auto &path) { MakeEPit36L(path, declaration); });
    };
    EXPECT_EQ(complaint(2014, [](Declaration &d) { d.taxpayer.taxOfficeCode.clear(); }),
              "Brak urzędu skarbowego podatnika lub brak kodu urzędu.");
    // Dashes alone count as no number at all, while nine digits below are a number that is wrong.
    EXPECT_EQ(complaint(2014, [](Declaration &d) { d.taxpayer.nip = "---"; }), "Brak numeru NIP podatnika");
    EXPECT_EQ(complaint(2014, [](Declaration &d) { d.taxpayer.nip = "725-100-01-2"; }),
              "Niepoprawny numer NIP podatnika: 725-100-01-2");
    EXPECT_EQ(complaint(2011, [](Declaration &d) { d.taxpayer.town.clear(); }),
              "Brak miejscowości podatnika - Łucja O'Żak-Łoś & Syn");
    EXPECT_EQ(complaint(2014, [](Declaration &d) { d.taxpayer.town.clear(); }), "") << "it has no address any more";
    // The source is needed because filledYear deducts a loss of 5000.
    EXPECT_EQ(complaint(2009, [](Declaration &d) { d.row.set("ZrodlaStraty", ""); }),
              "Brak źródła straty z lat ubiegłych.");
    // One grosz too much: 110999.66 + 9000.10 = 119999.76 against an income of 119999.75. The form
    // of 2012 refuses this, the one of 2010 lets it pass.
    const auto deductMore = [](Declaration &d) { d.row.set("S_straty", 110999.66_zl); };
    EXPECT_TRUE(complaint(2012, deductMore).startsWith("Suma kwot odliczeń (poz. 33, 34 i 36) wynosi 119 999,76"));
    EXPECT_EQ(complaint(2010, deductMore), "");
    // 110000 + 9000.10 = 119000.10 fits into the income. With the 9000 counted once more it would
    // be 128000.10 and the declaration would be refused.
    EXPECT_EQ(complaint(2014,
                        [](Declaration &d) {
                            d.row.set({{"O_spoleczne_art26", 9000}, {"S_straty", 110000}});
                        }),
              "")
        << "what was paid abroad is part of the contributions";
    // The empty REGON isn't complained of, only the place.
    EXPECT_EQ(complaint(2014, [](Declaration &d) { d.businesses = {{.name = "Kiosk", .kind = "Handel"}}; }),
              "Firma: Kiosk - Brak określenia następujących danych (działalność na własny rachunek PIT-B):\r\nMiejsce "
              "prowadzenia działalności\r\n");
    // What a partnership lacks is gathered into one message, and a NIP of just a dash counts as
    // missing.
    EXPECT_EQ(complaint(2014, [](Declaration &d) { d.partnerships = {{.name = "A & B", .nip = "-"}}; }),
              "Dla spółki A & B brak określenia następujących danych:\r\nMiejsce prowadzenia działalności\r\nNIP\r\n");
}

TEST(Pit36l, CarriesTheAuthorizationDataSince2010)
{
    // The data is asked for in each case, but the form of 2009 has to leave it out. Later it must
    // be the last line of the file, after everything else, with 1234.5 written as 1234.50.
    for (auto [year, schema, has] :
         {std::tuple{2009, "xsdPIT36L5_v10", false}, {2010, "xsdPIT36L6_v10", true}, {2014, "xsdPIT36L10_v10", true}}) {
        Declaration declaration = emptyYear(year);
        declaration.options.authorizationData = true;
        declaration.options.previousIncome = 1234.5_zl;
        EXPECT_EQ(writtenPit(schema, declaration).last() == "DaneAutoryzujace/Kwota=1234.50", has) << year;
    }
}
