#include "print/forms/formpage.h"

#include "base/errors.h"
#include "print/formpieces.h"
#include <QRegularExpression>

namespace {

// Where the columns of every form end, in percent of the width.
constexpr int margin = 3;
constexpr int rowNumber = 6;
constexpr int subNumber = 10;
constexpr int labels = 53;
constexpr int bases = 76;

constexpr char thickTop[] = "border-top-width:2px;";

Html bold(const Html &text)
{
    return Html("<B>") + text + "</B>";
}

/// A text whose long words may go on in the next line: the reference number of a return that was sent has 32 characters
/// and would push the form over the edge of the sheet.
Html breakable(QString text)
{
    static const QRegularExpression longWord("\\S{20}"), place("([^\\s-]{16}(?=[^\\s-]{5})|-(?=\\S))");
    constexpr QChar mark = u'\u200B';
    if (text.contains(longWord))
        text.replace(place, QString("\\1") + mark);
    return Html::markup(QString(FieldToHtml(text).text()).replace(mark, "<WBR>"));
}

} // namespace

Html blanks(int count)
{
    return Html::markup(QStringLiteral("&nbsp;").repeated(count));
}

Html zlotyAndGrosze()
{
    return Html("zł,") + blanks(7) + "gr";
}

FormPage::FormPage(Page page, const Form &form, Row values, int boxHeight)
    : m_page(std::move(page)), m_form(form), m_values(std::move(values)), m_height(boxHeight)
{
}

Html FormPage::pick(std::initializer_list<std::pair<int, Html>> byEdition) const
{
    Html text;
    for (const auto &[from, candidate] : byEdition)
        if (from <= edition())
            text = candidate;
    return text;
}

Html FormPage::fill(const Html &text) const
{
    QString filled = text.text();
    for (qsizetype open = filled.indexOf(u'{'); open >= 0; open = filled.indexOf(u'{', open)) {
        const qsizetype close = filled.indexOf(u'}', open);
        const QString box = filled.mid(open + 1, close - open - 1);
        const int number = m_form.boxes->number(box);
        if (number == 0)
            throw Error("A text names the box \"" + box + "\", which this form lacks");
        filled.replace(open, close - open + 1, QString::number(number));
    }
    return Html::markup(filled);
}

Html FormPage::numbered(const QByteArray &box, const Html &label) const
{
    const Html number = Html(m_form.boxes->number(box)) + ".";
    return label.isEmpty() ? number : number + " " + fill(label);
}

// Headings and texts

void FormPage::heavyLine()
{
    if (!m_table.isEmpty())
        m_table.row({{.look = {.css = "stylLTR", .height = "4", .bg = CellBgWhite, .style = thickTop},
                      .content = "<DIV></DIV>"}});
}

void FormPage::section(const Html &title, const Html &remark, const Html &unit)
{
    heavyLine();
    const Html text = bold(fill(title))
        + (remark.isEmpty() ? Html() : Html(" <SPAN style=\"font-size:xx-small;\">") + fill(remark) + "</SPAN>");
    FormCell heading = shaded(100, "stylLTR", div("NaglowekG", text));
    heading.look.style = thickTop;
    if (unit.isEmpty())
        return m_table.row({heading});
    heading.to = bases;
    heading.look.css = "stylLT";
    FormCell units = unitCell(unit, "stylTR");
    units.look.style = thickTop;
    m_table.row({heading, units});
}

void FormPage::group(const Html &title, const std::vector<Html> &columns)
{
    const int ends[] = {100, bases, labels};
    std::vector<FormCell> cells = {
        shaded(ends[columns.size()], columns.empty() ? "stylLTR" : "stylLT", div("NaglowekG", fill(title)))};
    for (size_t i = 0; i < columns.size(); ++i) {
        cells.push_back(shaded(ends[columns.size() - i - 1], i + 1 < columns.size() ? "stylLT" : "stylLTR",
                               div("Naglowek", bold(columns[i]))));
        cells.back().look.align = "center";
    }
    row(std::move(cells));
}

void FormPage::columns(const std::vector<Html> &titles, const Html &remark)
{
    group(remark.isEmpty() ? Html() : Html("<SPAN style=\"font-size:xx-small;\">") + remark + "</SPAN>", titles);
}

void FormPage::text(const Html &text, const Html &unit)
{
    if (unit.isEmpty())
        row({shaded(100, "stylLTR", div("Naglowek", fill(text)))});
    else
        row({shaded(bases, "stylLT", div("Naglowek", fill(text))), unitCell(unit, "stylTR")});
}

void FormPage::texts(const Html &left, const Html &right)
{
    row({shaded(labels, "stylLT", div("Naglowek", left)), shaded(100, "stylTR", div("Naglowek", right))});
}

