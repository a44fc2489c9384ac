/*
 * Builds the HTML that pages of official forms have in common. Some functions write whole lines
 * into the page, so they must be called in the order in which the pieces stand there; others only
 * answer a fragment or a text for the caller to place. Both label boxes go through one table
 * layout, both kinds of square through one picture builder, and the owner's lines through one
 * joining function.
 */
#include "print/formpieces.h"
#include "base/formats.h"
#include "base/voivodeship.h"

namespace {

Html sized(const char *style, const Html &text)
{
    return Html::markup("      <DIV style=\"" + QString(style) + "\">") + text + "</DIV>";
}

void block(Page &page, const Cell &cell, const Html &content)
{
    page.line(Html("    ") + page.tag(cell));
    page.line(content);
    page.line("    </TD>");
}

// `valueTag` must open a TD and may open nothing else, because the cell is closed here after the
// value.
void labelValueBox(Page &page, const Html &label, const Html &valueTag, const Html &value)
{
    page.line("      <TABLE width=\"100%\" frame=\"void\" cellspacing=0 cellpadding=0>");
    page.line("        <TR>");
    page.line("          <TD valign=top>");
    page.line(Html("            <DIV class=\"Naglowek\">") + label + "</DIV>");
    page.line("          </TD>");
    page.line("        </TR><TR>");
    page.line(valueTag);
    page.line(value);
    page.line("          </TD> ");
    page.line("        </TR>");
    page.line("      </TABLE>");
}

// The comma belongs to the part after it, so an empty part takes its separator along: "Kowalski",
// "Jan" and {"", "70051712345"} give "Kowalski Jan, 70051712345".
QString joined(const QString &surname, const QString &firstName, const QStringList &rest)
{
    QString text = surname.isEmpty() ? firstName : surname + u' ' + firstName;
    for (const QString &part : rest)
        if (!part.isEmpty())
            text += ", " + part;
    return text;
}

} // namespace

void WriteFormPageTag(Page &page, const Html &symbol, const Html &version, int pageNo, const Html &pageCount,
                      const char *align)
{
    const auto small = [](const Html &text) {
        return Html("      <DIV style=\"font-size:x-small;margin-right:17px;\"><SUB>") + text + "</SUB></DIV>";
    };
    page.line(Html::markup("<TABLE frame=\"void\" cellspacing=0 cellpadding=0 align=\"" + QString(align) + "\">"));
    page.line("  <TR>");
    // Symbol, version, page number and page count make four cells; the row below spans them with
    // its colspan of 4, which has to follow if a cell is added or removed.
    block(page, {.css = "stylLT", .bg = CellBgWhite},
          sized("font-size:small;font-weight:bold;margin-top:2px;margin-bottom:2px;margin-left:17px;margin-right:0px;",
                symbol));
    block(page, {.css = "stylT", .bg = CellBgWhite}, small(version));
    block(page, {.css = "stylLT", .bg = CellBgWhite},
          sized("font-size:small;font-weight:bold;margin-left:17px", pageNo));
    block(page, {.css = "stylTR", .bg = CellBgWhite}, small(pageCount));
    page.line("  </TR><TR>");
    page.cell({.css = "stylT", .colspan = 4, .bg = CellBgWhite}, "<DIV></DIV>");
    page.line("  </TR>");
    page.line("</TABLE>");
}

void WriteLabelValueBox(Page &page, const Html &label, int height, const Html &value, const char *css)
{
    labelValueBox(page, label, Html("          <TD height= ") + height + " align=right valign=bottom>",
                  Html::markup("            <DIV class=\"" + QString(css) + "\" style=\"margin-right:2%;\">") + value
                      + "</DIV>");
}

void WriteLabelValueBoxCentered(Page &page, const Html &label, int height, const Html &value)
{
    labelValueBox(page, label, Html("          <TD height= ") + height + " align=center>",
                  Html("            <DIV style=\"font-size:small;font-weight:bold;margin-left:2%;margin-right:2%;"
                       "margin-top:1px;margin-bottom:1px;\">")
                      + value + "</DIV>");
}

Html amountAtRight(const Html &amount)
{
    return Html("<DIV class=\"WartoscL\" style=\"margin-right:2%;\">") + amount + "</DIV>";
}

/// Pictures travel inside the page, so that a saved or mailed page still has them.
static Html squarePicture(int width, const QString &content)
{
    // The frame is one pixel wide and drawn around its middle, hence the start at 0.5 and the
    // width less 1: at 13 it runs from 0.5 to 12.5 and its line just fills the picture. The
    // content goes in last, so that a "%1" inside it would not be taken for a place to fill. It
    // has to keep to Latin-1, as the conversion below loses other letters.
    const QString picture =
        QString("<svg xmlns='http://www.w3.org/2000/svg' width='%1' height='13' viewBox='0 0 %1 13'>"
                "<rect x='0.5' y='0.5' width='%2' height='12' fill='white' stroke='black'/>%3</svg>")
            .arg(width)
            .arg(width - 1)
            .arg(content);
    // Base64 keeps the quotes and angle brackets of the picture out of the attribute that holds
    // it.
    return Html::markup(QString("<img src=\"data:image/svg+xml;base64,%1\" width=%2 height=13 align=absmiddle>")
                            .arg(QString::fromLatin1(picture.toLatin1().toBase64()))
                            .arg(width));
}

Html CheckMarkHtml(const Printout &printout, const Html &text, bool checked, bool black)
{
    const Html tail = text.isEmpty() ? Html() : Html("&nbsp;") + text;
    if (printout.noPictures)
        return (checked ? Html("<B>[x]</B>") : Html("<B>[&nbsp;&nbsp;]</B>")) + tail;
    // Black goes before checked: a box that is both is filled and shows no cross.
    return squarePicture(13,
                         black         ? "<rect x='1' y='1' width='11' height='11' fill='black'/>"
                             : checked ? "<path d='M3 3L10 10M10 3L3 10' stroke='black' stroke-width='1.6'/>"
                                       : "")
        + tail;
}

Html numberedSquareHtml(const Printout &printout, int number, bool crossed)
{
    // Brackets can't hold the number inside, so it follows them: "[x]5".
    if (printout.noPictures)
        return (crossed ? Html("<B>[x]</B>") : Html("<B>[&nbsp;&nbsp;]</B>")) + number;
    // The text is anchored by its middle at 9.5, half of the width of 19, so numbers of one and
    // two digits are both centred. The cross comes after it in the picture and therefore lies over
    // the number.
    return squarePicture(
        19,
        QString("<text x='9.5' y='10' font-family='Arial' font-size='9' text-anchor='middle'>%1</text>").arg(number)
            + (crossed ? "<path d='M2 1.5L17 11.5M17 1.5L2 11.5' stroke='black' stroke-width='1.4'/>" : ""));
}

Html VoivodeshipName(const QVariant &number)
{
    const QString name = voivodeshipName(number);
    // Any number that yields no name ends here, not just null; the hard space keeps the cell from
    // being empty.
    return name.isEmpty() ? Html("&nbsp;") : Html(name);
}

QString OwnerNameAndBirthDate(const QString &surname, const QString &firstName, QDate born)
{
    return joined(surname, firstName, {formatDate(born)});
}

QString OwnerNameBirthDateAndPesel(const QString &surname, const QString &firstName, QDate born, const QString &pesel)
{
    return joined(surname, firstName, {formatDate(born), pesel});
}

// The second name is one more part after a comma, not a part of the first name: "Kowalski Jan,
// Adam".
QString OwnerNameAndSecondName(const QString &surname, const QString &firstName, const QString &secondName)
{
    return joined(surname, firstName, {secondName});
}
