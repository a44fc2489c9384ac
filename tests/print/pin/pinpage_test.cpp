/*
 * Checks how HTML becomes plain lines of text for a printer that works in characters. pinSheets
 * takes the HTML and the settings, width in characters and height in lines, and returns sheets of
 * lines, or throws an Error if the text cannot be made to fit. textOf turns these sheets into one
 * string with visible marks, and most expectations are drawings in that form. The last tests cover
 * sizes beyond reason and the messages a user gets.
 */
#include "print/pin/pinpage.h"

#include "base/errors.h"
#include <gmock/gmock.h>

namespace {

/// The sheets as one reads them: "*" around bold print, "~" for a thin line, "=" between sheets.
std::string textOf(const QString &html, const PinSettings &settings)
{
    QString text;
    for (const PinSheet &sheet : pinSheets(html, settings)) {
        text += sheet.first ? "" : "=\n";
        for (const PinLine &line : sheet.lines) {
            QString shown = line.thin ? "~" : line.text;
            // Padding at the end of a line is cut off, so that the expected drawings need none.
            // This happens before the codes for bold become "*".
            while (shown.endsWith(u' '))
                shown.chop(1);
            text += shown.replace(QChar(BoldOn), "*").replace(QChar(BoldOff), "*").replace(u'\u00A0', u' ') + '\n';
        }
    }
    return text.toStdString();
}

// Class k has full borders, while o and g give only a width. The drawings below expect lines for
// all three.
const QString styles = "<STYLE>.k { border-left: black solid 1px; border-top: black solid 1px }\n"
                       ".o { border-left:1px; border-top:1px; border-right:1px } .g { border-top:1px }</STYLE>";

} // namespace

TEST(PinPage, DrawsWhatThePageShows)
{
    // Thirty characters to a line. The centred "ma kota" has 7, so 11 of the 23 left go before it.
    // Codes for bold take no room in this count. In the table of sums the last column gets 18:
    // four bars, 2 for "Lp" and 6 for "100,00" use up the other 12.
    const PinSettings narrow{.width = 30};
    const std::pair<const char *, const char *> cases[]{
        // Text between tables
        {"<P>Ala</P><CENTER>ma <B>kota</B></CENTER>i\npsa&nbsp;&amp; żółwia<BR><BR><DIV align=right>koniec",
         "\nAla\n           ma *kota*\ni psa & żółwia\n\n                        koniec\n"},
        {"Zdanie dłuższe niż wiersz <B>z pogrubionym końcem zdania</B>",
         "Zdanie dłuższe niż wiersz *z*\n*pogrubionym końcem zdania*\n"},
        {"„Art.&nbsp;5” § 7 – razem…<HR>", "\"Art. 5\" par. 7 - razem...\n------------------------------\n"},
        // Without widths each column is as wide as its text, and the last one takes the rest
        {"<TABLE width=\"100%\"><TR><TD>a<TD>bc</TR><TR><TD>def<TD ALIGN=RIGHT>1&nbsp;234,00</TR></TABLE>",
         "a   bc\ndef                  1 234,00\n"},
        // Lines, cells over rows and columns, and a thin row that sets the sum apart
        {"<TABLE width=\"100%\"><TR><TD class=k rowspan=2>Lp<TD class=o colspan=2 align=center>Kwoty</TR>"
         "<TR><TD class=k>netto<TD class=o>VAT</TR>"
         "<TR><TD class=k>1<TD class=k align=right>100,00<TD class=o align=right>23,00</TR>"
         "<TR><TD class=k>2<TD class=k align=right>200,00<TD class=o align=right>46,00</TR>"
         "<TR><TD class=k>3<TD class=k align=right>300,00<TD class=o align=right>69,00</TR>"
         "<TR><TD class=g colspan=3 height=5></TR>"
         "<TR><TD class=k>Σ<TD class=k align=right>600,00<TD class=o align=right>138,00</TR></TABLE>",
         "------------------------------\n"
         "|Lp|          Kwoty          |\n"
         "|  |-------------------------|\n"
         "|  |netto |VAT               |\n"
         "|--|------|------------------|\n"
         "|1 |100,00|             23,00|\n"
         "|2 |200,00|             46,00|\n"
         "|3 |300,00|             69,00|\n"
         "------------------------------\n"
         "~\n"
         "------------------------------\n"
         "|Σ |600,00|            138,00|\n"},
        // A column too narrow for its lines takes room from others, then its lines are broken
        {"<TABLE width=\"100%\"><TR><TD width=\"20%\">Nazwa kontrahenta<TD width=\"80%\">x</TR></TABLE>",
         "Nazwa kontrahenta x\n"},
        {"<TABLE border=1><TR><TD>Biuro <B>Rachunkowe Kowalski</B> i syn<TD>00-950 Warszawa</TR></TABLE>",
         "------------------------------\n"
         "|Biuro *Rachunkowe* |00-950    |\n"
         "|*Kowalski* i syn   |Warszawa  |\n"
         "------------------------------\n"},
        {"<TABLE><TR><TD colspan=99>tytuł</TR><TR><TD>ab<TD>c</TR></TABLE>", "tytuł\nab  c\n"},
        {"<TABLE></TABLE><TABLE><TR></TR></TABLE>", ""},
    };
    for (const auto &[html, text] : cases)
        EXPECT_EQ(textOf(styles + html, narrow), text) << html;
}

