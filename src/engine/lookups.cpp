#include "engine/lookups.h"

#include "base/polish.h"
#include "engine/database_p.h"

QString folderSeenFrom(Database &database, const QString &folder, const TableDef &table)
{
    const bool fromFirm = folder != database.installationFolder();
    if (!fromFirm && table.folder == Folder::Either) // a shared row names shared rows, whatever the firm has
        return folder;
    const QString current = database.folderOf(table.name);
    return fromFirm && current != database.installationFolder() ? folder : current;
}

static const LookupDef *lookupOf(const TableDef &table, const QString &name)
{
    const auto found = std::find_if(table.lookups.begin(), table.lookups.end(),
                                    [&](const LookupDef &one) { return samePolishText(one.name, name); });
    return found == table.lookups.end() ? nullptr : &*found;
}

const ColumnDef *lookupResult(const LookupDef &lookup)
{
    const TableDef *from = Catalogue::instance().find(lookup.from);
    if (!from)
        return nullptr;
    if (const ColumnDef *column = from->column(lookup.result))
        return column;
    if (const LookupDef *next = lookupOf(*from, lookup.result))
        return lookupResult(*next);
    const auto calculated = std::find_if(from->calculated.begin(), from->calculated.end(),
                                         [&](const ColumnDef &one) { return samePolishText(one.name, lookup.result); });
    return calculated == from->calculated.end() ? nullptr : &*calculated;
}

QVariant lookUp(Database &database, const QString &folder, const LookupDef &lookup, const QVariant &key)
{
    const TableDef *from = Catalogue::instance().find(lookup.from);
    if (!from || key.isNull())
        return {};
    const QString place = folderSeenFrom(database, folder, *from);
    if (place.isEmpty())
        return {};
    const LookupDef *next = lookupOf(*from, lookup.result);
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
