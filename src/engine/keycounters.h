#pragma once

#include <QHash>
#include <QString>

/// The last key given in each table of one folder, shared by all computers. It stands in a file of its own, so that a
/// key costs no transaction; what the tables hold is the floor below which no key is given, should the file be lost.
class KeyCounters {
public:
    explicit KeyCounters(const QString &file);
    ~KeyCounters();
    KeyCounters(const KeyCounters &) = delete;
    KeyCounters &operator=(const KeyCounters &) = delete;

    /// Takes `count` keys in a row, all above `floor`, and answers the first.
    qint64 take(const QString &table, qint64 floor, int count);

private:
    int placeOf(const QString &table); ///< of its record in the file, made when missing

    QString m_path;
    int m_file = -1;
    QHash<QString, int> m_places;
};
