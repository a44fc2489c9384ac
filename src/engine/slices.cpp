#include "engine/slices.h"

#include "engine/database_p.h"
#include "engine/values.h"
#include <QDate>

/// Each slice would answer the questions in a condition anew. Only lists of keys cost nothing, and what each row asks
/// for itself in the program's own tables.
static bool asksOthers(const Condition &where)
{
    return where.sql.count(QLatin1String("SELECT"))
        > where.sql.count(QLatin1String("SELECT value FROM json_each(?)")) + where.sql.count(QLatin1String(".lidvar_"));
}

bool Slices::arePossible(const Database &database, const Condition &where, int rows)
{
    constexpr int rowsWorthIt = 30'000; // else the others would hardly be awake in time
    return rows >= rowsWorthIt && !database.inTransaction() && database.d().store->readersAtOnce() > 1
        && !asksOthers(where);
}

void Slices::cut(const QString &column, qint64 first, qint64 last, int rows,
                 const std::function<QVariant(qint64 number)> &valueOf, Count most)
{
    constexpr int rowsInSlice = 8'000; // there may be far fewer rows than keys
    const int atMost = most == Many ? 64 : 16;
    const qint64 count = std::clamp<qint64>(rows / rowsInSlice, 1, std::min<qint64>(atMost, last - first + 1));
    const auto border = [&](qint64 slice) { return valueOf(first + (last - first + 1) * slice / count); };
    for (qint64 slice = 0; slice < count; ++slice)
        m_slices.push_back({QStringLiteral("%1>=? AND %1<?").arg(column), {border(slice), border(slice + 1)}});
}

static QVariant asKey(qint64 number)
{
    return number;
}

std::optional<Slices> Slices::byKey(Database &database, const QString &key, const KeyList &keys, const Condition &where,
                                    Count count)
{
    constexpr int cheaperThanOneByOne = 4; // times
    if (!arePossible(database, where, keys.size()))
        return {};
    const auto [first, last] = keys.span();
    if (last - first >= keys.size() * qint64(cheaperThanOneByOne))
        return {};
    Slices slices(database, where);
    slices.cut(key, first, last, keys.size(), asKey, count);
    return slices;
}

std::optional<Slices> Slices::ofAll(Database &database, const QString &table, const QString &key,
                                    const Condition &where)
{
    Slices slices(database, where);
    const auto greatest = database.value(QStringLiteral("SELECT max(%1) FROM %2").arg(key, table)).toLongLong();
    if (!arePossible(database, where, int(greatest)))
        return {};
    slices.cut(key, 1, greatest, int(greatest), asKey);
    return slices;
}

/// Dates as days. Nothing where the file has something else there.
static std::optional<qint64> numberOf(const QVariant &value, FieldType type)
{
    if (type == FieldType::Date) {
        const QDate date = QDate::fromString(value.toString(), Qt::ISODate);
        return date.isValid() ? std::optional(date.toJulianDay()) : std::nullopt;
    }
    const bool isWhole = value.typeId() == QMetaType::Int || value.typeId() == QMetaType::LongLong;
    return isWhole ? std::optional(value.toLongLong()) : std::nullopt;
}

std::optional<Slices> Slices::byColumn(Database &database, const QString &table, const ColumnDef &column,
                                       const Condition &known, const Condition &where, int rows)
{
    const bool isDate = column.type == FieldType::Date;
    if ((!isDate && !isIntegral(column.type)) || !arePossible(database, where, rows))
        return {};
    Slices slices(database, where);
    const QString name = quotedName(column.name);
    const auto end = [&](const Condition &among, const char *order) {
        Condition present{name + QStringLiteral(" IS NOT NULL"), {}};
        present += among;
        const QString sql = QStringLiteral("SELECT %1 FROM %2 WHERE ").arg(name, table) + present.sql
            + QStringLiteral(" ORDER BY %1 %2 LIMIT 1").arg(name, QLatin1String(order));
        return numberOf(database.value(sql, present.values), column.type);
    };
    const auto first = end(known, "ASC"), last = end(known, "DESC");
    const auto firstOfAll = end({}, "ASC"), lastOfAll = end({}, "DESC");
    if (!first || !last || !firstOfAll || !lastOfAll)
        return {};
    const double share = double(*last - *first + 1) / double(*lastOfAll - *firstOfAll + 1);
    const int matching = int(rows * share);
    if (!arePossible(database, where, matching))
        return {};
    slices.m_slices.push_back({name + QStringLiteral(" IS NULL"), {}});
    slices.cut(name, *first, *last, matching,
               [isDate](qint64 number) { return isDate ? QVariant(QDate::fromJulianDay(number)) : QVariant(number); });
    return slices;
}

void Slices::reverse()
{
    std::ranges::reverse(m_slices);
}

std::vector<QByteArray> Slices::read(const QString &select, const QString &end) const
{
    std::vector<ReadingPart> parts;
    for (const Condition &slice : m_slices) {
        Condition rows = slice;
        if (!m_where.isEmpty()) // put so that no index but the slices' serves it
            rows += {QStringLiteral("(%1) IS TRUE").arg(m_where.sql), m_where.values};
        parts.push_back({select + QStringLiteral(" WHERE ") + rows.sql + end, rows.values});
    }
    return m_database.d().store->readParts(parts);
}
