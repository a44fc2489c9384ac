/*
 * Prints the monthly declarations PIT-5 and PIT-5L, their attachments PIT-5/A and PIT-5/X and two
 * statements of the tax due, chosen by the number of the print kind. march() builds an owner whose
 * firms are told apart by name and amount, and printed() turns the declaration into page texts
 * through PrintDeclaration. The tests then follow which firm lands on which page, since the
 * declaration and its attachment are printed separately and must divide the same list without gaps
 * or repeats.
 */
#include "print/forms/declarations.h"
#include "print/forms/pit/pit5.h"
#include "sample.h"
#include "support/formreading.h"
#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

/// March of an owner with so many firms; the n-th business earned n thousand, the n-th rental n hundred.
Declaration march(int year, bool linear, int businesses = 6, int rentals = 3)
{
    Declaration print;
    print.taxpayer = sampleTaxpayer();
    // Months count from 0, so 2 is March, which StateTheTaxDue finds as "MARZEC 2014".
    print.row = {{"Rok", year}, {"Miesiac", 2}, {"@PIT5L", linear}, {"Il_p5a", 1}};
    print.row.set("Z_miesiac", 1234.5_zl);
    for (int i = 1; i <= businesses; ++i)
        print.businesses.push_back({.name = "Firma " + QString::number(i),
                                    .periods = {{.revenue = 1000 * i, .income = 1000 * i, .share = 50}}});
    for (int i = 1; i <= rentals; ++i)
        print.rentals.push_back({.name = "Najem " + QString::number(i), .periods = {{.revenue = 100 * i}}});
    return print;
}

// One kind can give several documents, as PIT-5/A does for many firms; their pages are put into
// one list.
std::vector<QString> printed(int kind, const Declaration &print)
{
    Printout printout(kind);
    PrintDeclaration(printout, print);
    std::vector<QString> pages;
    for (const PrintoutDocument &document : printout.documents())
        for (const PrintoutPage &page : document.pages) {
            EXPECT_TRUE(fitsOneSheet(page.file)) << kind;
            pages.push_back(pageText(page.file));
        }
    return pages;
}

} // namespace

TEST(Pit5Forms, NumberTheirBoxesAsTheOfficialOnes)
{
    struct Case {
        int kind, year;
        const char *tag;
        std::vector<int> lastOfPages;
    };
    // Year 0 prints a blank declaration, which must get the newest version listed for its kind.
    // The numbers are the last box of each page, and counting goes on from one page to the next.
    for (const Case &c : {Case{221, 2004, "PIT-5(13) / 1", {33, 47, 83, 136}},
                          {221, 2005, "PIT-5(14) / 1", {33, 50, 99, 153}},
                          {221, 2006, "PIT-5(15) / 1", {33, 50, 99, 153}},
                          {221, 0, "PIT-5(15) / 1", {33, 50, 99, 153}},
                          {222, 2004, "PIT-5L(1) / 1", {24, 42, 85}},
                          {222, 2005, "PIT-5L(2) / 1", {24, 42, 85}},
                          {222, 0, "PIT-5L(3) / 1", {24, 42, 85}},
                          {223, 2006, "PIT-5/A(7) / 1", {53, 112}},
                          {224, 2005, "PIT-5/X(3)<", {11}},
                          {224, 0, "PIT-5/X(4)<", {11}}}) {
        const auto pages = printed(c.kind, c.year ? march(c.year, c.kind == 222) : Declaration());
        ASSERT_EQ(pages.size(), c.lastOfPages.size()) << c.tag;
        EXPECT_THAT(pages[0].toStdString(), HasSubstr(c.tag));
        int box = 0;
        for (size_t i = 0; i < pages.size(); ++i) {
            std::vector<int> expected;
            while (box < c.lastOfPages[i])
                expected.push_back(++box);
            auto numbers = boxNumbers(pages[i]);
            std::sort(numbers.begin(), numbers.end());
            EXPECT_EQ(numbers, expected) << c.tag << ", page " << i + 1;
        }
    }
}

