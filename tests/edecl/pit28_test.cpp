/*
 * Writes PIT-28 declarations with makeEPit28 and compares the numbered positions of the XML with
 * what the form of each year should hold. The tests start from a sample declaration, empty or
 * filled, change a few values and read the result back as lines through writtenPit. Positions are
 * compared as number=value pairs joined by bars. Problems show up in two ways: gaps in the data of
 * a firm become messages, which ScriptedMessages collects, while others stop the writing with an
 * error.
 */
#include "edecl/pit28.h"

#include "base/errors.h"
#include "readxml.h"
#include "samples.h"
#include "support/scripted_messages.h"
#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

// The least that a declaration needs here: a year, a month and an owner. What is still written
// from it are the positions that the form wants even when they are zero.
Declaration emptyYear(int year)
{
    return {.row = Row{{"Rok", year}, {"Miesiac", 11}}, .taxpayer = sampleOwner()};
}

/// Every column has a value of its own: the amounts are 1.5, 2.5, 3.5 … in the order of the newest form.
Declaration filledYear(int year)
{
    Declaration declaration = emptyYear(year);
    Row &row = declaration.row;
    // Raised before use, so the first box gets 1 + 0.5 = 1.5. Two swapped columns would therefore
    // show in the positions. Boxes without an underscore are skipped and don't use up a number.
    int amount = 0;
    for (const QString &box : newestForm("PIT-28").boxes->names())
        if (box.contains('_') && box != "REF_ID")
            row.set(box, Currency(++amount) + 0.5_zl);
    // Must come after the loop, which has already put amounts into those of these columns that
    // have an underscore. The choices count from 0 here and from 1 in the file: Zal_pitD 0 is
    // expected as 1 and Form_pitD 2 as 3.
    row.set({{"NumerKRS", "0000123456"},
             {"Informacje_cel", "na <leczenie>"},
             {"Informacje", "tel. 22 & 1234"},
             {"Nazwisko_pitD", "Nowak"},
             {"Zgoda", true},
             {"Zal_pitD", 0},
             {"Form_pitD", 2}});
    // The five columns get 128 to 132, so a count squeezed into a signed byte would come out
    // negative.
    int count = 127; // more than a signed byte holds
    for (const char *column : {"Il_pitO", "Il_pitD", "Il_pit2K", "Il_nip1", "Il_nip3"})
        row.set(column, ++count);
    // The expected file has 1 and 2 here, not 2 and 2: both businesses fit on one PIT-28/A, so the
    // number follows the attachments and not this column.
    row.set({{"Il_pit28A", 2}, {"Il_pit28B", 2}});
    row.set("T_zryczalt", 1000_zl);
    row.set("T_wplata_poprz", 800_zl);
    // Differs from the 800 in the row to show which of them is used: the file must say 800.40.
    // What remains is 1000 - 800.40 = 199.60, written as 200.
    declaration.options.advances.paid = 800.4_zl;

    // Half of the 100 recorded by the partnership is the owner's, 50. The amounts stand second in
    // their lists, so the first rate has to stay out of the file.
    const Pit28Period period = {.share = 50, .recorded = {0, 100}, .ownRecorded = {0, 50}};
    const std::vector<Pit28Partner> partners = {{"Nowak", "Anna"}, {"Nowak", "Jan"}};
    // Three partnerships, because a PIT-28/B holds two: the third one forces a second attachment.
    declaration.lumpSum = {.businesses = {{.regon = "12-3", .kind = "handel", .place = "Łódź"}, {.kind = "usługi"}},
                           .partnerships = {{"A & B", "72-5", "47-1", "transport", "Wola", partners, {period}},
                                            {"C", "526", "472", "budowa", "Praga", partners, {period}},
                                            {"D", "527", "473", "kursy", "Ursus", partners, {period}}}};
    return declaration;
}

// The schema must be the one of the declaration's year; the tests pair them by hand.
QStringList writtenPit(const char *schema, const Declaration &declaration)
{
    return written(schema, [&](auto &path) { makeEPit28(path, declaration); });
}

} // namespace

