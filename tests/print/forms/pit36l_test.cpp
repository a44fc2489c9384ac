/*
 * Prints the versions of PIT-36L for 2004 to 2014 and compares box numbers, amounts and messages
 * with expected ones. The pages don't go through PrintDeclaration: pit36lPages picks the page
 * writers that suit the declaration, and printed() calls them one by one and keeps their text.
 * Amounts are found by the number of their box, which moves from version to version, so
 * expectations are tied to a year. A declaration without a year takes it from the session's date
 * of work, a state shared by the tests that has to be put back after a change.
 */
#include "base/errors.h"
#include "core/session.h"
#include "sample.h"
#include "support/formreading.h"
#include "support/scripted_messages.h"
#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

// The size is checked on the raw file, before pageText turns it into the text the tests search.
// The number of pages depends on the year: four up to 2006, three from 2007.
std::vector<QString> printed(const Declaration &print)
{
    Printout printout(253);
    std::vector<QString> pages;
    for (FormPageWriter *page : pit36lPages(print)) {
        const QString file = page(printout, 1, print);
        EXPECT_TRUE(fitsOneSheet(file));
        pages.push_back(pageText(file));
    }
    return pages;
}

/// The amount in a box. Boxes side by side are counted from the first one of their row, whose number it takes.
QString amountIn(const QString &page, int box, int beside = 0)
{
    static const QRegularExpression amounts("class=\"WartoscL\"[^>]*>([^<]*)<");
    // Everything after the label is searched, so the first match is the box itself and each step
    // of beside moves one amount further. With box 81 and beside 2, two amounts are passed over
    // and the third, that of March, is returned. Hard spaces become plain ones, so expected values
    // can be typed as "1 001".
    auto amount = amounts.globalMatch(page.section("class=\"Naglowek\">" + QString::number(box) + ".", 1));
    while (beside-- > 0)
        amount.next();
    return plainText(amount.next().captured(1)).replace(QChar::Nbsp, u' ').trimmed();
}

} // namespace

TEST(Pit36lForm, NumbersItsBoxesAsTheOfficialForm)
{
    // Each list holds the last box of every page. The row with year 0 prints a blank, whose
    // version follows the session's date of work and not the declaration.
    for (const auto &[year, tag, lastOfPages] : std::initializer_list<std::tuple<int, const char *, std::vector<int>>>{
             {2005, "PIT-36L(2) 1/4 ", {29, 52, 80, 110}},
             {2006, "PIT-36L(3) 1/4 ", {29, 52, 80, 112}},
             {2007, "PIT-36L(4) 1/3 ", {35, 60, 114}},
             {2008, "PIT-36L(5) 1/3 ", {37, 64, 120}},
             {2010, "PIT-36L(6) 1/3 ", {37, 64, 119}},
             {2011, "PIT-36L(7) 1/3 ", {37, 63, 117}},
             {2012, "PIT-36L(8) 1/3 ", {37, 63, 118}},
             {2013, "PIT-36L(9) 1/3 ", {33, 69, 108}},
             {2014, "PIT-36L(10) 1/3 ", {33, 68, 107}},
             {0, "PIT-36L(10) 1/3 ", {33, 68, 107}}}) {
        const auto pages = printed(year ? samplePitPrint(year) : Declaration());
        // Checked with ASSERT, since the loop below takes its length from pages and uses it to
        // index lastOfPages.
        ASSERT_EQ(pages.size(), lastOfPages.size()) << tag;
        EXPECT_THAT(pages[0].toStdString(), HasSubstr(tag));
        // The counter runs on from page to page: for 2014 page 1 must hold 1 to 33, page 2 34 to
        // 68 and page 3 69 to 107. A box printed on the wrong page fails both pages.
        int box = 0;
        for (size_t i = 0; i < pages.size(); ++i) {
            std::vector<int> expected;
            while (box < lastOfPages[i])
                expected.push_back(++box);
            auto numbers = boxNumbers(pages[i]);
            std::sort(numbers.begin(), numbers.end());
            EXPECT_EQ(numbers, expected) << tag << ", page " << i + 1;
        }
    }
}

