#pragma once

#include "engine/condition.h"
#include "engine/keylist.h"
#include "engine/readtogether.h"
#include <memory>
#include <optional>
#include <vector>

/// A long table, cut by the values of one column into slices of some ten thousand rows, which several threads read side
/// by side. All that is read while it lives belongs to one moment.
///
/// Nothing is answered where one thread is as quick: for short tables, on a server, and in a transaction, whose changes
/// nobody else sees.
class Slices {
public:
    enum Count {
        Many, ///< so that several threads end together
        Few, ///< where what they answer takes long to put together
    };

    static bool arePossible(const Database &database, const Condition &where, int rows);

    /// For rows with these keys that meet `where`, unless they lie far apart.
    static std::optional<Slices> byKey(Database &database, const QString &key, const KeyList &keys,
                                       const Condition &where, Count count = Many);
    /// For all rows of a table that meet `where`.
    static std::optional<Slices> ofAll(Database &database, const QString &table, const QString &key,
                                       const Condition &where);
    /// By a date or whole number, for rows that meet `where`. An index begins with that column and holds all that
    /// `known` asks for, which is a part of `where`. `rows` is how many the table has at most.
    static std::optional<Slices> byColumn(Database &database, const QString &table, const ColumnDef &column,
                                          const Condition &known, const Condition &where, int rows);

    /// What a SELECT of one value answers for each slice, in their order; `end` follows its condition.
    std::vector<QByteArray> read(const QString &select, const QString &end = {}) const;
    void reverse(); ///< the last slice first

private:
    Slices(Database &database, const Condition &where)
        : m_database(database), m_where(where), m_view(std::make_unique<ReadTogether>(database))
    {
    }
    void cut(const QString &column, qint64 first, qint64 last, int rows,
             const std::function<QVariant(qint64 number)> &valueOf, Count most = Many);

    Database &m_database;
    Condition m_where;
    std::unique_ptr<ReadTogether> m_view;
    std::vector<Condition> m_slices;
};

/// The numbers that SQL's `listed` or `numbers` answered, one part after the other.
template <class Number> std::vector<Number> joined(const std::vector<QByteArray> &answers)
{
    size_t size = 0;
    for (const QByteArray &bytes : answers)
        size += size_t(bytes.size()) / sizeof(Number);
    std::vector<Number> numbers;
    numbers.reserve(size);
    for (const QByteArray &bytes : answers) {
        const auto *first = reinterpret_cast<const Number *>(bytes.constData());
        numbers.insert(numbers.end(), first, first + bytes.size() / qsizetype(sizeof(Number)));
    }
    return numbers;
}
