#pragma once

#include <QHash>
#include <QString>

/// The last key given in each table of one folder, shared by all programs. It stands in a file of its own, so that a
/// key costs no transaction; what the tables hold is the floor below which no key is given, should the file be lost or
/// damaged.
class KeyCounters {
public:
    KeyCounters(const QString &file, int seat) : m_path(file), m_seat(seat) { }
    ~KeyCounters();
    KeyCounters(const KeyCounters &) = delete;
    KeyCounters &operator=(const KeyCounters &) = delete;

    /// Takes `count` keys in a row, all above `floor`. Where another program holds the file for longer than
    /// `patience` (milliseconds), `holder` is its seat, and there is no key.
    struct Taken {
        qint64 first = 0;
        int holder = 0;
    };
    Taken take(const QString &table, qint64 floor, int count, int patience);

private:
    int lock(int patience); ///< answers the seat of who has it, 0
    int placeOf(const QString &table); ///< of its record in the file, made when missing
    [[noreturn]] void fail() const;

    QString m_path;
    int m_seat;
    int m_file = -1;
    QHash<QString, int> m_places;
    bool m_damaged = false; ///< a record made no sense: it may have been the table's that is missing
};
