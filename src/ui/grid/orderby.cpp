#include "ui/grid/orderby.h"

#include "base/polish.h"
#include "core/messages.h"
#include "engine/query.h"
#include "engine/sqltokens.h"

/// The column as the statement writes it: `Suma` behind AS, else `A.'Nazwa'`; "" when it doesn't occur.
static QString columnIn(const QString &sql, const std::vector<SqlToken> &tokens, const QString &field)
{
    const auto textFrom = [&](size_t first, size_t last) {
        return sql.mid(tokens[first].begin, tokens[last].end - tokens[first].begin);
    };
    QString column;
    for (size_t i = 0; i < tokens.size(); ++i) {
        if (!tokens[i].isName() || !samePolishText(tokens[i].text, field))
            continue;
        if (i > 0 && tokens[i - 1].is("AS"))
            return textFrom(i, i);
        const bool qualified = i > 1 && tokens[i - 1].is(".") && tokens[i - 2].isName();
        if (column.isEmpty())
            column = textFrom(qualified ? i - 2 : i, i);
    }
    return column;
}

QString BuildOrderBy(const QString &sql, const QString &fields, bool descending)
{
    if (fields.isEmpty())
        return {};
    const std::vector<SqlToken> tokens = sqlTokens(sql);
    QStringList terms;
    for (const QString &field : fields.split(u';', Qt::SkipEmptyParts))
        if (const QString column = columnIn(sql, tokens, field); !column.isEmpty())
            terms.append(descending ? column + " DESC" : column);
    if (!terms.isEmpty())
        return " ORDER BY " + terms.join(u',');
    WarningMsg("Nie udało się posortować po tej kolumnie. Najprawdopodobniej dlatego, że w poleceniu SELECT użyto * "
               "zamiast wyliczenia poszczególnych pól");
    return {};
}

/// Where the statement's own ORDER BY begins, not that of a SELECT inside it; its end when there is none.
static int orderByPlace(const QString &sql)
{
    int depth = 0;
    const std::vector<SqlToken> tokens = sqlTokens(sql);
    for (size_t i = 0; i + 1 < tokens.size(); ++i) {
        depth += tokens[i].is("(") - tokens[i].is(")");
        if (depth == 0 && tokens[i].is("ORDER") && tokens[i + 1].is("BY"))
            return tokens[i].begin;
    }
    return int(sql.size());
}

void SortQueryBy(Query &query, const QString &fields, bool descending)
{
    if (fields.isEmpty())
        return;
    const QString sql = query.sql.join(u'\n');
    const QString unordered = sql.left(orderByPlace(sql)).trimmed();
    query.sql = (unordered + BuildOrderBy(unordered, fields, descending)).split(u'\n');
}
