#include "engine/countedwrites.h"

#include "engine/catalogue.h"
#include "engine/sqltokens.h"
#include <sqlite3.h>

/// The columns that an INSERT fills, folded; none when it fills all.
static QStringList insertedColumns(const QString &sql)
{
    const std::vector<SqlToken> tokens = sqlTokens(sql);
    auto at = std::find_if(tokens.begin(), tokens.end(), [](const SqlToken &token) { return token.is("INTO"); });
    while (at != tokens.end() && !at->is("(")) {
        if (at->is("VALUES") || at->is("SELECT") || at->is("DEFAULT"))
            return {};
        ++at;
    }
    QStringList columns;
    for (; at != tokens.end() && !at->is(")"); ++at)
        columns.append(foldedName(at->text));
    return columns;
}

QString uncountedUse(int action, const QString &table, const QString &column, const QString &sql)
{
    const TableDef *definition = Catalogue::instance().find(table);
    if (!definition)
        return {};
    for (const ColumnDef &counted : definition->columns) {
        if (!counted.isCounted || (action == SQLITE_UPDATE && counted.name != column))
            continue;
        if (action == SQLITE_INSERT) {
            const QStringList filled = insertedColumns(sql);
            if (!filled.isEmpty() && !filled.contains(foldedName(counted.name)))
                continue;
        }
        return table + u'.' + counted.name;
    }
    return {};
}
