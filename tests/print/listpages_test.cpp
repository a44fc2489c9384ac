/*
 * Writes lists through ListPages and judges them by what reaches the page files. The tests that
 * drive it themselves call begin, then row or rowLater, then end, and only afterwards look at the
 * pages of the first document: counted in sheets, or loaded and laid out again. Tests of addList
 * hand over a row writer instead and read the joined bytes. ListRows, the store of cells, is
 * tested alone, without a printout.
 */
#include "print/listpages.h"

#include "base/errors.h"
#include "html/htmlpage.h"
#include "print/paper/sheets.h"
#include "support/impatient.h"
#include "support/open_database.h"
#include <QFile>
#include <gtest/gtest.h>
#include <random>

namespace {

// Joins the page files of the first document in their order, so that a count or search over the
// result covers the whole list. The printout must already have a document, as front() needs one.
QByteArray contentsOf(const Printout &printout)
{
    QByteArray all;
    for (const PrintoutPage &page : printout.documents().front().pages) {
        QFile file(page.written());
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        all += file.readAll();
    }
    return all;
}

// Paper is counted file by file: a file that ends on a half empty sheet still costs a whole one.
int sheetsOf(const Printout &printout)
{
    int count = 0;
    Sheets sheets(printout);
    for (const PrintoutPage &page : printout.documents().front().pages)
        count += sheets.count(page);
    return count;
}

/// A list in several files takes no more paper than in one.
TEST(ListPages, FilesEndWithFullSheets)
{
    const OpenDatabase db;
    for (const int fontSize : {7, 10})
        for (const bool frames : {false, true}) {
            std::mt19937 random(1);
            Printout inParts(761, {.landscape = frames, .fontSize = fontSize}), inOne(761, inParts.settings);
            const QList<ListPages::Column> columns{{"Lp", 40},         {"Data", 30},  {"Nr dowodu", 40},
                                                   {"Kontrahent", 90}, {"Opis", 180}, {"Sprzedaż Vat", 50},
                                                   {"Kwota", 60}};
            ListPages parts(inParts, "List", columns, frames), one(inOne, "List", columns, frames);
            // More than the 2500 rows below, so that the number of rows never splits this list.
            one.rowsInFile = 10'000;
            for (ListPages *pages : {&parts, &one})
                pages->begin("<H1>The header</H1>", "all");
            for (int row = 0; row < 2500; ++row) {
                // Drawn once for each row, before the loop over both lists, so that they get the
                // same words. Every fifth row repeats them 1 to 9 times, the others once or twice:
                // a draw of 17 in row 10 gives 17 % 9 + 1 = 9.
                const QString words = QString("Zakup towarów ").repeated(1 + random() % (row % 5 ? 2 : 9));
                for (ListPages *pages : {&parts, &one})
                    pages->row({{QString::number(row)},
                                {"01-09-2021"},
                                {QString("FV %1/9/2021").arg(row)},
                                {row % 3 ? "Żak Hurtownia 1337" : "Dąbrowska"},
                                {words},
                                {},
                                {"1 234,50", Qt::AlignRight}});
            }
            parts.end();
            one.end();
            // Without several files the comparison of sheets would prove nothing.
            EXPECT_GE(inParts.documents().front().pages.size(), 5u);
            EXPECT_EQ(sheetsOf(inParts), sheetsOf(inOne)) << fontSize << frames;
        }
}

/// A column that needs more than its share takes it from the others: the letters don't become smaller.
TEST(ListPages, KeepTheSizeOfTheirLetters)
{
    const OpenDatabase db;
    const QString amount = QString("2 000,00").replace(' ', QChar::Nbsp);
    // The widths add up to 1150, so the share of "Lp." is 40/1150, about 3.5 %, and that of an
    // amount 95/1150, about 8.3 %.
    const QList<std::pair<ListColumn, QString>> cells{{{"Lp.", 40}, "56"},
                                                      {{"Lp", 45}, "67"},
                                                      {{"Data", 85}, "02-01-2014"},
                                                      {{"Nr dowodu", 120}, "F/21"},
                                                      {{"Kontrahent", 140}, "ANDRZEJ"},
                                                      {{"Opis zdarzenia", 165}, "Towar"},
                                                      {{"Przychód", 95}, amount},
                                                      {{"Rozchód", 95}, amount},
                                                      {{"Sprzedaż VAT", 95}, amount},
                                                      {{"Zakup vat", 95}, amount},
                                                      {{"Do zapłaty", 95}, amount},
                                                      {{"Termin", 80}, "23-01-2014"}};
    QList<ListColumn> columns;
    QList<ListEntry> row;
    for (const auto &[column, text] : cells) {
        columns << column;
        row << ListEntry{text};
    }
    // The same cells go in twice: directly, and by their index through rowLater, which gets them
    // from the callback given to the constructor.
    for (const bool later : {false, true}) {
        Printout printout(761, {});
        ListPages pages(printout, "List", columns, true, [row](size_t) { return row; });
        pages.begin({}, {});
        later ? pages.rowLater(0) : pages.row(row);
        pages.end();
        HtmlPage sheet = HtmlPage::load(printout.documents().front().pages.front().written());
        sheet.layOut({ColumnText::sheetWidth(printout.settings), 1000});
        EXPECT_EQ(sheet.scale(), 1) << later;
    }
}

/// Half an amount is another one.
TEST(ListPages, KeepAmountsInOneLine)
{
    const OpenDatabase db;
    // The amount's column has 1 part of 31, too little for its text. If "1 234 567,89" broke at
    // its spaces, its row and so the sheet would be higher than with "1".
    const auto heightWith = [](const QString &amount) {
        Printout printout(761, {});
        ListPages pages(printout, "List", {{"Kwota", 1}, {"Opis", 30}}, true);
        pages.begin({}, {});
        pages.row({{amount, Qt::AlignRight}, {"Towar"}});
        pages.end();
        HtmlPage sheet = HtmlPage::load(printout.documents().front().pages.front().written());
        sheet.layOut({ColumnText::sheetWidth(printout.settings), 1000});
        return sheet.height();
    };
    EXPECT_EQ(heightWith("1 234 567,89"), heightWith("1"));
}

TEST(ListRows, KeepTheirCells)
{
    ListRows rows({}, {{"A", 1}, {"B", 2}, {"C", 3}});
    // The zero character inside the text is dropped on the way, "ab" comes back. The empty second
    // cell still counts, while the third column, for which no cell is given, adds none.
    rows.add({{QString("ab").insert(1, QChar(0)), Qt::AlignRight, 2, CellBgNormal, "color:red"}, {}});
    for (int row = 1; row < 1200; ++row)
        rows.add({{QString::number(row), Qt::Alignment()}});
    const QList<ListEntry> first = rows.at(0);
    ASSERT_EQ(first.size(), 2);
    EXPECT_EQ(first[0].text, "ab");
    EXPECT_EQ(first[0].alignment, Qt::AlignRight);
    EXPECT_EQ(first[0].columns, 2);
    EXPECT_EQ(first[0].fill, CellBgNormal);
    EXPECT_EQ(first[0].style, "color:red");
    EXPECT_EQ(rows.at(1199)[0].text, "1199");
}

/// A part of the rows has another sum: who breaks such a list off gets none.
TEST(ListPages, AddUpWhatTheyWrite)
{
    const OpenDatabase db;
    // The sum lives in the closure, so rows must come once each and in order: before row 1200 it
    // has added 1 to 1200, which is 1200 * 1201 / 2 = 720600. As the closure is const and its call
    // is not, addList has to run a copy, and the second list starts from 0 again.
    const auto write = [sum = 0](ListPages &pages, size_t row) mutable {
        pages.row({{row == 1200 ? QString("sum %1").arg(sum) : QString("no %1").arg(row + 1)}});
        sum += int(row) + 1;
    };
    Printout printout(405);
    // For 1200 rows the writer is called with 0 to 1200: the last call is the extra one that
    // writes the sum.
    addList(printout, "Numbers", {{"Number", 1}}, "The header", 1200, write);
    const QByteArray all = contentsOf(printout);
    EXPECT_EQ(printout.documents().front().pages.size(), 3u);
    EXPECT_EQ(all.count("The header"), 1);
    EXPECT_EQ(all.count("no "), 1200);
    EXPECT_TRUE(all.contains("sum 720600"));

    // Made only now, so that the first list could run to its end.
    const ImpatientUser user;
    Printout broken(405);
    EXPECT_THROW(addList(broken, "Numbers", {{"Number", 1}}, {}, 1200, write), AbortError);
}

} // namespace
