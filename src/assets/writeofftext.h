#pragma once

#include "assets/assetbook.h"

/// What the internal document of an asset's write-off says: the month's opening, changes and close, as a table in text
/// of fixed width; with `separate` one for each track.
QString WriteOffDescription(const QString &number, const QString &name, const BookMonth &month, bool separate);
QString WriteOffDescription(const AssetBook &book, const BookMonth &month);
