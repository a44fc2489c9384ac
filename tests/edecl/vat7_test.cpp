/*
 * Writes VAT-7, VAT-7K and VAT-7D declarations with MakeEVat7() and compares the files with what
 * is spelled out here. The table samples drives the first two tests: period and kind in the row
 * pick the variant, and written() reads the file back and holds it against the schema named beside
 * it. The later tests take single declarations to check corrections, attachments, rounding, exact
 * bytes and refusals. Months in the rows count from 0, so 11 is December.
 */
#include "edecl/vat7.h"

#include "base/errors.h"
#include "base/files.h"
#include "edecl/vat7positions.h"
#include "readxml.h"
#include "samples.h"
#include <QTemporaryDir>
#include <gmock/gmock.h>

namespace {

// One variant with a period in which it is the one to be used; declaration() turns it into input
// for MakeEVat7().
struct Sample {
    const char *variant, *schema;
    int year, month;
    const char *kind; ///< the column that makes the row a VAT-7K or VAT-7D
    bool authorized = false;

    // April 2013 is month 3: 2013 * 100 + 3 + 1 = 201304 is no longer below the limit, so its
    // positions start at 10. March gives 201303 and 20.
    int firstPosition() const { return year * 100 + month + 1 < 201304 ? 20 : 10; } ///< the newest ask no address

    Declaration declaration(Row row, Taxpayer taxpayer = sampleCompany()) const
    {
        // `row` is a copy, so the mark of the kind does not stay in the caller's row. An empty
        // kind means the monthly form.
        if (*kind)
            row.set(kind, true);
        // Authorization data are accepted only from a natural person, so the owner takes the place
        // of the given taxpayer. The amount is set in either case.
        return {row, authorized ? sampleOwner() : taxpayer, {false, "", authorized, 1234.5_zl}};
    }
};

// The order matters: WritesEmptyMonths finds its expectations by index, so a row added here needs
// one at the same place there. Some periods stand at the edge between two variants, as November
// and December 2008 or March and April 2013.
const Sample samples[] = {
    {"VAT-7 (9)", "xsdVAT79_v20", 2008, 10, ""},
    {"VAT-7K (3)", "xsdVAT7K3_v20", 2008, 8, "@VAT7K"},
    {"VAT-7 (10)", "xsdVAT710_v10", 2008, 11, ""},
    {"VAT-7K (4)", "xsdVAT7K4_v10", 2008, 11, "@VAT7K"},
    {"VAT-7D (1)", "xsdVAT7D1_v10", 2008, 2, "@VAT7D"},
    {"VAT-7 (11)", "xsdVAT711_v10", 2010, 0, ""},
    {"VAT-7K (5)", "xsdVAT7K5_v10", 2010, 2, "@VAT7K"},
    {"VAT-7D (2)", "xsdVAT7D2_v10", 2010, 5, "@VAT7D"},
    {"VAT-7 (12)", "xsdVAT712_v10", 2012, 11, ""},
    {"VAT-7K (6)", "xsdVAT7K6_v10", 2011, 11, "@VAT7K"},
    {"VAT-7D (3)", "xsdVAT7D3_v10", 2012, 11, "@VAT7D"},
    {"VAT-7 (12)", "xsdVAT712_2-0E", 2012, 0, "", true},
    {"VAT-7K (6)", "xsdVAT7K6_2-0E", 2012, 11, "@VAT7K", true},
    {"VAT-7 (13)", "xsdVAT713_1-0E", 2013, 2, ""},
    {"VAT-7K (7)", "xsdVAT7K7_1-0E", 2013, 2, "@VAT7K", true},
    {"VAT-7 (14)", "xsdVAT714_1-0E", 2013, 3, "", true},
    {"VAT-7K (8)", "xsdVAT7K8_1-0E", 2014, 5, "@VAT7K"},
};

/// What each variant's positions are filled with.
QString sourcesOf(const QString &variant)
{
    const bool d = variant.startsWith("VAT-7D");
    // Puts the three kinds on one scale: VAT-7 (11), VAT-7K (5) and VAT-7D (2) all become 11, from
    // 11 + 0, 5 + 6 and 2 + 9. section() leaves "5)" and chopped() takes the bracket off.
    const int period = variant.section('(', 1).chopped(1).toInt() + (d ? 9 : variant.startsWith("VAT-7K") ? 6 : 0);
    // A name is a column of the row, a part beginning with "=" is the value itself. 126000 is the
    // sum of the bases in filledVat7(): 1 + 2 + 4 + 6 + 8 + 10 + 12 + 13 + 14 + 16 + 18 + 22
    // thousands, without s_WewExpUsl, S_0p and s_impUsl28b. The blank at the end is needed by the
    // cuts below.
    QString sources =
        "S_zw S_eksp_usl s_WewExpUsl S_0 S_0p S_3 Vs_3 S_7 Vs_7 S_22 Vs_22 S_wdt S_eksp S_wnt Vs_wnt S_ImpTow "
        "Vs_ImpTow "
        "S_imp Vs_imp s_impUsl28b vs_ImpUsl28b S_nab Vs_nab Vs_spis Vs_sam =126000 Vs_razem Vz_poprz Vz_spis Z_st "
        "Vz_st "
        "Z_pz Vz_pz Vz_kor_st Vz_kor_pz Vz_razem V_kf_do_odlicz V_zaniech V_do_zaplaty "
        "V7d_Zaliczka V7d_nadplata_poprzednia V7d_do_zaplaty V7d_nadplata =1 NADZP-Kwota "
        "V_kf_do_zwrotu V_nadwyzka V_do_zwrotu V_do_zwr25 V_do_zwr60 V_do_zwr180 V_do_przen =1 =1 =1 =1 =1 =1 =1 =1 ";
    // A text cut out takes its blank along, so that two blanks never meet: split(' ') would give
    // an empty part, and the test asks for the first sign of each.
    if (period < 11)
        sources.replace("s_WewExpUsl ", "").replace("s_impUsl28b vs_ImpUsl28b ", "");
    if (period < 10)
        sources.replace("S_ImpTow Vs_ImpTow ", "").replace("V_do_zwr25 ", "");
    // Three signs are one "=1 " at the end. Of the eight there, VAT-7 (12) keeps six: one goes
    // here and one in the cut for all but VAT-7D.
    if (period != 11)
        sources.chop(3);
    if (!d) {
        sources.remove("V7d_Zaliczka V7d_nadplata_poprzednia V7d_do_zaplaty V7d_nadplata =1 NADZP-Kwota ");
        sources.chop(3);
    }
    if (period >= 13)
        sources += "=1 =2"; // VAT added for debts that were paid after all; no unpaid sales
    return sources.trimmed();
}

} // namespace

