#pragma once

#include <QStringList>
#include <vector>

/// What an element of an official form may hold: its attributes and its children, in the schema's order.
struct ElementType {
    enum class Value { Text, SmallInteger, UnsignedInteger }; ///< -128 to 127; 0 to 4294967295

    QString name;
    Value value = Value::Text;
    bool repeats = false;
    QStringList attributes;
    std::vector<ElementType> children;

    const ElementType *child(const QString &childName) const; ///< nothing when the schema has none of that name
};

/// The root "Deklaracja" of a schema, called as "xsdVAT712_v10". An unknown name throws.
const ElementType &schemaRoot(const QString &schema);
