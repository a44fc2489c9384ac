#include "html/htmlpage.h"
#include <QDir>
#include <QImage>
#include <QTemporaryDir>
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

/// A page shows pictures beside it and inside it, and no other file.
TEST(PageLayout, ShowsOnlyItsOwnPictures)
{
    const QTemporaryDir folder;
    QImage picture(10, 300, QImage::Format_RGB32);
    picture.fill(Qt::black);
    QDir(folder.path()).mkdir("strony");
    picture.save(folder.filePath("strony/own.png"));
    picture.save(folder.filePath("secret.png"));
    const auto height = [&](const QString &source) {
        HtmlPage page("<HTML><BODY><IMG src=\"" + source.toUtf8() + "\"></BODY></HTML>", folder.filePath("strony"));
        page.layOut(room);
        return page.height();
    };
    EXPECT_GE(height("own.png"), 300);
    for (const QString &other : {QString("../secret.png"), folder.filePath("secret.png"),
                                 "file://" + folder.filePath("secret.png"), QString("http://localhost/own.png")})
        EXPECT_LT(height(other), 100) << other;
}

} // namespace
