/*
 * Turns an XML file into a flat list of path=value lines with libxml2 and holds such a list
 * against a schema tree. collect() walks the document depth first, so the lines keep document
 * order, and faultsAgainst() depends on that order, since it compares the place of a line with
 * that of the last one accepted before it. below() and positionsIn() only cut parts out of a list
 * already read.
 */
#include "readxml.h"

#include <QRegularExpression>
#include <libxml/parser.h>

static QString textOf(const xmlChar *text)
{
    return QString::fromUtf8(reinterpret_cast<const char *>(text));
}

static void collect(xmlNode *element, const QString &path, QStringList &lines)
{
    for (xmlNs *space = element->nsDef; space; space = space->next)
        lines << path + "@xmlns" + (space->prefix ? ':' + textOf(space->prefix) : QString()) + '='
                + textOf(space->href);
    for (xmlAttr *attribute = element->properties; attribute; attribute = attribute->next)
        lines << path + '@' + textOf(attribute->name) + '='
                + textOf(attribute->children ? attribute->children->content : nullptr);
    // Only an element without child elements gives a value line, so blanks between children are
    // lost. xmlNodeGetContent() returns a copy that the caller has to free.
    if (!xmlFirstElementChild(element)) {
        xmlChar *text = xmlNodeGetContent(element);
        lines << path + '=' + textOf(text);
        xmlFree(text);
    }
    for (xmlNode *child = xmlFirstElementChild(element); child; child = xmlNextElementSibling(child))
        collect(child, path.isEmpty() ? textOf(child->name) : path + '/' + textOf(child->name), lines);
}

QStringList readXml(const QString &path)
{
    QStringList lines;
    if (xmlDoc *document = xmlReadFile(path.toUtf8().constData(), nullptr, XML_PARSE_NONET)) {
        collect(xmlDocGetRootElement(document), "", lines);
        xmlFreeDoc(document);
    }
    return lines;
}

QStringList below(const QStringList &lines, const QString &element)
{
    QStringList found;
    // The sign after the name has to be one of these three, so "P_1" does not take "P_10=5". Only
    // the slash is cut: "Naglowek/Rok=2011" gives "Rok=2011", while an attribute's line keeps its
    // "@".
    for (const QString &line : lines)
        if (line.startsWith(element + '/') || line.startsWith(element + '@') || line.startsWith(element + '='))
            found << line.mid(element.size() + (line[element.size()] == '/' ? 1 : 0));
    return found;
}

std::string positionsIn(const QStringList &lines, const QString &element)
{
    return below(lines, element).replaceInStrings(QRegularExpression("^P_"), "").join('|').toStdString();
}

/// The place of every step of a path among its siblings, as the schema orders them.
struct Place {
    QList<qsizetype> steps;
    QList<bool> repeats;
};

/// Another element may only come after it, or be the next one of an element that repeats.
static bool mayFollow(const Place &before, const Place &after)
{
    for (qsizetype i = 0; i < std::min(before.steps.size(), after.steps.size()); ++i) {
        if (before.steps[i] != after.steps[i])
            return before.steps[i] < after.steps[i];
        // A repeated element may begin anew, so the order of what lies below it is not compared.
        if (after.repeats[i])
            return true;
    }
    return true;
}

static QString faultOf(const ElementType &root, const QString &line, Place &last)
{
    const QString path = line.section('=', 0, 0);
    const QString attribute = path.section('@', 1);
    const ElementType *type = &root;
    Place here;
    // Lines of the root itself, as "@xmlns=…", have no names here and leave the place empty.
    for (const QString &name : path.section('@', 0, 0).split('/', Qt::SkipEmptyParts)) {
        const ElementType *child = type->child(name);
        if (!child)
            return "unknown: " + line;
        here.steps << child - type->children.data();
        here.repeats << child->repeats;
        type = child;
    }
    bool isNumber = true;
    if (!attribute.isEmpty() && !attribute.startsWith("xmlns") && !type->attributes.contains(attribute))
        return "unknown: " + line;
    if (type->value != ElementType::Value::Text && attribute.isEmpty())
        line.section('=', 1).toInt(&isNumber);
    if (!isNumber)
        return "no number: " + line;
    const bool follows = mayFollow(last, here);
    // An unknown line has returned before this and leaves the last place as it was.
    last = here;
    return follows ? QString() : "out of order: " + line;
}

QString faultsAgainst(const ElementType &root, const QStringList &lines)
{
    // Without this a file that could not be parsed would pass as faultless.
    if (lines.isEmpty())
        return "no XML";
    QStringList faults;
    Place last;
    for (const QString &line : lines)
        if (const QString fault = faultOf(root, line, last); !fault.isEmpty())
            faults << fault;
    return faults.join('\n');
}
