/*
 * Puts together the rows that hold amounts. The methods take the settings of their row with
 * takeNext(), build cells for the label and the boxes, and hand them to row(), which adds the
 * margin. tax() and sub() share m_row and m_sub: tax() uses up a number and starts the letters
 * again, and sub() refers back to that number, so it has to follow its tax().
 */
#include "print/formpieces.h"
#include "print/forms/formpage.h"
#include "print/forms/formpage_p.h"

using namespace formcolumns;

// The order of the letters doesn't matter: "TL" and "LT" both give the left border, then the top
// one. No letters give an empty style.
QString frameStyle(const QString &sides)
{
    QString style;
    for (const auto &[side, name] : {std::pair{'L', "left"}, {'T', "top"}, {'R', "right"}, {'B', "bottom"}})
        if (sides.contains(QLatin1Char(side)))
            style += "border-" + QString(name) + "-width:2px;";
    return style;
}

void FormPage::tax(const Html &label, const char *base, const char *tax)
{
    const NextRow next = takeNext();
    // Leaving before m_row is counted up keeps the numbers without a hole when the variant lacks
    // the row.
    if (!has(base) && !has(tax))
        return;
    m_sub = 'a';
    const Html number = m_row ? Html(m_row++) + "." : Html();
    // Without a base box the label also takes up that column, and the tax box stays at the right
    // edge.
    std::vector<FormCell> cells = {shaded(rowNumber, "stylLT", div("Naglowek", number)),
                                   shaded(has(base) ? labels : bases, "stylLT", div("NaglowekC1Item", fill(label)))};
    cells[0].look.align = "right";
    if (has(base))
        cells.push_back(amountBox(bases, base, "stylLT", next));
    cells.push_back(amountBox(100, tax, "stylLTR", next));
    row(std::move(cells));
}

void FormPage::sub(const Html &label, const char *base, const char *tax)
{
    const NextRow next = takeNext();
    if (!has(base))
        return;
    // m_row already holds the next number. After tax() has written row 2 it is 3, so the first
    // call gives "2a." and the second "2b.".
    const Html number = Html(m_row - 1) + Html::markup(QChar(m_sub++)) + ".";
    row({shaded(rowNumber, "stylLT", {}), shaded(subNumber, "stylLT", div("NaglowekC1Item", number)),
         shaded(labels, "stylT", div("NaglowekC1Item", fill(label))), amountBox(bases, base, "stylLT", next),
         amountBox(100, tax, "stylLTR", next)});
}

void FormPage::described(const Html &label, const char *kind, const char *amount)
{
    const NextRow next = takeNext();
    std::vector<FormCell> cells;
    if (m_row) {
        cells.push_back(shaded(rowNumber, "stylLT", div("Naglowek", Html(m_row++) + ".")));
        cells.front().look.align = "right";
    }
    // In rows without numbers the label is the first cell and takes the wider place, in the plain
    // heading class.
    cells.push_back(shaded(labels, "stylLT", div(cells.empty() ? "Naglowek" : "NaglowekC1Item", fill(label))));
    cells.push_back(amountBox(bases, kind, "stylLT", next));
    cells.back().label = numbered(kind, "Podać rodzaj:");
    cells.back().css = nullptr;
    cells.push_back(amountBox(100, amount, "stylLTR", next));
    row(std::move(cells));
}

void FormPage::total(const Html &comment, const char *base, const char *tax)
{
    // The heavy frame is set just before the settings are taken, so it replaces one that the
    // caller chose, while the caller's height and text behind the values remain.
    const NextRow next = heavy().takeNext();
    row({shaded(labels, "stylLT", div("NagKomentarz", fill(comment))), amountBox(bases, base, "stylLT", next),
         amountBox(100, tax, "stylLTR", next)});
}

void FormPage::amount(const Html &label, const Html &comment, const char *box)
{
    const NextRow next = takeNext();
    if (!has(box))
        return;
    Html text = div("Naglowek", fill(label));
    if (!comment.isEmpty())
        text += div("NagKomentarz", fill(comment));
    std::vector<FormCell> cells;
    if (next.indent)
        cells.push_back(shaded(margin + next.indent, "stylT", {}));
    cells.push_back(shaded(bases, "stylLT", text));
    cells.push_back(amountBox(100, box, "stylLTR", next));
    row(std::move(cells));
}

void FormPage::result(const Html &label, const Html &comment, const char *box, const char *base)
{
    const NextRow next = takeNext();
    if (!has(box))
        return;
    const int textEnd = base ? labels : bases;
    // The two rows must fill the same columns. A cell that spans both, such as the indent or a
    // label without comment, is put only into the first.
    std::vector<FormCell> above, below;
    if (next.indent) {
        above.push_back(shaded(margin + next.indent, "stylT", {}));
        above.back().look.rowspan = 2;
    }
    above.push_back(shaded(textEnd, "stylLT", div("Naglowek", fill(label))));
    if (comment.isEmpty())
        above.back().look.rowspan = 2;
    else
        below.push_back(shaded(textEnd, "stylL", div("NagKomentarz", fill(comment))));
    // One frame goes around two cells, so the upper one drops the bottom side and the lower one
    // the top: "LTR" becomes "LTR" above and "LR" below.
    const auto add = [&](const char *name, int to, const char *top, const char *bottom, const QString &sides) {
        above.push_back(
            {.to = to,
             .look = {.css = top, .valign = "top", .bg = CellBgWhite, .style = frameStyle(QString(sides).remove(u'B'))},
             .content = div("Naglowek", numbered(name, {}))});
        below.push_back({.to = to,
                         .look = {.css = bottom,
                                  .align = "right",
                                  .valign = "bottom",
                                  .height = QString::number(next.height),
                                  .bg = CellBgWhite,
                                  .style = frameStyle(QString(sides).remove(u'T'))},
                         .content = amountAtRight(value(name))});
    };
    if (base)
        add(base, bases, "stylLT", "stylL", "");
    add(box, 100, "stylLTR", "stylLR", next.heavy);
    row(std::move(above));
    row(std::move(below));
}

void FormPage::parts(const Html &lead, std::vector<FormBox> boxes)
{
    const NextRow next = takeNext();
    std::erase_if(boxes, [this](const FormBox &box) { return !has(box.name); });
    std::vector<FormCell> cells = {shaded(margin + 8, "stylT", {}),
                                   shaded(boxes.size() > 1 ? 38 : bases, "stylT", div("NaglowekC1Item", lead))};
    // The last box always takes the column up to 100, and the others share the space between 38
    // and bases equally. A single box has nothing to share with, so the lead reaches to bases and
    // the division by zero is avoided.
    const int width = boxes.size() > 1 ? (bases - 38) / int(boxes.size() - 1) : 0;
    int to = 38;
    for (const FormBox &box : boxes) {
        to = &box == &boxes.back() ? 100 : to + width;
        cells.push_back(amountBox(to, box.name, to == 100 ? "stylLTR" : "stylLT", next));
        cells.back().label = numbered(box.name, box.label);
    }
    row(std::move(cells));
}