TEST(Pit28, FillsThePositionsOfItsYear)
{
    ScriptedMessages user;
    struct Case {
        int year;
        // The text of empty must match as a whole, choices only at the end, and amounts anywhere
        // in the positions.
        const char *schema, *empty, *choices;
        std::vector<const char *> amounts;
    };
    // The same columns move between the forms: 86.5 stands at 106 in 2009 and at 105 in 2012. For
    // the two later forms only the start and the end of the filled positions are compared.
    for (const Case &c : {
             Case{2009,
                  "xsdPIT2815_v10",
                  "27=0.00|34=0.00|36=0.00|43=0.00|50=0.00|UDZ=100.00|67=0.00|88=0.00|96=0.00|99=0.00|100=0.00|"
                  "103=0.00|104=0.00|106=0.00|109=3|111=0|124=0",
                  "|126=0000123456|127=100.5|128=na <leczenie>|129=1|130=tel. 22 & "
                  "1234|131=128|132=129|133=130|134=131|135=132|"
                  "136=1|137=2|138=1|139=3|140=Nowak",
                  {"21=1.5|22=2.5|", "|62=42.5|UDZ=100.00|63=43.5|", "|106=86.5|109=3|110=800.40|111=200|113=87.5|",
                   "|125=99.5|"}},
             Case{2012,
                  "xsdPIT2816_v10",
                  "26=0.00|33=0.00|34=0.00|35=0.00|42=0.00|49=0.00|UDZ=100.00|66=0.00|87=0|95=0.00|98=0.00|99=0.00|"
                  "102=0.00|103=0.00|105=0|108=3|110=0|123=0",
                  "|125=0000123456|126=100.5|127=na <leczenie>|128=1|129=tel. 22 & "
                  "1234|130=128|131=129|132=130|133=1|134=2|"
                  "135=1|136=3|137=Nowak",
                  {"20=1.5|21=2.5|", "|61=42.5|UDZ=100.00|62=43.5|", "|105=86.5|108=3|109=800.40|110=200|112=87.5|",
                   "|124=99.5|"}},
             Case{2013,
                  "xsdPIT2817_v10",
                  "26=0.00|33=0.00|34=0.00|35=0.00|42=0.00|49=0.00|UDZ=100.00|66=0.00|87=0|95=0.00|98=0.00|99=0.00|"
                  "102=0.00|103=0.00|104=0.00|105=0|108=3|110=0|123=0",
                  "|137=Nowak",
                  {"20=1.5|21=2.5|"}},
             Case{2016,
                  "xsdPIT2818_v10",
                  "26=0.00|33=0.00|34=0.00|35=0.00|42=0.00|49=0.00|UDZ=100.00|66=0.00|87=0|95=0.00|98=0.00|99=0.00|"
                  "102=0.00|103=0.00|104=0.00|105=0|108=3|110=0|123=0",
                  "|137=Nowak",
                  {"20=1.5|21=2.5|"}},
         }) {
        EXPECT_EQ(positionsIn(writtenPit(c.schema, emptyYear(c.year))), c.empty) << c.year;
        const std::string positions = positionsIn(writtenPit(c.schema, filledYear(c.year)));
        EXPECT_THAT(positions, testing::EndsWith(c.choices)) << c.year;
        for (const char *amounts : c.amounts)
            EXPECT_THAT(positions, HasSubstr(amounts)) << c.year;
    }
    // Complete firms must not cause a single message.
    EXPECT_EQ(user.take(), "");
}

TEST(Pit28, SettlesWhatIsPaid)
{
    // Too much paid goes to a position of its own: 1200.60 - 1000 = 200.60 gives 111=201, and 110
    // is left out. An even account writes 110=0. With nothing paid, 1000.50 is rounded up to 1001.
    // The closing bars keep a longer number from matching.
    for (auto [due, paid, positions] : std::initializer_list<std::tuple<Currency, Currency, const char *>>{
             {1000, 1200.6_zl, "|108=3|109=1200.60|111=201|"},
             {1000, 1000, "|108=3|109=1000.00|110=0|"},
             {1000.5_zl, 0, "|108=3|109=0|110=1001|"}}) {
        Declaration declaration = filledYear(2014);
        declaration.row.set("T_zryczalt", due);
        declaration.options.advances.paid = paid;
        EXPECT_THAT(positionsIn(writtenPit("xsdPIT2818_v10", declaration)), HasSubstr(positions));
    }
}

