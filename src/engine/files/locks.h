#pragma once

#include "engine/store.h"
#include <QElapsedTimer>
#include <QString>
#include <QStringList>

/// Waits for another program, in small steps and a few seconds at most. Who has waited long asks more often: so he
/// comes before those who came later.
class Patience {
public:
    explicit Patience(int milliseconds) : m_milliseconds(milliseconds) { m_since.start(); }
    bool wait(); ///< false when it has ended
    bool wait(int microseconds); ///< the same for so long
    void restart() { m_since.start(); } ///< it was worth waiting

    static constexpr int usual = 5'000; ///< milliseconds

private:
    QElapsedTimer m_since;
    int m_milliseconds;
};

/// Locks as byte ranges of a file that exists only for them; the system drops them when their holder ends, however that
/// happens.
///
/// A range begins where its subject is and is as long as the seat number of its holder, so that whoever meets it can
/// tell whose it is.
class LockFile : public Locks {
public:
    LockFile(const QString &path, int seat) : m_path(path), m_seat(seat) { }
    ~LockFile() override;
    LockFile(const LockFile &) = delete;
    LockFile &operator=(const LockFile &) = delete;

    int lock(qint64 subject, Mode mode) override; ///< throws when the file can't be used
    bool tryLock(qint64 subject, Mode mode); ///< the same without asking who holds it
    void unlock(qint64 subject) override;
    int holder(qint64 subject, Mode mode = Exclusive) override;
    QHash<qint64, int> holders(const QList<qint64> &subjects) override;
    bool areHeld() override { return true; } ///< the system takes none away

    static qint64 writing() { return table(QStringLiteral("=")); } ///< see `WritingTurn`

    // Many subjects at once: from the first to the last, which has a smaller place in the file than others' behind it.
    bool tryLockUpTo(qint64 first, qint64 last); ///< exclusively; one that is ours already may be among them
    void unlockUpTo(qint64 first, qint64 last);
    /// Where a lock ends that somebody else has from `first` on and before `end`, whichever; 0 when there is none.
    qint64 takenWithin(qint64 first, qint64 end, Mode mode = Exclusive);
    static int seatOf(qint64 end) { return int(end & 0xFF); } ///< whose such a lock is; `rowOf` tells the last it holds

private:
    bool open();
    bool tryLockRange(qint64 begin, qint64 length, Mode mode);

    QString m_path;
    int m_seat;
    int m_file = -1;
};

/// The places of the processes that work on a database. Each one takes a free number and writes its user's name there;
/// it is cleared at a regular end.
class Seats {
public:
    explicit Seats(const QString &path);
    ~Seats();
    Seats(const Seats &) = delete;
    Seats &operator=(const Seats &) = delete;

    int own() const { return m_own; }
    void setName(const QString &name);
    QString name(int seat) const;
    QStringList others() const; ///< names at the taken seats but ours
    bool wasAbandoned(); ///< a process was killed, or the computer stopped, since `settleAbandoned`
    void settleAbandoned();

private:
    QByteArray names() const;
    static bool isMarked(const QByteArray &names, int seat);
    static QString nameIn(const QByteArray &names, int seat);
    bool isTaken(int seat) const;
    bool mark(int seat, const QByteArray &name) const;

    QString m_path;
    int m_file = -1;
    int m_own = 0;
};
