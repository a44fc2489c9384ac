#pragma once

#include "core/detailrows.h"

/// A transfer waits for days until it leaves the house, and its document may be paid otherwise meanwhile, or deleted.
/// Takes such transfers out, of those that leave now, and answers a line for each: who gets how much, and why not.
QStringList holdBackSettled(QList<Row> &transfers, const std::function<bool(const Row &transfer)> &leaves);
