#pragma once

#include "edecl/declaration.h"

/// Writes the VAT-7, VAT-7K or VAT-7D e-declaration of a row of VAT7, in the official variant of its period. Missing
/// data and variants whose codes are not known throw; then there is no file.
void MakeEVat7(const QString &path, const Declaration &declaration);

/// The document itself, before it is written.
XmlElement vat7Document(const Declaration &declaration);
