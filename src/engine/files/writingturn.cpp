#include "engine/files/writingturn.h"

#include <QScopeGuard>
#include <algorithm>
#include <utility>

/// The first one is 1: before it lies the place of who writes.
qint64 WritingTurn::place(int number)
{
    return LockFile::row(LockFile::writing(), number);
}

int WritingTurn::lastTaken()
{
    int last = 0;
    // The system tells any of the locks there, not the last one.
    while (const qint64 end = m_file.takenWithin(place(last + 1), place(-1)))
        last = LockFile::rowOf(end);
    return last;
}

int WritingTurn::take(int patience)
{
    m_place = lastTaken() + 1;
    if (m_place == 1 && m_file.tryLockUpTo(place(0), place(m_place)))
        return 0;
    while (!m_file.tryLock(place(m_place), LockFile::Exclusive))
        ++m_place; // somebody came at the same moment
    auto leave = qScopeGuard([this] { m_file.unlock(place(m_place)); });

    // Once we are the next, nobody can come between, and the call that takes the turn is all we need.
    Patience others(patience);
    qint64 writer = 0;
    int before = 0; // us in the line
    for (;;) {
        if (before != 1) {
            if (const qint64 now = m_file.takenWithin(place(0), place(1)); std::exchange(writer, now) != now)
                others.restart();
            before = writer ? m_place - LockFile::rowOf(writer) : 0;
        }
        if (before <= 1 && m_file.tryLockUpTo(place(0), place(m_place))) {
            leave.dismiss();
            return 0;
        }
        if (others.wait(std::clamp(before - 1, 0, 10) * 1'000 + 200))
            continue;
        if (const qint64 last = m_file.takenWithin(place(0), place(m_place)))
            return LockFile::seatOf(last);
    }
}

void WritingTurn::end()
{
    m_file.unlockUpTo(place(0), place(m_place));
}

int WritingTurn::holder()
{
    return m_file.holder(place(0));
}
