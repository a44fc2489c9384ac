#pragma once

#include "core/session.h"
#include "ledger/vatstatus.h"
#include "tax/unpaidsale.h"
#include <vector>

/// Those of a firm's declaration, in the order in which they were issued: VAT-ZD lists them.
std::vector<UnpaidSale> UnpaidSalesOf(const DeclarationPeriod &period, const Firm &firm = session().firm());

/// Sales whose VAT was lowered as a bad debt, with the VAT that is wrong by the end of the period, "FV 4/01 (ŻÓŁW):
/// 2 300,00 zł".
struct ReliefsAndPayments {
    QStringList paid; ///< paid afterwards: their VAT is to be paid again
    QStringList unpaidAgain; ///< it was, but that payment was taken off since
};
ReliefsAndPayments reliefsAgainstPayments(const DeclarationPeriod &period);

/// Sales of the period's reliefs that give no right to one: their buyer pays no VAT, or could still pay in time.
/// "FV 4/01 (ŻÓŁW): nabywca nie jest płatnikiem VAT".
QStringList reliefsWithoutRight(const DeclarationPeriod &period);