static QStringList writtenVat7(const char *schema, const Declaration &declaration)
{
    return written(schema, [&](auto &path) { MakeEVat7(path, declaration); });
}

static QString complaint(const Declaration &declaration)
{
    return complaintOf([&](auto &path) { MakeEVat7(path, declaration); });
}

TEST(Vat7, FillsEveryPositionOfEveryVariant)
{
    for (const Sample &sample : samples) {
        const Declaration declaration = sample.declaration(filledVat7(sample.year, sample.month));
        QStringList expected;
        // The positions run on without a gap, so one too many or too few shifts all that follow.
        // In VAT-7 (11) S_zw gets P_20 and V_do_zaplaty P_58.
        int number = sample.firstPosition();
        for (const QString &source : sourcesOf(sample.variant).split(' '))
            expected << QString("P_%1=").arg(number++)
                    + (source[0] == '=' ? source.mid(1) : declaration.row[source].asString());
        EXPECT_EQ(below(writtenVat7(sample.schema, declaration), "PozycjeSzczegolowe"), expected) << sample.schema;
    }
}

/// What stands in a declaration of a month in which nothing happened, and in the header of its variant.
TEST(Vat7, WritesEmptyMonths)
{
    // Each row belongs to the sample with the same index. The header is variant, purpose, year and
    // month or quarter: the VAT-7K of month 8, September, has quarter 3. Rows with two texts leave
    // the third a null pointer, which equals an empty QString.
    const char *expected[][3] = {
        // header after the form's code; positions that are 0; those that are 2
        {"9 1 2008 11", "40 41 53"},
        {"3 1 2008 3", "40 41 53"},
        {"10 1 2008 12", "42 43 55"},
        {"4 1 2008 4", "42 43 55"},
        {"1 1 2008 1", "42 43 55 56 58 61", "60 75"},
        {"11 1 2010 1", "45 46 58"},
        {"5 1 2010 1", "45 46 58"},
        {"2 1 2010 2", "45 46 58 59 61 62 64", "63 79"},
        {"12 1 2012 12", "45 46 58"},
        {"6 1 2011 4", "45 46 58"},
        {"3 1 2012 4", "45 46 58 59 61 62 64", "63 78"},
        {"12 1 2012 1", "45 46 47 49 50 55 56 58 59 60 61 62 63 64 65"},
        {"6 1 2012 4", "45 46 47 49 50 55 56 58 59 60 61 62 63 64 65"},
        {"13 1 2013 3", "45 46 47 49 50 55 56 58 59 60 61 62 63 64 65", "73"},
        {"7 1 2013 1", "45 46 47 49 50 55 56 58 59 60 61 62 63 64 65", "73"},
        {"14 1 2013 4", "35 36 37 39 40 45 46 48 49 50 51 52 53 54 55", "63"},
        {"8 1 2014 2", "35 36 37 39 40 45 46 48 49 50 51 52 53 54 55", "63"},
    };
    for (size_t i = 0; i < std::size(samples); ++i) {
        const Sample &sample = samples[i];
        const Declaration declaration = sample.declaration(Row{{"Rok", sample.year}, {"Miesiac", sample.month}});
        const QStringList lines = writtenVat7(sample.schema, declaration);
        QStringList header, zeros, twos;
        for (const QString &line : below(lines, "Naglowek"))
            if (!line.startsWith("KodFormularza") && !line.contains('@'))
                header << line.section('=', 1);
        // "P_45=0" gives "45". Whatever does not end in "=0" goes to the second list, so a
        // position with an amount would show there by its number.
        for (const QString &line : below(lines, "PozycjeSzczegolowe"))
            (line.endsWith("=0") ? zeros : twos) << line.mid(2).section('=', 0, 0);
        EXPECT_EQ(header.join(' '), expected[i][0] + QString(" 1009")) << sample.schema;
        EXPECT_EQ(zeros.join(' '), expected[i][1]) << sample.schema;
        EXPECT_EQ(twos.join(' '), expected[i][2]) << sample.schema;
        EXPECT_TRUE(lines.contains(QString("Naglowek/KodFormularza@kodSystemowy=") + sample.variant)) << sample.schema;
        EXPECT_FALSE(lines.join('\n').contains("Zalaczniki")) << sample.schema;
    }
}

