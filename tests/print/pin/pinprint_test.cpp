/*
 * Checks how marked-up pages become the bytes that a dot-matrix printer reads. pinSheets breaks
 * the markup into sheets by the width and height of the settings, and pinBytes adds the header,
 * the rules and the printer's codes and gives one byte array for a sheet. pinPrintout yields such
 * sheets for one document or for a whole Printout and reports problems through a callback. The
 * last test turns to the codes themselves, which are kept by driver name in a database table.
 */
#include "print/pin/pinprint.h"

#include "base/errors.h"
#include "core/settings.h"
#include "print/page.h"
#include "print/pin/pindrivers.h"
#include "support/open_database.h"
#include <QRegularExpression>
#include <gmock/gmock.h>

using testing::HasSubstr;

TEST(PinPrint, FillsAPageWithTheCodesOfThePrinter)
{
    const PinPrintCodes codes{.start = "<start>", .marks = {"<pica>", "", "", "", "<b>", "</b>"}};
    // Escapes, line ends and zero bytes are swapped for plain characters, because an expected
    // literal would end at its first zero byte.
    const auto printed = [&](PinSettings settings) {
        settings.width = 20;
        settings.height = 3;
        return pinBytes(pinSheets("<BODY><!--PIC-->Suma <B>1</B>", settings), {"Firma", "Strona ", "Druk"}, settings,
                        codes)
            .join()
            .replace('\x1B', "^")
            .replace("\r\n", "\n")
            .replace('\0', "0")
            .toStdString();
    };
    const std::string rule(20, '-');
    // The text is followed by four line ends: its own, two that fill the page up to height 3, and
    // one before the rule. ESC 3 sets the line spacing in 1/216 inch: 20 (\x14) leads to the upper
    // rule, 11 (\x0B) from the lower rule to the last line, and 36 comes back after both.
    EXPECT_EQ(printed({}),
              "<start>^3$Firma     Strona 1/1^3\x14\n" + rule + "\n^3$" // 36/216 inch is "$"
                  + "<pica>Suma <b>1</b>\n\n\n\n" + "^S00" + rule + "^3\x0B\nDruk                ^T^3$\f");
    // The margin stands outside the width: a space goes before each printed line, while the rule
    // keeps its 20 dashes. Without filling, two of the four line ends fall away, and linesAtEnd
    // adds two before the form feed.
    EXPECT_EQ(printed({.leftMargin = 1, .fillPage = false, .linesAtEnd = 2}),
              "<start>^3$ Firma     Strona 1/1^3\x14\n " + rule + "\n^3$" + " <pica>Suma <b>1</b>\n\n" + " ^S00" + rule
                  + "^3\x0B\n Druk                ^T^3$\n\n\f");
}

/// What others print in between leaves the printer as they need it.
TEST(PinPrint, AJobOfItsOwnFindsThePrinterAsItWasLeft)
{
    const PinPrintCodes codes{
        .start = "<start>",
        .marks = {"<pica>", "<elite>", "<narrow>", "</narrow>", "<b>", "</b>", "<wide>", "</wide>"}};
    const PinSettings settings{.width = 30, .height = 1};
    // Height 1 puts each of the three lines on a sheet of its own.
    const auto sheets =
        pinSheets("<BODY><!--PIC--><!--ZW1--><!--SZ1-->a<!--SZ0--><BR><!--ELI--><B>b</B><BR>c", settings);
    // What stands before "Firma" is what a sheet sends first. The line spacing orders are taken
    // out, which leaves the codes of the table above.
    const auto begins = [&](PinJobs jobs) {
        QStringList all;
        for (const QByteArray &sheet : pinBytes(sheets, {"Firma"}, settings, codes, jobs))
            all += QString::fromLatin1(sheet.left(sheet.indexOf("Firma")))
                       .remove(QRegularExpression("\x1B"
                                                  "3."));
        return all.join(u'|').toStdString();
    };
    EXPECT_EQ(begins(PinJobs::One), "<start>||");
    // A sheet that is a job of its own repeats the start code and the styles in force. On the
    // third sheet elite has replaced pica and comes last, as it was set after the narrow and wide
    // marks.
    EXPECT_EQ(begins(PinJobs::OfEachSheet), "<start>|<start><pica><narrow></wide>|<start><narrow></wide><elite>");
}

TEST(PinPrint, KeepsItsHeaderInTheLine)
{
    const PinSettings settings{.width = 20};
    // The page number outlasts the rest. "Potwierdzenie strona " has 21 characters and is cut to
    // 17 to leave room for "1/1"; a label of 17 fills the line without the firm; one of 15 leaves
    // two places, enough for "F" and a space.
    for (const auto &[label, header] : {std::pair{"Potwierdzenie strona ", "Potwierdzenie str1/1"},
                                        {"Nota nr 5 strona ", "Nota nr 5 strona 1/1"},
                                        {"Nota nr 5 str. ", "F Nota nr 5 str. 1/1"}}) {
        const QByteArray sheet = pinBytes(pinSheets("a", settings), {"Firma", label}, settings, {}).join();
        // The header lies between the first ESC 3 $, whose three bytes are skipped, and the next
        // escape.
        const qsizetype begin = sheet.indexOf("\x1B"
                                              "3$")
            + 3;
        EXPECT_EQ(sheet.mid(begin, sheet.indexOf('\x1B', begin) - begin), header);
    }
}

