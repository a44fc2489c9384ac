/*
 * Prints pages to PDF and reads them back with pdftotext to see where their words land. Printed
 * goes the whole way for one page: it is written and saved, Sheets lays it out and chooses the
 * sides, writePdf draws them, and wordsOf returns the words with their boxes. Tests of protection,
 * signing and page numbers call writePdf themselves, and those of Sheets stop before any PDF is
 * made. The programs pdftotext and pdfinfo must be installed where QProcess finds them.
 */
#include "base/errors.h"
#include "core/session.h"
#include "print/formpieces.h"
#include "print/paper/pdf.h"
#include "print/paper/queue.h"
#include <QDir>
#include <QFile>
#include <QImage>
#include <QProcess>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

// One word as pdftotext reports it. Pages count from 1, and entities in the text are not decoded.
struct Word {
    int page;
    QString text;
    QRectF box; ///< millimetres from the corner of the paper
};

// Returns standard output only. A program that is missing or takes longer than the 30 seconds
// QProcess waits by default fails the test, but the caller goes on with what was read, perhaps
// nothing.
QByteArray output(const QString &program, const QStringList &arguments)
{
    QProcess process;
    process.start(program, arguments);
    EXPECT_TRUE(process.waitForFinished()) << program.toStdString();
    return process.readAllStandardOutput();
}

std::vector<Word> wordsOf(const QString &pdf)
{
    const QString text = QString::fromUtf8(output("pdftotext", {"-bbox", pdf, "-"}));
    // Matches either the start of a page, without any groups, or a word with its four edges and
    // its text. Both in one expression keep them in the order of the output, so each word belongs
    // to the last page seen.
    static const QRegularExpression item(
        "<page|<word xMin=\"([^\"]+)\" yMin=\"([^\"]+)\" xMax=\"([^\"]+)\" yMax=\"([^\"]+)\">([^<]*)");
    std::vector<Word> words;
    int page = 0;
    for (auto it = item.globalMatch(text); it.hasNext();) {
        const auto m = it.next();
        // The output is in points, 72 to an inch: an A4 width of 595.28 becomes 210 mm.
        const auto mm = [&m](int n) { return m.captured(n).toDouble() / 72 * 25.4; };
        // Group 5 is empty when the page alternative matched.
        if (m.captured(5).isEmpty())
            ++page;
        else
            words.push_back({page, m.captured(5), QRectF(QPointF(mm(1), mm(2)), QPointF(mm(3), mm(4)))});
    }
    return words;
}

/// A printout of one page with this body, printed to a file.
struct Printed {
    explicit Printed(const std::function<void(Page &)> &write, PageSettings settings = {}, int kind = 219)
        : printout(kind, settings), file(printout.workFolder() + "/out.pdf")
    {
        // Header and footer would add words of their own, and several tests take every word for
        // one of the body.
        printout.frame.header = printout.frame.footer = false;
        Page page(printout, "_t");
        page.head("Próba");
        WriteVat7PageStyles(page);
        page.body();
        write(page);
        page.save();
        Sheets sheets(printout);
        run = sheets.run({});
        writePdf(sheets, run, file, "Próba", {});
        words = wordsOf(file);
    }
    // The first word with exactly this text, so the words of a test page should differ. A missing
    // one fails the test and gives an empty box at the corner.
    QRectF at(const QString &text) const
    {
        for (const Word &word : words)
            if (word.text == text)
                return word.box;
        ADD_FAILURE() << text.toStdString() << " is not on the page";
        return {};
    }

    // Must stay before file: members are initialised in the order of their declaration, and the
    // path of file comes from the work folder of printout.
    Printout printout;
    QString file;
    PrintRun run;
    std::vector<Word> words;
};

TEST(Pdf, FindsThePicturesOfTheDatabaseHoweverTheirFolderIsSpelt)
{
    const QTemporaryDir base;
    QDir(base.path()).mkdir("IMAGES");
    // At 96 pixels to an inch 400 pixels are 105.8 mm. The word below the picture can stand lower
    // than 100 mm only if the picture was found and drawn.
    QImage logo(10, 400, QImage::Format_RGB32);
    logo.fill(Qt::black);
    logo.save(base.filePath("IMAGES/logo.png"));
    // Set before the page is printed, and put back when the test ends, so that later tests keep
    // their own folder.
    const QScopedValueRollback folder(session().databaseFolder, base.path());
    const Printed printed([](Page &page) { page.line("<IMG src=\"logo.png\"><P>pod</P>"); });
    EXPECT_GT(printed.at("pod").top(), 100);
}