void FormPage::legal(const std::vector<std::pair<Html, Html>> &items, CellBg bg)
{
    for (const auto &item : items) {
        const bool first = &item == &items.front();
        if (item.first.isEmpty()) {
            m_table.row(
                {{.look = {.css = first ? "stylLTR" : "stylLR", .bg = bg}, .content = div("Naglowek", item.second)}});
            continue;
        }
        m_table.row({{.to = 12,
                      .look = {.css = first ? "stylLT" : "stylL", .valign = "top", .bg = bg},
                      .content = div("Naglowek", item.first)},
                     {.look = {.css = first ? "stylTR" : "stylR", .bg = bg}, .content = div("Naglowek", item.second)}});
    }
}

void FormPage::gap(int height)
{
    closeTable();
    m_page.line(Html("<TABLE width=\"100%\" frame=\"void\"><TR><TD height=") + height + "></TD></TR></TABLE>");
}

void FormPage::footnote(const QString &size, const Html &text)
{
    closeTable();
    m_page.line(Html::markup("<P style=\"font-size:" + size + ";margin:1px 1% 1px 1%;text-align:justify;\">")
                + fill(text) + "</P>");
}

void FormPage::footnoteHeading(const QString &size, const Html &text)
{
    closeTable();
    m_page.line(Html::markup("<P style=\"font-size:" + size + ";margin:1px;text-align:center;font-weight:bold;\">")
                + text + "</P>");
}

// Rows of amounts

void FormPage::tax(const Html &label, const char *base, const char *tax)
{
    if (!has(base) && !has(tax))
        return;
    m_sub = 'a';
    const Html number = m_row ? Html(m_row++) + "." : Html();
    std::vector<FormCell> cells = {shaded(rowNumber, "stylLT", div("Naglowek", number)),
                                   shaded(has(base) ? labels : bases, "stylLT", div("NaglowekC1Item", fill(label)))};
    cells[0].look.align = "right";
    if (has(base))
        cells.push_back(amountBox(bases, base, "stylLT"));
    cells.push_back(amountBox(100, tax, "stylLTR"));
    row(std::move(cells));
}

void FormPage::sub(const Html &label, const char *base, const char *tax)
{
    if (!has(base))
        return;
    const Html number = Html(m_row - 1) + Html::markup(QChar(m_sub++)) + ".";
    row({shaded(rowNumber, "stylLT", {}), shaded(subNumber, "stylLT", div("NaglowekC1Item", number)),
         shaded(labels, "stylT", div("NaglowekC1Item", fill(label))), amountBox(bases, base, "stylLT"),
         amountBox(100, tax, "stylLTR")});
}

void FormPage::total(const Html &comment, const char *base, const char *tax)
{
    FormCell text = shaded(labels, "stylLT", div("NagKomentarz", fill(comment)));
    FormCell first = amountBox(bases, base, "stylLT");
    row({std::move(text), std::move(first), heavy().amountBox(100, tax, "stylLTR")});
}

void FormPage::amount(const Html &label, const Html &comment, const char *box)
{
    const int indent = std::exchange(m_indent, 0);
    if (!has(box)) {
        m_heavy = "";
        return;
    }
    Html text = div("Naglowek", fill(label));
    if (!comment.isEmpty())
        text += div("NagKomentarz", fill(comment));
    std::vector<FormCell> cells;
    if (indent)
        cells.push_back(shaded(margin + indent, "stylT", {}));
    cells.push_back(shaded(bases, "stylLT", text));
    cells.push_back(amountBox(100, box, "stylLTR"));
    row(std::move(cells));
}

void FormPage::result(const Html &label, const Html &comment, const char *box, const char *base)
{
    const int indent = std::exchange(m_indent, 0);
    const char *heavySides = std::exchange(m_heavy, "");
    if (!has(box))
        return;
    const int textEnd = base ? labels : bases;
    std::vector<FormCell> above, below;
    if (indent) {
        above.push_back(shaded(margin + indent, "stylT", {}));
        above.back().look.rowspan = 2;
    }
    above.push_back(shaded(textEnd, "stylLT", div("Naglowek", fill(label))));
    if (comment.isEmpty())
        above.back().look.rowspan = 2;
    else
        below.push_back(shaded(textEnd, "stylL", div("NagKomentarz", fill(comment))));
    const auto add = [&](const char *name, int to, const char *top, const char *bottom, const QString &sides) {
        above.push_back(
            {.to = to,
             .look = {.css = top, .valign = "top", .bg = CellBgWhite, .style = frame(QString(sides).remove(u'B'))},
             .content = div("Naglowek", numbered(name, {}))});
        below.push_back(
            {.to = to,
             .look = {.css = bottom,
                      .align = "right",
                      .valign = "bottom",
                      .height = QString::number(m_height),
                      .bg = CellBgWhite,
                      .style = frame(QString(sides).remove(u'T'))},
             .content = Html("<DIV class=\"WartoscL\" style=\"margin-right:2%;\">") + value(name) + "</DIV>"});
    };
    if (base)
        add(base, bases, "stylLT", "stylL", "");
    add(box, 100, "stylLTR", "stylLR", heavySides);
    row(std::move(above));
    row(std::move(below));
}

