#include "engine/table_p.h"

#include "base/polish.h"
#include "engine/alikesets.h"
#include "engine/rowrules.h"
#include "engine/slices.h"
#include <QRegularExpression>
#include <cmath>
#include <cstring>

// Which rows a cursor shows, and their order.

const ColumnDef *Table::Private::column(const QString &name) const
{
    if (definition)
        return definition->column(name);
    const auto found = std::find_if(columns.begin(), columns.end(),
                                    [&](const ColumnDef &one) { return samePolishText(one.name, name.trimmed()); });
    return found == columns.end() ? nullptr : &*found;
}

/// The catalogue's columns, or those that the file declares.
QList<ColumnDef> Table::Private::readColumns() const
{
    if (definition)
        return definition->columns;
    if (inMemory())
        return columns;
    const QList<ColumnDef> found = columnsInFile(db, schema, name);
    if (found.isEmpty())
        throw tableMissing(folder + u'/' + name);
    return found;
}

IndexDef Table::Private::order() const
{
    IndexDef order;
    if (!orderFields.isEmpty())
        order.fields = orderFields;
    else if (const IndexDef *known = index(indexName))
        order = *known;
    return order;
}

const IndexDef *Table::Private::index(const QString &name) const
{
    if (name.isEmpty())
        return nullptr;
    if (const IndexDef *known = definition ? definition->index(name) : nullptr)
        return known;
    const auto added = std::find_if(addedIndexes.begin(), addedIndexes.end(),
                                    [&](const IndexDef &one) { return samePolishText(one.name, name.trimmed()); });
    return added == addedIndexes.end() ? nullptr : &*added;
}

QList<IndexDef> Table::Private::readAddedIndexes() const
{
    QList<IndexDef> found;
    for (const QVariantList &row :
         db.select(QStringLiteral("SELECT list.name, list.\"unique\", part.name, part.\"desc\", part.coll"
                                  " FROM pragma_index_list(?1, ?2) list, pragma_index_xinfo(list.name, ?2) part"
                                  " WHERE part.key AND list.origin='c' ORDER BY list.seq DESC, part.seqno"),
                   {name, schema})) {
        const QString indexName = row[0].toString().mid(name.size() + 1); // "KSIEGA.wg Nazwy"
        if (definition && definition->index(indexName))
            continue;
        if (found.isEmpty() || found.last().name != indexName)
            found.append(IndexDef{indexName, {}, row[1].toBool()});
        found.last().fields.append(row[2].toString());
        found.last().descending = row[3].toBool();
        found.last().caseInsensitive = row[4].toString() == QLatin1String("polish_names");
    }
    return found;
}

QString Table::Private::orderSql() const
{
    return QStringLiteral(" ORDER BY ") + (sortTerms(order()) << key).join(u',');
}

Condition Table::Private::condition() const
{
    Condition all;
    if (master) {
        Condition link{linked ? QString() : QStringLiteral("0"), {}};
        for (int i = 0; i < linkFields.size() && linked; ++i)
            link += {quotedName(linkFields[i]) + QStringLiteral("=?"), {linkValues[i]}};
        all += link;
    }
    all += range;
    if (filtered)
        all += filter;
    for (const auto &[name, layer] : layers)
        all += layer;
    return all;
}

/// Those of most of a table's rows are marked in a list by key, which takes a tenth of the time.
static void sortKeys(std::vector<int> &keys)
{
    const auto [least, greatest] = keys.empty() ? std::ranges::minmax_result<int>() : std::ranges::minmax(keys);
    if (least < 0 || keys.size() < size_t(greatest) / 50) {
        std::ranges::sort(keys);
        return;
    }
    std::vector<char> isThere(size_t(greatest) + 1);
    for (const int key : keys)
        isThere[size_t(key)] = 1;
    keys.clear();
    for (size_t key = 0; key < isThere.size(); ++key)
        if (isThere[key])
            keys.push_back(int(key));
}

