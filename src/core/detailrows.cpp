#include "core/detailrows.h"

#include "base/mapped.h"
#include "core/opendatabase.h"
#include "engine/statement.h"
#include "engine/values.h"
#include <algorithm>
#include <map>
#include <span>

namespace {

/// As the table gives them back, so that they can be compared.
ColumnValues asStored(const TableDef &table, ColumnValues row)
{
    for (auto &[column, value] : row)
        if (const ColumnDef *definition = table.column(column))
            value = convertedValue(value, definition->type, definition->size, column);
    return row;
}

/// The details of `owner` by key, with the columns that `like` names.
std::map<int, ColumnValues> storedRows(const TableDef &table, const QString &ownerColumn, int owner,
                                       const ColumnValues &like)
{
    QStringList names{quotedName(table.key)};
    for (const auto &[column, value] : like)
        names << quotedName(column);
    Statement rows(database(),
                   "SELECT " + names.join(',') + " FROM " + sqlNameOf(table.name) + " WHERE " + quotedName(ownerColumn)
                       + "=?1");
    rows.bind(1, qint64(owner));
    std::map<int, ColumnValues> found;
    while (rows.step()) {
        ColumnValues row;
        for (int i = 0; i < like.size(); ++i)
            row.emplaceBack(like[i].first, rows.value(i + 1, table.column(like[i].first)->type));
        found.emplace(int(rows.integer(0)), row);
    }
    return found;
}

} // namespace

QList<Row> storedRows(const QString &table, const QString &condition, const QVariantList &values)
{
    QStringList names;
    QList<ColumnDef> columns;
    for (const ColumnDef &column : Catalogue::instance().find(table)->columns)
        if (column.type != FieldType::Blob && column.type != FieldType::Graphic) {
            columns << column;
            names << quotedName(column.name);
        }
    Statement found(database(), "SELECT " + names.join(',') + " FROM " + sqlNameOf(table) + " WHERE " + condition);
    found.bindAll(values);
    QList<Row> rows;
    while (found.step()) {
        Row &row = rows.emplace_back();
        for (int i = 0; i < columns.size(); ++i)
            row.set(columns[i].name, found.value(i, columns[i].type));
    }
    return rows;
}

QList<ColumnValues> storedValues(const QString &table, const QStringList &columns, const QString &column, int key)
{
    QList<ColumnValues> rows;
    for (const QVariantList &values :
         database().select("SELECT " + mapped(columns, quotedName).join(',') + " FROM " + sqlNameOf(table) + " WHERE "
                               + quotedName(column) + R"(=?1 ORDER BY "@I")",
                           {key})) {
        ColumnValues &row = rows.emplaceBack();
        for (qsizetype i = 0; i < columns.size(); ++i)
            row.emplaceBack(columns[i], values[i]);
    }
    return rows;
}

QStringList columnsOf(const QString &table)
{
    return mapped(Catalogue::instance().find(table)->columns, &ColumnDef::name);
}

bool namesDeletedRow(const QString &table, const QString &column, const QVariant &value)
{
    const QString master = Catalogue::instance().find(table)->column(column)->refersTo;
    return !master.isEmpty() && master != "USERS" && value.toInt() > 0
        && database().value("SELECT 1 FROM " + sqlNameOf(master) + R"( WHERE "@I"=?1)", {value}).isNull();
}

int insertRow(const QString &table, const ColumnValues &values)
{
    const auto own = std::ranges::find(values, "@I", &std::pair<QString, QVariant>::first);
    const int id = own == values.end() ? database().nextKey(database().folderOf(table), table) : own->second.toInt();
    QStringList names{quotedName("@I")};
    QStringList places{"?1"};
    QVariantList bound{id};
    for (const auto &[column, value] : values) {
        if (column == "@I")
            continue;
        bound << value;
        names << quotedName(column);
        places << "?" + QString::number(bound.size());
    }
    database().execLater(
        "INSERT INTO " + sqlNameOf(table) + "(" + names.join(',') + ") VALUES(" + places.join(',') + ")", bound);
    return id;
}

void insertRows(const QString &table, const QStringList &columns, const QList<QVariantList> &rows)
{
    constexpr qsizetype atOnce = 200;
    QStringList names = mapped(columns, quotedName);
    int key = 0;
    if (Catalogue::instance().find(table)->key == "@I" && !columns.contains("@I")) {
        names << quotedName("@I");
        key = database().nextKey(database().folderOf(table), table, std::max(int(rows.size()), 1));
    }
    const QString insert = "INSERT INTO " + sqlNameOf(table) + '(' + names.join(',') + ") VALUES";
    const QString marks = "(?" + QString(",?").repeated(names.size() - 1) + ')';
    for (qsizetype first = 0; first < rows.size(); first += atOnce) {
        const qsizetype count = std::min(atOnce, rows.size() - first);
        QVariantList values;
        values.reserve(count * names.size());
        for (const QVariantList &row : std::span(rows).subspan(std::size_t(first), std::size_t(count))) {
            values << row;
            if (key != 0)
                values << key++;
        }
        const QString sql = insert + marks + (',' + marks).repeated(count - 1);
        if (first + count < rows.size())
            database().execLater(sql, values);
        else
            database().exec(sql, values); // it also tells what was wrong before
    }
}

void updateRow(const QString &table, int id, const ColumnValues &values)
{
    if (values.isEmpty())
        return;
    QString sql = "UPDATE " + sqlNameOf(table) + " SET ";
    QVariantList bound;
    for (auto value = values.begin(); value != values.end(); ++value) {
        const auto isNamed = [&](const auto &later) { return later.first == value->first; };
        if (std::any_of(value + 1, values.end(), isNamed))
            continue; // the last value of a column holds
        sql += (bound.isEmpty() ? "" : ",") + quotedName(value->first) + "=?";
        bound << value->second;
    }
    database().execLater(sql + R"( WHERE "@I"=?)", bound << id);
}

void updateChanged(const QString &table, const Row &stored, const ColumnValues &values)
{
    ColumnValues changed;
    for (const auto &value : asStored(*Catalogue::instance().find(table), values)) {
        changed.removeIf([&](const auto &earlier) { return earlier.first == value.first; }); // the last one holds
        if (stored[value.first].value() != value.second)
            changed << value;
    }
    updateRow(table, stored["@I"].asInteger(), changed);
}

bool storeDetailRows(const QString &table, const QString &ownerColumn, int owner, const QList<ColumnValues> &rows)
{
    const TableDef &definition = *Catalogue::instance().find(table);
    Transaction together(database(), database().folderOf(table));
    auto stored = storedRows(definition, ownerColumn, owner, rows.value(0));
    QList<ColumnValues> missing;
    for (const ColumnValues &row : rows) {
        const ColumnValues wanted = asStored(definition, row);
        const auto same = std::ranges::find_if(stored, [&](const auto &one) { return one.second == wanted; });
        if (same == stored.end())
            missing << wanted;
        else
            stored.erase(same);
    }
    const bool changed = !missing.isEmpty() || !stored.empty();
    for (const ColumnValues &row : missing) {
        if (stored.empty()) {
            insertRow(table, row + ColumnValues{{ownerColumn, owner}});
            continue;
        }
        updateRow(table, stored.begin()->first, row);
        stored.erase(stored.begin());
    }
    for (const auto &[id, row] : stored)
        database().execLater("DELETE FROM " + sqlNameOf(table) + R"( WHERE "@I"=?1)", {id});
    together.commit();
    return changed;
}
