#pragma once

#include <QString>
#include <list>
#include <vector>

/// One XML element, as it will be written: attributes in the order set, children in the order added, every value
/// escaped once. Texts are plain texts; characters that XML cannot hold are left out.
struct XmlElement {
    explicit XmlElement(QString elementName, QString elementText = {})
        : name(std::move(elementName)), text(std::move(elementText))
    {
    }

    QString name;
    QString text; ///< of an element without children
    std::vector<std::pair<QString, QString>> attributes;
    std::list<XmlElement> children; ///< a list: references to children stay good
    int blanksBefore = 0; ///< on the one line of the document, in front of the start tag
    int blanksBeforeEnd = 0;

    XmlElement &add(const QString &childName, const QString &childText = {});
    XmlElement *child(const QString &childName); ///< the first of that name, or nothing
    void setAttribute(const QString &attribute, const QString &value);
    QString attribute(const QString &attribute) const; ///< "" when missing
    void space(int beforeEachChild, int beforeEnd); ///< sets the blanks
    /// Puts "prefix:" before the names of this element and of all below it.
    void qualify(const QString &prefix);

    /// On one line. An empty element is a start tag and an end tag.
    QString toString() const;
};

/// Writes the element as a document: UTF-8 without a byte-order mark, all of it on one line, after the line with the
/// XML version when `versionLine` asks for it; lines end with CR LF. The file appears whole or not at all. Throws
/// ErrorKind::FileError.
void saveXml(const QString &path, const XmlElement &root, bool versionLine = true);
