/*
 * Walks a tree parsed by Gumbo and gathers its text in `m_pending`, which becomes a line with the
 * alignment that holds at that moment. `add` chooses by the kind of node, and `addElement` calls
 * it again for the children. Changes of type travel inside the text as single mark characters. A
 * table is not walked here but handed to `onTable`, which can `take` the lines before it to keep
 * the order of the page.
 */
#include "print/pin/pinflow.h"

#include "base/errors.h"
#include "print/pin/pintext.h"
#include <QHash>
#include <gumbo.h>

const QString PinFlow::rule = QStringLiteral("\u2500");

namespace {

/// Signs that printers of this kind lack.
QString printable(QString text)
{
    static const std::pair<char16_t, const char *> others[]{
        {u'„', "\""}, {u'”', "\""},  {u'“', "\""}, {u'’', "'"}, {u'‘', "'"},    {u'‚', "'"},   {u'–', "-"},
        {u'—', "-"},  {u'…', "..."}, {u'•', "*"},  {u'×', "x"}, {u'§', "par."}, {u'€', "EUR"}, {u'\u00AD', ""}};
    for (const auto &[sign, plain] : others)
        if (text.contains(sign))
            text.replace(sign, QString(plain));
    // Characters of the page that equal a mark would switch the type. The real marks are added
    // after this step, so they stay.
    for (QChar &c : text)
        if (isPinMark(c))
            c = u'?';
    return text;
}

// Elements that begin and end a line of their own. P is missing because `addElement` treats it
// differently.
bool standsAlone(GumboTag tag)
{
    switch (tag) {
    case GUMBO_TAG_DIV:
    case GUMBO_TAG_CENTER:
    case GUMBO_TAG_H1:
    case GUMBO_TAG_H2:
    case GUMBO_TAG_H3:
    case GUMBO_TAG_H4:
    case GUMBO_TAG_LI:
    case GUMBO_TAG_UL:
    case GUMBO_TAG_OL:
        return true;
    default:
        return false;
    }
}

bool isBold(GumboTag tag)
{
    // The comparison relies on H1 to H4 following one another in Gumbo's list of tags.
    return tag == GUMBO_TAG_B || tag == GUMBO_TAG_STRONG || (tag >= GUMBO_TAG_H1 && tag <= GUMBO_TAG_H4);
}

} // namespace

QString attribute(const GumboInternalNode &element, const char *name)
{
    const GumboAttribute *found = gumbo_get_attribute(&element.v.element.attributes, name);
    return found ? QString::fromUtf8(found->value).trimmed() : QString();
}

Qt::Alignment alignmentOf(const GumboInternalNode &element, Qt::Alignment otherwise)
{
    // The attribute goes before the style. From "color: red; text-align: center; margin: 0" the
    // steps leave ": center" and then "center".
    QString said = attribute(element, "align");
    if (const QString style = attribute(element, "style"); said.isEmpty() && style.contains("text-align"))
        said = style.section("text-align", 1).section(u';', 0, 0).remove(u':').trimmed();
    said = said.toLower();
    // A value that is said but not known here, such as "justify", gives left and not `otherwise`.
    return said == "center" ? Qt::AlignHCenter
        : said == "right"   ? Qt::AlignRight
        : said.isEmpty()    ? otherwise
                            : Qt::AlignLeft;
}

void PinFlow::add(const GumboInternalNode &node)
{
    static const QHash<QString, char16_t> marks{{"PIC", Pica},        {"ELI", Elite},     {"ZW1", CondenseOn},
                                                {"ZW0", CondenseOff}, {"SZ1", SzerokiOn}, {"SZ0", SzerokiOff}};
    switch (node.type) {
    case GUMBO_NODE_TEXT:
    case GUMBO_NODE_CDATA:
    case GUMBO_NODE_WHITESPACE:
        return addText(QString::fromUtf8(node.v.text.text));
    case GUMBO_NODE_COMMENT:
        // A comment is a mark only when it matches exactly, as `<!--PIC-->` does; with blanks
        // inside or in small letters it gives 0 and is skipped.
        if (const char16_t mark = marks.value(QString::fromUtf8(node.v.text.text)))
            m_pending += QChar(mark);
        return;
    case GUMBO_NODE_ELEMENT:
        return addElement(node);
    default:
        return;
    }
}

void PinFlow::addText(QString text)
{
    // White space shrinks to one blank and vanishes at the start of a line: "a \n b" becomes "a
    // b". A no-break space isn't in the list and stays.
    for (const QChar c : printable(std::move(text)))
        if (c != u' ' && c != u'\n' && c != u'\t' && c != u'\r' && c != u'\f')
            m_pending += c;
        else if (!m_pending.endsWith(u' ') && visibleLength(m_pending) > 0)
            m_pending += u' ';
}

void PinFlow::addElement(const GumboInternalNode &node)
{
    const GumboTag tag = node.v.element.tag;
    switch (tag) {
    case GUMBO_TAG_HEAD:
    case GUMBO_TAG_STYLE:
    case GUMBO_TAG_SCRIPT:
    case GUMBO_TAG_TITLE:
        return;
    case GUMBO_TAG_BR:
        // Ends the line even when it is empty, so two BR in a row leave an empty line.
        return endLine();
    case GUMBO_TAG_HR:
        endBlock();
        m_lines.push_back({rule});
        return;
    case GUMBO_TAG_TABLE:
        if (!onTable)
            throw Error("Błąd konwersji wydruku do trybu znakowego.\rMakieta wydruku wykonywanego w trybie znakowym "
                        "musi spełniać dodatkowe warunki (np. nie może posiadać zagnieżdżonych komend <TABLE>)");
        // Text before the table must be a line already when `onTable` calls `take`.
        endBlock();
        return onTable(node);
    default:
        break;
    }

    const Qt::Alignment before = m_alignment;
    const bool alone = standsAlone(tag), paragraph = tag == GUMBO_TAG_P;
    // Unlike a block, a paragraph ends the line even when nothing is pending, which makes the gap
    // between paragraphs: "a<p>b</p><p>c</p>" gives "a", "b", "" and "c". It comes before the new
    // alignment, so that earlier text keeps its own.
    if (paragraph)
        endLine();
    if (alone)
        endBlock();
    if (alone || paragraph)
        m_alignment = alignmentOf(node, tag == GUMBO_TAG_CENTER ? Qt::AlignHCenter : before);
    if (isBold(tag))
        m_pending += QChar(BoldOn);
    for (unsigned i = 0; i < node.v.element.children.length; ++i)
        add(*static_cast<const GumboNode *>(node.v.element.children.data[i]));
    if (isBold(tag))
        m_pending += QChar(BoldOff);
    // The line has to end before the old alignment returns, as `endLine` stores the one in force.
    if (alone || paragraph)
        endBlock();
    m_alignment = before;
}

void PinFlow::endLine()
{
    while (m_pending.endsWith(u' '))
        m_pending.chop(1);
    m_lines.push_back({m_pending, m_alignment});
    m_pending.clear();
}

void PinFlow::endBlock()
{
    // Asks for the visible length because marks stand in `m_pending` too. What isn't ended stays
    // there and opens the next line.
    if (visibleLength(m_pending) > 0)
        endLine();
}

std::vector<PinFlow::Line> PinFlow::take()
{
    endBlock();
    // The alignment is kept, so text after a table goes on as its surrounding element says.
    return std::exchange(m_lines, {});
}
