#include "edecl/binding.h"

#include "base/errors.h"
#include <limits>

using Value = ElementType::Value;

static const ElementType &knownChild(const ElementType &type, const QString &name, bool repeats)
{
    const ElementType *child = type.child(name);
    if (!child || child->repeats != repeats)
        throw Error(type.name + " has no " + (repeats ? "repeated " : "") + "element \"" + name + '"');
    return *child;
}

XmlNode::XmlNode(std::shared_ptr<XmlElement> element, const ElementType &type, QString attribute)
    : m_element(std::move(element)), m_type(&type), m_attribute(std::move(attribute))
{
}

XmlNode XmlNode::below(XmlElement &child, const ElementType &type) const
{
    return {std::shared_ptr<XmlElement>(m_element, &child), type};
}

XmlNode XmlNode::operator[](const QString &name) const
{
    if (m_type->attributes.contains(name))
        return {m_element, *m_type, name};
    const ElementType &type = knownChild(*m_type, name, false);
    XmlElement *child = m_element->child(name);
    return below(child ? *child : m_element->add(name), type);
}

XmlNodeList XmlNode::list(const QString &name) const
{
    return {*this, knownChild(*m_type, name, true)};
}

const XmlNode &XmlNode::operator=(const QString &text) const
{
    if (!m_attribute.isEmpty()) {
        m_element->setAttribute(m_attribute, text);
        return *this;
    }
    if (m_type->value != Value::Text)
        throw SystemError(ErrorKind::TypeMismatch, m_type->name + " takes a number, not \"" + text + '"');
    if (!m_type->children.empty())
        throw SystemError(ErrorKind::TypeMismatch, "Element does not contain a single text node");
    m_element->text = text;
    return *this;
}

const XmlNode &XmlNode::operator=(qint64 number) const
{
    const bool isSmall = m_type->value == Value::SmallInteger;
    if (!m_attribute.isEmpty() || m_type->value == Value::Text)
        throw SystemError(ErrorKind::TypeMismatch, m_type->name + " takes a text, not a number");
    if (number < (isSmall ? -128 : 0) || number > (isSmall ? 127 : std::numeric_limits<quint32>::max()))
        throw SystemError(ErrorKind::InvalidInteger, m_type->name + " cannot hold " + QString::number(number));
    m_element->text = QString::number(number);
    return *this;
}

QString XmlNode::text() const
{
    if (!m_attribute.isEmpty())
        return m_element->attribute(m_attribute);
    if (!m_element->children.empty())
        throw SystemError(ErrorKind::TypeMismatch, "Element does not contain a single text node");
    return m_element->text;
}

qint64 XmlNode::number() const
{
    bool ok = false;
    const qint64 number = text().toLongLong(&ok);
    if (!ok)
        throw SystemError(ErrorKind::InvalidInteger, '\'' + text() + "' is not a valid integer value");
    return number;
}

XmlNode XmlNodeList::Insert(int index) const
{
    auto &children = m_parent.element().children;
    const auto place = std::next(children.begin(), std::clamp(index, 0, int(children.size())));
    return m_parent.below(*children.emplace(place, m_type.name), m_type);
}

XmlNode XmlNodeList::Items(int index) const
{
    int place = 0;
    for (XmlElement &child : m_parent.element().children)
        if (child.name == m_type.name && place++ == index)
            return m_parent.below(child, m_type);
    throw Error("List index out of bounds (" + QString::number(index) + ')');
}

int XmlNodeList::Count() const
{
    const auto &children = m_parent.element().children;
    return int(std::count_if(children.begin(), children.end(), [&](auto &c) { return c.name == m_type.name; }));
}

XmlNode NewDeklaracja(const QString &schema)
{
    const ElementType &type = schemaRoot(schema);
    return {std::make_shared<XmlElement>(type.name), type};
}
