/*
 * Prints PIT-28 returns and their PIT-28/A and PIT-28/B attachments from made-up data and reads
 * the result back as text. A Declaration goes through PrintDeclaration into a Printout, whose
 * pages become one list of strings in document order. Box numbers and values are then picked from
 * that text by the HTML classes of label and value, so the helpers depend on those class names.
 * The tests vary one filled return to reach the form's versions by year, the settlement, the
 * messages to the user and the split into attachments.
 */
#include "base/errors.h"
#include "print/forms/declarations.h"
#include "print/settings.h"
#include "sample.h"
#include "support/formreading.h"
#include "support/scripted_messages.h"
#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

namespace {

/// A return with an amount of its own in each column: large ones, which need their room.
Declaration filled(int year)
{
    Declaration print;
    print.taxpayer = sampleTaxpayer();
    print.row = {{"Rok", year}, {"Miesiac", 11}, {"REF_ID", "f81d4fae7dec11d0a76500a0c91e6bf6"}};
    // Versions 12 to 18 may share box names. Only a name that is still null gets the next amount,
    // 1 234 001 first, so a box keeps one value whichever version is printed, and one row serves
    // them all.
    int amount = 1234000;
    for (int variant = 12; variant <= 18; ++variant)
        for (const QString &box : formVariant("PIT-28", variant).boxes->names())
            if (box.contains('_') && print.row[box].isNull())
                print.row.set(box, Currency(++amount));
    // These values replace amounts the loop may have put under the same names, since they too
    // contain an underscore.
    print.row.set({{"Zal_pitD", 1}, {"Form_pitD", 2}, {"Nazwisko_pitD", "Anna <Kowalska>"}, {"Zgoda", true}});
    print.row.set(
        {{"NazwaOPP", "Żółw"}, {"NumerKRS", "0000123456"}, {"Informacje", "tel."}, {"Informacje_cel", "cel"}});
    for (const char *count : {"Il_pitO", "Il_pitD", "Il_pit2K", "Il_nip1", "Il_nip3", "Il_pit28A", "Il_pit28B"})
        print.row.set(count, 2);
    // Zero keeps away the message about the 20% amount, which NamesTheTaxpayerByOneNumber provokes
    // by setting 1 zł here.
    print.row.set("N_p6", Currency());
    // With 1200 paid in advances below, these 1500 leave 300 to pay.
    print.row.set("T_zryczalt", Currency(1500));
    print.options.advances.paid = 1200;
    return print;
}

// The kind alone decides whether the return or one of its attachments is made from the same
// declaration.
Printout written(const Declaration &print, int kind = PrintKind::Pit28)
{
    Printout printout(kind);
    printout.noPictures = true;
    PrintDeclaration(printout, print);
    return printout;
}

// Pages of several documents follow one another without a mark between them. A test must know how
// many pages a document has: with two-page PIT-28/B, index 2 is the first page of the second
// attachment.
std::vector<QString> textsOf(const Printout &printout)
{
    std::vector<QString> texts;
    for (const PrintoutDocument &document : printout.documents())
        for (const PrintoutPage &page : document.pages) {
            EXPECT_TRUE(fitsOneSheet(page.file)) << page.title.toStdString();
            texts.push_back(pageText(page.file));
        }
    return texts;
}

std::vector<int> upTo(int last)
{
    std::vector<int> numbers;
    while (int(numbers.size()) < last)
        numbers.push_back(int(numbers.size()) + 1);
    return numbers;
}

/// What stands in a box: the next value after its number.
std::string valueIn(const QString &page, int box)
{
    // The dot after the number keeps box 1 from matching box 10. Entities other than &nbsp; stay
    // as they are, so a name reads "A &amp; B". A label that isn't on the page gives an empty
    // string, just as an empty box does.
    static const QRegularExpression value("class=\"Wartosc[LT]\"[^>]*>([^<]*)<");
    return value.match(page.section("class=\"Naglowek\">" + QString::number(box) + ".", 1))
        .captured(1)
        .replace("&nbsp;", " ")
        .trimmed()
        .toStdString();
}

} // namespace