void FormPage::parts(const Html &lead, std::vector<FormBox> boxes)
{
    std::erase_if(boxes, [this](const FormBox &box) { return !has(box.name); });
    std::vector<FormCell> cells = {shaded(margin + 8, "stylT", {}),
                                   shaded(boxes.size() > 1 ? 38 : bases, "stylT", div("NaglowekC1Item", lead))};
    const int width = boxes.size() > 1 ? (bases - 38) / int(boxes.size() - 1) : 0;
    int to = 38;
    for (const FormBox &box : boxes) {
        to = &box == &boxes.back() ? 100 : to + width;
        cells.push_back(amountBox(to, box.name, to == 100 ? "stylLTR" : "stylLT"));
        cells.back().label = numbered(box.name, box.label);
    }
    row(std::move(cells));
}

FormPage &FormPage::heavy(const char *sides)
{
    m_heavy = sides;
    return *this;
}

FormPage &FormPage::indent(int width)
{
    m_indent = width;
    return *this;
}

// Boxes with a label

std::pair<std::vector<FormCell>, std::vector<FormCell>> FormPage::labelled(const std::vector<FormBox> &boxes, int from,
                                                                           int height) const
{
    std::vector<FormCell> above, below;
    for (size_t i = 0; i < boxes.size(); ++i) {
        const FormBox &box = boxes[i];
        const bool last = i + 1 == boxes.size();
        const int to = last ? 100 : box.to ? box.to : from + int(i + 1) * (100 - from) / int(boxes.size());
        const char *css = box.css ? box.css : box.content ? "Naglowek" : "WartoscT";
        above.push_back({.to = to,
                         .look = {.css = last ? "stylLTR" : "stylLT", .valign = "top", .bg = box.bg},
                         .content = div("Naglowek", numbered(box.name, box.label))});
        below.push_back({.to = to,
                         .look = {.css = last ? "stylLR" : "stylL",
                                  .align = "center",
                                  .valign = "bottom",
                                  .height = QString::number(height ? height : m_height),
                                  .bg = box.bg},
                         .content = div(css, box.content ? *box.content : value(box.name))});
    }
    return {std::move(above), std::move(below)};
}

void FormPage::boxes(std::vector<FormBox> boxes, int height)
{
    std::erase_if(boxes, [this](const FormBox &box) { return !has(box.name); });
    if (boxes.empty())
        return;
    auto [above, below] = labelled(boxes, margin, height);
    row(std::move(above));
    row(std::move(below));
}