TEST(Pit28, AttachesTheFirms)
{
    ScriptedMessages user;
    Declaration declaration = filledYear(2010);
    declaration.options.correction = true;
    // The line break has to become one space in the ORD-ZU attachment.
    declaration.options.reason = "a\r\nb";
    const QStringList old = writtenPit("xsdPIT2815_v10", declaration);
    EXPECT_THAT(positionsIn(old, "Zalaczniki/Zalacznik_PIT-28_A/PozycjeSzczegolowe"),
                testing::StartsWith("7=handel, usługi|8=123|9=Łódź|10=1.5|"));
    // The second partnership of a sheet repeats the positions of the first 42 further on: the name
    // at 8 and 50, the NIP at 19 and 61. Position 93 adds up the owner's part of one sheet only,
    // 50 + 50 = 100 and then 50 for the partnership left over. Dashes are dropped from the
    // numbers, so 72-5 is written as 725.
    EXPECT_EQ(positionsIn(old, "Zalaczniki/Zalacznik_PIT-28_B/PozycjeSzczegolowe"),
              "7=2|8=A & B|9=Nowak|10=Anna|11=Nowak|12=Jan|19=725|20=471|21=Wola|22=transport|23=50.00|24=100.00|"
              "26=100.00|37=50.00|39=50.00|50=C|51=Nowak|52=Anna|53=Nowak|54=Jan|61=526|62=472|63=Praga|64=budowa|"
              "65=50.00|66=100.00|68=100.00|79=50.00|81=50.00|93=100.00|"
              "7=2|8=D|9=Nowak|10=Anna|11=Nowak|12=Jan|19=527|20=473|21=Ursus|22=kursy|23=50.00|24=100.00|26=100.00|"
              "37=50.00|39=50.00|93=50.00");
    EXPECT_EQ(old.last().toStdString(), "Zalaczniki/Zalacznik_ORD-ZU/PozycjeSzczegolowe/P_13=a b");

    declaration.row.set("Rok", 2014);
    const QStringList newest = writtenPit("xsdPIT2818_v10", declaration);
    EXPECT_THAT(positionsIn(newest, "Zalaczniki/Zalacznik_PIT-28_A/PozycjeSzczegolowe"),
                testing::StartsWith("6=handel, usługi|7=Łódź|8=1.5|"));
    // This form has no partners, REGON, place or kind any more, so the second partnership starts
    // only 29 positions after the first.
    EXPECT_EQ(positionsIn(newest, "Zalaczniki/Zalacznik_PIT-28_B/PozycjeSzczegolowe"),
              "6=2|7=A & B|8=725|9=50.00|10=100.00|12=100.00|23=50.00|25=50.00|36=C|37=526|38=50.00|39=100.00|"
              "41=100.00|52=50.00|54=50.00|66=100.00|6=2|7=D|8=527|9=50.00|10=100.00|12=100.00|23=50.00|25=50.00|"
              "66=50.00");
    EXPECT_EQ(user.take(), "");
}

TEST(Pit28, SaysWhatIsMissing)
{
    ScriptedMessages user;
    Declaration declaration = filledYear(2012);
    // Replaces the firms of filledYear as a whole. With rental and no businesses there is still a
    // PIT-28/A, which names Najem and has no REGON or place.
    declaration.lumpSum = {
        .partnerships = {{.name = "A", .nip = "1", .regon = "2"}, {.name = "B", .partners = {{"Nowak", "Jan"}}}},
        .rental = true};
    const QStringList lines = writtenPit("xsdPIT2816_v10", declaration);
    EXPECT_THAT(positionsIn(lines, "Zalaczniki/Zalacznik_PIT-28_A/PozycjeSzczegolowe"),
                testing::StartsWith("6=Najem|9="));
    // The file is written in spite of these gaps. The box numbers depend on the place of the firm
    // on the sheet: A is first and has 8 and 9, B is second and has 60 to 63.
    EXPECT_EQ(user.take().remove('\r'),
              "W Firma: A\nBrak nazwiska wspólnika (pole nr 8 w PIT-28/B)\n"
              "W Firma: A\nBrak imienia wspólnika (pole nr 9 w PIT-28/B)\n"
              "W Firma: B\nBrak NIP (pole nr 60 w PIT-28/B)\n"
              "W Firma: B\nBrak REGON (pole nr 61 w PIT-28/B)\n"
              "W Firma: B\nBrak miejsca prowadzenia działalności (pole nr 62 w PIT-28/B)\n"
              "W Firma: B\nBrak rodzaju prowadzenia działalności (pole nr 63 w PIT-28/B)");

    // Holds the declaration by reference, so the changes below add up from one complaint to the
    // next.
    const auto complaint = [&] { return complaintOf([&](auto &path) { makeEPit28(path, declaration); }); };
    declaration.lumpSum.rental = false;
    // The two partnerships are still listed; without a business or rental they aren't enough.
    EXPECT_EQ(complaint(), "Brak firmy na ryczałcie dla tego właściciela.");
    declaration.taxpayer.nip = "---";
    declaration.taxpayer.pesel = "";
    // The firm is still missing as well, so the taxpayer's number is checked before the firms.
    EXPECT_EQ(complaint(), "Brak numeru NIP podatnika");
    declaration.row.set("N_p6", 0.01_zl);
    EXPECT_THROW(makeEPit28("/nowhere", declaration), Error);
}