TEST(Vat7, WritesACorrectionWithAllItsAttachments)
{
    // March 2010 lies in the first quarter, and the mark set below makes this a VAT-7K: hence
    // Kwartal=1 in the expected lines.
    Declaration declaration{filledVat7(2010, 2), sampleCompany(), {true, "Pomyłka\r\nw <kwocie> & dacie", false, {}}};
    declaration.row.set("@VAT7K", true);
    // Replaces the 46000 of the filled row by an amount with a fraction, which the attachment has
    // to keep: P_9=1234.50.
    declaration.row.set("V_do_zwrotu", 1234.5_zl);
    QStringList lines = writtenVat7("xsdVAT7K5_v10", declaration);
    lines.removeIf([](const QString &line) { return line.startsWith("PozycjeSzczegolowe"); });
    // The attachments come in the order VAT-ZT, VAT-ZZ, ORD-ZU. VAT-ZT takes V_do_zwr25, which is
    // 47000; the reason 2 of the row is written as 3, since the form counts from 1. The line break
    // in the reason for the correction becomes a blank, while the one in VAT-ZZ stays.
    EXPECT_EQ(
        lines,
        QStringList({
            "Naglowek/KodFormularza@kodSystemowy=VAT-7K (5)",
            "Naglowek/KodFormularza@kodPodatku=VAT",
            "Naglowek/KodFormularza@rodzajZobowiazania=Z",
            "Naglowek/KodFormularza=VAT-7K",
            "Naglowek/WariantFormularza=5",
            "Naglowek/CelZlozenia@poz=P_7",
            "Naglowek/CelZlozenia=2",
            "Naglowek/Rok=2010",
            "Naglowek/Kwartal=1",
            "Naglowek/KodUrzedu=1009",
            "Podmiot1@rola=Podatnik",
            "Podmiot1/OsobaNiefizyczna/NIP=7251000136",
            "Podmiot1/OsobaNiefizyczna/PelnaNazwa=Zażółć & \"Gęś\" <Jaźń> Sp. z o.o.",
            "Podmiot1/OsobaNiefizyczna/REGON=470123456",
            "Podmiot1/AdresZamieszkaniaSiedziby@rodzajAdresu=RAD",
            "Podmiot1/AdresZamieszkaniaSiedziby/AdresPol/KodKraju=PL",
            "Podmiot1/AdresZamieszkaniaSiedziby/AdresPol/Wojewodztwo=łódzkie",
            "Podmiot1/AdresZamieszkaniaSiedziby/AdresPol/Powiat=łowicki",
            "Podmiot1/AdresZamieszkaniaSiedziby/AdresPol/Gmina=Łyszkowice",
            "Podmiot1/AdresZamieszkaniaSiedziby/AdresPol/Ulica=Główna",
            "Podmiot1/AdresZamieszkaniaSiedziby/AdresPol/NrDomu=5a",
            "Podmiot1/AdresZamieszkaniaSiedziby/AdresPol/Miejscowosc=Żabia Wola",
            "Podmiot1/AdresZamieszkaniaSiedziby/AdresPol/KodPocztowy=99-420",
            "Podmiot1/AdresZamieszkaniaSiedziby/AdresPol/Poczta=Łyszkowice",
            "Pouczenie=W przypadku niewpłacenia w obowiązującym terminie kwoty z poz.58 lub wpłacenia jej w niepełnej, "
            "wysokości niniejsza deklaracja stanowi podstawę do wystawienia tytułu wykonawczego, zgodnie z przepisami "
            "ustawy z "
            "dnia 17 czerwca 1966 r. o postępowaniu egzekucyjnym w administracji (Dz.U. z 2005 r. Nr 229, poz.1954, z "
            "późn. "
            "zm.).",
            "Oswiadczenie=Oświadczam, że są mi znane przepisy Kodeksu karnego skarbowego o odpowiedzialności za "
            "podanie danych "
            "niezgodnych z rzeczywistością.",
            "Zalaczniki/Wniosek_VAT-ZT/Naglowek/KodFormularza@kodSystemowy=VAT-ZT (5)",
            "Zalaczniki/Wniosek_VAT-ZT/Naglowek/KodFormularza=VAT-ZT",
            "Zalaczniki/Wniosek_VAT-ZT/Naglowek/WariantFormularza=5",
            "Zalaczniki/Wniosek_VAT-ZT/PozycjeSzczegolowe/P_10=47000.00",
            "Zalaczniki/Wniosek_VAT-ZT/PozycjeSzczegolowe/P_11=Pilne",
            "Zalaczniki/Wniosek_VAT-ZZ/Naglowek/KodFormularza@kodSystemowy=VAT-ZZ (5)",
            "Zalaczniki/Wniosek_VAT-ZZ/Naglowek/KodFormularza=VAT-ZZ",
            "Zalaczniki/Wniosek_VAT-ZZ/Naglowek/WariantFormularza=5",
            "Zalaczniki/Wniosek_VAT-ZZ/PozycjeSzczegolowe/P_8=3",
            "Zalaczniki/Wniosek_VAT-ZZ/PozycjeSzczegolowe/P_9=1234.50",
            "Zalaczniki/Wniosek_VAT-ZZ/PozycjeSzczegolowe/P_10=Zakup <maszyn>\nza 5 & 6",
            "Zalaczniki/Zalacznik_ORD-ZU/Naglowek/KodFormularza@kodSystemowy=ORD-ZU (2)",
            "Zalaczniki/Zalacznik_ORD-ZU/Naglowek/KodFormularza=ORD-ZU",
            "Zalaczniki/Zalacznik_ORD-ZU/Naglowek/WariantFormularza=2",
            "Zalaczniki/Zalacznik_ORD-ZU/PozycjeSzczegolowe/P_13=Pomyłka w <kwocie> & dacie",
        }));
}

