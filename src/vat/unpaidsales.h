#pragma once

#include "core/session.h"
#include "ledger/vatstatus.h"
#include "tax/unpaidsale.h"
#include <vector>

/// Those of a firm's declaration, in the order in which they were issued: VAT-ZD lists them.
std::vector<UnpaidSale> UnpaidSalesOf(const DeclarationPeriod &period, const Firm &firm = session().firm());

/// Sales whose VAT was lowered as a bad debt and that were paid afterwards, by the end of the period: what is to be
/// paid again for each, "FV 4/01 (ŻÓŁW): 2 300,00 zł".
QStringList PaidAfterRelief(const DeclarationPeriod &period);
