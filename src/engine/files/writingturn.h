#pragma once

#include "engine/files/locks.h"

/// The turn to write to a folder's tables. Who wants it waits here, not at SQLite's lock, and gets it in the order of
/// coming: a program that writes again and again passes nobody.
///
/// The line is a stretch of the folder's lock file with a place for each who waits. Who writes has his place and all
/// those before it in one lock, so one call takes the turn, one ends it, and who gives up or dies leaves no gap.
class WritingTurn {
public:
    WritingTurn(const QString &lockFile, int seat) : m_file(lockFile, seat) { }

    /// Answers 0, or the seat of one who has kept us waiting for so many milliseconds: patience begins anew whenever
    /// the line moves.
    int take(int patience);
    void end();
    int holder(); ///< seat of who writes now, 0

private:
    static qint64 place(int number);
    int lastTaken();

    LockFile m_file;
    int m_place = 0; ///< ours in the line
};
