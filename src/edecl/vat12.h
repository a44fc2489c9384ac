#pragma once

#include "edecl/declaration.h"

/// Writes the VAT-12 e-declaration of a row of VAT12. Missing data, and periods whose variant's codes are not known,
/// throw; then there is no file.
void MakeEVat12(const QString &path, const Declaration &declaration);
