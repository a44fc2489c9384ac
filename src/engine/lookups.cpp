#include "engine/lookups.h"

#include "engine/database_p.h"

QString folderSeenFrom(Database &database, const QString &folder, const TableDef &table)
{
    const bool fromFirm = folder != database.installationFolder();
    if (!fromFirm && table.folder == Folder::Either) // a shared row names shared rows, whatever the firm has
        return folder;
    const QString current = database.folderOf(table.name);
    const bool inMemory = folder.isEmpty(); // such a row belongs to no firm, and sees the current one
    return fromFirm && !inMemory && current != database.installationFolder() ? folder : current;
}

/// A lookup for each text that this one shows; nothing when it shows one field.
static QList<LookupDef> partsOf(const LookupDef &lookup)
{
    QList<LookupDef> parts;
    if (lookup.result.contains(u';'))
        for (const QString &part : lookup.result.split(u';')) {
            parts.append(lookup);
            parts.last().result = part.trimmed();
        }
    return parts;
}

const ColumnDef *lookupResult(const LookupDef &lookup)
{
    if (const QList<LookupDef> parts = partsOf(lookup); !parts.isEmpty())
        return lookupResult(parts.first());
    const TableDef *from = Catalogue::instance().find(lookup.from);
    if (!from)
        return nullptr;
    if (const ColumnDef *column = from->column(lookup.result))
        return column;
    if (const LookupDef *next = findNamed(from->lookups, lookup.result))
        return lookupResult(*next);
    return findNamed(from->calculated, lookup.result);
}

QHash<int, QVariant> lookUpAll(Database &database, const QString &folder, const LookupDef &lookup,
                               const QSet<int> &keys)
{
    if (const QList<LookupDef> parts = partsOf(lookup); !parts.isEmpty()) {
        QHash<int, QVariant> lines;
        for (const LookupDef &part : parts)
            for (const auto &[key, text] : lookUpAll(database, folder, part, keys).asKeyValueRange())
                lines[key] = QString(lines[key].toString() + u' ' + text.toString()).simplified();
        return lines;
    }
    const TableDef *from = Catalogue::instance().find(lookup.from);
    const QString place = from ? folderSeenFrom(database, folder, *from) : QString();
    const LookupDef *next = from ? findNamed(from->lookups, lookup.result) : nullptr;
    const ColumnDef *column = from ? from->column(next ? next->key : lookup.result) : nullptr;
    if (place.isEmpty() || !column || keys.isEmpty())
        return {};
    const QString key = quotedName(lookup.fromKey);
    QHash<int, QVariant> found;
    {
        const bool isOne = keys.size() == 1; // of whose row others may have asked already
        Statement rows(
            database,
            QStringLiteral("SELECT %1,%2 FROM %3.%4 WHERE %1%5")
                .arg(key, quotedName(column->name), database.schema(place), quotedName(from->name),
                     isOne ? QStringLiteral("=?1") : QStringLiteral(" IN (SELECT value FROM json_each(?1))")));
        for (rows.bind(1, isOne ? QVariant(*keys.begin()) : QVariant(jsonOf(keys))); rows.step();)
            found.insert(int(rows.integer(0)), rows.value(1, column->type));
    }
    if (!next)
        return found;
    QSet<int> nextKeys;
    for (const QVariant &value : std::as_const(found))
        if (!value.isNull())
            nextKeys.insert(value.toInt());
    const QHash<int, QVariant> results = lookUpAll(database, place, *next, nextKeys);
    for (QVariant &value : found)
        value = value.isNull() ? QVariant() : results.value(value.toInt());
    return found;
}

QStringList lookedUpSql(Database &database, const QString &folder, const LookupDef &lookup, const QString &key,
                        bool onlyToCompare)
{
    QStringList all;
    if (const QList<LookupDef> parts = partsOf(lookup); !parts.isEmpty()) {
        for (const LookupDef &part : parts)
            all << lookedUpSql(database, folder, part, key, onlyToCompare);
        return all;
    }
    const TableDef *from = Catalogue::instance().find(lookup.from);
    const QString place = from ? folderSeenFrom(database, folder, *from) : QString();
    const LookupDef *next = from ? findNamed(from->lookups, lookup.result) : nullptr;
    const ColumnDef *column = from ? from->column(next ? next->key : lookup.result) : nullptr;
    if (place.isEmpty() || !column) // it shows nothing, or what its owner calculates
        return {onlyToCompare ? key : QStringLiteral("NULL")};
    constexpr int few = 5'000; // their keys tell them apart, and needn't lead to their rows
    const QString table = database.schema(place) + u'.' + quotedName(from->name);
    const auto areFew = [&] {
        return database.value(QStringLiteral("SELECT count(*) FROM (SELECT 1 FROM %1 LIMIT %2)").arg(table).arg(few))
                   .toInt()
            < few;
    };
    if (onlyToCompare && !next && areFew())
        return {key};
    const QString value = QStringLiteral("(SELECT l.%1 FROM %2 l WHERE l.%3=%4)")
                              .arg(quotedName(column->name), table, quotedName(lookup.fromKey), key);
    return next ? lookedUpSql(database, place, *next, value, onlyToCompare) : QStringList(value);
}

QVariant lookUp(Database &database, const QString &folder, const LookupDef &lookup, const QVariant &key)
{
    const TableDef *from = Catalogue::instance().find(lookup.from);
    if (!from || key.isNull())
        return {};
    if (!partsOf(lookup).isEmpty())
        return lookUpAll(database, folder, lookup, {key.toInt()}).value(key.toInt());
    const QString place = folderSeenFrom(database, folder, *from);
    if (place.isEmpty())
        return {};
    const LookupDef *next = findNamed(from->lookups, lookup.result);
    const ColumnDef *column = from->column(next ? next->key : lookup.result);
    if (!column)
        return {};
    Statement row(
        database,
        QStringLiteral("SELECT %1 FROM %2.%3 WHERE %4=?1")
            .arg(quotedName(column->name), database.schema(place), quotedName(from->name), quotedName(lookup.fromKey)));
    const QVariant value = row.bind(1, key).step() ? row.value(0, column->type) : QVariant();
    return next ? lookUp(database, place, *next, value) : value;
}
