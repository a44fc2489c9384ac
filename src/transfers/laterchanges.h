#pragma once

#include "core/detailrows.h"

using GoesAway = std::function<bool(const Row &transfer)>;

/// A transfer keeps what it was prepared with: both accounts, and the number and the amount of the invoice or
/// declaration that it pays. Until it leaves the house anybody may change these, in any window and on any computer. So
/// whoever hands transfers over asks here first; `goes` says which of them leave now.
///
/// A title that nobody typed names the document as it is called now. The user decides whether they take the new
/// accounts; his answer holds until the account changes again. Those whose document asks for something else now are
/// taken out of `transfers` unless he sends them all the same: answers a line for each of these. Throws `AbortError`
/// when he gives up.
QStringList askAboutLaterChanges(QList<Row> &transfers, const GoesAway &goes);