static std::vector<int> keysOf(Database &db, const QString &sql, const QVariantList &values = {})
{
    std::vector<int> keys;
    if (Connection &line = db.d().connection; line.server) {
        Statement statement(db, sql);
        if (!statement.prepared().isAboutTables) {
            for (statement.bindAll(values); statement.step();)
                keys.push_back(int(statement.integer(0)));
            return keys;
        }
        const auto answer = line.ask(statement.prepared(), values); // a hundred thousand rows need no steps
        keys.reserve(answer->cells.size());
        for (const QVariant &key : answer->cells)
            keys.push_back(key.toInt());
        return keys;
    }
    Statement all(db, QStringLiteral("WITH \"rows\"(\"key\") AS (%1) SELECT listed(\"key\") FROM \"rows\"").arg(sql));
    all.bindAll(values).step();
    return joined<int>({all.value(0).toByteArray()});
}

/// Some lists stay empty until somebody asks for rows.
bool Table::Private::showsNothing() const
{
    return (master && !linked)
        || std::ranges::any_of(layers, [](const auto &layer) { return layer.second.sql == QLatin1String("0"); });
}

/// Reads the keys by several threads, sorted by these fields, or by the key where there are none. Nothing where one
/// thread is as quick, or where an index leads to few rows.
std::optional<std::vector<int>> Table::Private::keysBySlices(const Condition &where, const QStringList &sortedBy) const
{
    if (master || inMemory() || !definition || db.d().store->isServer())
        return {};
    const int rowsAtMost = extent.lastKeys.empty()
        ? db.value(QStringLiteral("SELECT max(%1) FROM %2").arg(key, table)).toInt()
        : extent.lastKeys.back();
    if (!Slices::arePossible(db, where, rowsAtMost))
        return {};
    const std::vector<Condition> parts = partsOf(where);
    if (std::ranges::any_of(parts, [](const Condition &part) { return part.sql == QLatin1String("FALSE"); }))
        return std::vector<int>();
    const auto &partial = rowRulesOf(name).indexed;
    for (const IndexDef &index : definition->indexes) {
        if (partial.contains(index.name) || index.fields.mid(0, sortedBy.size()) != sortedBy)
            continue;
        const auto isHeld = [&](const QString &field) { return field == keyName || index.fields.contains(field); };
        Condition known;
        bool isScan = true, isAsked = where.isEmpty() || !sortedBy.isEmpty();
        for (const Condition &part : parts) {
            const QStringList asked = columnsOf(part);
            isAsked = isAsked || asked.contains(index.fields.first());
            if (std::ranges::all_of(asked, isHeld))
                known += part;
            else
                isScan = isScan && std::ranges::none_of(definition->indexes, [&](const IndexDef &other) {
                             return asked.contains(other.fields.first()) || asked.contains(keyName);
                         });
        }
        if (!isScan || !isAsked)
            continue;
        auto slices = Slices::byColumn(db, table, *column(index.fields.first()), known, where, rowsAtMost);
        if (!slices)
            continue;
        if (!sortedBy.isEmpty() && order().descending)
            slices->reverse();
        std::vector<int> keys = joined<int>(slices->read(
            QStringLiteral("WITH \"rows\"(\"key\") AS (SELECT %1 FROM %2").arg(key, table),
            (sortedBy.isEmpty() ? QString() : orderSql()) + QStringLiteral(") SELECT listed(\"key\") FROM \"rows\"")));
        if (sortedBy.isEmpty())
            sortKeys(keys);
        return keys;
    }
    return {};
}

std::vector<int> Table::Private::readKeys() const
{
    if (showsNothing())
        return {};
    const Condition where = condition();
    if (auto keys = keysBySlices(where, order().fields))
        return *std::move(keys);
    const QString matching = QStringLiteral("SELECT %1 FROM %2").arg(key, table)
        + (where.isEmpty() ? QString() : QStringLiteral(" WHERE ") + where.sql);
    if (order().fields.isEmpty()) { // SQLite would read every row from the disk to have its key in order
        std::vector<int> keys = keysOf(db, matching, where.values);
        sortKeys(keys);
        return keys;
    }
    const QStringList sortedBy = order().fields + QStringList(keyName);
    const bool tellsOrder = std::ranges::all_of(columnsOf(where), [&](const QString &column) {
        return sortedBy.contains(column, Qt::CaseInsensitive); // as a period does in the order of its dates
    });
    if (tellsOrder || master || !range.isEmpty() || db.d().store->isServer())
        return keysOf(db, matching + orderSql(), where.values);
    // … or walk the order's index and look into the table for every single row.
    const ReadTogether together(db);
    const auto known = keysBySlices(where, {});
    return sortedKeys(known ? *known : keysOf(db, matching, where.values), orderSql());
}

