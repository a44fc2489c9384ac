/*
 * Builds one page of a form as HTML. Headings and rows gather as cells in m_table, and
 * closeTable() puts a last line under them and writes them to m_page. A gap or a footnote stands
 * outside the table and closes it first, so that things come out in the order of the calls. What
 * is set for a single row waits in m_next until a row method takes it. save() comes last, because
 * it writes the table that is still open.
 */
#include "print/forms/formpage.h"

#include "base/errors.h"
#include "print/formpieces.h"
#include "print/forms/formpage_p.h"
#include <QRegularExpression>

using namespace formcolumns;

namespace {

constexpr char thickTop[] = "border-top-width:2px;";

Html bold(const Html &text)
{
    return Html("<B>") + text + "</B>";
}

/// A text whose long words may go on in the next line: the reference number of a return that was sent has 32 characters
/// and would push the form over the edge of the sheet.
Html breakable(QString text)
{
    // Only a text with 20 characters in a row without a space is touched. A break goes after 16
    // characters when at least five more follow, and after a hyphen inside a word. A word of 32
    // characters without hyphens so gets one break, after the 16th: behind the second 16 nothing
    // follows.
    static const QRegularExpression longWord("\\S{20}"), place("([^\\s-]{16}(?=[^\\s-]{5})|-(?=\\S))");
    constexpr QChar mark = u'\u200B';
    if (text.contains(longWord))
        text.replace(place, QString("\\1") + mark);
    // The mark becomes WBR only after FieldToHtml, so that the tag itself is not handled as part
    // of the value.
    return Html::markup(QString(FieldToHtml(text).text()).replace(mark, "<WBR>"));
}

} // namespace

Html blanks(int count)
{
    return Html::markup(QStringLiteral("&nbsp;").repeated(count));
}

Html zlotyAndGrosze(int gap)
{
    return Html("zł,") + blanks(gap) + "gr";
}

FormPage::FormPage(Printout &printout, int document, const FormVariant &form, const FormLook &look, int number,
                   Row values)
    : m_page(printout, look.file, document, number), m_form(form), m_look(look), m_number(number),
      m_values(std::move(values))
{
    m_page.head(QString(look.title)
                    .replace("%1", QString("%1(%2)").arg(form.form).arg(form.variant))
                    .replace("%2", QString::number(number))
                    .replace("%3", QString::number(look.pages)));
    // This is called without a test, so a FormLook has to name its style function.
    look.styles(m_page, "black", look.compact);
    m_page.body();
}

// The loop doesn't stop at the first match, so the candidates have to stand in rising order of
// edition. With texts from editions 1, 3 and 5, edition 4 takes the first, then the second, and
// keeps that one. If all are for later editions, the text is empty.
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
    // The search goes on from where the brace stood, since the text's length changes with each
    // number put in. If Vs_razem is box 38, "poz. {Vs_razem}" becomes "poz. 38". For a form
    // without a box list the texts must hold no braces, because each name is looked up in that
    // list.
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

// With a list, box 12 and the label "Imię" give "12. Imię", and an empty label gives "12." alone.
// Without one the label is returned as it is, not even passed through fill().
Html FormPage::numbered(const QByteArray &box, const Html &label) const
{
    if (!m_form.boxes)
        return label;
    const Html number = Html(m_form.boxes->number(box)) + ".";
    return label.isEmpty() ? number : number + " " + fill(label);
}

// Headings and texts

void FormPage::title(const Html &title, int space)
{
    // The class follows from the look's style function; any function but WriteNipFormCss gets the
    // second one.
    const char *css = m_look.styles == WriteNipFormCss ? "NaglowekNIP" : "NaglowekPIT5";
    const auto line = [&](const QString &style, const Html &text) {
        m_page.line(Html::markup(QString("<DIV class=\"%1\" style=\"%2\">").arg(css, style)) + text + "</DIV>");
    };
    line("margin-left:7px;", m_form.form);
    line(QString("text-align:center;margin-bottom:%1px;").arg(space), title);
}

void FormPage::heavyLine()
{
    // At the top of a table there is nothing to divide, so no row is added. The line goes straight
    // to m_table and so runs across the margin too.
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
    // The heading was made for the full width. It now ends at the last column of amounts and
    // leaves the right-hand line to the unit's cell.
    heading.to = bases;
    heading.look.css = "stylLT";
    FormCell units = unitCell(100, unit, "stylTR");
    units.look.style = thickTop;
    m_table.row({heading, units});
}

void FormPage::group(const Html &title, const std::vector<Html> &columns)
{
    // Indexed by how many columns are still to come. With two titles the heading ends at labels,
    // the first title at bases and the second at 100; with one, the heading ends at bases. There
    // is no entry for more than two titles.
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
        row({shaded(bases, "stylLT", div("Naglowek", fill(text))), unitCell(100, unit, "stylTR")});
}

// Neither side goes through fill(), unlike in text(), so braces would be printed as they are.
void FormPage::texts(const Html &left, const Html &right)
{
    row({shaded(labels, "stylLT", div("Naglowek", left)), shaded(100, "stylTR", div("Naglowek", right))});
}

