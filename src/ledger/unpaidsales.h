#pragma once

#include "ledger/vatstatus.h"
#include "tax/unpaidsale.h"
#include <vector>

/// Those of a declaration, in the order in which they were issued: VAT-ZD lists them.
std::vector<UnpaidSale> UnpaidSalesOf(const DeclarationPeriod &period);