/// For a table that shows all its rows in an order that an index has.
bool Table::Private::readFirst()
{
    constexpr int readAtOnce = 30'000;
    if (master || inMemory() || db.d().store->isServer() || extent.lastKeys.empty()
        || extent.lastKeys.back() < readAtOnce || !condition().isEmpty() || !orderFields.isEmpty())
        return false;
    const qint64 now = change();
    const QVariant first =
        db.value(QStringLiteral("SELECT %1 FROM %2").arg(key, table) + orderSql() + QStringLiteral(" LIMIT 1"));
    if (first.isNull())
        return false;
    const int count = db.value(QStringLiteral("SELECT count(*) FROM %1").arg(table)).toInt(); // without stepping
    placesDue = {{0, first.toInt()}};
    knownRows.assignSome(count, placesDue);
    isRestDue = true;
    seen = now;
    return true;
}

void Table::Private::noteDue(int place, int rowKey) const
{
    placesDue[place] = rowKey;
    knownRows.assignSome(knownRows.size(), placesDue);
}

int Table::Private::placeOf(int rowKey) const
{
    if (!isRestDue)
        return knownRows.placeOf(rowKey);
    if (const int known = knownRows.placeOf(rowKey); known >= 0)
        return known;
    const auto place = countedPlace(rowKey);
    if (!place)
        return rows().placeOf(rowKey);
    if (*place >= 0)
        noteDue(*place, rowKey);
    return *place;
}

/// The place of a row whose neighbours aren't known, by what the order's index has behind it. Nothing where reading all
/// keys is better: for a row of years ago, after some others, and when the table has changed since they were counted.
std::optional<int> Table::Private::countedPlace(int rowKey) const
{
    constexpr int rowsAtMost = 50'000, askedAtMost = 16;
    const IndexDef index = order();
    if (placesDue.size() >= askedAtMost || index.descending)
        return {};
    const ReadTogether together(db);
    const QString terms = (sortTerms(index) << key).join(u',');
    const QVariantList row =
        db.select(QStringLiteral("SELECT %1 FROM %2 WHERE %3=?").arg(terms, table, key), {rowKey}).value(0);
    if (std::ranges::any_of(row, &QVariant::isNull)) // comes before all others, and equals none
        return {};
    const int behind = row.isEmpty()
        ? 0
        : db.value(QStringLiteral("SELECT count(*) FROM (SELECT 1 FROM %1 WHERE (%2)>(%3) LIMIT %4)")
                       .arg(table, terms, QStringLiteral("?,").repeated(row.size()).chopped(1))
                       .arg(rowsAtMost),
                   row)
              .toInt();
    if (behind == rowsAtMost || change() != seen)
        return {};
    return row.isEmpty() ? -1 : knownRows.size() - 1 - behind;
}

/// Answers the place of a row that was just written.
int Table::Private::takeInDue(int newKey)
{
    const std::map<int, int> before = placesDue;
    knownRows.assignSome(knownRows.size() + 1, before);
    const auto place = countedPlace(newKey);
    if (!place || *place < 0) {
        seen = change();
        knownRows.assign(readKeys());
        isRestDue = false;
        return knownRows.placeOf(newKey);
    }
    placesDue = {{*place, newKey}};
    for (const auto &[known, rowKey] : before)
        placesDue[known + (known >= *place ? 1 : 0)] = rowKey;
    knownRows.assignSome(knownRows.size(), placesDue);
    return *place;
}

