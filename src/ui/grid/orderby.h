#pragma once

#include <QString>

class Query;

/// The ORDER BY clause, with a leading blank, that sorts the rows of a SELECT by some of its columns: `fields` names
/// them, joined by ";". A column is written as the statement writes it, with its table's alias, or by the name that AS
/// gives it. "" when the statement names none of them; the user is told then.
QString BuildOrderBy(const QString &sql, const QString &fields, bool descending);

/// Puts that clause in place of the one that the query's SQL ends with. Without fields nothing happens.
void SortQueryBy(Query &query, const QString &fields, bool descending);
