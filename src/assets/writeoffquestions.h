#pragma once

#include "assets/assetbook.h"
#include "core/messages.h"

class QzTable;

inline bool agrees(const QString &question, bool isExpected = true) ///< else Enter says no
{
    return ConfirmMsg(question, Buttons::YesNo, isExpected ? Answer::Yes : Answer::No) == Answer::Yes;
}

// What the user is asked before write-offs change more months than the one that he means.

QString ShoutedMonth(TRokMiesiac month); ///< "KWIECIEŃ 2014", as questions name it
QString FillQuestion(const AssetBook &book, TRokMiesiac month); ///< earlier months lack theirs
QString RemoveLaterQuestion(const AssetBook &book, TRokMiesiac month);
/// Tells of internal documents that hold write-offs from that month on: they stay as they are. False: leave it.
bool ConfirmWriteOffRemoval(const AssetBook &book, TRokMiesiac month);
/// Refuses to take back what documents book in the closed period, and asks about other write-offs there.
void CheckMayRemove(const AssetBook &book, TRokMiesiac month, TrackMask mask);

QList<int> ShownAssets(const QzTable &assets); ///< their keys, in the order of the list