void FormPage::legal(const std::vector<std::pair<Html, Html>> &items, CellBg bg)
{
    for (const auto &item : items) {
        // Items are compared by address, so two with equal texts are still told apart.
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

// What the next row has

FormPage &FormPage::height(int pixels)
{
    m_next.height = pixels;
    return *this;
}

FormPage &FormPage::heavy(const char *sides)
{
    m_next.heavy = sides;
    return *this;
}

FormPage &FormPage::indent(int width)
{
    m_next.indent = width;
    return *this;
}

FormPage &FormPage::after(const Html &text)
{
    m_next.after = Html("<SPAN style=\"font-weight:normal;\">") + text + "</SPAN>";
    return *this;
}

// Taking the settings also clears them. Methods that may leave their row out call this before they
// test has(); otherwise the height or frame of a missing row would pass to the next one. A height
// of 0 means that none was set.
FormPage::NextRow FormPage::takeNext()
{
    NextRow next = std::exchange(m_next, {});
    if (next.height == 0)
        next.height = m_look.boxHeight;
    return next;
}

// Contents of boxes

QVariant FormPage::read(const QByteArray &box) const
{
    return has(box) ? m_values[box].value() : QVariant();
}

// Texts may be broken into lines, and a Currency loses its grosze unless showGrosze() asked for
// them. Everything else, a null text included, goes to FieldToHtml.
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
    // Null gives -1, which matches no option, so a blank form has no mark. A bool of false gives 1
    // and marks "2. nie" in yesNo(); a number outside the options marks nothing.
    const int marked = value.isNull()                     ? -1
        : value.metaType() == QMetaType::fromType<bool>() ? (value.toBool() ? 0 : 1)
                                                          : value.toInt();
    Html text;
    for (int i = 0; i < int(options.size()); ++i)
        text += check(options[size_t(i)], i == marked) + (i + 1 < int(options.size()) ? blanks(gap) : Html());
    return text;
}

// The table

void FormPage::item(int number)
{
    m_inItem = number > 0;
    m_item = m_inItem ? Html(number) : Html();
}

void FormPage::row(std::vector<FormCell> cells)
{
    const char *lines = m_table.isEmpty() ? "stylLT" : "stylL";
    if (m_inItem) {
        // The number is printed once. Later rows of the same item get an empty cell without a top
        // line, which continues the cell above, until item(0) clears m_inItem.
        const Html number = std::exchange(m_item, {});
        cells.insert(
            cells.begin(),
            shaded(rowNumber, number.isEmpty() ? "stylL" : "stylLT",
                   Html("<DIV class=\"NaglowekG\" style=\"margin-left:0px;margin-top:0px;\">") + number + "</DIV>"));
        cells.front().look.align = "center";
    }
    // Inserted after the item's number, so that the margin ends up leftmost.
    cells.insert(cells.begin(),
                 {.to = margin, .look = {.css = lines, .bg = CellBgLight}, .content = div("Naglowek", {})});
    m_table.row(std::move(cells));
}

void FormPage::closeTable()
{
    // Without rows this does nothing, so callers needn't check whether a table is open.
    if (m_table.isEmpty())
        return;
    m_table.row({{.look = {.css = "stylT", .height = "2", .bg = CellBgWhite}, .content = "<DIV></DIV>"}});
    m_table.write(m_page);
}

QString FormPage::save()
{
    closeTable();
    // The tag stands below the closed table, on the right of odd pages and the left of even ones:
    // page 3 has the remainder 1 and goes right.
    if (m_look.tag)
        WriteFormPageTag(m_page, m_form.form, Html("(") + m_form.variant + ")", m_number, Html("/") + m_look.pages,
                         m_number % 2 ? "right" : "left");
    return m_page.save();
}

FormCell FormPage::shaded(int to, const char *lines, const Html &content) const
{
    return {.to = to, .look = {.css = lines, .bg = CellBgLight}, .content = content};
}

// Uses the look's height and leaves m_next alone, so settings still wait for the next row method.
FormCell FormPage::amountBox(int to, const QByteArray &box, const char *lines) const
{
    return amountBox(to, box, lines, {.height = m_look.boxHeight});
}

FormCell FormPage::amountBox(int to, const QByteArray &box, const char *lines, const NextRow &row) const
{
    // The shaded cell keeps the place of a missing box, so that the columns beside it stay
    // aligned.
    if (!has(box))
        return shaded(to, lines, div("Naglowek", {}));
    return {.to = to,
            .look = {.css = lines,
                     .valign = "top",
                     .height = QString::number(row.height),
                     .bg = CellBgWhite,
                     .style = frameStyle(to == 100 ? row.heavy : "")},
            .content = value(box) + row.after,
            .label = numbered(box, {})};
}

FormCell FormPage::unitCell(int to, const Html &unit, const char *lines) const
{
    FormCell cell = shaded(to, lines, Html("<DIV id=\"IdCNagZlGr\">") + unit + "</DIV>");
    cell.look.align = "right";
    cell.look.valign = "bottom";
    return cell;
}