/// As far as somebody has asked for them. Who goes to the first row may not look at the others: a window that closes
/// takes its filter away.
void Table::Private::readAgain(bool fromFirst)
{
    if ((fromFirst || isRestDue) && readFirst())
        return;
    knownRows.assign(readKeys());
    isRestDue = false;
}

/// Those that are known and the one asked for keep their places until a refresh, whatever others have changed: somebody
/// may stand there.
void Table::Private::readRest(int asked) const
{
    const ReadTogether together(db);
    std::vector<int> keys = readKeys();
    const auto isInPlace = [&](const auto &known) {
        return known.first < int(keys.size()) && keys[size_t(known.first)] == known.second;
    };
    const int last = std::max(placesDue.rbegin()->first, std::min(asked, knownRows.size() - 1));
    if (int(keys.size()) != knownRows.size())
        seen = -1;
    if (last >= int(keys.size()) || !std::ranges::all_of(placesDue, isInPlace)) {
        for (const auto &[place, rowKey] : placesDue)
            std::erase(keys, rowKey);
        if (const int gone = last + 1 - int(keys.size() + placesDue.size()); gone > 0)
            keys.insert(keys.begin(), size_t(gone), 0);
        for (const auto &[place, rowKey] : placesDue)
            keys.insert(keys.begin() + place, rowKey);
        extent.arrangement = seen = -1;
    }
    knownRows.assign(std::move(keys));
    isRestDue = false;
}

/// A row has its key while it is typed, so others' new rows can come between those that are known. One that comes
/// before so many others counts as a change of the arrangement.
static constexpr size_t lastKeysKept = 100;

/// With all keys from that one on, or the last ones.
Table::Private::Extent Table::Private::readExtent(int fromKey) const
{
    if (master || showsNothing()) // its few rows are read anew as quickly
        return {};
    Extent now{db.d().changeOf(schema, Database::Private::arrangementOf(name)), {}};
    const QString select = QStringLiteral("SELECT %1 FROM %2 ").arg(key, table);
    now.lastKeys = fromKey > 0
        ? keysOf(db, select + QStringLiteral("WHERE %1>=? ORDER BY %1").arg(key), {fromKey})
        : keysOf(db, select + QStringLiteral("ORDER BY %1 DESC LIMIT ?").arg(key), {int(lastKeysKept)});
    std::ranges::sort(now.lastKeys);
    return now;
}

qint64 Table::Private::change() const
{
    if (inMemory())
        return 0;
    const QString uses = QStringLiteral("@UC");
    return db.d().changeOf(schema, name)
        + (cache.reads(uses) ? db.d().changeOf(schema, Database::Private::usesOf(name)) : 0);
}

bool Table::Private::isAmongLast(int newKey) const
{
    if (keyedAt >= 0 && keyedAt == db.d().changeOf(schema, name)) // nobody has added any since
        return true;
    if (db.d().isKnownAsLate(schema, name, newKey))
        return true;
    return db
        .value(QStringLiteral("SELECT 1 FROM %1 WHERE %2>?1 LIMIT 1 OFFSET ?2").arg(table, key),
               {newKey, int(lastKeysKept) - 1})
        .isNull();
}

QStringList Table::Private::columnsOf(const Condition &condition) const
{
    static const QRegularExpression quoted("\"([^\"]*)\"");
    static const QRegularExpression word("[a-z_@]+", QRegularExpression::CaseInsensitiveOption);
    static const QStringList known{"AND", "OR", "NOT", "IS", "NULL", "BETWEEN", "IN"};
    QString rest = condition.sql;
    QStringList columns;
    for (auto found = quoted.globalMatch(rest); found.hasNext();)
        columns.append(found.next().captured(1));
    rest.remove(quoted);
    for (auto found = word.globalMatch(rest); found.hasNext();)
        if (!known.contains(found.next().captured(0), Qt::CaseInsensitive))
            columns.append(QString());
    return columns;
}

