#include "base/errors.h"
#include "html/markup.h"
#include <gtest/gtest.h>

namespace {

TEST(ScaledMarkup, ScalesLengthsAndNothingElse)
{
    const std::pair<const char *, const char *> cases[] = {
        {"<td width=120 height= \"19\" colspan=2>", "<td width=960 height= \"152\" colspan=2>"},
        {"<td width=30% height='5'>", "<td width=30% height='40'>"},
        {"<div style=\"font-size:6pt;margin:-1px 2%\">", "<div style=\"font-size:64px;margin:-8px 2%\">"},
        {"<style>.a1px{margin:0px 1px;font-size:65%}</style>5px",
         "<style>.a1px{margin:0px 8px;font-size:65%}</style>5px"},
        {"width=7 3px <!-- 5px -->", "width=7 3px <!-- 5px -->"},
        {"<img src=\"data:x;base64,9px1px/3px=\">", "<img src=\"data:x;base64,9px1px/3px=\">"},
        {"a < b 4px", "a < b 4px"},
    };
    for (const auto &[given, scaled] : cases)
        EXPECT_EQ(scaledMarkup(given, 8).toStdString(), scaled);
}

TEST(ScaledMarkup, KnowsNoEndlessLengths)
{
    EXPECT_EQ(scaledMarkup("<td width=999999999 height='12'>", 2), "<td width=20000 height='24'>");
    EXPECT_EQ(scaledMarkup("<p style='height: 100000000cm; top: 5cm'>", 2), "<p style='height: 10000cm; top: 5cm'>");
    EXPECT_EQ(scaledMarkup("<a name=20260101>20000000 px", 2), "<a name=20260101>20000000 px");
}

/// Layouts come from users, and from files that somebody sent.
TEST(Nesting, IsRefusedWhereItWouldNeverEnd)
{
    const auto repeated = [](const char *text, int times) { return QString(text).repeated(times); };
    for (const QString &page : {repeated("<div>", 501), "<svg>" + repeated("<td>", 501),
                                "<div" + repeated(" a=1", 1001), "<div" + repeated("/a", 1001) + '>'})
        EXPECT_THROW(checkNesting(page), Error) << page.left(20).toStdString();
    for (const QString &page : {repeated("<table><tr><td>", 100), repeated("<div><span></div>", 5000),
                                repeated("<p>a<br><li>b", 5000), "<table>" + repeated("<tr><td><b>a<td><div>b", 5000),
                                repeated("<!--<div>-->", 5000), repeated("<table><tr><td>a</table>", 5000),
                                "<img src=data:" + repeated("/a", 5000) + " alt='" + repeated("a > b ", 5000) + "'>"})
        EXPECT_NO_THROW(checkNesting(page)) << page.left(20).toStdString();
}

TEST(DecodePage, FollowsTheMetaLine)
{
    EXPECT_EQ(decodePage("\xbf\xf3\xb3w"), "żółw");
    EXPECT_EQ(decodePage("<meta content=\"text/html; charset=utf-8\">\xc5\xbc"),
              "<meta content=\"text/html; charset=utf-8\">ż");
}

} // namespace
