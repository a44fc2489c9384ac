#include "engine/freshkey.h"

#include "engine/connection.h"
#include <QRegularExpression>

void FreshKey::give(const QString &schema, const QString &table, qint64 key)
{
    m_schema = schema;
    m_table = table;
    m_key = key;
}

bool FreshKey::hasNoRows(const PreparedStatement &statement, const QVariantList &values) const
{
    if (m_key == 0 || values.isEmpty() || values[0].toLongLong() != m_key)
        return false;
    // Sums and counts answer a row also where there is nothing; another condition could let other rows in.
    static const QRegularExpression details(
        QStringLiteral("^SELECT [^(?]* FROM (\\w+)\\.\"(\\w+)\" WHERE \\(?\"([^\"]+)\"=\\?1?(?!\\d)"));
    const auto match = details.match(statement.sql);
    if (!match.hasMatch() || match.captured(1) != m_schema || statement.sql.contains(QLatin1String(" OR "))
        || statement.sql.contains(QLatin1String("UNION")))
        return false;
    const TableDef *table = Catalogue::instance().find(match.captured(2));
    const ColumnDef *column = table ? table->column(match.captured(3)) : nullptr;
    return column && column->refersTo == m_table;
}