/// Whether only columns that an index holds decide which rows are shown, and their order: others change unnoticed.
bool Table::Private::dependsOnIndexedColumns() const
{
    return definition && std::ranges::all_of(order().fields + columnsOf(condition()), [this](const QString &column) {
               return column == keyName || std::ranges::any_of(definition->indexes, [&](const IndexDef &index) {
                          return index.fields.contains(column);
                      });
           });
}

/// Others mostly add rows. Where that is all that happened, only these are read, not the whole table.
bool Table::Private::takeAddedRows()
{
    constexpr size_t atMost = 500;
    if (db.d().changeOf(schema, Database::Private::arrangementOf(name)) != extent.arrangement
        || !dependsOnIndexedColumns())
        return false;
    const bool allKnown = extent.lastKeys.size() < lastKeysKept;
    Extent now = readExtent(allKnown ? 1 : extent.lastKeys.front());
    std::vector<int> keys;
    std::ranges::set_difference(now.lastKeys, extent.lastKeys, std::back_inserter(keys));
    if (keys.size() > atMost)
        return false;
    std::erase_if(keys, [this](int one) { return rows().placeOf(one) >= 0; });
    if (db.d().store->isServer() && !keys.empty())
        takeInFromServer(keys, 0, rows().size(), condition());
    else
        for (const int one : keys)
            takeIn(one);
    if (now.lastKeys.size() > 2 * lastKeysKept)
        now.lastKeys.erase(now.lastKeys.begin(), now.lastKeys.end() - int(lastKeysKept));
    extent = std::move(now);
    return true;
}

std::vector<int> Table::Private::sortedKeys(const std::vector<int> &matching, const QString &order) const
{
    const int greatest = matching.empty() ? 0 : *std::max_element(matching.begin(), matching.end());
    if (matching.size() < 2)
        return matching;
    if (matching.size() < size_t(greatest) / 50) { // few rows: sort them
        return keysOf(db,
                      QStringLiteral("SELECT %1 FROM %2 WHERE %1 IN (SELECT value FROM json_each(?))").arg(key, table)
                          + order,
                      {jsonOf(matching)});
    }
    std::vector<bool> wanted(size_t(greatest) + 1); // many: pick them from all rows in order
    for (const int one : matching)
        wanted[size_t(one)] = true;
    std::vector<int> sorted = keysBySlices({}, this->order().fields).value_or(std::vector<int>());
    if (sorted.empty())
        sorted = keysOf(db, QStringLiteral("SELECT %1 FROM %2").arg(key, table) + order);
    std::erase_if(sorted, [&](int one) { return size_t(one) >= wanted.size() || !wanted[size_t(one)]; });
    return sorted;
}

/// Where a row belongs of which `isBehind` tells whether it comes behind the one at a place.
int Table::Private::placeBehind(const std::function<bool(int place)> &isBehind) const
{
    int from = 0;
    int to = rows().size();
    if (to > 0 && isBehind(to - 1)) // most new rows are the last ones
        return to;
    while (from < to) {
        const int middle = (from + to) / 2;
        if (isBehind(middle))
            from = middle + 1;
        else
            to = middle;
    }
    return from;
}

int Table::Private::placeInOrder(int rowKey) const
{
    const IndexDef index = order();
    if (index.fields.isEmpty())
        return placeBehind([&](int place) { return rowKey > rows().at(place); });
    QStringList names;
    for (const QString &field : index.fields)
        names.append(quotedName(field));
    names.append(key);
    const QString sql = QStringLiteral("SELECT %1 FROM %2 WHERE %3=?1").arg(names.join(u','), table, key);
    Statement own(db, sql);
    own.bind(1, qint64(rowKey)).step();
    Statement other(db, sql + QStringLiteral(" LIMIT 1")); // another text: a prepared statement runs once at a time

    return placeBehind([&](int place) {
        other.bind(1, qint64(rows().at(place)));
        if (!other.step())
            return true;
        int order = 0;
        for (int i = 0; i < names.size() && order == 0; ++i) {
            order = own.compare(i, other);
            if (index.descending && i < index.fields.size())
                order = -order;
        }
        other.reset();
        return order > 0;
    });
}

