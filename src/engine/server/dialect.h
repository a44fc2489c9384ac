#pragma once

#include "engine/catalogue.h"
#include <QHash>

// Modules write SQL as SQLite knows it (README, "SQL that two engines understand"). What differs by rule on a
// PostgreSQL server is put into its words here, word by word: a text in quotes is never touched.

/// Where the names before the dots lead: "firm" to "firm_3".
using ServerSchemas = QHash<QString, QString>;

/// One statement in the server's words, with its parameters as $1, $2 …; also CREATE, ALTER and DROP. What only SQLite
/// knows stays as it is, and the server refuses it.
QString serverSql(const QString &sql, const ServerSchemas &schemas);

/// "numeric(19,4)": how the server keeps the values of such a column. Dates and times are texts there, too.
QString serverTypeOf(FieldType type);

/// The sequence that gives a table's keys, as SQL names it. It outlives the table: no key is given twice.
QString keySequence(const QString &serverSchema, const QString &table);
/// The first of so many new keys, all above those that rows have: some come with their own.
QString nextKeysSql(const QString &serverSchema, const QString &table, QStringView count);
