#pragma once

#include "edecl/schema.h"
#include "edecl/xml.h"
#include <memory>

class XmlNodeList;

/// An element of a declaration being built, reached by names that its schema knows:
///
///   XmlNode d = NewDeklaracja("xsdVAT712_v10");
///   d["Naglowek"]["KodFormularza"]["kodSystemowy"] = "VAT-7 (12)"; // an attribute
///   d["Naglowek"]["KodFormularza"] = "VAT-7";
///   d["Naglowek"]["WariantFormularza"] = 12;
///
/// A child comes into being when something is first written to it or below it, after those that are there already: who
/// writes them in the schema's order gets a valid document. One that was never written reads as "". A name that the
/// schema lacks, a text for a number or a number for a text is a fault of the caller and throws. Every node keeps its
/// document alive.
class XmlNode {
public:
    XmlNode(const XmlNode &) = default;
    XmlNode &operator=(const XmlNode &) = delete; ///< would read like a copy of the value

    XmlNode operator[](const QString &name) const; ///< a child or an attribute; of repeated ones use `list`
    XmlNodeList list(const QString &name) const;

    const XmlNode &operator=(const QString &text) const;
    const XmlNode &operator=(const char *text) const { return *this = QString::fromUtf8(text); }
    const XmlNode &operator=(qint64 number) const;
    const XmlNode &operator=(int number) const { return *this = qint64(number); }
    QString text() const;
    qint64 number() const; ///< an empty element throws

    XmlElement &element() const; ///< comes into being when it isn't there
    const ElementType &type() const { return *m_type; }

private:
    friend class XmlNodeList;
    friend XmlNode NewDeklaracja(const QString &schema);
    XmlNode(std::shared_ptr<XmlElement> element, const ElementType &type) : m_element(std::move(element)), m_type(&type)
    {
    }
    XmlElement *found() const; ///< nothing as long as it wasn't written
    std::shared_ptr<XmlElement> document() const;

    std::shared_ptr<XmlElement> m_element; ///< shares the ownership of the whole document; or nothing, and then
    std::shared_ptr<const XmlNode> m_parent; ///< the element is that one's child of the type's name
    const ElementType *m_type;
    QString m_attribute; ///< when the node is an attribute of the element
};

/// The elements of one name that may repeat.
class XmlNodeList {
public:
    XmlNode Add() const { return Insert(int(m_parent.element().children.size())); } ///< after all of the parent's
    XmlNode Insert(int index) const; ///< index counts all children of the parent
    XmlNode Items(int index) const; ///< index counts the elements of this name; outside of them it throws
    int Count() const;

private:
    friend class XmlNode;
    XmlNodeList(XmlNode parent, const ElementType &type) : m_parent(std::move(parent)), m_type(type) { }

    XmlNode m_parent;
    const ElementType &m_type;
};

/// The empty root of a new declaration.
XmlNode NewDeklaracja(const QString &schema);