TEST(Pit36lForm, ShowsTheSettlement)
{
    const auto pages = printed(samplePitPrint(2014));
    // Pages are counted from 0 here, unlike in FollowsTheRulesOfItsYear. The base of 106 099,65 is
    // rounded to 106 100, and the tax of 17 059 less the 16 400 of advances leaves 659,00 to pay.
    for (auto [page, box, amount] : std::initializer_list<std::tuple<int, int, const char *>>{{0, 13, "200 000,00"},
                                                                                              {0, 17, "16 500"},
                                                                                              {0, 18, ""},
                                                                                              {0, 32, "0,00"},
                                                                                              {1, 34, "106 099,65"},
                                                                                              {1, 35, "106 100"},
                                                                                              {1, 44, "17 059"},
                                                                                              {1, 46, "558,60"},
                                                                                              {1, 47, "0,00"},
                                                                                              {1, 48, "16 400"},
                                                                                              {1, 55, "659,00"},
                                                                                              {1, 56, "0,00"},
                                                                                              {2, 69, ""}})
        EXPECT_EQ(amountIn(pages[size_t(page)], box), QString(amount)) << box;
    // The months of a row share the number of its first box. An empty month and a settled one with
    // nothing due differ: February is blank, March shows 0.
    EXPECT_EQ(amountIn(pages[2], 81), "1 001");
    EXPECT_EQ(amountIn(pages[2], 81, 1), "") << "no settlement in February";
    EXPECT_EQ(amountIn(pages[2], 81, 2), "0");
    EXPECT_EQ(amountIn(pages[2], 87, 5), "1 012");
    EXPECT_EQ(amountIn(pages[2], 99), "1");
    EXPECT_EQ(amountIn(pages[2], 99, 1), "0");
    EXPECT_THAT(pages[0].toStdString(), HasSubstr("&lt;2010&gt;"));
}

/// What differs from year to year in the same settlement: boxes of pages 1, 2 … by number.
TEST(Pit36lForm, FollowsTheRulesOfItsYear)
{
    // Each expectation is the page counted from 1, the box and its amount.
    struct Case {
        int year;
        std::vector<std::tuple<int, int, const char *>> amounts;
    };
    // The same settlement is rounded differently: in 2004 the tax is 17 058,80, and less 16 400,40
    // it leaves 658,40; in 2006 it is 17 059,00 and leaves 658,60; from 2007 the advances are
    // rounded too, to 16 400, and leave 659. Boxes move as well: the 17 059 of box 55 in 2010
    // stands in box 54 in 2011.
    for (const Case &c : {
             Case{2004,
                  {{1, 26, "16 500,40"},
                   {2, 43, "17 058,80"},
                   {2, 46, ""},
                   {2, 47, "16 400,40"},
                   {2, 50, "658,40"},
                   {2, 51, ""}}},
             {2006, {{2, 43, "17 059,00"}, {2, 45, "558,60"}, {2, 47, "16 400,40"}, {2, 50, "658,60"}}},
             {2007,
              {{1, 27, "16 500"}, {2, 51, "17 059"}, {2, 54, "0,00"}, {2, 55, "16 400"}, {3, 63, "659"}, {3, 64, "0"}}},
             {2010, {{2, 54, "0,30"}, {2, 55, "17 059"}, {3, 67, "659"}, {3, 93, "1 001"}}},
             {2011, {{2, 54, "17 059"}, {3, 66, "659"}, {3, 92, "1 001"}}},
             {2012, {{3, 66, "659,00"}, {3, 67, "0,00"}}},
         }) {
        Declaration print = samplePitPrint(c.year);
        // Both sums have odd groszy on purpose, as whole złoty would look the same with and
        // without rounding.
        print.row.set("T_remanent", 0.3_zl);
        print.options.advances.paid = 16400.4_zl;
        const auto pages = printed(print);
        for (const auto &[page, box, amount] : c.amounts)
            EXPECT_EQ(amountIn(pages[size_t(page - 1)], box), QString(amount)) << c.year << " box " << box;
    }
}

