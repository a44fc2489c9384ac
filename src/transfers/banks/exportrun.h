#pragma once

#include "transfers/banks/bankfiles.h"

class QzTable;

/// What the files name beside the transfers, for the current firm.
PayerData currentPayerData();

/// The transfers that the table shows, in its order.
QList<Row> transfersShown(QzTable &transfers);

/// Writes the orders that the table shows into the file of that system, and marks them as exported when it stands on
/// the disk. Asks first when some were exported before: these are left out, or the run ends with an error.
BankFiles exportTransfers(QzTable &transfers, const BankSystem &system, const ExportOptions &options,
                          const QString &path, const std::function<void()> &step = {});
