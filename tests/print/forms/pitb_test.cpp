/*
 * Prints both pages of PIT/B and checks the boxes, the totals, the changes by year and the warning
 * about a second attachment. The same two page writers serve the years from 2010 to 2015 and take
 * title, box references and the REGON label from the year in the row.
 */
#include "print/forms/pit/pitb.h"
#include "support/formreading.h"
#include "support/scripted_messages.h"
#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

std::vector<QString> printed(const Declaration &print)
{
    Printout printout(257);
    std::vector<QString> pages;
    for (FormPageWriter *page : {WritePITB_11Page1, WritePITB_11Page2}) {
        const QString file = page(printout, 1, print);
        EXPECT_TRUE(fitsOneSheet(file));
        pages.push_back(pageText(file));
    }
    return pages;
}

// One business counts in full and the partnership by half: revenue 100 + 500 = 600, costs 40 +
// 1000 = 1040, so the income stays blank and the loss is 440.
Declaration filled(int year)
{
    return {.row = Row{{"Rok", year}, {"Il_pb", 1}},
            .businesses = {{.kind = "Handel", .periods = {{.revenue = 100, .costs = 40, .income = 60}}}},
            .partnerships = {{.name = "A & B", .periods = {{.revenue = 1000, .costs = 2000, .share = 50}}}}};
}

} // namespace

TEST(PitbForm, AddsUpWhatFallsToTheOwner)
{
    const auto pages = printed(filled(2014));
    std::vector<int> all;
    for (int box = 1; box <= 55; ++box)
        all.push_back(box);
    auto numbers = boxNumbers(pages[0]);
    EXPECT_EQ(numbers.size(), 23u);
    for (int box : boxNumbers(pages[1]))
        numbers.push_back(box);
    // The numbers aren't sorted, so the boxes must also stand in rising order, 23 on page 1 and
    // the rest on page 2.
    EXPECT_EQ(numbers, all);

    EXPECT_THAT(pages[0].toStdString(), HasSubstr(">A &amp; B<"));
    const std::string totals = pages[1].section("55. Strata", 1).toStdString();
    EXPECT_THAT(totals, testing::MatchesRegex("[^~]*>600,00<[^~]*>1&nbsp;040,00<[^~]*>&nbsp;<[^~]*>440,00<[^~]*"));
}

TEST(PitbForm, FollowsTheYear)
{
    for (auto [year, title, boxes] :
         std::initializer_list<std::tuple<int, const char *, const char *>>{{2010, "PIT/B(11) 2/2 ", "poz.23-26"},
                                                                            {2013, "PIT/B(12) 2/2 ", "poz.13-16"},
                                                                            {2015, "PIT/B(13) 2/2 ", "poz.13-16"}}) {
        const auto pages = printed(filled(year));
        EXPECT_THAT(pages[1].toStdString(), HasSubstr(title));
        EXPECT_THAT(pages[1].toStdString(), HasSubstr(boxes));
        EXPECT_EQ(pages[0].contains("Identyfikator REGON"), year == 2010);
    }
}

TEST(PitbForm, WarnsWhenOneIsNotEnough)
{
    ScriptedMessages user;
    Declaration print = filled(2014);
    // Three businesses no longer fit on one attachment. The text must match exactly, so the
    // warning may come only once for the two pages.
    print.businesses.resize(3);
    printed(print);
    EXPECT_EQ(user.take(),
              "W Uwaga! Liczba wymaganych załączników PIT-B dla tego właściciela wynosi 2. W obecnej wersji system "
              "drukuje tylko jeden PIT-B.");
}