/// Which firms stand on a declaration and on its attachments, each once.
TEST(Pit5Forms, GoOnWithTheFirmsOnAttachments)
{
    const auto firms = [](int kind, const Declaration &print) {
        // A name counts only when it fills a whole element, and each occurrence is listed, so a
        // firm printed twice shows up twice.
        const QRegularExpression name(">((?:Firma|Najem) \\d+)<");
        QStringList names;
        for (const QString &page : printed(kind, print))
            for (auto it = name.globalMatch(page); it.hasNext();)
                names << it.next().captured(1).replace("Firma ", "F").replace("Najem ", "N");
        return names.join(' ').toStdString();
    };
    // In 2004 the declaration has room for two businesses and two rentals, and the attachment
    // starts with the third of each. From 2006 on four businesses fit. If the two disagreed about
    // that room, a firm would be lost or doubled.
    EXPECT_EQ(firms(221, march(2004, false)), "F1 F2 N1 N2");
    EXPECT_EQ(firms(223, march(2004, false)), "F3 F4 F5 F6 N3");
    EXPECT_EQ(firms(223, march(2003, false)), "F3 F4 F5 F6 N3") << "no firm is left out";
    EXPECT_EQ(firms(221, march(2006, false)), "F1 F2 F3 F4 N1 N2");
    EXPECT_EQ(firms(222, march(2006, true)), "F1 F2 F3 F4");
    // Eleven businesses need two attachments: F5 to F10 go on the first with the rental, which
    // PIT-5L doesn't list, and F11 on the second. The first one's sum is 5 + 6 + 7 + 8 + 9 + 10 =
    // 45 thousand, without F11.
    Declaration many = march(2006, true, 11, 1);
    many.row.set("Il_p5a", 2);
    EXPECT_EQ(firms(223, many), "F5 F6 F7 F8 F9 F10 N1 F11");
    EXPECT_THAT(printed(223, many)[1].toStdString(), HasSubstr(">45&nbsp;000,00<")) << "the sum of its own rows";
}

/// The official forms number the blocks of each section, and pages refer to them.
TEST(Pit5Forms, NumberTheBlocksOfFirms)
{
    const auto blocks = [](int kind, int year) {
        const QRegularExpression number("margin-top:0px;\">(\\d)<");
        QStringList pages;
        for (const QString &page : printed(kind, march(year, kind == 222))) {
            QString numbers;
            for (auto it = number.globalMatch(page); it.hasNext();)
                numbers += it.next().captured(1);
            pages << numbers;
        }
        return pages.join(' ').toStdString();
    };
    // A page without blocks gives an empty string, hence the leading spaces. Numbering starts
    // again with each section but not with each page: in PIT-5/A the sixth business follows on
    // page 2, before the next section begins at 1.
    EXPECT_EQ(blocks(221, 2004), "  12 1212");
    EXPECT_EQ(blocks(221, 2006), "  1234 1212");
    EXPECT_EQ(blocks(222, 2006), "  1234");
    EXPECT_EQ(blocks(223, 2006), "12345 6123456");
}

TEST(Pit5Forms, StateTheTaxDue)
{
    Declaration print = march(2014, false, 1, 1);
    print.row.set("KwotaUpr", 100_zl);
    // Remarks are typed by the user: markup in them must be escaped, while a line break becomes
    // <BR>.
    print.options.remarks = "Termin <20.04>\nPrzelew";
    const std::string text = printed(254, print)[0].toStdString();
    for (const char *part : {"ZA <B>MARZEC 2014</B>", "skali podatkowej - uproszczona", "(100,00-0,00)",
                             ">1&nbsp;234,50<", "Firma 1", "Najem 1", "Termin &lt;20.04&gt;<BR>Przelew"})
        EXPECT_THAT(text, HasSubstr(part));

    // The other kind sets two ways of taxing side by side: 19% of the base of 10 000 gives 1
    // 900,00, next to the 1 700,00 given as scaleTax.
    print.row.set("P_podstawa", 10000_zl);
    print.taxDue.scaleTax = 1700;
    const std::string comparison = printed(267, print)[0].toStdString();
    EXPECT_THAT(comparison, HasSubstr(">1&nbsp;900,00<"));
    EXPECT_THAT(comparison, HasSubstr(">1&nbsp;700,00<"));
    EXPECT_THAT(comparison, testing::Not(HasSubstr("Firma 1")));
}