void FormPage::headBoxes(std::vector<FormBox> boxes, const QString &width, std::optional<FormCell> lead,
                         const char *align)
{
    auto [above, below] = labelled(boxes, lead ? lead->to : 0, 0);
    std::vector<FormCell> bottom = {{.look = {.css = "stylT"}, .content = "<DIV></DIV>"}};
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

void FormPage::ticks(std::vector<FormBox> boxes, const Html &question)
{
    std::erase_if(boxes, [this](const FormBox &box) { return !has(box.name); });
    std::vector<FormCell> above, below;
    int from = margin;
    if (!question.isEmpty()) {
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

void FormPage::signature()
{
    const auto label = [this](const char *box, const Html &text, int to, const char *lines) {
        return FormCell{.to = to,
                        .look = {.css = lines, .valign = "top", .bg = CellBgWhite},
                        .content = div("Naglowek", numbered(box, text))};
    };
    const auto text = [this](const char *box, int to) {
        return FormCell{.to = to,
                        .look = {.css = "stylL",
                                 .align = "center",
                                 .valign = "bottom",
                                 .height = QString::number(m_height),
                                 .bg = CellBgWhite},
                        .content = div("WartoscT", value(box))};
    };
    FormCell sign = label("signature", "Podpis (i pieczątka) podatnika lub osoby reprezentującej", 100, "stylLTR");
    sign.content += div("Naglowek", blanks(6) + "podatnika");
    sign.look.rowspan = 2;
    row({label("Imie", "Imię", 34, "stylLT"), label("Nazwisko", "Nazwisko", 62, "stylLT"), std::move(sign)});
    row({text("Imie", 34), text("Nazwisko", 62)});
    row({label("Telefon", "Telefon kontaktowy", 34, "stylLT"),
         label("Data_wyp", "Data wypełnienia (dzień-miesiąc-rok)", 62, "stylLT"),
         {.look = {.css = "stylLR", .rowspan = 2, .bg = CellBgWhite}, .content = div("WartoscT", {})}});
    row({text("Telefon", 34), text("Data_wyp", 62)});
}

void FormPage::address()
{
    m_table.write(m_page);
    m_page.line("<TABLE width=\"100%\" frame=\"void\" cellspacing=0 cellpadding=0>");
    m_page.line("  <TR>");
    for (const int width : {3, 2, 18, 5, 15, 7, 3, 9, 9, 5, 12, 12})
        m_page.cell({.css = "stylP", .width = QString::number(width) + '%'}, {});
    m_page.line("  </TR><TR>");
    WriteFormAddressBlock(m_page, m_height,
                          {value("country"), value("voivodeship"), value("county"), value("municipality"),
                           value("street"), value("houseNo"), value("flatNo"), value("town"), value("postCode"),
                           value("postOffice")},
                          m_form.boxes->number("country"));
    m_page.line("  </TR>");
    m_page.line("</TABLE>");
}

// Contents of boxes

QVariant FormPage::read(const QByteArray &box) const
{
    return has(box) ? m_values[box].value() : QVariant();
}

Html FormPage::value(const QByteArray &box) const
{
    const QVariant value = read(box);
    if (value.metaType() == QMetaType::fromType<QString>() && !value.isNull())
        return breakable(value.toString());
    const bool whole = value.metaType() == QMetaType::fromType<Currency>() && !m_grosze;
    return whole ? IntFieldToHtml(value) : FieldToHtml(value);
}

Html FormPage::column(const QByteArray &name) const
{
    return FieldToHtml(m_values[name].value());
}

Html FormPage::check(const Html &text, bool marked) const
{
    return CheckMarkHtml(m_page.printout(), text, marked);
}

Html FormPage::choice(const QByteArray &box, const std::vector<Html> &options, int gap) const
{
    const QVariant value = read(box);
    const int marked = value.isNull()                     ? -1
        : value.metaType() == QMetaType::fromType<bool>() ? (value.toBool() ? 0 : 1)
                                                          : value.toInt();
    Html text;
    for (int i = 0; i < int(options.size()); ++i)
        text += check(options[size_t(i)], i == marked) + (i + 1 < int(options.size()) ? blanks(gap) : Html());
    return text;
}

// The table

void FormPage::row(std::vector<FormCell> cells)
{
    const char *lines = m_table.isEmpty() ? "stylLT" : "stylL";
    cells.insert(cells.begin(),
                 {.to = margin, .look = {.css = lines, .bg = CellBgLight}, .content = div("Naglowek", {})});
    m_table.row(std::move(cells));
}

void FormPage::closeTable()
{
    if (m_table.isEmpty())
        return;
    m_table.row({{.look = {.css = "stylT", .height = "2", .bg = CellBgWhite}, .content = "<DIV></DIV>"}});
    m_table.write(m_page);
}

QString FormPage::save(int number)
{
    closeTable();
    WriteFormPageTag(m_page, m_form.symbol, m_form.version, number, Html("/") + m_form.pages,
                     number % 2 ? "right" : "left");
    return m_page.save();
}

FormCell FormPage::shaded(int to, const char *lines, const Html &content) const
{
    return {.to = to, .look = {.css = lines, .bg = CellBgLight}, .content = content};
}

FormCell FormPage::amountBox(int to, const QByteArray &box, const char *lines)
{
    if (!has(box))
        return shaded(to, lines, div("Naglowek", {}));
    return {.to = to,
            .look = {.css = lines,
                     .valign = "top",
                     .height = QString::number(m_height),
                     .bg = CellBgWhite,
                     .style = frame(std::exchange(m_heavy, ""))},
            .content = value(box),
            .label = numbered(box, {})};
}

FormCell FormPage::unitCell(const Html &unit, const char *lines) const
{
    FormCell cell = shaded(100, lines, Html("<DIV id=\"IdCNagZlGr\">") + unit + "</DIV>");
    cell.look.align = "right";
    cell.look.valign = "bottom";
    return cell;
}

QString FormPage::frame(const QString &sides) const
{
    QString style;
    for (const auto &[side, name] : {std::pair{'L', "left"}, {'T', "top"}, {'R', "right"}, {'B', "bottom"}})
        if (sides.contains(QLatin1Char(side)))
            style += "border-" + QString(name) + "-width:2px;";
    return style;
}
