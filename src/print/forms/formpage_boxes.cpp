/*
 * Lays out boxes whose number or label stands above the value. Such boxes take two table rows with
 * the same column ends, and a cell that spans both is put only into the upper one. labelled()
 * makes the two rows for boxes() and headBoxes(), while ticks() and signature() build their own.
 * Most go through row() into the page's table, but headBoxes() writes a separate table at once, so
 * rows still waiting in m_table come out after it.
 */
#include "print/formpieces.h"
#include "print/forms/formpage.h"
#include "print/forms/formpage_p.h"

using namespace formcolumns;

std::pair<std::vector<FormCell>, std::vector<FormCell>> FormPage::labelled(const std::vector<FormBox> &boxes, int from,
                                                                           int height) const
{
    std::vector<FormCell> above, below;
    for (size_t i = 0; i < boxes.size(); ++i) {
        const FormBox &box = boxes[i];
        const bool last = i + 1 == boxes.size();
        // The last box always ends at 100, whatever its own end says; others use their own end or
        // an equal share. Three boxes from 10 on end at 40, 70 and 100. Multiplying before
        // dividing keeps rounding from adding up.
        const int to = last ? 100 : box.to ? box.to : from + int(i + 1) * (100 - from) / int(boxes.size());
        // Only headBoxes() brings boxes without a name this far, since boxes() drops them. The
        // word spans both rows, so nothing is added below.
        if (box.name.isEmpty()) {
            above.push_back({.to = to,
                             .look = {.css = "stylLT", .rowspan = 2, .align = "center", .bg = box.bg},
                             .content = div("NaglowekG", Html("<B>") + box.label + "</B>")});
            continue;
        }
        // The box's own class goes first, then the heading class for given content, then that of
        // texts. A box set to the right uses none of them.
        const char *css = box.css ? box.css : box.content ? "Naglowek" : "WartoscT";
        const Html content = box.content ? *box.content : value(box.name);
        above.push_back({.to = to,
                         .look = {.css = last ? "stylLTR" : "stylLT", .valign = "top", .bg = box.bg},
                         .content = div("Naglowek", numbered(box.name, box.label))});
        below.push_back({.to = to,
                         .look = {.css = last ? "stylLR" : "stylL",
                                  .align = box.right ? "right" : "center",
                                  .valign = "bottom",
                                  .height = QString::number(height),
                                  .bg = box.bg},
                         .content = box.right ? amountAtRight(content) : div(css, content)});
    }
    return {std::move(above), std::move(below)};
}

void FormPage::boxes(std::vector<FormBox> boxes)
{
    const NextRow next = takeNext();
    // Missing boxes go before the widths are worked out, so that those left fill the whole row.
    std::erase_if(boxes, [this](const FormBox &box) { return !has(box.name); });
    if (boxes.empty())
        return;
    auto [above, below] = labelled(boxes, margin, next.height);
    row(std::move(above));
    row(std::move(below));
}

void FormPage::headBoxes(std::vector<FormBox> boxes, const QString &width, std::optional<FormCell> lead,
                         const char *align, std::optional<FormCell> tail)
{
    auto [above, below] = labelled(boxes, lead ? lead->to : 0, takeNext().height);
    // A closing row of the small table, which has no closeTable() to draw its lower line.
    std::vector<FormCell> bottom = {{.look = {.css = "stylT"}, .content = "<DIV></DIV>"}};
    if (tail) {
        // labelled() stretched the last box to 100. With a tail it gets its own end back, so that
        // box needs both a name, to have a cell in each row, and a `to`.
        above.back().to = below.back().to = bottom.back().to = boxes.back().to;
        tail->look.rowspan = 2;
        above.push_back(*tail);
        bottom.push_back({.look = {.css = "stylP"}});
    }
    // The lead spans the label and value rows, so only the closing row needs a cell of its own
    // below it. The boxes already begin at the lead's end.
    if (lead) {
        lead->look.rowspan = 2;
        above.insert(above.begin(), *lead);
        bottom.insert(bottom.begin(), {.to = lead->to, .look = {.css = "stylP"}});
    }
    FormTable table;
    table.row(std::move(above));
    table.row(std::move(below));
    table.row(std::move(bottom));
    table.write(m_page, width, align);
}

