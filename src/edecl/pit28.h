#pragma once

#include "edecl/declaration.h"

/// Writes the annual return of the lump-sum tax with its attachments. Incomplete data throw, and then there is no file;
/// what may stay missing is warned of.
void makeEPit28(const QString &path, const Declaration &declaration);
