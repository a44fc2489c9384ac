#pragma once

#include "edecl/declaration.h"

// The summaries of transactions with firms in other EU countries, VAT-UE, and their corrections, VAT-UEK. Variant (1)
// holds to 2009, (2) from 2010 to June 2013; the codes of (3) are not known, and it is refused.

/// Write the e-declaration with what its `eu` says, for the quarter of a row of VAT7 or, when the firm files monthly,
/// for a month of its year. Missing data throw; then there is no file.
void MakeEVatUE(const QString &path, const Declaration &declaration);
void MakeEVatUEK(const QString &path, const Declaration &declaration);