TEST(Vat7, WritesWholeZlotyAndBasesOnlyWithTheirTaxes)
{
    Row row{{"Rok", 2010}, {"Miesiac", 0}, {"Zwrot", false}, {"Czyn2", false}, {"Czyn3", true}};
    row.set("S_22", 2.5_zl);
    row.set("S_zw", -17_zl);
    row.set("Vs_7", 8_zl);
    // A base or a tax alone brings its partner with 0: P_27 beside 8, P_30 beside 3. 2.5 is
    // rounded to 3, but the total comes from the exact -17 + 2.5 = -14.5 and gives -15, not -17 +
    // 3. P_46 stays 0 because the row has no Vs_razem. Czyn2 as false writes nothing, Zwrot as
    // false writes 2.
    EXPECT_EQ(below(writtenVat7("xsdVAT711_v10", {row, sampleCompany(), {}}), "PozycjeSzczegolowe").join(' '),
              "P_20=-17 P_27=0 P_28=8 P_29=3 P_30=0 P_45=-15 P_46=0 P_58=0 P_68=1 P_71=2");
}

/// What stands around the positions since 2013.
TEST(Vat7, NamesTheSchemasOfTheNewestVariants)
{
    Declaration declaration = {
        Row{{"Rok", 2013}, {"Miesiac", 3}}, sampleCompany(), {true, "błąd & pomyłka", false, {}}};
    // One NIP has dashes and one has none, and a name holds a line break; dashes go, and the break
    // becomes a blank. The totals come from the exact amounts: 100.40 + 200.30 = 300.70 gives 301,
    // where rounding each first would give 300. The tax is 23.09 + 46.07 = 69.16, so 69.
    declaration.unpaidSales = {
        {"FV 1", {2013, 4, 2}, {2013, 4, 16}, "Żółw\r\n& Syn", "725-100-01-36", 100.4_zl, 23.09_zl},
        {"FV 2", {2013, 4, 3}, {2013, 4, 17}, "Wąż", "7251000136", 200.3_zl, 46.07_zl}};
    const QString text = QString::fromUtf8(bytesOf([&](auto &path) { MakeEVat7(path, declaration); }));
    const QString crd = "http://crd.gov.pl/xml/schematy/dziedzinowe/mf/";
    // Compared as raw text, blanks included, because readXml() drops them along with the prefixes.
    // This variant has no address, and PelnaNazwa is the official name instead of the full one.
    EXPECT_EQ(
        text.section("<PozycjeSzczegolowe>", 0, 0),
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n<Deklaracja xmlns=\"http://crd.gov.pl/wzor/2013/04/09/1113/\" "
        "xmlns:etd=\""
            + crd
            + "2011/06/21/eD/DefinicjeTypy/\"> <Naglowek><KodFormularza kodSystemowy=\"VAT-7 (14)\" "
              "kodPodatku=\"VAT\" rodzajZobowiazania=\"Z\" wersjaSchemy=\"1-0E\">VAT-7</KodFormularza>"
              "<WariantFormularza>14</WariantFormularza><CelZlozenia poz=\"P_7\">2</CelZlozenia><Rok>2013</Rok>"
              "<Miesiac>4</Miesiac><KodUrzedu>1009</KodUrzedu></Naglowek><Podmiot1 rola=\"Podatnik\">"
              "<etd:OsobaNiefizyczna>  <etd:NIP>7251000136</etd:NIP>  <etd:PelnaNazwa>Zażółć &amp; \"Gęś\""
              "</etd:PelnaNazwa>  <etd:REGON>470123456</etd:REGON></etd:OsobaNiefizyczna></Podmiot1>");
    // V_do_zaplaty is position 48 here, but 58 in the VAT-7K (5) above, whose positions begin at
    // 20.
    EXPECT_EQ(
        text.section("<Pouczenie>", 1).section("</Pouczenie>", 0, 0),
        "W przypadku niewpłacenia w obowiązującym terminie kwoty z poz.48 lub wpłacenia jej w niepełnej "
        "wysokości, niniejsza deklaracja stanowi podstawę do wystawienia tytułu wykonawczego, zgodnie z przepisami "
        "ustawy z dnia 17 czerwca 1966 r. o postępowaniu egzekucyjnym w administracji (Dz.U. z 2012 r. poz. 1015, "
        "z późn. zm.).");
    // P_63 is 1 because there are unpaid sales; an empty month of this variant has 2 there.
    EXPECT_TRUE(text.contains("<P_63>1</P_63><P_64>1</P_64>"));
    EXPECT_EQ(text.section("<vzd:PozycjeSzczegolowe>", 1).section("</vzd:PozycjeSzczegolowe>", 0, 0),
              "<vzd:P_B><vzd:P_BB>Żółw &amp; Syn</vzd:P_BB><vzd:P_BC>7251000136</vzd:P_BC><vzd:P_BD1>FV 1</vzd:P_BD1>"
              "<vzd:P_BD2>2013-04-02</vzd:P_BD2><vzd:P_BE>2013-04-16</vzd:P_BE><vzd:P_BF>100.40</vzd:P_BF>"
              "<vzd:P_BG>23.09</vzd:P_BG></vzd:P_B>"
              "<vzd:P_B><vzd:P_BB>Wąż</vzd:P_BB><vzd:P_BC>7251000136</vzd:P_BC><vzd:P_BD1>FV 2</vzd:P_BD1>"
              "<vzd:P_BD2>2013-04-03</vzd:P_BD2><vzd:P_BE>2013-04-17</vzd:P_BE><vzd:P_BF>200.30</vzd:P_BF>"
              "<vzd:P_BG>46.07</vzd:P_BG></vzd:P_B><vzd:P_10>301</vzd:P_10><vzd:P_11>69</vzd:P_11>");
    EXPECT_TRUE(text.contains("<zzu:P_13>błąd &amp; pomyłka</zzu:P_13>"));

    declaration.unpaidSales[1].nip = "brak";
    EXPECT_EQ(complaint(declaration), "Brak nazwy lub numeru NIP dłużnika (VAT-ZD).");
    declaration.row.set("Miesiac", 2);
    declaration.unpaidSales.clear();
    EXPECT_TRUE(writtenVat7("xsdVAT713_1-0E", declaration)
                    .contains("Podmiot1/AdresZamieszkaniaSiedziby/AdresPol/Miejscowosc=Żabia Wola"))
        << "the first of them still has the address";
}