TEST(PinPrint, WritesPolishLettersAsThePrinterReadsThem)
{
    // Each letter becomes one byte of the chosen page; Ascii has no such letters and gets them
    // without their accents.
    for (const auto &[page, bytes] : {std::pair{CodePage::Cp852, "\xBD\xA2\x88\x86"},
                                      {CodePage::Mazovia, "\xA1\xA2\x92\x8D"},
                                      {CodePage::Ascii, "Zolc"},
                                      {CodePage::Win1250, "\xAF\xF3\xB3\xE6"}}) {
        const PinSettings settings{.codePage = page};
        EXPECT_THAT(pinBytes(pinSheets("Żółć", settings), {}, settings, {}).join().toStdString(), HasSubstr(bytes));
    }
}

TEST(PinPrint, NamesGiveThePrinterNoOrders)
{
    const PinSettings settings{.width = 40};
    // The escape comes raw and as a character reference. pinBytes writes escapes of its own, so
    // the test looks for one followed by a percent sign, which can come from these texts alone.
    const QByteArray printed =
        pinBytes(pinSheets("Firma \x1B%1 &#27;%2 &#127;3", settings), {"\x1B%4", "\x1B%5", "\x1B%6"}, settings, {})
            .join();
    EXPECT_FALSE(printed.contains("\x1B%") || printed.contains('\x7F')) << printed.toStdString();
    EXPECT_TRUE(printed.contains("%4") && printed.contains("%6"));
}

TEST(PinPrint, ReadsCodesAsUsersTypeThem)
{
    // A part that is no number, or too big for a byte, takes what stands before it along: of
    // "27,x,15" and "27,1111,15" just the 15 (\x0F) is left.
    for (const auto &[typed, bytes] :
         {std::pair{"27,87,1", "\x1BW\x01"}, {"", ""}, {" 15", "\x0F"}, {"27,x,15", "\x0F"}, {"27,1111,15", "\x0F"}})
        EXPECT_EQ(bytesOf(typed), bytes) << typed;
}

TEST(PinPrint, NumbersThePagesAsOnOtherPaper)
{
    Printout printout(231);
    printout.frame.headerText = "Firma";
    for (int document = 1; document <= 2; ++document) {
        printout.addDocument();
        for (int number = 1; number <= 2; ++number) {
            Page page(printout, "_t", document, number);
            page.head(QString("Umowa %1").arg(document));
            page.body();
            // The table within a table can't be printed here, so the second page of the first
            // document is refused.
            page.line(number == 2 && document == 1 ? Html("<TABLE><TR><TD><TABLE></TABLE></TABLE>") : Html("tekst"));
            page.save();
        }
    }
    QStringList problems;
    // -1 asks for all documents; otherwise the index counts from zero.
    const auto headers = [&](int document) {
        QByteArrayList found;
        for (const QByteArray &sheet : pinPrintout(printout, document, {}, {.width = 40}, {}, PinJobs::OfEachSheet,
                                                   [&](const QString &why) { problems += why.section(u'\r', -1); }))
            found += sheet.mid(sheet.indexOf("Firma")).left(40).simplified();
        return found.join(';').toStdString();
    };
    // The numbers run on through both documents, and the refused page isn't in the total: 3, not
    // 4.
    EXPECT_EQ(headers(-1), "Firma Strona 1/3;Firma Strona 2/3;Firma Strona 3/3");
    EXPECT_EQ(problems, QStringList("Nie wydrukowano stron podglądu: 2.")) << "the others are printed";
    // Index 1 is the second document, with both its pages; the first one has a single printable
    // page.
    EXPECT_EQ(headers(1), "Firma Strona 1/2;Firma Strona 2/2");
    EXPECT_EQ(pinPrintout(printout, 1, {}, {}, {}, PinJobs::One, {}).size(), 1);
    // Now the title of the page joins the header and the count starts again in each document.
    printout.frame.numberDocuments = true;
    EXPECT_EQ(headers(-1), "Firma Umowa 1 strona 1/1;Firma Umowa 2 strona 1/2;Firma Umowa 2 strona 2/2");
}

TEST(PinPrint, TellsOnceWhatIsWrongWithAllPages)
{
    Printout printout(231);
    for (int number = 1; number <= 3; ++number) {
        Page page(printout, "_t", 1, number);
        page.head("Rejestr");
        page.body();
        // A cell of 30 characters can't fit the width of 20, and this holds for all three pages.
        page.line(Html::markup("<TABLE><TR><TD>" + QByteArray(30, 'x') + "</TABLE>"));
        page.save();
    }
    QStringList problems;
    pinPrintout(printout, -1, {}, {.width = 20}, {}, PinJobs::One, [&](const QString &why) { problems += why; });
    EXPECT_EQ(problems, QStringList("Za szeroki wydruk. Maksymalna szerokość wydruku wynosi 20 znaków."));
}

TEST(PinDrivers, AreThereFromTheStartAndAgainWhenNoneIsLeft)
{
    const OpenDatabase books;
    userIni(1).open(books.folder() + "/user1.ini");
    auto &drivers = dataModule<TdtmPinDrivers>();
    EXPECT_EQ(drivers.names(), QStringList({"EPSON", "IBM"}));
    // The marks are stored from Pica on, so the index of a mark is its enumerator less Pica.
    EXPECT_EQ(drivers.codesOf("IBM").marks[CondenseOff - Pica], "\x12");
    EXPECT_EQ(pinPrintCodes().start, "\x1BP\x0F");
    EXPECT_EQ(pinPrintCodes().marks[CondenseOff - Pica], "");
    EXPECT_THROW(drivers.codesOf("OKI"), Error);
    drivers.tblPinDrivers.DeleteAll();
    // Once closed, the emptied table has to be opened again by names(), which finds the two
    // drivers back in place.
    drivers.tblPinDrivers.close();
    EXPECT_EQ(drivers.names(), QStringList({"EPSON", "IBM"}));
    // The ini file lies in the folder of the database and is closed before books goes out of
    // scope.
    userIni(1).close();
}
