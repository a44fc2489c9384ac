#pragma once

#include "core/qztable.h"

/// For a table that opens: what brings rows of earlier versions up to date, or adds those that have to be there. Who
/// may only read opens it as it is.
///
///     tblKasa.on.beforeOpen += repair(tblKasa, settleOldCashBooks);
std::function<void()> repair(const QzTable &table, std::function<void()> work);

/// Once, that something in the table with that title refuses it.
void tellNotMended(const QString &title, const Error &error);
