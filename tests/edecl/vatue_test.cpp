/*
 * Checks the XML written for VAT-UE, VAT-UEK and VAT-12 by building a Declaration in memory,
 * having it written to a path and comparing the flattened elements in their order. The period
 * picks the variant of the form, and with it the schema name passed to written(). Where no
 * document can be written, complaintOf() takes the message instead. Periods use the stored month,
 * which counts from 0.
 */
#include "edecl/vat12.h"
#include "edecl/vatue.h"
#include "readxml.h"
#include "samples.h"
#include <gmock/gmock.h>

namespace {

// The month counts from 0: 2 is March and gives quarter 1, 8 is September and gives quarter 3.
Declaration forQuarter(int year, int month, const EuInformation &eu, const Taxpayer &taxpayer = sampleCompany())
{
    Declaration declaration{Row{{"Rok", year}, {"Miesiac", month}}, taxpayer, {}};
    declaration.eu = eu;
    return declaration;
}

// Puts the contractor into an otherwise valid delivery of 1 zł, so that the complaint can only
// come from its country or number.
QString complaintAbout(const EuContractor &contractor)
{
    return complaintOf([&](auto &path) {
        MakeEVatUE(path, forQuarter(2009, 2, {{}, {{EuTransaction::Delivery, contractor, 1_zl}}}));
    });
}

} // namespace

TEST(VatUE, SplitsTaxNumbersFromTheirCountries)
{
    struct Case {
        int country;
        const char *typed, *letters, *number;
    };
    // The country number decides the letters, and a typed prefix is dropped only if it matches
    // them exactly. "GR123" for country 9 therefore becomes EL with GR123 as the number, and
    // lower-case "de123" keeps its letters. A leading PL goes first, so "PL DE123" leaves 123.
    // Spaces, hyphens and dots vanish, and a prefix alone leaves an empty number.
    for (const Case &c : {Case{17, "DE 123-456.789", "DE", "123456789"},
                          {9, "EL123", "EL", "123"},
                          {9, "GR123", "EL", "GR123"},
                          {17, "PL DE123", "DE", "123"},
                          {17, "de123", "DE", "de123"},
                          {27, "HR", "HR", ""}})
        EXPECT_EQ(SplitEuVatNumber({c.country, c.typed}), (EuVatNumber{c.letters, c.number})) << c.typed;
    EXPECT_EQ(complaintAbout({{}, "DE1"}), "Uwaga - kontrahent o numerze NIP DE1 nie ma określonego kraju!");
    // 28 lies past the known countries and is refused like an unset one, while 0 is Poland, which
    // has a message of its own.
    EXPECT_EQ(complaintAbout({28, "XX1"}), "Uwaga - kontrahent o numerze NIP XX1 nie ma określonego kraju!");
    EXPECT_EQ(complaintAbout({0, "725"}), "Uwaga - kontrahent o numerze NIP 725 jest polskim kontrahentem!");
}

