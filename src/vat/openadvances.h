#pragma once

#include "ledger/vatstatus.h"
#include <QStringList>

/// Advances that no final invoice has settled, though their contractor has had another invoice since, in the period,
/// that isn't just a small one: if it is the final one, it has their VAT a second time. "FZ 1/02 (ŻÓŁW), potem FV
/// 7/03".
QStringList AdvancesBesideInvoices(const DeclarationPeriod &period);

/// Money that no document has by the end of the period, though its contractor's documents wait for a payment with their
/// VAT. What came before the period may have been typed after its declaration was closed.
/// "ŻÓŁW 4 150,00 zł".
QStringList PaymentsBesideWaitingVat(const DeclarationPeriod &period);