bool Table::Private::meetsConditions(int rowKey) const
{
    const Condition where = condition();
    return where.isEmpty()
        || !db.value(QStringLiteral("SELECT 1 FROM %1 WHERE (%2) AND %3=?").arg(table, where.sql, key),
                     where.values + QVariantList{rowKey})
                .isNull();
}

int Table::Private::takeIn(int rowKey, bool isShown)
{
    if (db.d().store->isServer() && !inMemory() && !order().fields.isEmpty()) {
        takeInFromServer({rowKey}, 0, rows().size(), isShown ? Condition() : condition());
        return rows().placeOf(rowKey);
    }
    if (!isShown && !meetsConditions(rowKey))
        return -1;
    const int place = placeInOrder(rowKey);
    rows().insert(place, rowKey);
    return place;
}

/// A server is asked about many rows at once, and sorts them itself: one question does for short lists, and two for
/// any. The new rows belong between these places.
void Table::Private::takeInFromServer(const std::vector<int> &added, int from, int to, const Condition &conditions)
{
    constexpr int askedAtOnce = 400, last = 30;
    const bool isWhole = from == 0 && to == rows().size(); // then it mostly belongs among the last ones
    const int size = to - from, step = size / (isWhole ? std::max(60, int(std::sqrt(size))) : askedAtOnce) + 1;
    std::vector<int> known;
    for (int place = to - 1; place >= from; place -= isWhole && to - place <= last ? 1 : step)
        known.push_back(rows().at(place));
    const auto isIn = [this](const std::vector<int> &keys) {
        return Condition{key + QStringLiteral(" IN (SELECT value FROM json_each(?))"), {jsonOf(keys)}};
    };
    std::vector<int> all = known;
    all.insert(all.end(), added.begin(), added.end());
    Condition wanted = isIn(all); // by itself, so that the server finds them by their keys
    if (!conditions.sql.isEmpty()) {
        const Condition others = isIn(known);
        wanted += {QStringLiteral("((%1) OR %2)").arg(conditions.sql, others.sql), conditions.values + others.values};
    }
    const std::vector<int> sorted = keysOf(
        db, QStringLiteral("SELECT %1 FROM %2 WHERE %3").arg(key, table, wanted.sql) + orderSql(), wanted.values);

    // From the last one on, so that places before stay as they are.
    std::vector<int> between;
    int behind = to;
    const auto settle = [&](int first) {
        if (between.empty())
            return;
        if (first < behind)
            takeInFromServer(between, first, behind, {});
        else
            for (const int one : between)
                rows().insert(behind, one);
        between.clear();
    };
    for (auto one = sorted.rbegin(); one != sorted.rend(); ++one) {
        if (std::ranges::find(added, *one) != added.end()) {
            between.push_back(*one);
            continue;
        }
        const int place = rows().placeOf(*one);
        settle(place + 1);
        behind = place;
    }
    settle(from);
}

qint64 Table::Private::ownWrites() const
{
    return schema == QLatin1String("temp") ? 0 : db.d().bySchema(schema).ownWrites.value(name);
}

// --- What the rows shown have in common

/// One that holds all that a condition asks for: it is far shorter than the table. It begins with a date, which cuts it
/// evenly; half of all entries can be one contractor's.
static const IndexDef *indexFor(const TableDef *table, const Condition &where)
{
    if (!table)
        return nullptr;
    static const QRegularExpression quoted("\"([^\"]*)\"");
    const auto isHeld = [&](const IndexDef &index) {
        if (table->column(index.fields.first())->type != FieldType::Date
            || rowRulesOf(table->name).indexed.contains(index.name))
            return false;
        for (auto asked = quoted.globalMatch(where.sql); asked.hasNext();)
            if (const QString name = asked.next().captured(1); name != table->key && !index.fields.contains(name))
                return false;
        return true;
    };
    const auto found = std::ranges::find_if(table->indexes, isHeld);
    return found == table->indexes.end() ? nullptr : &*found;
}