TEST(VatUE, WritesBothVariants)
{
    // The acquisition comes first here, yet deliveries are written first, as Grupa1. Halves round
    // away from zero: 1234.5 becomes 1235 and -10.5 becomes -11.
    const QList<EuSummary> goods{{EuTransaction::Acquisition, {8, "FR77"}, -10.5_zl},
                                 {EuTransaction::Delivery, {17, "DE 1"}, 1234.5_zl}};
    const QStringList first = written("xsdVATUE1_v20", [&](auto &path) {
        MakeEVatUE(path, forQuarter(2009, 8, {{}, goods}));
    });
    EXPECT_EQ(below(first, "Naglowek").join('|'),
              "KodFormularza@kodSystemowy=VAT-UE(1)|KodFormularza=VAT-UE|WariantFormularza=1|Rok=2009|CelZlozenia=1|"
              "Kwartal=3|"
              "KodUrzedu=1009");
    EXPECT_EQ(below(first, "PozycjeSzczegolowe").join('|'),
              "Grupa1/P_Da=DE|Grupa1/P_Db=1|Grupa1/P_Dc=1235|Grupa1/P_Dd=1|"
              "Grupa2/P_Na=FR|Grupa2/P_Nb=77|Grupa2/P_Nc=-11|Grupa2/P_Nd=1");

    // The added delivery has a country but neither number nor amount, so only P_Da and P_Dd appear
    // for it. Services make up Grupa3, which has no fourth field.
    const QList<EuSummary> all = goods
        + QList<EuSummary>{{EuTransaction::Service, {18, "IT5"}, 7_zl}, {EuTransaction::Delivery, {17, "DE"}, {}}};
    const QStringList second = written("xsdVATUE2_v10", [&](auto &path) {
        // The 4 given with the summaries is a month counted from 1. It is written as Miesiac=4 in
        // place of a quarter, although the row itself says June.
        MakeEVatUE(path, forQuarter(2013, 5, {4, all}, sampleOwner()));
    });
    EXPECT_EQ(below(second, "Naglowek").join('|'),
              "KodFormularza@kodSystemowy=VAT-UE "
              "(2)|KodFormularza=VAT-UE|WariantFormularza=2|Rok=2013|CelZlozenia=1|Miesiac=4|"
              "KodUrzedu=1009");
    EXPECT_EQ(below(second, "Podmiot1/OsobaFizyczna/Nazwisko").join('|'), "=O'Żak-Łoś & Syn");
    EXPECT_EQ(below(second, "PozycjeSzczegolowe").join('|'),
              "Grupa1/P_Da=DE|Grupa1/P_Db=1|Grupa1/P_Dc=1235|Grupa1/P_Dd=1|Grupa1/P_Da=DE|Grupa1/P_Dd=1|"
              "Grupa2/P_Na=FR|Grupa2/P_Nb=77|Grupa2/P_Nc=-11|Grupa2/P_Nd=1|Grupa3/P_Ua=IT|Grupa3/P_Ub=5|Grupa3/P_Uc=7");

    // Without a month of its own the summary falls back to the quarter, and without rows the whole
    // section is left out.
    const QStringList empty = written("xsdVATUE2_v10", [&](auto &path) { MakeEVatUE(path, forQuarter(2010, 2, {})); });
    EXPECT_FALSE(empty.join('|').contains("PozycjeSzczegolowe"));
    EXPECT_TRUE(empty.contains("Naglowek/Kwartal=1"));
    // Stored month 6 is July 2013, the first month after the June document above, and already
    // needs variant 3.
    EXPECT_EQ(complaintOf([&](auto &path) { MakeEVatUE(path, forQuarter(2013, 6, {})); }),
              "Nie można zapisać e-deklaracji VAT-UE (3): nie są znane kody jej schematu.\r"
              "Formularz VAT-UE (3) można wydrukować i złożyć na papierze.");
}

