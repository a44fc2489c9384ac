/*
 * Checks which sides a print run has for a choice of document, range, parity and duplex, and how
 * many sheets of paper it needs. No page is laid out: printRun gets a function that says how many
 * printed pages a page file takes, and here it reads this number from the file's name. The
 * resulting sides are compared as short strings.
 */
#include "print/paper/run.h"
#include <gtest/gtest.h>

namespace {

/// "1 2 - 3": the numbers of the printed pages, "-" for an empty one.
std::string numbers(const PrintRun &run)
{
    QStringList texts;
    for (const Side &side : run.sides)
        texts += side.page ? QString::number(side.number) : "-";
    return texts.join(' ').toStdString();
}

/// Documents with one page file each, that take these many printed pages.
Printout printoutOf(int kind, std::initializer_list<std::pair<const char *, int>> documents)
{
    Printout printout(kind, {.landscape = true});
    // The number of printed pages stands in place of the file name: {"a", 3} gets a page whose
    // file is "3". sheetsOf turns it back into 3, and no such file has to exist.
    for (const auto &[title, sheets] : documents)
        printout.document(printout.addDocument(title)).pages = {{QString::number(sheets), {}, {}}};
    return printout;
}

int sheetsOf(const PrintoutPage &page)
{
    return page.file.toInt();
}

TEST(PrintRun, TakesRangesAndParity)
{
    const Printout printout = printoutOf(270, {{"a", 3}, {"b", 1}, {"c", 2}});
    struct Case {
        PrintChoice choice;
        const char *sides;
    };
    // Document a has the numbers 1 to 3, b has 4, c has 5 and 6. For duplex an empty side follows
    // an odd count, so that the next document starts on a front. None follows the last side, and
    // none is added when only odd pages are printed.
    const Case cases[] = {
        {{.document = -1}, "1 2 3 4 5 6"},
        {{.document = 0}, "1 2 3"},
        {{.document = -1, .from = 2, .to = 5}, "2 3 4 5"},
        {{.document = -1, .from = 1, .to = 5, .parity = Parity::Even}, "2 4"},
        {{.document = -1, .from = 2, .to = 5, .parity = Parity::Odd}, "3 5"},
        {{.document = -1, .fillDuplex = true}, "1 2 3 - 4 - 5 6"},
        {{.document = -1, .to = 3, .fillDuplex = true}, "1 2 3"},
        {{.document = -1, .from = 4, .fillDuplex = true}, "4 - 5 6"},
        {{.document = -1, .parity = Parity::Odd, .fillDuplex = true}, "1 3 5"},
    };
    for (const Case &c : cases) {
        const PrintRun run = printRun(printout, c.choice, sheetsOf);
        EXPECT_EQ(numbers(run), c.sides);
        // The total is that of the chosen documents, whatever range or parity leaves out.
        EXPECT_EQ(run.total, c.choice.document == 0 ? 3 : 6);
    }
}

TEST(PrintRun, FillsBooksWhereTheMonthChanges)
{
    // In a book, documents with the same title run on, and an empty side comes only where the
    // title changes: the three of January give "1 2 3 -". Elsewhere each of these documents of one
    // page starts a sheet of its own.
    for (const auto &[kind, book] : {std::pair{212, true}, {1212, true}, {214, true}, {269, true}, {270, false}}) {
        const Printout printout = printoutOf(
            kind,
            {{"Styczeń 2020", 1}, {"Styczeń 2020", 1}, {"Styczeń 2020", 1}, {"Luty 2020", 1}, {"Marzec 2020", 1}});
        EXPECT_EQ(isBook(printout), book) << kind << ": else the preview prints and saves one page of it";
        EXPECT_EQ(numbers(printRun(printout, {.document = -1, .fillDuplex = true}, sheetsOf)),
                  book ? "1 2 3 - 4 - 5" : "1 - 2 - 3 - 4 - 5")
            << kind;
    }
}

TEST(PrintRun, CountsWithinDocuments)
{
    Printout printout(774);
    // Two page files with 2 and 1 printed pages: numbers run through the document, from 1 to 3,
    // while sheet counts from 0 within its file.
    printout.document(1).pages = {{"2", {}, {}}, {"1", {}, {}}};
    const PrintRun all = printRun(printout, {}, sheetsOf);
    ASSERT_EQ(all.sides.size(), 3u);
    EXPECT_EQ(all.sides[2].documentNumber, 3);
    EXPECT_EQ(all.sides[0].documentTotal, 3);
    EXPECT_EQ(all.sides[1].sheet, 1);
    // Numbering starts with the first page file taken, so the single page of the second file is 1
    // and not 3.
    EXPECT_EQ(numbers(printRun(printout, {.pageFrom = 2}, sheetsOf)), "1");
}

TEST(SheetsFor, CountsPagesThatPassTheParity)
{
    // Even numbers from 1 to 5 are 2 and 4, odd ones 1, 3 and 5. Copies multiply the result, 2 * 3
    // = 6, and a range that ends before it starts needs no paper.
    EXPECT_EQ(sheetsFor({.from = 1, .to = 5, .parity = Parity::Even}), 2);
    EXPECT_EQ(sheetsFor({.from = 1, .to = 5, .parity = Parity::Odd}), 3);
    EXPECT_EQ(sheetsFor({.from = 2, .to = 4, .parity = Parity::Even, .copies = 3}), 6);
    EXPECT_EQ(sheetsFor({.from = 3, .to = 2}), 0);
}

} // namespace