std::vector<int> Table::rowsWhere(const QString &condition, const QVariantList &values) const
{
    if (!active() || (m_t->master && !m_t->linked))
        return {};
    Condition where = m_t->condition();
    where += {condition, values};
    const IndexDef *index = indexFor(m_t->definition, where); // else all rows are asked, and those not shown drop out
    const auto slices = index ? Slices::byColumn(m_t->db, m_t->table, *m_t->column(index->fields.first()),
                                                 m_t->condition(), where, m_t->rows().span().second)
                              : Slices::byKey(m_t->db, m_t->key, m_t->rows(), {condition, values});
    std::vector<int> places = slices
        ? joined<int>(slices->read(QStringLiteral("SELECT listed(%1) FROM %2").arg(m_t->key, m_t->table)))
        : keysOf(m_t->db, QStringLiteral("SELECT %1 FROM %2 WHERE %3").arg(m_t->key, m_t->table, where.sql),
                 where.values);
    return m_t->placesOf(std::move(places));
}

/// In order. Many are found by walking through all rows once.
std::vector<int> Table::Private::placesOf(std::vector<int> keys) const
{
    constexpr size_t worthIt = 1'000;
    const int greatest = keys.empty() ? 0 : *std::max_element(keys.begin(), keys.end());
    std::vector<int> places;
    if (keys.size() > worthIt && keys.size() > size_t(greatest) / 50) {
        std::vector<bool> wanted(size_t(greatest) + 1);
        for (const int key : keys)
            wanted[size_t(key)] = true;
        rows().copy(0, rows().size(), keys);
        for (size_t place = 0; place < keys.size(); ++place)
            if (size_t(keys[place]) < wanted.size() && wanted[size_t(keys[place])])
                places.push_back(int(place));
        return places;
    }
    for (const int key : keys)
        if (const int place = rows().placeOf(key); place >= 0)
            places.push_back(place);
    sortKeys(places);
    return places;
}

/// As `exact_sums` answers them. Its first number tells whether there were preferred rows: then only these count.
static QList<Currency> sumsIn(const std::vector<QByteArray> &answers, qsizetype count)
{
    std::vector<qint64> sums(size_t(count) + 1);
    for (const QByteArray &bytes : answers) {
        std::vector<qint64> part(size_t(bytes.size()) / sizeof(qint64));
        std::memcpy(part.data(), bytes.constData(), part.size() * sizeof(qint64));
        if (part.empty() || part[0] < sums[0])
            continue;
        if (part[0] > sums[0])
            sums = std::move(part);
        else
            std::transform(part.begin() + 1, part.end(), sums.begin() + 1, sums.begin() + 1, std::plus());
    }
    QList<Currency> amounts;
    for (qsizetype i = 1; i <= count; ++i)
        amounts.append(Currency::fromRaw(sums[size_t(i)]));
    return amounts;
}

/// Amounts are fractions in the file: whole ten-thousandths add up without a rest.
static QString exactSumOf(const Field &number)
{
    return QStringLiteral("sum(CAST(round(%1*%2) AS INTEGER))").arg(quotedName(number.name())).arg(Currency::scale);
}

