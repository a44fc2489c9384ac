#pragma once

#include "entries/vatstatus.h"
#include <vector>

/// Positions are typed with VAT or without it, as the firm's status is then. Tells of those that don't fit the status
/// that it has now for their days, where that was another one `before`. `reason` begins the text: "Ta zmiana dotyczy
/// też dni, z których firma ma już dokumenty".
void warnOfDocumentsWithOtherVat(int firm, const std::vector<VatPeriod> &before, const QString &reason);