TEST(PinPage, KeepsLinesBetweenRowsWhereTheyAreWanted)
{
    // Returns the numbers of the rows with a line below them. Seven rows are written but only 0 to
    // 5 are asked for, as no row follows the last. A row reads "|0" once textOf has cut its
    // padding, and a line under it begins with "|-".
    const auto linesUnder = [](const QString &marks, bool fewer) {
        QString html = styles + "<TABLE>" + marks;
        for (int row = 0; row < 7; ++row)
            html += QString("<TR><TD class=k>%1</TR>").arg(row);
        const QString text = QString::fromStdString(textOf(html + "</TABLE>", {.width = 3, .fewerLines = fewer}));
        QString rows;
        for (int row = 0; row < 6; ++row)
            rows += text.contains(QString("|%1\n|-").arg(row)) ? QString::number(row) : QString();
        return rows;
    };
    EXPECT_EQ(linesUnder({}, false), "012345");
    // With fewer lines and no mark, those under the middle rows 2 and 3 are left out. A mark in a
    // comment right behind <TABLE> changes which ones stay.
    EXPECT_EQ(linesUnder({}, true), "0145");
    EXPECT_EQ(linesUnder("<!--PoziomeLinie(2,1)-->", true), "012");
    EXPECT_EQ(linesUnder("<!--/-->", true), "");
}

TEST(PinPage, GoesOnOverSheetsWithTheHeadings)
{
    QString list = "<TABLE><THEAD><TR><TD>Nazwa</TR></THEAD>";
    for (int row = 1; row <= 5; ++row)
        list += QString("<TR><TD>%1<BR>%1</TR>").arg(row);
    // "Lista", the heading and two rows of two lines fill the 6 lines of the first sheet. On the
    // second, heading and two rows make 5, and the third row would need 7, so it moves on as a
    // whole. The heading is repeated on each sheet.
    EXPECT_EQ(textOf("Lista" + list + "</TABLE>", {.width = 10, .height = 6}),
              "Lista\nNazwa\n1\n1\n2\n2\n=\nNazwa\n3\n3\n4\n4\n=\nNazwa\n5\n5\n");
    // The empty line would be the first of the second sheet and is dropped there.
    EXPECT_EQ(textOf("a<BR>b<BR><BR>c", {.width = 10, .height = 2}), "a\nb\n=\nc\n") << "no sheet begins with nothing";
}

/// Layouts come from others, too.
TEST(PinPage, EndsWhateverATableAsksFor)
{
    // The first width does not fit into 32 bits, and the others come close to the limit of
    // 2147483647, so that sums of them could overflow. The outcome must still be a modest number
    // of sheets.
    const PinSettings settings{.width = 80};
    EXPECT_LT(pinSheets("<TABLE><TR><TD width=99999999999 height=2000000000>a<TD width=1999999999>b</TABLE>", settings)
                  .size(),
              100u);
    // 5000 cells of 200 columns make a million columns, and with some 5000 rows a grid of five
    // thousand million places. This has to end in an Error before anyone tries to fill it.
    const QString wide =
        "<TABLE><TR>" + QString("<TD colspan=200>").repeated(5000) + QString("<TR><TD>").repeated(5000);
    EXPECT_THROW(pinSheets(wide, settings), Error);
}

TEST(PinPage, SaysWhyItCannotBeText)
{
    // The first word has 32 letters and there is room for 30: words are not broken, so the table
    // cannot fit. The second case is a table within a table.
    for (const auto &[html, why] : {std::pair{"<TABLE><TR><TD>Konstantynopolitańczykowianeczka<TD>i ja</TR></TABLE>",
                                              "Za szeroki wydruk. Maksymalna szerokość wydruku wynosi 30 znaków."},
                                    {"<TABLE><TR><TD><TABLE><TR><TD>x</TR></TABLE></TR></TABLE>",
                                     "Błąd konwersji wydruku do trybu znakowego.\r"}})
        try {
            // Getting past this call means that nothing was thrown, which is a failure here.
            pinSheets(html, {.width = 30});
            ADD_FAILURE() << html;
        } catch (const Error &error) {
            // Only the beginning is compared, so the message may go on with details.
            EXPECT_THAT(error.message.toStdString(), testing::StartsWith(why));
        }
}
