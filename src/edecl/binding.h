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
/// A child comes into being when it is first reached, read or written, after those that are there already: who reaches
/// them in the schema's order gets a valid document. A name that the schema lacks, a text for a number or a number for
/// a text is a fault of the caller and throws. Every node keeps its document alive.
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

    XmlElement &element() const { return *m_element; }
    const ElementType &type() const { return *m_type; }

private:
    friend class XmlNodeList;
    friend XmlNode NewDeklaracja(const QString &schema);
    XmlNode(std::shared_ptr<XmlElement> element, const ElementType &type, QString attribute = {});
    XmlNode below(XmlElement &child, const ElementType &type) const;

    std::shared_ptr<XmlElement> m_element; ///< shares the ownership of the whole document
    const ElementType *m_type;
    QString m_attribute; ///< when the node is an attribute of the element
};

/// The elements of one name that may repeat.
class XmlNodeList {
public:
    XmlNode Add() const
    {
        return Insert(int(m_parent.element().children.size()));
    } ///< after all children of the parent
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
