#pragma once

#include "core/typedrows.h"

/// A value as `Database::select` answers it, in the type that `valueAs` gives.
template <typename T> T valueFrom(const QVariant &stored)
{
    if constexpr (isOptional<T>)
        return stored.isNull() ? T() : T(valueFrom<typename T::value_type>(stored));
    else if constexpr (std::is_same_v<T, Currency>)
        return Currency::nearest(stored.toDouble());
    else if constexpr (std::is_same_v<T, QDate>)
        return QDate::fromString(stored.toString(), Qt::ISODate);
    else if constexpr (std::is_same_v<T, QString>)
        return stored.toString();
    else {
        static_assert(std::is_integral_v<T> || std::is_enum_v<T>);
        return T(stored.toInt());
    }
}

/// The same as `rowsOf` for dictionaries and the firm's settings: they are asked once, until somebody changes them.
template <typename... T> std::vector<std::tuple<T...>> knownRowsOf(const QString &sql, const QVariantList &values = {})
{
    std::vector<std::tuple<T...>> rows;
    for (const QVariantList &row : database().select(sql, values))
        [&]<std::size_t... I>(std::index_sequence<I...>)
        {
            rows.emplace_back(valueFrom<T>(row[qsizetype(I)])...);
        }
    (std::index_sequence_for<T...>());
    return rows;
}
