#pragma once

#include "tax/declaration.h"

/// An owner's return of a year taxed by the scale, as the outside PIT program imports it: a text of blocks, one for the
/// return and one for each attachment PIT/B. `today` stands in its identifiers.
QString pit36Export(const Declaration &declaration, QDate today);
