#pragma once

#include "base/polish.h"
#include "engine/catalogue.h"
#include <QSet>
#include <QVariant>
#include <algorithm>

class Database;

/// The one of these columns, indexes or lookups that is called so, in any case, Polish letters included; null when none
/// is.
template <typename Def> const Def *findNamed(const QList<Def> &all, const QString &name)
{
    const auto found = std::ranges::find_if(all, [&](const Def &one) { return samePolishText(one.name, name); });
    return found == all.end() ? nullptr : &*found;
}

/// The folder in which a table of `folder` finds the rows of `table`.
QString folderSeenFrom(Database &database, const QString &folder, const TableDef &table);

/// What a lookup shows: the column that it ends at, also through other lookups. Null when it ends at nothing.
const ColumnDef *lookupResult(const LookupDef &lookup);

/// The value behind a lookup whose key is `key`; null when there is no such row. A field that the table's owner
/// calculates is not found here; but a lookup may show several texts of a row in one line: "@IKsiega.Opis1; Opis2".
QVariant lookUp(Database &database, const QString &folder, const LookupDef &lookup, const QVariant &key);

/// The same for many rows by one query for each table on the way. Keys without a row are missing in the answer.
QHash<int, QVariant> lookUpAll(Database &database, const QString &folder, const LookupDef &lookup,
                               const QSet<int> &keys);

/// The value behind a lookup as SQL, for each text in its line. `key` is SQL, too. `onlyToCompare`: a key may stand for
/// its row, where that is cheaper and just as different from others.
QStringList lookedUpSql(Database &database, const QString &folder, const LookupDef &lookup, const QString &key,
                        bool onlyToCompare);
