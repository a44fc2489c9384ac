#pragma once

#include "vat/declarationrow.h"

/// Goods that are left when a business ends are taxed in its last declaration. For who closes that one without their
/// tax, after a stocktaking that has some; "" when there is nothing to tell.
QString doubtAboutLeftStock(const Vat7Row &closing);