/// Sent unsigned, the document is one line to the byte, with the proof of who sends it at its end.
TEST(Vat7, WritesTheAuthorizationData)
{
    // The refund reason 0 is the first and is written as 1. The explanation mixes an ampersand
    // that is already escaped and must stay as it is, a line break that becomes a blank, and angle
    // brackets that have to be escaped.
    Declaration declaration{Row{{"Rok", 2012},
                                {"Miesiac", 0},
                                {"Zwrot", true},
                                {"VatZZ-Powód", 0},
                                {"VatZZ-Uzasadnienie", "a &amp; b\n<c>"}},
                            sampleOwner(),
                            {true, "błąd", true, 1000000.5_zl}};
    declaration.row.set("V_do_zwrotu", 800_zl);
    const QString text = QString::fromUtf8(bytesOf([&](auto &path) { MakeEVat7(path, declaration); }));
    const QString crd = "http://crd.gov.pl/xml/schematy/dziedzinowe/mf/";
    // The document begins with the root element, without an XML declaration; the one for 2011
    // further down has it.
    EXPECT_EQ(
        text.section("<PozycjeSzczegolowe>", 0, 0),
        "<Deklaracja xmlns=\"http://crd.gov.pl/wzor/2012/09/03/984/\" xmlns:etd=\"" + crd
            + "2011/06/21/eD/DefinicjeTypy/\"> <Naglowek><KodFormularza kodSystemowy=\"VAT-7 (12)\" kodPodatku=\"VAT\" "
              "rodzajZobowiazania=\"Z\" wersjaSchemy=\"2-0E\">VAT-7</KodFormularza><WariantFormularza>12"
              "</WariantFormularza><CelZlozenia "
              "poz=\"P_7\">2</CelZlozenia><Rok>2012</Rok><Miesiac>1</Miesiac><KodUrzedu>"
              "1009</KodUrzedu></Naglowek><Podmiot1 rola=\"Podatnik\"><etd:OsobaFizyczna>  "
              "<etd:NIP>7251000136</etd:NIP>"
              "  <etd:ImiePierwsze>Łucja</etd:ImiePierwsze>  <etd:Nazwisko>O'Żak-Łoś &amp; Syn</etd:Nazwisko>  "
              "<etd:DataUrodzenia>1970-05-31</etd:DataUrodzenia>  "
              "<etd:PESEL>70053112342</etd:PESEL></etd:OsobaFizyczna>"
              "<etd:AdresZamieszkaniaSiedziby rodzajAdresu=\"RAD\"><etd:AdresPol>  <etd:KodKraju>PL</etd:KodKraju>  "
              "<etd:Wojewodztwo>łódzkie</etd:Wojewodztwo>  <etd:Powiat>łowicki</etd:Powiat>  <etd:Gmina>Łyszkowice"
              "</etd:Gmina>  <etd:Ulica>Główna</etd:Ulica>  <etd:NrDomu>5a</etd:NrDomu>  <etd:Miejscowosc>Żabia Wola"
              "</etd:Miejscowosc>  <etd:KodPocztowy>99-420</etd:KodPocztowy>  <etd:Poczta>Łyszkowice</etd:Poczta>  "
              "</etd:AdresPol></etd:AdresZamieszkaniaSiedziby></Podmiot1>");
    // Compared to the last byte, the line end included. The blanks between the elements belong to
    // what is expected, so they have to survive when these strings are wrapped in another way.
    EXPECT_EQ(
        text.section("</Oswiadczenie>", 1),
        "<Zalaczniki><vzz:Wniosek_VAT-ZZ xmlns:vzz=\"" + crd
            + "2012/08/28/eD/VATZZ/\">   <vzz:Naglowek>      <vzz:KodFormularza kodSystemowy=\"VAT-ZZ (5)\" "
              "wersjaSchemy=\"1-0E\">VAT-ZZ</vzz:KodFormularza>      <vzz:WariantFormularza>5</vzz:WariantFormularza>  "
              " "
              "</vzz:Naglowek>   <vzz:PozycjeSzczegolowe>      <vzz:P_8>1</vzz:P_8>      <vzz:P_9>800.00</vzz:P_9>     "
              " "
              "<vzz:P_10>a &amp; b &lt;c&gt;</vzz:P_10>    </vzz:PozycjeSzczegolowe></vzz:Wniosek_VAT-ZZ>"
              "<zzu:Zalacznik_ORD-ZU xmlns:zzu=\""
            + crd
            + "2011/10/07/eD/ORDZU/\"><zzu:Naglowek><zzu:KodFormularza kodSystemowy=\"ORD-ZU (2)\" "
              "wersjaSchemy=\"2-0E\">ORD-ZU</zzu:KodFormularza><zzu:WariantFormularza>2</zzu:WariantFormularza>"
              "</zzu:Naglowek><zzu:PozycjeSzczegolowe><zzu:P_13>błąd</zzu:P_13></zzu:PozycjeSzczegolowe>"
              "</zzu:Zalacznik_ORD-ZU></Zalaczniki>  "
              "<podp:DaneAutoryzujace xmlns:podp=\"http://e-deklaracje.mf.gov.pl/Repozytorium/Definicje/Podpis/\">    "
              "<podp:NIP>7251000136</podp:NIP>    <podp:ImiePierwsze>Łucja</podp:ImiePierwsze>    "
              "<podp:Nazwisko>O'Żak-Łoś "
              "&amp; Syn</podp:Nazwisko>    <podp:DataUrodzenia>1970-05-31</podp:DataUrodzenia>    "
              "<podp:Kwota>1000000.50"
              "</podp:Kwota>  </podp:DaneAutoryzujace></Deklaracja>\r\n");

    // The year 2011 brings an older schema: no namespace at the root, but the same end with the
    // authorization data.
    declaration.row.set("Rok", 2011);
    const QByteArray older = bytesOf([&](auto &path) { MakeEVat7(path, declaration); });
    EXPECT_TRUE(older.startsWith("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n<Deklaracja><Naglowek>"));
    EXPECT_TRUE(older.endsWith("</podp:Kwota>  </podp:DaneAutoryzujace></Deklaracja>\r\n"));
}

