#pragma once

#include "edecl/declaration.h"

/// Writes the PIT-36L e-declaration of an owner's December row of PIT5, with the attachments PIT/B for his firms and
/// ORD-ZU for a correction, in the official variant of its year; years before 2010 take the first one. Missing or
/// contradictory data throw; then there is no file.
void MakeEPit36L(const QString &path, const Declaration &declaration);
