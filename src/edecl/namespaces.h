#pragma once

#include "edecl/xml.h"

/// The newer documents name their schemas: the form's own, the common types of persons and addresses with the prefix
/// "etd", and each attachment's with a prefix of its own.
///
/// Turns a finished document into one of these. `form` is the path of the form's schema, "/wzor/2012/09/03/984/"; with
/// `ownPerson` it has a type of its own for the taxpayer, made of common ones. An attachment of which no schema is
/// known throws.
void addNamespaces(XmlElement &root, const QString &form, bool ownPerson = false);
