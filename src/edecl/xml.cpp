#include "edecl/xml.h"

#include "base/files.h"
#include <algorithm>

static QString escaped(const QString &text, bool inAttribute)
{
    QString result;
    result.reserve(text.size() + 16);
    for (const QChar c : text) {
        if (c == u'&')
            result += "&amp;";
        else if (c == u'<')
            result += "&lt;";
        else if (c == u'>')
            result += "&gt;";
        else if (c == u'"' && inAttribute)
            result += "&quot;";
        else if (c < u' ' && c != u'\t' && c != u'\n' && c != u'\r')
            continue;
        else if (c < u' ' && inAttribute) // a reader would make a blank of it
            result += "&#" + QString::number(c.unicode()) + ';';
        else if (c.unicode() < 0xFFFE)
            result += c;
    }
    return result;
}

static void append(QString &out, const XmlElement &element)
{
    out += QString(element.blanksBefore, ' ') + '<' + element.name;
    for (const auto &[name, value] : element.attributes)
        out += ' ' + name + "=\"" + escaped(value, true) + '"';
    out += '>';
    if (element.children.empty())
        out += escaped(element.text, false);
    for (const XmlElement &child : element.children)
        append(out, child);
    out += QString(element.blanksBeforeEnd, ' ') + "</" + element.name + '>';
}

XmlElement &XmlElement::add(const QString &childName, const QString &childText)
{
    return children.emplace_back(childName, childText);
}

XmlElement *XmlElement::child(const QString &childName)
{
    const auto found = std::find_if(children.begin(), children.end(), [&](auto &c) { return c.name == childName; });
    return found == children.end() ? nullptr : &*found;
}

void XmlElement::setAttribute(const QString &attribute, const QString &value)
{
    const auto found =
        std::find_if(attributes.begin(), attributes.end(), [&](auto &known) { return known.first == attribute; });
    if (found == attributes.end())
        attributes.emplace_back(attribute, value);
    else
        found->second = value;
}

QString XmlElement::attribute(const QString &attribute) const
{
    for (const auto &[name, value] : attributes)
        if (name == attribute)
            return value;
    return {};
}

void XmlElement::space(int beforeEachChild, int beforeEnd)
{
    for (XmlElement &child : children)
        child.blanksBefore = beforeEachChild;
    blanksBeforeEnd = beforeEnd;
}

void XmlElement::qualify(const QString &prefix)
{
    name = prefix + ':' + name;
    for (XmlElement &child : children)
        child.qualify(prefix);
}

QString XmlElement::toString() const
{
    QString text;
    append(text, *this);
    return text;
}

void saveXml(const QString &path, const XmlElement &root, bool versionLine)
{
    QByteArray bytes = root.toString().toUtf8() + "\r\n";
    if (versionLine)
        bytes.prepend("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n");
    replaceFile(path, bytes);
}
