#include "engine/freshkey.h"

#include "engine/connection.h"
#include <QRegularExpression>

void FreshKeys::give(const QString &schema, const QString &table, qint64 key)
{
    std::erase_if(m_rows, [&](const Row &row) { return row.schema == schema && row.table == table; });
    m_rows.push_back({schema, table, key, {}, {}});
}

void FreshKeys::noteWrite(const QString &schema, const QString &table)
{
    std::erase_if(m_rows, [&](const Row &row) { return row.schema == schema && row.table == table; });
    for (Row &row : m_rows)
        if (row.schema == schema)
            row.written.insert(table);
}

void FreshKeys::noteOwnDetails(const QString &schema, const QSet<QString> &tables)
{
    const auto belongsTo = [](const QString &table, const QString &owner) {
        const TableDef *definition = Catalogue::instance().find(table);
        return definition
            && std::ranges::find(definition->columns, owner, &ColumnDef::refersTo) != definition->columns.end();
    };
    for (Row &row : m_rows)
        if (row.schema == schema
            && std::ranges::all_of(tables, [&](const QString &table) { return belongsTo(table, row.table); }))
            row.own += tables;
}

QStringList FreshKeys::tables(const QString &schema) const
{
    QStringList names;
    for (const Row &row : m_rows)
        if (row.schema == schema)
            names.append(row.table);
    return names;
}

std::pair<QString, const FreshKeys::Row *> FreshKeys::read(const PreparedStatement &statement) const
{
    // Another condition or a SELECT in it could let other rows in.
    static const QRegularExpression details(
        QStringLiteral("^SELECT [^?]* FROM (\\w+)\\.\"(\\w+)\" WHERE \\(?\"([^\"]+)\"=\\?1?(?!\\d)"));
    const auto match = details.match(statement.sql);
    if (!match.hasMatch() || statement.sql.contains(QLatin1String(" OR ")) || statement.sql.count(u"SELECT") > 1)
        return {};
    const TableDef *table = Catalogue::instance().find(match.captured(2));
    const ColumnDef *column = table ? table->column(match.captured(3)) : nullptr;
    const auto row = std::ranges::find_if(m_rows, [&](const Row &one) {
        return column && one.schema == match.captured(1) && one.table == column->refersTo;
    });
    return {match.captured(2), row == m_rows.end() ? nullptr : &*row};
}

FreshKeys::Details FreshKeys::detailsIn(const PreparedStatement &statement, const QVariantList &values) const
{
    const qint64 key = values.isEmpty() ? 0 : values[0].toLongLong();
    if (key == 0 || std::ranges::find(m_rows, key, &Row::key) == m_rows.end())
        return Others;
    const auto [table, row] = read(statement);
    if (!row || row->key != key)
        return Others;
    // Sums and counts answer a row also where there is nothing.
    const bool isOfRows =
        !QStringView(statement.sql).left(statement.sql.indexOf(QLatin1String(" FROM "))).contains(u'(')
        || statement.sql.contains(QLatin1String(" GROUP BY "));
    return isOfRows && !row->written.contains(table) ? None : row->own.contains(table) ? Ours : Others;
}

qint64 FreshKeys::ownerIn(const PreparedStatement &statement) const
{
    const auto [table, row] = read(statement);
    return row && row->own.contains(table) ? row->key : 0;
}
