#pragma once

#include "base/currency.h"
#include "base/mapped.h"
#include "core/opendatabase.h"
#include "engine/statement.h"
#include <QDate>
#include <optional>
#include <tuple>
#include <vector>

template <typename T> inline constexpr bool isOptional = false;
template <typename T> inline constexpr bool isOptional<std::optional<T>> = true;

/// A column of the row on which a SELECT stands; null is 0, "", false or a null date, and nothing of a
/// `std::optional`.
template <typename T> T valueAs(Statement &row, int column)
{
    if constexpr (isOptional<T>)
        return row.value(column).isNull() ? T() : T(valueAs<typename T::value_type>(row, column));
    else if constexpr (std::is_same_v<T, Currency>)
        return row.value(column, FieldType::Currency).template value<Currency>();
    else if constexpr (std::is_same_v<T, QDate>)
        return row.value(column, FieldType::Date).toDate();
    else if constexpr (std::is_same_v<T, QDateTime>)
        return row.value(column, FieldType::DateTime).toDateTime();
    else if constexpr (std::is_same_v<T, QTime>)
        return row.value(column, FieldType::Time).toTime();
    else if constexpr (std::is_same_v<T, QString>)
        return row.value(column, FieldType::Text).toString();
    else if constexpr (std::is_same_v<T, bool>)
        return row.integer(column) != 0;
    else if constexpr (std::is_floating_point_v<T>)
        return row.value(column, FieldType::Float).toDouble();
    else if constexpr (std::is_same_v<T, QByteArray>)
        return row.value(column, FieldType::Blob).toByteArray();
    else
        return T(int(row.integer(column))); // numbers and enums
}

/// The rows of a SELECT, read to the end at once, with types and with names where they are read:
///
///     for (const auto &[day, column, net] : rowsOf<QDate, int, Currency>(sql, {from, to}))
template <typename... T>
std::vector<std::tuple<T...>> rowsOf(Database &from, const QString &sql, const QVariantList &values = {})
{
    Statement found(from, sql);
    found.bindAll(values);
    std::vector<std::tuple<T...>> rows;
    while (found.step())
        [&]<std::size_t... I>(std::index_sequence<I...>)
        {
            rows.emplace_back(valueAs<T>(found, int(I))...);
        }
    (std::index_sequence_for<T...>());
    return rows;
}

template <typename... T> std::vector<std::tuple<T...>> rowsOf(const QString &sql, const QVariantList &values = {})
{
    return rowsOf<T...>(database(), sql, values);
}

/// The first of them, or nothing.
template <typename... T> std::optional<std::tuple<T...>> rowOf(const QString &sql, const QVariantList &values = {})
{
    auto rows = rowsOf<T...>(sql, values);
    return rows.empty() ? std::nullopt : std::optional(std::move(rows.front()));
}

/// The values of a SELECT of one column.
template <typename T> QList<T> listOf(Database &from, const QString &sql, const QVariantList &values = {})
{
    return mapped(rowsOf<T>(from, sql, values), [](const std::tuple<T> &row) { return std::get<0>(row); });
}

template <typename T> QList<T> listOf(const QString &sql, const QVariantList &values = {})
{
    return listOf<T>(database(), sql, values);
}

/// Whether there is any row in a table, or among those that a condition behind its name leaves.
inline bool hasRows(Database &from, const QString &table, const QVariantList &values = {})
{
    return !from.value("SELECT 1 FROM " + table + " LIMIT 1", values).isNull();
}
inline bool hasRows(const QString &table, const QVariantList &values = {})
{
    return hasRows(database(), table, values);
}