TEST(Pit28Form, NumbersItsBoxesAsTheOfficialForm)
{
    // The four numbers are the last box of each page. Year 0 stands for a blank declaration, which
    // must come out in version 18.
    for (auto [year, variant, lasts] :
         std::initializer_list<std::tuple<int, int, std::array<int, 4>>>{{2006, 12, {61, 86, 110, 138}},
                                                                         {2007, 13, {63, 88, 110, 143}},
                                                                         {2009, 14, {63, 89, 115, 150}},
                                                                         {2010, 15, {62, 88, 112, 146}},
                                                                         {2012, 16, {61, 87, 111, 143}},
                                                                         {2013, 17, {61, 87, 111, 143}},
                                                                         {2015, 18, {61, 87, 111, 143}},
                                                                         {0, 18, {61, 87, 111, 143}}}) {
        const Declaration print = year ? filled(year) : Declaration();
        const auto pages = textsOf(written(print));
        std::vector<int> numbers;
        for (size_t i = 0; i < 4; ++i) {
            const QString title = QString("<TITLE>PIT-28(%1) / %2<").arg(variant).arg(i + 1);
            EXPECT_THAT(pages[i].toStdString(), HasSubstr(title.toStdString()));
            for (int box : boxNumbers(pages[i]))
                numbers.push_back(box);
            // Numbers are gathered over the pages and sorted, as a page need not show its boxes in
            // rising order. After page 2 of version 18 the list must be exactly 1 to 87, so a
            // missing, doubled or misplaced box fails.
            std::sort(numbers.begin(), numbers.end());
            EXPECT_EQ(numbers, upTo(lasts[i])) << variant << ", page " << i + 1;
        }
    }
}

TEST(Pit28Form, SettlesWhatIsPaid)
{
    // The tax is 1500 from filled(). Paying 1200 leaves 300,00 in box 110, paying 1500,50 puts
    // 0,50 in box 111, and paying it exactly leaves both empty instead of showing a zero.
    for (auto [paid, listed, toPay, overpaid] :
         std::initializer_list<std::tuple<Currency, const char *, const char *, const char *>>{
             {1200, "1 200,00", "300,00", ""},
             {1500, "1 500,00", "", ""},
             {1500.5_zl, "1 500,50", "", "0,50"},
             {0, "", "1 500,00", ""}}) {
        Declaration print = filled(2014);
        print.options.advances.paid = paid;
        const QString page = textsOf(written(print))[2];
        EXPECT_EQ(valueIn(page, 109), listed);
        EXPECT_EQ(valueIn(page, 110), toPay);
        EXPECT_EQ(valueIn(page, 111), overpaid);
        EXPECT_THAT(page.toStdString(), HasSubstr("<B>[x]</B>&nbsp;3. nie"));
    }
}

TEST(Pit28Form, NamesTheTaxpayerByOneNumber)
{
    ScriptedMessages user;
    // The NIP wins when both numbers are there, and one made of dashes counts as none. Only the
    // number not used is struck out; with neither, both labels stay and a warning follows.
    for (auto [nip, pesel, label, warning] : std::initializer_list<std::array<const char *, 4>>{
             {"525-000-12-34", "700517", "NIP / <STRIKE>numer PESEL</STRIKE>", ""},
             {"---", "700517", "<STRIKE>Identyfikator podatkowy NIP</STRIKE> / numer PESEL", ""},
             {"", "", "Identyfikator podatkowy NIP / numer PESEL", "W Brak NIP oraz PESEL!"}}) {
        Declaration print = filled(2013);
        print.taxpayer.nip = nip;
        print.taxpayer.pesel = pesel;
        EXPECT_THAT(textsOf(written(print))[0].toStdString(), HasSubstr(label));
        EXPECT_EQ(user.take(), warning);
    }
    Declaration print = filled(2013);
    print.row.set("N_p6", 1_zl);
    written(print);
    EXPECT_EQ(user.take(), "W Wykryto niepoprawny zapis! Przychód z ryczałtu nie może być objęty kwotą 20%.");
}