QList<Currency> Table::columnSums(const QList<const Field *> &numbers, const QString &preferred) const
{
    QList<Currency> sums(numbers.size());
    if (m_t->master && !m_t->linked)
        return sums;
    const Condition where = m_t->condition();
    const QString conditions = where.isEmpty() ? QString() : QStringLiteral(" WHERE ") + where.sql;
    const auto isCounted = [](const Field &number) {
        return number.type() == FieldType::Autoinc || number.name() == QLatin1String("Lp");
    };
    QStringList terms{preferred.isEmpty() ? QStringLiteral("0") : QStringLiteral("(%1)").arg(preferred)};
    if (!m_t->db.d().store->isServer()) {
        for (const Field *number : numbers)
            terms << (isCounted(*number) ? QStringLiteral("1") : quotedName(number->name()));
        const QString select = QStringLiteral("SELECT exact_sums(%1) FROM %2").arg(terms.join(u','), m_t->table);
        if (const auto slices = Slices::byKey(m_t->db, m_t->key, m_t->rows(), where))
            return sumsIn(slices->read(select), sums.size());
        const int lastKey = m_t->db.value(QStringLiteral("SELECT max(%1) FROM %2").arg(m_t->key, m_t->table)).toInt();
        const bool areMost = recordCount() > lastKey / 4; // an index would lead to each of them alone
        Statement statement(m_t->db, select + (areMost ? QStringLiteral(" NOT INDEXED") : QString()) + conditions);
        statement.bindAll(where.values).step();
        return sumsIn({statement.value(0).toByteArray()}, sums.size());
    }
    for (const Field *number : numbers)
        terms << (isCounted(*number) ? QStringLiteral("count(*)*%1").arg(Currency::scale) : exactSumOf(*number));
    Statement statement(
        m_t->db,
        QStringLiteral("SELECT %1 FROM %2%3 GROUP BY 1 ORDER BY 1").arg(terms.join(u','), m_t->table, conditions));
    statement.bindAll(where.values);
    while (statement.step()) // the preferred ones come last
        for (int i = 0; i < sums.size(); ++i)
            sums[i] = Currency::fromRaw(statement.integer(i + 1));
    return sums;
}

/// Of each set of rows that hold the same in these columns: the least key, how many they are, and what the numbers add
/// up to.
std::vector<qint64> Table::Private::alikeNumbers(const QStringList &columns, const QList<const Field *> &numbers,
                                                 const Condition &where) const
{
    const QString rows = QStringLiteral(" FROM ") + table;
    const QString conditions = where.isEmpty() ? QString() : QStringLiteral(" WHERE ") + where.sql;
    if (db.d().store->isServer()) {
        QStringList terms{QStringLiteral("min(%1)").arg(key), QStringLiteral("count(*)")};
        for (const Field *number : numbers)
            terms << exactSumOf(*number);
        std::vector<qint64> found;
        Statement sets(db,
                       QStringLiteral("SELECT ") + terms.join(u',') + rows + conditions + QStringLiteral(" GROUP BY ")
                           + columns.join(u','));
        for (sets.bindAll(where.values); sets.step();)
            for (int i = 0; i < terms.size(); ++i)
                found.push_back(sets.integer(i));
        return found;
    }
    const QByteArray types = QByteArray(columns.size(), 'v') + "kc" + QByteArray(numbers.size(), 'a');
    QStringList terms = columns + QStringList{key, key};
    for (const Field *number : numbers)
        terms << quotedName(number->name());
    const QString gather = QStringLiteral("SELECT alike('%1',%2)").arg(QLatin1String(types), terms.join(u',')) + rows;
    if (const auto slices = Slices::byKey(db, key, this->rows(), where, Slices::Few))
        return AlikeSets(types, slices->read(gather)).numbers();
    Statement all(db, gather + conditions);
    all.bindAll(where.values).step();
    return AlikeSets(types, {all.value(0).toByteArray()}).numbers();
}

std::vector<Table::AlikeRows> Table::alikeRows(const QStringList &columns, const QList<const Field *> &numbers,
                                               const Condition &among) const
{
    std::vector<AlikeRows> alike;
    if (recordCount() == 0)
        return alike;
    Condition where = m_t->condition();
    where += among;
    const std::vector<qint64> found = m_t->alikeNumbers(columns, numbers, where);
    for (auto set = found.begin(); set != found.end(); set += 2 + numbers.size()) {
        const int row = m_t->rows().placeOf(int(set[0]));
        if (row < 0) // it came after the list was read
            continue;
        AlikeRows &rows = alike.emplace_back(AlikeRows{row, int(set[1]), {}});
        for (qsizetype i = 0; i < numbers.size(); ++i)
            rows.sums << Currency::fromRaw(set[2 + i]);
    }
    std::ranges::sort(alike, {}, &AlikeRows::row);
    std::vector<int> first; // which the caller will want to see
    for (const AlikeRows &rows : alike)
        first.push_back(rows.row);
    m_t->cache.expect(std::move(first));
    return alike;
}