TEST(VatUEK, WritesWhatWasAndWhatIs)
{
    // The contractors stand with the present one first and the former one second, but the amounts
    // run the other way: 1000.4 was, 1500.5 is. The closing true belongs to the present state and
    // turns P_DJd into 2, while P_DBd stays 1.
    const QList<EuCorrection> rows{
        {EuTransaction::Delivery, EuContractor{8, "FR 1"}, {17, "DE2"}, 1000.4_zl, 1500.5_zl, true}};
    const QStringList first = written("xsdVATUEK1_v20", [&](auto &path) {
        MakeEVatUEK(path, forQuarter(2009, 2, {{}, {}, rows}));
    });
    EXPECT_EQ(below(first, "Naglowek").join('|'),
              "KodFormularza@kodSystemowy=VATUEK(1)|KodFormularza=VAT-UEK|WariantFormularza=1|Rok=2009|Kwartal=1|"
              "KodUrzedu=1009");
    // Variant 1 repeats the present contractor, FR 1, in the "was" half; variant 2 below names the
    // former one, DE 2, there.
    EXPECT_EQ(below(first, "PozycjeSzczegolowe").join('|'),
              "Grupa1/P_DBa=FR|Grupa1/P_DBb=1|Grupa1/P_DBc=1000|Grupa1/P_DBd=1|"
              "Grupa1/P_DJa=FR|Grupa1/P_DJb=1|Grupa1/P_DJc=1501|Grupa1/P_DJd=2");

    // Halves without content are skipped: the service going from 5 to 0 writes only P_UBc=5, and
    // the acquisition without a former state writes only its P_NJ fields.
    const QList<EuCorrection> more = rows
        + QList<EuCorrection>{{EuTransaction::Service, {}, {}, 5_zl, 0_zl},
                              {EuTransaction::Acquisition, EuContractor{18, "IT"}, {}, {}, 9_zl}};
    const QStringList second = written("xsdVATUEK2_v10", [&](auto &path) {
        MakeEVatUEK(path, forQuarter(2010, 2, {{}, {}, more}));
    });
    EXPECT_EQ(below(second, "PozycjeSzczegolowe").join('|'),
              "Grupa1/P_DBa=DE|Grupa1/P_DBb=2|Grupa1/P_DBc=1000|Grupa1/P_DBd=1|"
              "Grupa1/P_DJa=FR|Grupa1/P_DJb=1|Grupa1/P_DJc=1501|Grupa1/P_DJd=2|"
              "Grupa2/P_NJa=IT|Grupa2/P_NJc=9|Grupa2/P_NJd=1|Grupa3/P_UBc=5");
}

TEST(Vat12, WritesTheFirstVariant)
{
    Declaration declaration{Row{{"Rok", 2013}, {"Miesiac", 2}}, sampleOwner(), {true, "pomyłka", false, {}}};
    // Captures declaration by reference, so each call writes the row as it stands at that moment.
    const auto lines = [&] { return written("xsdVAT121_v20", [&](auto &path) { MakeEVat12(path, declaration); }); };
    const QStringList empty = lines();
    EXPECT_EQ(below(empty, "Naglowek").join('|'),
              "KodFormularza@kodSystemowy=VAT-12 (1)|KodFormularza@kodPodatku=VAT|KodFormularza@rodzajZobowiazania=Z|"
              "KodFormularza=VAT-12|WariantFormularza=1|CelZlozenia@poz=P_7|CelZlozenia=2|Rok@poz=P_5|Rok=2013|Miesiac@"
              "poz=P_4|"
              "Miesiac=3|KodUrzedu=1009");
    // P_22 is missing while its column is unset, yet the explicit zero stored below does get
    // written as P_22=0.
    EXPECT_EQ(below(empty, "PozycjeSzczegolowe").join('|'), "P_20=0|P_21=0|P_23=0");
    EXPECT_EQ(below(empty, "Zalaczniki/Zalacznik_ORD-ZU/PozycjeSzczegolowe/P_13").join('|'), "=pomyłka");
    EXPECT_TRUE(below(empty, "Pouczenie")[0].endsWith("poz.1954, z późn.zm.)."));

    for (auto [column, amount] :
         {std::pair("S_3", 1000_zl), {"Vs_3", 30_zl}, {"V_kf_do_odlicz", 0_zl}, {"V_do_zaplaty", 30_zl}})
        declaration.row.set(column, amount);
    EXPECT_EQ(below(lines(), "PozycjeSzczegolowe").join('|'), "P_20=1000|P_21=30|P_22=0|P_23=30");

    // March 2013, written above, still has variant 1. January 2014 shows that the year counts too,
    // since its month alone is lower than March.
    for (auto [year, month] : {std::pair(2013, 3), {2014, 0}}) { // from April 2013 on, as on paper
        declaration.row.set({{"Rok", year}, {"Miesiac", month}});
        EXPECT_EQ(complaintOf([&](auto &path) { MakeEVat12(path, declaration); }),
                  "Nie można zapisać e-deklaracji VAT-12 (2): nie są znane kody jej schematu.\r"
                  "Formularz VAT-12 (2) można wydrukować i złożyć na papierze.");
    }
}