/// What the tax office found stands on one of them only.
TEST(Pit28Attachments, TellBusinessesAndRentalApart)
{
    Declaration print = filled(2013);
    // Two businesses share one attachment, with their kinds joined by a comma, while the rental
    // gets a second one of its own.
    print.lumpSum = {.businesses = {{.kind = "handel", .place = "Wola"}, {.kind = "transport"}}, .rental = true};
    const Printout both = written(print, PrintKind::Pit28A);
    ASSERT_EQ(both.documents().size(), 2u);
    EXPECT_EQ(both.documents()[1].entry(), "[0002] Najem-ryczałt");
    auto pages = textsOf(both);
    EXPECT_THAT(pages[0].toStdString(), HasSubstr("<TITLE>PIT-28/A(14)<"));
    EXPECT_EQ(boxNumbers(pages[0]), upTo(20));
    EXPECT_EQ(valueIn(pages[0], 6), "handel, transport");
    EXPECT_EQ(valueIn(pages[0], 14), "");
    EXPECT_NE(valueIn(pages[0], 15), "");
    EXPECT_EQ(valueIn(pages[1], 6), "Najem");
    EXPECT_EQ(valueIn(pages[1], 8), "");
    EXPECT_NE(valueIn(pages[1], 14), "");
    EXPECT_EQ(valueIn(pages[1], 15), "");

    // The count in the row limits what is printed, so the rental's attachment drops out although
    // its data are still there.
    print.row.set("Il_pit28A", 1);
    EXPECT_EQ(written(print, PrintKind::Pit28A).documents().size(), 1u);
    // Alone, the rental fills box 15, which stayed empty when it came second after the businesses.
    print.lumpSum.businesses.clear();
    const Printout rental = written(print, PrintKind::Pit28A);
    EXPECT_FALSE(rental.hasPageList());
    EXPECT_NE(valueIn(textsOf(rental)[0], 15), "");
    // With neither businesses nor rental there is nothing to attach, and printing throws instead
    // of giving an empty printout.
    print.lumpSum.rental = false;
    EXPECT_THROW(written(print, PrintKind::Pit28A), Error);
}

TEST(Pit28Attachments, AddUpTwoPartnershipsEach)
{
    // The owner's 617 283,95 is half of the recorded 1 234 567,90. Two such partnerships on one
    // attachment therefore add up to 1 234 567,90 again in box 66.
    const Pit28Period period = {.share = 50, .recorded = {0, 1234567.9_zl}, .ownRecorded = {0, 617283.95_zl}};
    Declaration print = filled(2014);
    print.lumpSum.partnerships = {
        {.name = "A & B", .periods = {period}}, {.name = "C", .periods = {period}}, {.name = "D"}};
    const auto pages = textsOf(written(print, PrintKind::Pit28B));
    // Three partnerships at two per attachment make two attachments of two pages; D stands alone
    // on the second.
    ASSERT_EQ(pages.size(), 4u);
    std::vector<int> numbers = boxNumbers(pages[0]);
    EXPECT_EQ(numbers, upTo(35));
    for (int box : boxNumbers(pages[1]))
        numbers.push_back(box);
    EXPECT_EQ(numbers, upTo(76));
    EXPECT_EQ(valueIn(pages[0], 7), "A &amp; B");
    EXPECT_EQ(valueIn(pages[0], 9), "50,00");
    EXPECT_EQ(valueIn(pages[0], 12), "1 234 567,90");
    EXPECT_EQ(valueIn(pages[1], 66), "1 234 567,90");
    EXPECT_EQ(valueIn(pages[2], 7), "D");
    EXPECT_EQ(valueIn(pages[2], 10), "") << "no revenue yet";
    EXPECT_EQ(valueIn(pages[3], 66), "");
    // A count of zero gives no pages and no error.
    print.row.set("Il_pit28B", 0);
    EXPECT_TRUE(textsOf(written(print, PrintKind::Pit28B)).empty());
}
