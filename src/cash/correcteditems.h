#pragma once

#include <QList>

class QzTable;

// What a cash item pays is stored while it is corrected. Until the item is posted the file keeps what it paid before,
// so that this goes back when the program ends meanwhile. To be called in the transaction that changes payments or
// item.

void noteCorrectedItem(int item); ///< before its payments change, unless it is noted already
void forgetCorrectedItem(int item);

/// Those of the items that are noted, and that nobody types any more, pay again what they did before. Their user is
/// told, also of documents that others have changed since: they stay as they are now. Whoever gives up what he types
/// hears only of these.
void takeBackCorrections(const QList<int> &items, bool areGivenUp = false);
/// The same for the current item, outside a transaction: throws when there was anything, as the user first has to see
/// it.
void TakeBackBeforeChange(QzTable &items);
/// Before a report is closed: what its items pay may no longer go back then. Throws while one is being corrected.
void RefuseWhileCorrected(int report);
