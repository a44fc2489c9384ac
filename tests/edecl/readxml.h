#pragma once

#include "edecl/schema.h"

/// What an independent reader finds in a written declaration, a line for each value:
///   Naglowek/KodFormularza@kodSystemowy=VAT-7 (12)
///   Naglowek/Rok=2011
/// Names are without prefixes, namespaces count as attributes of their element. A file that is no XML gives no lines.
QStringList readXml(const QString &path);

/// The lines below one element, with the path shortened by it.
QStringList below(const QStringList &lines, const QString &element);
/// The same on one line, by number: "13=200000.00|14=…"
std::string positionsIn(const QStringList &lines, const QString &element = "PozycjeSzczegolowe");

/// What in those lines the schema does not know or has in another order; "" when all is well.
QString faultsAgainst(const ElementType &root, const QStringList &lines);