TEST(Pdf, HoldsNestedTablesWhereTheyBelong)
{
    const Printed page([](Page &p) {
        p.line("<TABLE width=\"100%\" cellspacing=0 cellpadding=0><TR>");
        // The left cell covers two columns and both rows. In the second row "prawa" must therefore
        // start in the third column, although it is the only cell written there.
        p.line("<TD width=\"50%\" rowspan=2 colspan=2 valign=top>lewa</TD><TD width=\"50%\" height=96>");
        WriteLabelValueBox(p, "etykieta", 48, "kwota");
        p.line("</TD></TR><TR><TD align=right>prawa</TD></TR></TABLE>");
    });
    // The paper is 210 mm wide with margins of 10 mm. That leaves 190 mm, and each half of the
    // table is 95 mm wide.
    const double left = 10, middle = 105, right = 200, inch = 25.4;
    EXPECT_NEAR(page.at("lewa").left(), left, 0.3);
    EXPECT_NEAR(page.at("lewa").top(), 10, 1);
    EXPECT_NEAR(page.at("etykieta").left(), middle + 7 * inch / 96, 0.3); // the label's margin
    EXPECT_GT(page.at("kwota").top(), page.at("etykieta").bottom());
    EXPECT_NEAR(page.at("kwota").right(), right - 0.02 * 95, 0.5); // 2 % of the cell
    EXPECT_NEAR(page.at("prawa").right(), right, 0.3);
    EXPECT_NEAR(page.at("prawa").top(), 10 + inch, 1); // below the 96 pixels of the row above
}

TEST(Pdf, PlacesEveryCellOfTablesWithSpans)
{
    // Tables of 6 columns and 5 rows cut at random into cells; each must stand right and below of what comes before it.
    QRandomGenerator random(7);
    const Printed page([&](Page &p) {
        for (int table = 0; table < 40; ++table) {
            // Places of the grid that are already covered, also by cells from rows above. HTML
            // writes no cell for these.
            bool taken[5][6] = {};
            p.line("<TABLE width=\"100%\" cellspacing=0 cellpadding=0>");
            // Six empty cells fix the widths of the columns, 100 % in all, so that the left edge
            // of each column is known whatever spans follow.
            p.line("<TR><TD width=\"17%\"></TD><TD width=\"17%\"></TD><TD width=\"17%\"></TD><TD width=\"17%\"></TD>"
                   "<TD width=\"16%\"></TD><TD width=\"16%\"></TD></TR>");
            for (int r = 0; r < 5; ++r) {
                p.line("<TR>");
                for (int c = 0; c < 6; ++c) {
                    if (taken[r][c])
                        continue;
                    // A cell takes 1 to 3 rows, but not more than are left: in the last row min(3,
                    // 5 - 4) is 1. It then grows to the right by the toss of a coin until the
                    // table ends or a covered place is met.
                    int columns = 1, rows = 1 + int(random.bounded(std::min(3, 5 - r)));
                    while (c + columns < 6 && !taken[r][c + columns] && random.bounded(2))
                        ++columns;
                    for (int i = r; i < r + rows; ++i)
                        std::fill(taken[i] + c, taken[i] + c + columns, true);
                    // The text names table, row and column, as in "t3r1c4", and is taken apart
                    // again below. All cells are aligned to the top, so those of one row start at
                    // the same height even if they span several.
                    p.cell({.colspan = columns, .rowspan = rows, .valign = "top", .height = "14"},
                           QString("t%1r%2c%3").arg(table).arg(r).arg(c));
                }
                p.line("</TR>");
            }
            p.line("</TABLE>");
        }
    });
    static const QRegularExpression name("t(\\d+)r(\\d)c(\\d)");
    std::map<std::pair<int, int>, double> tops; // of each row of each table
    int cells = 0;
    for (const Word &word : page.words) {
        const auto m = name.match(word.text);
        ASSERT_TRUE(m.hasMatch());
        const double columns[] = {0, 17, 34, 51, 68, 84};
        // One percent of 190 mm is 1.9 mm: column 3 starts at 51 %, which is 10 + 1.9 * 51 = 106.9
        // mm.
        EXPECT_NEAR(word.box.left(), 10 + 1.9 * columns[m.captured(3).toInt()], 0.6) << word.text.toStdString();
        // emplace keeps the first top it gets for a row, and the later words of that row are
        // compared with it.
        const auto [row, isNew] = tops.emplace(std::pair(m.captured(1).toInt(), m.captured(2).toInt()), word.box.top());
        EXPECT_NEAR(row->second, word.box.top(), 0.3) << word.text.toStdString();
        ++cells;
    }
    // The grid has 40 * 30 = 1200 places. The checks in the loop say nothing if hardly any words
    // were read.
    EXPECT_GT(cells, 300);
}