TEST(Pit36lForm, ListedTheFirmsUntil2006)
{
    Declaration print = samplePitPrint(2006);
    // Three such shops and half of the partnership give a revenue of 300 + 500 = 800 and costs of
    // 120 + 1000 = 1120. The income cell stays blank and the loss is 320.
    const PitbFirm shop = {.kind = "Handel", .periods = {{.revenue = 100, .costs = 40, .income = 60}}};
    print.businesses = {shop, shop, shop};
    print.partnerships = {{.name = "A & B", .periods = {{.revenue = 1000, .costs = 2000, .share = 50}}}};
    const auto pages = printed(print);
    EXPECT_EQ(amountIn(pages[2], 56), "100,00");
    EXPECT_THAT(pages[2].toStdString(), HasSubstr(">A &amp; B<"));
    EXPECT_THAT(pages[2].toStdString(), HasSubstr("54. Identyfikator REGON"));
    const std::string totals = pages[3].section("101. Strata", 1).toStdString();
    // MatchesRegex must match the whole text, hence the pattern at both ends. [^~]* passes over
    // whatever stands between the cells, line breaks included, as long as there is no tilde in it.
    EXPECT_THAT(totals, testing::MatchesRegex("[^~]*>800,00<[^~]*>1&nbsp;120,00<[^~]*>&nbsp;<[^~]*>320,00<[^~]*"))
        << "with the third business, which stands on PIT/B";
}

TEST(Pit36lForm, LeavesABlankFormEmpty)
{
    ScriptedMessages user;
    for (FormPageWriter *page : {WritePIT36L_2Page4, WritePIT36L_4Page1, WritePIT36L_4Page3, WritePIT36L_8Page1}) {
        Printout printout(253);
        const QString text = pageText(page(printout, 1, {}));
        // A value may be empty or start with an entity such as &nbsp;, but a digit or letter, even
        // a lone 0, fails.
        EXPECT_FALSE(text.contains(QRegularExpression("class=\"Wartosc[LT]\"[^>]*>[^<&]"))) << text.toStdString();
    }
    // An empty declaration must not set off the checks that warn about a filled one.
    EXPECT_EQ(user.take(), "");
}

/// Who fills a return of a past year by hand sets the date of work back to it.
TEST(Pit36lForm, IsBlankForTheYearOfWork)
{
    // The session outlives this test, so its dates are kept and set back at the end; otherwise
    // blanks printed by later tests would be those of 2007. The checks in between are EXPECTs,
    // which don't leave the test before that.
    const WorkDates today = session().dates();
    for (const auto &[year, tag] : {std::pair{2006, "PIT-36L(3) 1/4 "}, {2007, "PIT-36L(4) 1/3 "}}) {
        WorkDates dates = today;
        dates.date = QDate(year, 12, 31);
        session().setDates(dates);
        EXPECT_THAT(printed({})[0].toStdString(), HasSubstr(tag));
    }
    session().setDates(today);
}

TEST(Pit36lForm, ChecksTheDeductionsOnce)
{
    ScriptedMessages user;
    Declaration print = samplePitPrint(2014);
    printed(print);
    EXPECT_EQ(user.take(), "");
    print.row.set("ZrodlaStraty", QVariant());
    // Chosen to pass the income by a single grosz: with the other deductions of 9 000,10 the sum
    // is 119 999,76 against 119 999,75.
    print.row.set("S_straty", 110999.66_zl);
    printed(print);
    // Comparing the whole text also proves that the messages come once, though three pages are
    // printed.
    EXPECT_EQ(user.take(),
              "W Brak źródła straty z lat ubiegłych.\nE Suma kwot odliczeń (poz. 23, 24 i 26) wynosi 119 999,76\r\ni "
              "przekracza kwotę dochodu, tzn. 119 999,75.");
    // The message names the boxes by their numbers in the form of that year, and for 2010 the sum
    // isn't reported at all.
    print.row.set("Rok", 2011);
    printed(print);
    EXPECT_THAT(user.take().toStdString(), HasSubstr("(poz. 33, 34 i 36)"));
    print.row.set("Rok", 2010);
    printed(print);
    EXPECT_EQ(user.take(), "W Brak źródła straty z lat ubiegłych.");
}
