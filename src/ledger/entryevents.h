#pragma once

#include "engine/listeners.h"
#include <QDate>

/// How a module hears of entries whose keys it keeps. Its data module adds its rules when it is made:
///
///     dataModule<TdtmKsiega>().entryEvents.deleted += [](int entry) { … };
///
/// They run inside the transaction that changes the entry, whoever does so, and what they write belongs to it.
struct EntryEvents {
    Listeners<int> deleted; ///< just before its row goes
    Listeners<QDate, QDate> renumbered; ///< entries between these days have another "Lp"
};
