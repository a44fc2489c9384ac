#pragma once

#include "print/printout.h"

class QzTable;

// The lists of assets and equipment on paper. They take the rows that the register's window shows, in its order.
// `shownRows` says which these are, as windows do; "" for all. The year is that of the period of work.

Printout depreciationPlanPages(); ///< 208: the plan of the current asset by the books
Printout depreciationTablePages(const QString &shownRows); ///< 209: the write-offs of the year by months, for taxes
Printout assetRegisterPages(const QString &shownRows); ///< 210: what the tax office asks for, of the year
Printout assetListPages(const QString &shownRows); ///< 211: where each asset is, and what it is worth

/// 200: what is in use in the year, or was disposed of in it or later.
Printout equipmentRegisterPages(const QzTable &equipment, const QString &group);
