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

TEST(DecodePage, FollowsTheMetaLine)
{
    EXPECT_EQ(decodePage("\xbf\xf3\xb3w"), "żółw");
    EXPECT_EQ(decodePage("<meta content=\"text/html; charset=utf-8\">\xc5\xbc"),
              "<meta content=\"text/html; charset=utf-8\">ż");
}

} // namespace
