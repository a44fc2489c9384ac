#include "engine/wholerow.h"

#include "engine/database_p.h"
#include <QRegularExpression>

namespace {

enum Kind { Short, Long, Uses };

Kind kindOf(const ColumnDef &column)
{
    const bool isLong =
        column.type == FieldType::Graphic || column.type == FieldType::Blob || column.type == FieldType::Bytes;
    return column.name == QLatin1String("@UC") ? Uses : isLong ? Long : Short;
}

} // namespace

WholeRows::Part WholeRows::partOf(Database &database, const PreparedStatement &statement)
{
    static const QRegularExpression oneRow(
        QStringLiteral("^SELECT .* FROM ((\\w+)\\.\"(\\w+)\") WHERE \"([^\"]+)\"=\\?1?$"));
    if (!statement.sql.endsWith(u'?') && !statement.sql.endsWith(u'1'))
        return {};
    const auto match = oneRow.match(statement.sql);
    const QLatin1String from(" FROM ");
    if (statement.sql.indexOf(from) + from.size() != match.capturedStart(1)) // a column may be a SELECT itself
        return {};
    const TableDef *table = Catalogue::instance().find(match.captured(3));
    if (!table || table->key != match.captured(4))
        return {};
    QList<ColumnDef> &columns = m_columns[match.captured(1)];
    if (columns.isEmpty())
        columns = columnsInFile(database, match.captured(2), table->name);

    const QList<PreparedStatement::Result> results = statement.results();
    const auto isWanted = [&](const ColumnDef &column) {
        return std::ranges::any_of(results, [&](const auto &one) { return one.column == column.name; });
    };
    bool wanted[]{true, false, false}; // by kind
    for (const ColumnDef &column : std::as_const(columns))
        if (isWanted(column))
            wanted[kindOf(column)] = true;
    QStringList names;
    for (const ColumnDef &column : std::as_const(columns))
        if (wanted[kindOf(column)])
            names.append(column.name);
    Part part;
    for (const PreparedStatement::Result &result : results) {
        const auto place = names.indexOf(result.column);
        if (place < 0) // it is reckoned
            return {};
        part.places.push_back(int(place));
    }
    for (QString &name : names)
        name = quotedName(name);
    part.sql = QStringLiteral("SELECT %1 FROM %2 WHERE %3=?1")
                   .arg(names.join(u','), match.captured(1), quotedName(table->key));
    return part.sql == statement.sql ? Part() : part;
}