TEST(Vat7, SaysWhatIsMissing)
{
    // This declaration has to be faultless, which the first expectation proves. Otherwise a
    // message below could come from something other than the one change.
    const Declaration sound{filledVat7(2010, 0), sampleCompany(), {}};
    const auto complaintAfter = [&](auto &&change) {
        Declaration declaration = sound;
        change(declaration);
        return complaint(declaration);
    };
    const auto complaintWithout = [&](const char *column) {
        return complaintAfter([&](Declaration &d) { d.row.set(column, QVariant()); });
    };
    EXPECT_EQ(complaint(sound), "");
    // VAT-ZT asks for V_do_zwr25, VAT-ZZ for V_do_zwrotu, and the message names the attachment
    // that lacks its amount.
    EXPECT_EQ(complaintWithout("V_do_zwr25"), "Brak kwoty do zwrotu (VAT-ZT).");
    EXPECT_EQ(complaintWithout("VatZT-Uzasadnienie"), "Brak uzasadnienia (VAT-ZT).");
    EXPECT_EQ(complaintWithout("V_do_zwrotu"), "Brak kwoty do zwrotu (VAT-ZZ).");
    EXPECT_EQ(complaintWithout("VatZZ-Uzasadnienie"), "Brak uzasadnienia (VAT-ZZ).");
    EXPECT_EQ(complaintAfter([](auto &d) { d.row.set("VatZZ-Powód", -1); }), "Brak powodu zwrotu (VAT-ZZ).");
    // A null must not be read as 0, since 0 is a valid choice, the first reason.
    EXPECT_EQ(complaintWithout("VatZZ-Powód"), "Brak powodu zwrotu (VAT-ZZ).") << "nobody chose the first one";
    EXPECT_EQ(complaintAfter([](auto &d) { d.taxpayer.street = QString(66, 'u'); }),
              "Tekst jest za długi dla e-deklaracji (najwyżej 65 znaków):\r" + QString(66, 'u'));
    EXPECT_TRUE(complaintAfter([](auto &d) {
                    d.options = {true, QString(3501, 'x')};
                }).startsWith("Tekst jest za długi"));
    EXPECT_EQ(complaintAfter([](auto &d) { d.options.correction = true; }),
              "Brak uzasadnienia przyczyn korekty (ORD-ZU).");
    EXPECT_EQ(complaintAfter([](auto &d) { d.taxpayer.taxOfficeCode.clear(); }),
              "Brak urzędu skarbowego podatnika lub brak kodu urzędu - Jaźń & Co");
    // sampleCompany() is no natural person, so asking for authorization data is enough to be
    // refused.
    EXPECT_EQ(complaintAfter([](auto &d) { d.options.authorizationData = true; }),
              "Tylko osoby fizyczne mogą korzystać z danych autoryzujących.");
    // The VAT-7K above has no NAD-ZP though its row is filled for it, so this row has to become a
    // VAT-7D before the empty explanation matters.
    EXPECT_EQ(complaintAfter([](auto &d) {
                  d.row.set("@VAT7D", true);
                  d.row.set("NADZP-Uzasadnienie", "");
              }),
              "Brak uzasadnienia (NAD-ZP).");

    const QTemporaryDir folder;
    // "file" is a plain file, so there can be no e_vat7 below it and the writer has to throw.
    replaceFile(folder.filePath("file"), "no folder");
    EXPECT_THROW(MakeEVat7(folder.filePath("file/e_vat7"), sound), Error) << "nothing is signed that was not written";
}

