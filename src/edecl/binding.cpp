#include "edecl/binding.h"

#include "base/errors.h"
#include <algorithm>
#include <limits>

using Value = ElementType::Value;

static const ElementType &knownChild(const ElementType &type, const QString &name, bool repeats)
{
    const ElementType *child = type.child(name);
    if (!child || child->repeats != repeats)
        throw Error(type.name + " has no " + (repeats ? "repeated " : "") + "element \"" + name + '"');
    return *child;
}

XmlElement *XmlNode::found() const
{
    if (m_element)
        return m_element.get();
    XmlElement *parent = m_parent->found();
    return parent ? parent->child(m_type->name) : nullptr;
}

XmlElement &XmlNode::element() const
{
    XmlElement *there = found();
    return there ? *there : m_parent->element().add(m_type->name);
}

std::shared_ptr<XmlElement> XmlNode::document() const
{
    return m_element ? m_element : m_parent->document();
}

XmlNode XmlNode::operator[](const QString &name) const
{
    XmlNode node = *this;
    if (m_type->attributes.contains(name)) {
        node.m_attribute = name;
        return node;
    }
    node.m_type = &knownChild(*m_type, name, false);
    node.m_element = nullptr;
    node.m_parent = std::make_shared<const XmlNode>(*this);
    return node;
}

XmlNodeList XmlNode::list(const QString &name) const
{
    return {*this, knownChild(*m_type, name, true)};
}

const XmlNode &XmlNode::operator=(const QString &text) const
{
    if (!m_attribute.isEmpty()) {
        element().setAttribute(m_attribute, text);
        return *this;
    }
    if (m_type->value != Value::Text)
        throw SystemError(ErrorKind::TypeMismatch, m_type->name + " takes a number, not \"" + text + '"');
    if (!m_type->children.empty())
        throw SystemError(ErrorKind::TypeMismatch, "Element does not contain a single text node");
    element().text = text;
    return *this;
}

const XmlNode &XmlNode::operator=(qint64 number) const
{
    const bool isSmall = m_type->value == Value::SmallInteger;
    if (!m_attribute.isEmpty() || m_type->value == Value::Text)
        throw SystemError(ErrorKind::TypeMismatch, m_type->name + " takes a text, not a number");
    if (number < (isSmall ? -128 : 0) || number > (isSmall ? 127 : std::numeric_limits<quint32>::max()))
        throw SystemError(ErrorKind::InvalidInteger, m_type->name + " cannot hold " + QString::number(number));
    element().text = QString::number(number);
    return *this;
}

QString XmlNode::text() const
{
    const XmlElement *there = found();
    if (!there)
        return {};
    if (!m_attribute.isEmpty())
        return there->attribute(m_attribute);
    if (!there->children.empty())
        throw SystemError(ErrorKind::TypeMismatch, "Element does not contain a single text node");
    return there->text;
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
    return {std::shared_ptr<XmlElement>(m_parent.document(), &*children.emplace(place, m_type.name)), m_type};
}

XmlNode XmlNodeList::Items(int index) const
{
    int place = 0;
    if (XmlElement *parent = m_parent.found())
        for (XmlElement &child : parent->children)
            if (child.name == m_type.name && place++ == index)
                return {std::shared_ptr<XmlElement>(m_parent.document(), &child), m_type};
    throw Error("List index out of bounds (" + QString::number(index) + ')');
}

int XmlNodeList::Count() const
{
    const XmlElement *parent = m_parent.found();
    return parent ? int(std::ranges::count(parent->children, m_type.name, &XmlElement::name)) : 0;
}

XmlNode NewDeklaracja(const QString &schema)
{
    const ElementType &type = schemaRoot(schema);
    return {std::make_shared<XmlElement>(type.name), type};
}