// The settings for the next row are not taken here and stay for the row after. Each label stands
// beside its check mark in the lower row, with only the number above.
void FormPage::ticks(std::vector<FormBox> boxes, const Html &question)
{
    std::erase_if(boxes, [this](const FormBox &box) { return !has(box.name); });
    std::vector<FormCell> above, below;
    int from = margin;
    if (!question.isEmpty()) {
        // The question takes the first 30 percent and the boxes share the rest: two of them end at
        // 65 and 100.
        from = 30;
        above.push_back(shaded(from, "stylLT", div("Naglowek", question)));
        above.back().look.rowspan = 2;
    }
    for (size_t i = 0; i < boxes.size(); ++i) {
        const bool first = i == 0, last = i + 1 == boxes.size();
        const int to = last ? 100 : from + int(i + 1) * (100 - from) / int(boxes.size());
        above.push_back({.to = to,
                         .look = {.css = first ? "stylLT"
                                      : last   ? "stylTR"
                                               : "stylT",
                                  .bg = CellBgWhite},
                         .content = div("Naglowek", numbered(boxes[i].name, {}))});
        below.push_back({.to = to,
                         .look = {.css = first ? "stylL"
                                      : last   ? "stylR"
                                               : "stylP",
                                  .bg = CellBgWhite},
                         .content = div("Naglowek", tick(boxes[i].name, boxes[i].label))});
    }
    row(std::move(above));
    row(std::move(below));
}

void FormPage::signature(const Html &date)
{
    const NextRow next = takeNext();
    const auto label = [this](const char *box, const Html &text, int to, const char *lines) {
        return FormCell{.to = to,
                        .look = {.css = lines, .valign = "top", .bg = CellBgWhite},
                        .content = div("Naglowek", numbered(box, text))};
    };
    const auto text = [&](const char *box, int to) {
        return FormCell{.to = to,
                        .look = {.css = "stylL",
                                 .align = "center",
                                 .valign = "bottom",
                                 .height = QString::number(next.height),
                                 .bg = CellBgWhite},
                        .content = div("WartoscT", value(box))};
    };
    // The place to sign is made of two cells one above the other, each two rows high. This one
    // holds the label, and the empty one in the third row continues it, so the second and fourth
    // rows end at 62.
    FormCell sign = label("signature", "Podpis (i pieczątka) podatnika lub osoby reprezentującej", 100, "stylLTR");
    sign.content += div("Naglowek", blanks(6) + "podatnika");
    sign.look.rowspan = 2;
    row({label("Imie", "Imię", 34, "stylLT"), label("Nazwisko", "Nazwisko", 62, "stylLT"), std::move(sign)});
    row({text("Imie", 34), text("Nazwisko", 62)});
    row({label("Telefon", "Telefon kontaktowy", 34, "stylLT"),
         label("Data_wyp", date, 62, "stylLT"),
         {.look = {.css = "stylLR", .rowspan = 2, .bg = CellBgWhite}, .content = div("WartoscT", {})}});
    row({text("Telefon", 34), text("Data_wyp", 62)});
}

void FormPage::address(const QByteArray &prefix)
{
    // boxes() clears the settings with each row, so the height is taken once here and set again
    // for all three rows. A frame or indent set before is dropped.
    const int pixels = takeNext().height;
    const auto write = [&](const std::vector<FormBox> &parts) {
        std::vector<FormBox> named = parts;
        // The prefix makes other names of the same parts: "seat." turns "town" into "seat.town".
        // Parts that the variant lacks are dropped by boxes().
        for (FormBox &part : named)
            part.name.prepend(prefix);
        height(pixels).boxes(std::move(named));
    };
    write({{"country", "Kraj", 23}, {"voivodeship", "Województwo", 62}, {"county", "Powiat"}});
    write(
        {{"municipality", "Gmina", 28}, {"street", "Ulica", 76}, {"houseNo", "Nr domu", 88}, {"flatNo", "Nr lokalu"}});
    write({{"town", "Miejscowość", 43}, {"postCode", "Kod pocztowy", 62}, {"postOffice", "Poczta"}});
}
