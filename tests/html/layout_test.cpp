#include "html/htmlpage.h"
#include <gtest/gtest.h>

namespace {

constexpr QSizeF room(700, 1000);

HtmlPage laidOut(const QByteArray &body)
{
    HtmlPage page("<HTML><BODY>" + body + "</BODY></HTML>", {});
    page.layOut(room);
    return page;
}

TEST(PageLayout, BreaksLines)
{
    EXPECT_GT(laidOut("<DIV>a<BR>b</DIV>").height(), 1.5 * laidOut("<DIV>a b</DIV>").height());
}

/// Whatever the length of the text, the table stays as wide as the paper and the page is not shrunk.
TEST(PageLayout, KeepsTablesWithinThePaper)
{
    for (int words = 20; words < 120; words += 3) {
        const QByteArray text = QByteArray("podatek ").repeated(words);
        const HtmlPage page =
            laidOut("<TABLE width=\"100%\"><TR><TD width=3%></TD><TD width=73%></TD><TD width=24%></TD></TR>"
                    "<TR><TD>1.</TD><TD colspan=2><DIV>"
                    + text + "</DIV></TD></TR></TABLE>");
        EXPECT_EQ(page.scale(), 1) << words;
    }
}

} // namespace
