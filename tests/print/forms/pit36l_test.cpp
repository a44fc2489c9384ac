#include "base/errors.h"
#include "reading.h"
#include "sample.h"
#include "support/scripted_messages.h"
#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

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
    auto amount = amounts.globalMatch(page.section("class=\"Naglowek\">" + QString::number(box) + ".", 1));
    while (beside-- > 0)
        amount.next();
    return plainText(amount.next().captured(1)).replace(QChar::Nbsp, u' ').trimmed();
}

} // namespace

TEST(Pit36lForm, NumbersItsBoxesAsTheOfficialForm)
{
    for (auto [year, tag, last] : std::initializer_list<std::tuple<int, const char *, std::array<int, 3>>>{
             {2013, "PIT-36L(9) 1/3 ", {33, 69, 108}},
             {2014, "PIT-36L(10) 1/3 ", {33, 68, 107}},
             {0, "PIT-36L(10) 1/3 ", {33, 68, 107}}}) {
        const auto pages = printed(year ? samplePitPrint(year) : Declaration());
        EXPECT_THAT(pages[0].toStdString(), HasSubstr(tag));
        int box = 0;
        for (size_t i = 0; i < 3; ++i) {
            std::vector<int> expected;
            while (box < last[i])
                expected.push_back(++box);
            auto numbers = boxNumbers(pages[i]);
            std::sort(numbers.begin(), numbers.end());
            EXPECT_EQ(numbers, expected) << tag << ", page " << i + 1;
        }
    }
    EXPECT_THROW(pit36lPages(samplePitPrint(2012)), Error);
}

TEST(Pit36lForm, ShowsTheSettlement)
{
    const auto pages = printed(samplePitPrint(2014));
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
    EXPECT_EQ(amountIn(pages[2], 81), "1 001");
    EXPECT_EQ(amountIn(pages[2], 81, 1), "") << "no settlement in February";
    EXPECT_EQ(amountIn(pages[2], 81, 2), "0");
    EXPECT_EQ(amountIn(pages[2], 87, 5), "1 012");
    EXPECT_EQ(amountIn(pages[2], 99), "1");
    EXPECT_EQ(amountIn(pages[2], 99, 1), "0");
    EXPECT_THAT(pages[0].toStdString(), HasSubstr("&lt;2010&gt;"));
}

TEST(Pit36lForm, ChecksTheDeductionsOnce)
{
    ScriptedMessages user;
    Declaration print = samplePitPrint(2014);
    printed(print);
    EXPECT_EQ(user.take(), "");
    print.row.set("ZrodlaStraty", QVariant());
    print.row.set("S_straty", 110999.66_zl);
    printed(print);
    EXPECT_EQ(user.take(),
              "W Brak źródła straty z lat ubiegłych.\nE Suma kwot odliczeń (poz. 23, 24 i 26) wynosi 119 999,76\r\ni "
              "przekracza kwotę dochodu, tzn. 119 999,75.");
}
