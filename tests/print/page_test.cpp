/*
 * Covers the pieces that pages are made of: escaped text and formatted values, the page file with
 * its name, encoding and orientation, colours, names of kinds and style sheets. Values are
 * compared as the exact HTML they become. A Page writes into its Printout, which lists it under
 * its document after save(), so the tests of files look there once the page is saved.
 */
#include "print/formpieces.h"
#include <QFile>
#include <QRegularExpression>
#include <gtest/gtest.h>

namespace {

TEST(Html, EscapesDataAndKeepsMarkup)
{
    const QString name = "\"Żaba\" <script> & synowie";
    // A QString added to Html is data and gets escaped, a literal is markup and stays as it is.
    EXPECT_EQ((Html("<B>") + name + "</B>").text(), "<B>&quot;Żaba&quot; &lt;script&gt; &amp; synowie</B>");
    // "\r\n" is one break, a lone "\r" is one too, and the break at the end of the text adds no
    // <BR>.
    EXPECT_EQ(Html::lines("a<\r\nb\rc\n").text(), "a&lt;<BR>b<BR>c");
    EXPECT_EQ(plainText((Html("<B>") + name + "</B>&nbsp;&#8594;").text()), name + " →");
}

TEST(Html, WritesValuesOfColumns)
{
    EXPECT_EQ(FieldToHtml({}).text(), "&nbsp;");
    // An amount of zero is written out here, while amountHtml below leaves its place blank.
    EXPECT_EQ(FieldToHtml(QVariant::fromValue(Currency())).text(), "0,00");
    EXPECT_EQ(FieldToHtml(QVariant::fromValue(12345678.9_zl)).text(), "12&nbsp;345&nbsp;678,90");
    EXPECT_EQ(FieldToHtml(1234567.89).text(), "1&nbsp;234&nbsp;567,89");
    EXPECT_EQ(FieldToHtml("A & B").text(), "A &amp; B");
    EXPECT_EQ(amountHtml(0).text(), "&nbsp;");
    // 1012.5 is rounded to 1013 and zero gives way to the text "-", hence "1&nbsp;013-" for both
    // together.
    EXPECT_EQ((CurrencyOrText0("-", false, 1012.5_zl) + CurrencyOrText0("-", false, 0)).text(), "1&nbsp;013-");
    // Only a real zero is replaced by the text: 0.004 is not one, though it reads "0,00".
    EXPECT_EQ(NumberOrText("-", false, 0.004).text(), "0,00");
}

TEST(Html, WritesAmountsOfDeclarationsInWholeZloty)
{
    // Halves go away from zero, on both sides of it: 10.5 gives 11 and -11.5 gives -12. Rounding
    // halves to even would give 10 for the first. Thousands are not set apart here.
    for (auto [amount, text] : {std::pair{1234.49_zl, "1234"},
                                {10.5_zl, "11"},
                                {11.5_zl, "12"},
                                {10.49_zl, "10"},
                                {-5.2_zl, "-5"},
                                {-11.5_zl, "-12"}})
        EXPECT_EQ(IntFieldToHtml(QVariant::fromValue(amount)).text(), text);
}

TEST(Page, IsWrittenInWindows1250AndListed)
{
    Printout printout(219);
    const int document = printout.addDocument("styczeń");
    Page page(printout, "_v7", document, 2);
    page.head("Ślad");
    page.body();
    page.line("zażółć gęślą jaźń → €");
    const QString file = page.save();

    // The name is the prefix, the document's number in four digits and the page's number: "_v7",
    // "0001", "2". Documents are numbered from 1 but stand in documents() from 0.
    EXPECT_TRUE(file.endsWith("/_v700012.htm")) << file.toStdString();
    EXPECT_EQ(printout.firstFile(), file);
    EXPECT_EQ(printout.documents()[0].entry(), "[0001] styczeń");
    QFile written(file);
    ASSERT_TRUE(written.open(QIODevice::ReadOnly));
    const QByteArray bytes = written.readAll();
    EXPECT_TRUE(bytes.startsWith("<HTML>\r\n<HEAD>\r\n"));
    // Polish letters and the euro sign have one byte each in Windows-1250, such as \xbf for "ż"
    // and \x80 for "€". The arrow has none and is written as a numeric entity.
    EXPECT_TRUE(bytes.contains("za\xbf\xf3\xb3\xe6 g\xea\x9cl\xb9 ja\x9f\xf1 &#8594; \x80\r\n")) << bytes.toStdString();
}

/// The list of unpaid sales lies on its long side, its first page and other forms stand as the printout does.
TEST(Page, TurnsTheSecondPageOfVatZd)
{
    Printout printout(281);
    for (int number = 1; number <= 2; ++number) {
        Page page(printout, "_zd", 1, number);
        page.head(Html("VAT-ZD(1) / ") + number);
        page.save();
    }
    const std::vector<PrintoutPage> &pages = printout.documents()[0].pages;
    EXPECT_EQ(pages[0].landscape, false);
    EXPECT_EQ(pages[1].landscape, true);
    // A second page as well, but with another prefix: it has no orientation of its own, which is
    // nullopt and not false.
    Page other(printout, "_v7", 2, 2);
    other.head("VAT-7(14) / 2");
    other.save();
    EXPECT_EQ(printout.documents()[1].pages[0].landscape, std::nullopt);
}

TEST(Colours, FollowTheSettings)
{
    PageColours colours;
    EXPECT_EQ(colours.attribute(CellBgLight).text(), " bgcolor=#ececec ");
    colours.noGreys = true;
    EXPECT_EQ(colours.colour(CellBgDark), "#ffffff");
    EXPECT_EQ(colours.colour(CellBgTable), "#bcbcbc");
    EXPECT_EQ(colours.colour(CellBgLine), "#bcbcbc");
    EXPECT_EQ(colours.colour(FixedBgLight), "#ececec");
}

TEST(Kinds, HaveNames)
{
    EXPECT_EQ(PrintoutKindName(219), "VAT-7 deklaracja dla podatku od towarów i usług");
    // A kind with 1000 added has the name of the plain one. An unknown kind is shown with its
    // number filled up to four digits.
    EXPECT_EQ(PrintoutKindName(1219), PrintoutKindName(219));
    EXPECT_EQ(PrintoutKindName(266), "Nieznany typ dokumentu (0266)");
    EXPECT_EQ(PrintoutKindName(1279), PrintoutKindName(279));
}

TEST(FormPieces, NameAnOwner)
{
    EXPECT_EQ(OwnerNameBirthDateAndPesel("Kowalski", "Jan", {1970, 5, 17}, "70051712345"),
              "Kowalski Jan, 17-05-1970, 70051712345");
    // Missing parts take their separators with them: no space before "Jan" and no comma after it.
    EXPECT_EQ(OwnerNameAndBirthDate("", "Jan", {}), "Jan");
}

/// Labels that take several lines must not run into each other.
TEST(Styles, KeepLinesApart)
{
    Printout printout(225);
    Page page(printout, "_28");
    WriteFormPageStylesNagGlow(page);
    // Finds heights of at most two digits: "95%" matches, "100%" does not, because a third digit
    // stands where the percent sign is expected.
    static const QRegularExpression tooNarrow("line-height:\\d?\\d%");
    EXPECT_FALSE(page.text().contains(tooNarrow));
}

TEST(Styles, AreWrittenOnePropertyALine)
{
    Printout printout(219);
    Page page(printout, "_v7");
    WriteVat7PageStyles(page, "red", true);
    EXPECT_TRUE(page.text().contains("    .WartoscL{\r\n      margin-left:1px;\r\n      margin-right:1px;\r\n"
                                     "      font-size:100%;\r\n      font-weight:bold;\r\n    }\r\n"));
    EXPECT_TRUE(page.text().contains("    .stylL{\r\n      border-left:red solid 1px;\r\n    }\r\n"));
    EXPECT_FALSE(page.text().contains(u'|'));
}

} // namespace