TEST(Pdf, PutsALedgerPageOnOneSheet)
{
    const auto ledger = [](int lines) {
        // Takes lines by value, because the inner function is called after the outer one has
        // returned.
        return [lines](Page &p) {
            p.line("<TABLE width=\"100%\" cellspacing=0 cellpadding=0>");
            for (int i = 1; i <= lines; ++i)
                p.line(Html("<TR>") + p.tag({.css = "stylLTR"}) + div("Naglowek", i) + "</TD></TR>");
            p.line("</TABLE>");
        };
    };
    EXPECT_EQ(Printed(ledger(44), {.landscape = true}, 212).run.total, 1);

    const Printed two(ledger(100), {.landscape = true}, 212);
    EXPECT_EQ(two.run.total, 2);
    QStringList numbers; // every line once, none cut
    for (const Word &word : two.words)
        numbers += word.text;
    ASSERT_EQ(numbers.size(), 100);
    EXPECT_EQ(numbers.last(), "100");
}

TEST(Pdf, ShrinksAFormThatIsALittleTooTall)
{
    const Printed page([](Page &p) {
        // 1100 pixels are 291 mm, more than the 277 mm that A4 leaves between its margins. To stay
        // on one sheet the page has to shrink by at least 5 %, and its last line must end at the
        // lower margin, 287 mm.
        p.line("<TABLE width=\"100%\" cellspacing=0 cellpadding=0><TR><TD height=1100 valign=top>pierwszy</TD></TR>"
               "<TR><TD>ostatni</TD></TR></TABLE>");
    });
    EXPECT_EQ(page.run.total, 1);
    EXPECT_LT(page.at("ostatni").bottom(), 287.5);
}

TEST(Pdf, IsProtectedAndReplacesOnlyWhenWhole)
{
    Printed page([](Page &p) { p.line("treść"); });
    Sheets sheets(page.printout);
    const QString title = "Próba";
    // Printed has already written this file, without protection. It goes away so that the rights
    // checked below are those of a new file.
    QFile::remove(page.file);
    // The new PDF is expected to be readable for others when its folder is.
    QFile::setPermissions(page.printout.workFolder(),
                          QFile::permissions(page.printout.workFolder()) | QFile::ReadOther | QFile::ExeOther);
    EXPECT_TRUE(writePdf(sheets, page.run, page.file, title, protectedPdf));
    EXPECT_TRUE(QFileInfo(page.file).permission(QFile::ReadOther)); // it may be for colleagues
    const QByteArray info = output("pdfinfo", {page.file});
    EXPECT_TRUE(info.contains("print:yes copy:no change:no addNotes:no algorithm:AES")) << info.toStdString();

    // Opened before the next attempt: if the PDF were exchanged for a new file, this handle would
    // still read the old one and the comparison would show the difference.
    QFile before(page.file);
    ASSERT_TRUE(before.open(QIODevice::ReadOnly));
    // The callback refuses at the first side. writePdf then returns false and the earlier document
    // stays as it was.
    EXPECT_FALSE(writePdf(sheets, page.run, page.file, title, {}, [](const Side &) { return false; }));
    QFile after(page.file);
    ASSERT_TRUE(after.open(QIODevice::ReadOnly));
    EXPECT_EQ(after.readAll(), before.readAll());
}