TEST(Vat7, RefusesVariantsWhoseCodesAreUnknown)
{
    struct Case {
        int year, month;
        const char *kind;
        bool authorized;
        const char *variant, *instead;
    };
    // For the first two variants only paper is left. The third is refused just for its
    // authorization data, as the samples write VAT-7D (3) without them, so its message offers
    // signing too.
    for (const Case &c :
         {Case{2013, 2, "@VAT7D", false, "VAT-7D (4)", "Formularz VAT-7D (4) można wydrukować i złożyć na papierze."},
          {2013, 5, "@VAT7D", true, "VAT-7D (5)", "Formularz VAT-7D (5) można wydrukować i złożyć na papierze."},
          {2011, 5, "@VAT7D", true, "VAT-7D (3) z danymi autoryzującymi",
           "Można ją podpisać elektronicznie albo wydrukować i złożyć na papierze."}}) {
        // The owner is a natural person, so the refusal cannot come from the check for
        // authorization data.
        Declaration declaration{filledVat7(c.year, c.month), sampleOwner(), {false, "", c.authorized, {}}};
        if (*c.kind)
            declaration.row.set(c.kind, true);
        EXPECT_EQ(complaint(declaration),
                  QString("Nie można zapisać e-deklaracji %1: nie są znane kody jej schematu.\r%2")
                      .arg(c.variant, c.instead));
    }
}
