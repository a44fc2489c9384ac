#pragma once

#include "base/currency.h"
#include "engine/database.h"
#include <QDate>
#include <limits>
#include <string_view>
#include <tuple>
#include <vector>

// Rows of codes, amounts and dates by the ten thousand, as a click in large books waits for them. The SELECT is asked
// once for each list of values in `parts`. Where the books are files, several threads read the parts side by side, and
// all of them belong to one moment; the rows of the first part come first.
//
//     for (const auto &[day, net] : numberRows<QDate, Currency>(database(), sql, {{january, june}, {july, december}}))

enum class NumberRows {
    Single,
    Summed, ///< those that are alike but for their amounts, which stand last, are one; in any order
};

/// Beside amounts that are summed: how many different numbers stand there. Equal ones have to come together.
struct Different {
    int count = 0;
};

/// The values of all rows: amounts as ten-thousandths, dates as days. A letter for each column says what it has: "n" a
/// number, "d" a date, "a" an amount, "t" a text, of which the number has the first eight letters in their order, "c" a
/// number that `Different` counts.
std::vector<qint64> numbersIn(Database &database, const QString &sql, const QByteArray &types,
                              const QList<QVariantList> &parts, NumberRows which);
inline constexpr qint64 nullNumber = std::numeric_limits<qint64>::min();

/// Keys as the parts of such a reading, each for `IN (SELECT value FROM json_each(?1))`; one part where a server
/// answers.
QList<QVariantList> keyParts(const Database &database, const QList<int> &keys);

/// The keys of a long table as such parts, each for `"@I" BETWEEN ? AND ?` behind the places of `values`. One part of
/// all keys where a server answers, and without a table.
QList<QVariantList> keyStretches(Database &database, const QString &longTable, const QVariantList &values);

/// These days as such parts, each for `BETWEEN ?1 AND ?2`. One part where a server answers.
QList<QVariantList> dayParts(const Database &database, QDate from, QDate to);

qint64 firstLetters(std::string_view text);

template <typename T> constexpr char numberType()
{
    if constexpr (requires { typename T::value_type; }) // std::optional
        return numberType<typename T::value_type>();
    return std::is_same_v<T, Currency> ? 'a'
        : std::is_same_v<T, Different> ? 'c'
        : std::is_same_v<T, QDate>     ? 'd'
                                       : 'n';
}

template <typename T> T fromNumber(qint64 number)
{
    if (number == nullNumber)
        return T();
    if constexpr (requires { typename T::value_type; })
        return fromNumber<typename T::value_type>(number);
    else if constexpr (std::is_same_v<T, Currency>)
        return Currency::fromRaw(number);
    else if constexpr (std::is_same_v<T, QDate>)
        return QDate::fromJulianDay(number);
    else if constexpr (std::is_same_v<T, Different>)
        return {int(number)};
    else
        return T(int(number)); // numbers and enums
}

/// Null is 0, false or a null date, and nothing of a `std::optional`.
template <typename... T> std::vector<std::tuple<T...>> fromNumbers(const std::vector<qint64> &numbers)
{
    std::vector<std::tuple<T...>> rows;
    rows.reserve(numbers.size() / sizeof...(T));
    for (auto row = numbers.begin(); row != numbers.end(); row += sizeof...(T))
        [&]<std::size_t... I>(std::index_sequence<I...>)
        {
            rows.emplace_back(fromNumber<T>(row[I])...);
        }
    (std::index_sequence_for<T...>());
    return rows;
}

template <typename... T>
std::vector<std::tuple<T...>> numberRows(Database &database, const QString &sql, const QList<QVariantList> &parts,
                                         NumberRows which = NumberRows::Single)
{
    constexpr char types[]{numberType<T>()..., 0};
    return fromNumbers<T...>(numbersIn(database, sql, types, parts, which));
}