/// In a shared folder a colleague could exchange what is about to be signed.
TEST(Pdf, IsSignedBeforeAnythingOfItIsInItsFolder)
{
    Printed page([](Page &p) { p.line("treść"); });
    Sheets sheets(page.printout);
    const QTemporaryDir shared;
    QStringList seen;
    writePdf(sheets, page.run, shared.filePath("a.pdf"), {}, [&](const QByteArray &document) {
        // Hidden files are listed too, as a temporary file may have a name that starts with a dot.
        seen = QDir(shared.path()).entryList(QDir::Files | QDir::Hidden);
        return document + "podpis";
    });
    // The list would also be empty if the callback had never run. The ending "podpis" below shows
    // that it did, and that the bytes it returned are what was written.
    EXPECT_EQ(seen, QStringList());
    QFile file(shared.filePath("a.pdf"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_TRUE(file.readAll().endsWith("podpis"));
}

/// A list that is long shows its first pages while the others are counted.
TEST(Sheets, CountOnWhileTheFirstPageIsRead)
{
    Printout printout(761);
    for (int number = 1; number <= 3; ++number) {
        Page page(printout, "_li", 1, number);
        page.head("Lista");
        page.line("<DIV style=\"page-break-after:always\">a</DIV>b"); // two sheets each
        page.save();
    }
    Sheets sheets(printout);
    EXPECT_EQ(sheets.laidOut(printout.documents()[0].pages[1]).sheetCount(), 2);
    // Only the second page has been laid out so far, so the place of its sheets in the document is
    // unknown, which is written as 0.
    EXPECT_EQ(sheets.side(0, 1, 0).number, 0) << "nobody knows yet how many come before";
    EXPECT_EQ(sheets.side(0, 1, 0).documentTotal, 0);
    while (sheets.countOn(0)) { }
    // Two sheets of the first page file come before, so the second sheet of the second file is
    // number 4. The total is 3 * 2 = 6.
    EXPECT_EQ(sheets.side(0, 1, 1).number, 4);
    EXPECT_EQ(sheets.side(0, 1, 1).documentTotal, 6);
    EXPECT_EQ(sheets.run({}).total, 6);
}

TEST(Sheets, KeepTheirPlacesBehindAPageThatCannotBeLaidOut)
{
    Printout printout(761);
    // Thirty tables nested without an end are refused by the layout. The two pages behind them are
    // ordinary ones of one and two sheets.
    for (const QByteArray &text : {QByteArray("<TABLE><TR><TD>").repeated(30), QByteArray("a"),
                                   QByteArray("<DIV style=\"page-break-after:always\">a</DIV>b")}) {
        Page page(printout, "_li", 1, int(printout.document(1).pages.size()) + 1);
        page.line(Html::markup(text));
        page.save();
    }
    Sheets sheets(printout);
    int refused = 0;
    // When countOn throws, isMore stays true and it is called again. It has to go on behind the
    // refused page, or this loop would not end.
    for (bool isMore = true; isMore;) {
        try {
            isMore = sheets.countOn(0);
        } catch (const Error &) {
            ++refused;
        }
    }
    EXPECT_EQ(refused, 1);
    EXPECT_EQ(sheets.laidOut(printout.documents()[0].pages[1]).sheetCount(), 1);
    EXPECT_EQ(sheets.laidOut(printout.documents()[0].pages[2]).sheetCount(), 2);
}

/// What the system refuses must not look printed.
TEST(PrintQueue, ThatIsNotThereIsAnError)
{
    const QTemporaryDir folder;
    // The document itself exists and is closed, so that the missing queue is the reason for the
    // error.
    QFile file(folder.filePath("a.pdf"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("%PDF-1.4");
    file.close();
    EXPECT_THROW(sendToQueue(file.fileName(), {.queue = "nie ma takiej", .title = "a"}), Error);
}

TEST(Pdf, NumbersItsPages)
{
    Printout printout(231);
    printout.frame.headerText = "Firma";
    for (int document = 1; document <= 2; ++document) {
        Page page(printout, "_t", printout.addDocument());
        page.head(QString("Dokument%1").arg(document));
        page.body();
        page.save();
    }
    Sheets sheets(printout);
    const QString file = printout.workFolder() + "/out.pdf";
    // Writes the PDF anew each time, so that a change of the frame takes effect. -1 stands for all
    // documents, and simplified() reduces the spaces that -layout inserts to single ones.
    const auto texts = [&] {
        writePdf(sheets, sheets.run({.document = -1}), file, {}, {});
        return QString::fromUtf8(output("pdftotext", {"-layout", file, "-"})).simplified();
    };
    EXPECT_TRUE(texts().contains("Strona 2/2"));
    // From now on the number counts within its document: the second page, 2/2 before, becomes 1/1
    // of "Dokument2".
    printout.frame.numberDocuments = true;
    EXPECT_TRUE(texts().contains("Dokument2 strona 1/1"));

    printout.frame.headerText = QString("Firma ").repeated(40); // gives way to the number
    texts();
    // The rightmost end of the header text and the leftmost start of the number, over both pages.
    // 210 is the width of the paper.
    double end = 0, number = 210;
    for (const Word &word : wordsOf(file)) {
        if (word.text.startsWith("Firma"))
            end = std::max(end, word.box.right());
        if (word.text.startsWith("Dokument"))
            number = std::min(number, word.box.left());
    }
    // The text must be shortened, not dropped.
    EXPECT_GT(end, 100);
    EXPECT_LT(end, number);
}

} // namespace
