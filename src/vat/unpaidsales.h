#pragma once

#include "core/session.h"
#include "entries/vatstatus.h"
#include "tax/unpaidsale.h"
#include <vector>

/// Those of a firm's declaration, in the order in which they were issued: VAT-ZD lists them.
std::vector<UnpaidSale> unpaidSalesOf(const DeclarationPeriod &period, const Firm &firm = session().firm());
