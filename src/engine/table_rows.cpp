#include "engine/table_p.h"

#include "base/mapped.h"
#include "engine/lookups.h"
#include "engine/rowrules.h"
#include <QRegularExpression>
#include <cmath>
#include <numeric>

// Which rows a cursor shows, and their order.

const ColumnDef *Table::Private::column(const QString &name) const
{
    if (definition)
        return definition->column(name);
    return findNamed(columns, name.trimmed());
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
    return findNamed(addedIndexes, name.trimmed());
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
    if (filtered)
        all += filter;
    for (const auto &[name, layer] : layers)
        all += layer;
    return all;
}

static std::vector<int> keysOf(Database &db, const QString &sql, const QVariantList &values = {})
{
    std::vector<int> keys;
    Statement statement(db, sql);
    if (Connection &line = db.d().connection; line.server && statement.prepared().isAboutTables) {
        const auto answer = line.ask(statement.prepared(), values); // a hundred thousand rows need no steps
        keys.reserve(answer->cells.size());
        for (const QVariant &key : answer->cells)
            keys.push_back(key.toInt());
        return keys;
    }
    for (statement.bindAll(values); statement.step();)
        keys.push_back(int(statement.integer(0)));
    return keys;
}

/// Some lists stay empty until somebody asks for rows.
bool Table::Private::showsNothing() const
{
    return (master && !linked)
        || std::ranges::any_of(layers, [](const auto &layer) { return layer.second.sql == QLatin1String("0"); });
}

std::vector<int> Table::Private::readKeys() const
{
    if (showsNothing())
        return {};
    const Condition where = condition();
    const QString matching = QStringLiteral("SELECT %1 FROM %2").arg(key, table)
        + (where.isEmpty() ? QString() : QStringLiteral(" WHERE ") + where.sql);
    if (order().fields.isEmpty()) { // SQLite would read every row from the disk to have its key in order
        std::vector<int> keys = keysOf(db, matching, where.values);
        std::ranges::sort(keys);
        return keys;
    }
    const QStringList sortedBy = order().fields + QStringList(keyName);
    const bool tellsOrder = std::ranges::all_of(columnsOf(where), [&](const QString &column) {
        return sortedBy.contains(column, Qt::CaseInsensitive); // as a period does in the order of its dates
    });
    if (tellsOrder || master || db.d().store->isServer())
        return keysOf(db, matching + orderSql(), where.values);
    // … or walk the order's index and look into the table for every single row.
    const ReadTogether together(db);
    return sortedKeys(keysOf(db, matching, where.values), orderSql());
}

qint64 Table::Private::change() const
{
    if (inMemory())
        return 0;
    const QString uses = QStringLiteral("@UC");
    return db.d().changeOf(schema, name)
        + (cache.reads(uses) ? db.d().changeOf(schema, Database::Private::usesOf(name)) : 0);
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

std::vector<int> Table::Private::sortedKeys(const std::vector<int> &matching, const QString &order) const
{
    if (matching.size() < 2)
        return matching;
    const auto [least, greatest] = std::ranges::minmax(matching);
    if (least < 0 || matching.size() < size_t(greatest) / 50) { // few rows: sort them
        return keysOf(db,
                      QStringLiteral("SELECT %1 FROM %2 WHERE %1 IN (SELECT value FROM json_each(?))").arg(key, table)
                          + order,
                      {jsonOf(matching)});
    }
    std::vector<bool> wanted(size_t(greatest) + 1); // many: pick them from all rows in order
    for (const int one : matching)
        wanted[size_t(one)] = true;
    std::vector<int> sorted = keysOf(db, QStringLiteral("SELECT %1 FROM %2").arg(key, table) + order);
    std::erase_if(sorted, [&](int one) { return size_t(one) >= wanted.size() || !wanted[size_t(one)]; });
    return sorted;
}

/// Where a row belongs of which `isBehind` tells whether it comes behind the one at a place.
int Table::Private::placeBehind(const std::function<bool(int place)> &isBehind) const
{
    int from = 0;
    int to = rows.size();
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
        return placeBehind([&](int place) { return rowKey > rows.at(place); });
    QStringList names = mapped(index.fields, quotedName);
    names.append(key);
    const QString sql = QStringLiteral("SELECT %1 FROM %2 WHERE %3=?1").arg(names.join(u','), table, key);
    Statement own(db, sql);
    own.bind(1, qint64(rowKey)).step();
    Statement other(db, sql + QStringLiteral(" LIMIT 1")); // another text: a prepared statement runs once at a time

    return placeBehind([&](int place) {
        other.bind(1, qint64(rows.at(place)));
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
        takeInFromServer(rowKey, isShown ? Condition() : condition());
        return rows.placeOf(rowKey);
    }
    if (!isShown && !meetsConditions(rowKey))
        return -1;
    const int place = placeInOrder(rowKey);
    rows.insert(place, rowKey);
    return place;
}

/// A server sorts the rows itself: one question finds the place in a short list, and two in any. The first one asks
/// about some of the rows shown.
void Table::Private::takeInFromServer(int rowKey, const Condition &conditions)
{
    constexpr int last = 30; // a new row mostly belongs among them
    const int size = rows.size(), step = size / std::max(60, int(std::sqrt(size))) + 1;
    std::vector<int> places;
    for (int place = size - 1; place >= 0; place -= size - place <= last ? 1 : step)
        places.push_back(place);
    takeInAmong(places, rowKey, 0, size, conditions);
}

/// It belongs between `from` and `to`. Of the rows at `places` some or all may be gone.
void Table::Private::takeInAmong(const std::vector<int> &places, int rowKey, int from, int to,
                                 const Condition &conditions)
{
    std::vector<int> keys{rowKey};
    for (const int place : places)
        keys.push_back(rows.at(place));
    Condition wanted{key + QStringLiteral(" IN (SELECT value FROM json_each(?))"), {jsonOf(keys)}};
    if (!conditions.sql.isEmpty())
        wanted +=
            {QStringLiteral("((%1) OR %2<>?)").arg(conditions.sql, key), conditions.values + QVariantList{rowKey}};
    const std::vector<int> sorted = keysOf(
        db, QStringLiteral("SELECT %1 FROM %2 WHERE %3").arg(key, table, wanted.sql) + orderSql(), wanted.values);
    const auto own = std::ranges::find(sorted, rowKey);
    if (own == sorted.end()) // the conditions hide it
        return;
    const int first = own == sorted.begin() ? from : rows.placeOf(own[-1]) + 1;
    const int behind = own + 1 == sorted.end() ? to : rows.placeOf(own[1]);
    if (first >= behind || int(places.size()) == to - from) {
        rows.insert(behind, rowKey);
        return;
    }
    std::vector<int> closer(size_t(behind - first));
    std::iota(closer.begin(), closer.end(), first);
    takeInAmong(closer, rowKey, first, behind, {});
}

qint64 Table::Private::ownWrites() const
{
    return schema == QLatin1String("temp") ? 0 : db.d().bySchema(schema).ownWrites.value(name);
}

// --- What the rows shown have in common

std::vector<int> Table::rowsWhere(const QString &condition, const QVariantList &values) const
{
    if (!active() || (m_t->master && !m_t->linked))
        return {};
    Condition where = m_t->condition();
    where += {condition, values};
    return m_t->placesOf(keysOf(
        m_t->db, QStringLiteral("SELECT %1 FROM %2 WHERE %3").arg(m_t->key, m_t->table, where.sql), where.values));
}

/// In order. Many are found by walking through all rows once.
std::vector<int> Table::Private::placesOf(std::vector<int> keys) const
{
    constexpr size_t worthIt = 1'000;
    const auto [least, greatest] = keys.empty() ? std::ranges::minmax({0}) : std::ranges::minmax(keys);
    std::vector<int> places;
    if (keys.size() > worthIt && least >= 0 && keys.size() > size_t(greatest) / 50) {
        std::vector<bool> wanted(size_t(greatest) + 1);
        for (const int key : keys)
            wanted[size_t(key)] = true;
        rows.copy(0, rows.size(), keys);
        for (size_t place = 0; place < keys.size(); ++place)
            if (size_t(keys[place]) < wanted.size() && wanted[size_t(keys[place])])
                places.push_back(int(place));
        return places;
    }
    for (const int key : keys)
        if (const int place = rows.placeOf(key); place >= 0)
            places.push_back(place);
    std::ranges::sort(places);
    return places;
}

/// Amounts are fractions in the file: whole ten-thousandths add up without a rest. As a server's INTEGER they would end
/// at 214,748 zł.
static QString exactSumOf(const Field &number)
{
    return QStringLiteral("sum(CAST(round(%1*%2.0) AS BIGINT))").arg(quotedName(number.name())).arg(Currency::scale);
}

QList<Currency> Table::columnSums(const QList<const Field *> &numbers, const QString &preferred) const
{
    QList<Currency> sums(numbers.size());
    if (numbers.isEmpty() || (m_t->master && !m_t->linked))
        return sums;
    const auto answerTo = [&](const QString &select, const Condition &where) {
        const QString conditions = where.isEmpty() ? QString() : QStringLiteral(" WHERE ") + where.sql;
        return m_t->db.select(select + QStringLiteral(" FROM ") + m_t->table + conditions, where.values);
    };
    Condition where = m_t->condition(), preferredOnes = where;
    preferredOnes += {preferred, {}};
    if (!preferred.isEmpty() && answerTo(QStringLiteral("SELECT count(*)"), preferredOnes)[0][0].toInt() > 0)
        where = preferredOnes;
    QStringList terms;
    for (const Field *number : numbers) {
        const bool isCounted = number->type() == FieldType::Autoinc || number->name() == QLatin1String("Lp");
        terms << (isCounted ? QStringLiteral("count(*)*%1").arg(Currency::scale) : exactSumOf(*number));
    }
    const QVariantList answer = answerTo(QStringLiteral("SELECT ") + terms.join(u','), where)[0];
    std::ranges::transform(answer, sums.begin(), [](const QVariant &sum) {
        return sum.typeId() == QMetaType::Double ? Currency::fromDouble(sum.toDouble() / Currency::scale) // too large
                                                 : Currency::fromRaw(sum.toLongLong());
    });
    return sums;
}

std::vector<Table::AlikeRows> Table::alikeRows(const QStringList &columns, const QList<const Field *> &numbers,
                                               const Condition &among) const
{
    std::vector<AlikeRows> alike;
    if (recordCount() == 0)
        return alike;
    Condition where = m_t->condition();
    where += among;
    QStringList terms{QStringLiteral("min(%1)").arg(m_t->key), QStringLiteral("count(*)")};
    for (const Field *number : numbers)
        terms << exactSumOf(*number);
    Statement sets(m_t->db,
                   QStringLiteral("SELECT ") + terms.join(u',') + QStringLiteral(" FROM ") + m_t->table
                       + (where.isEmpty() ? QString() : QStringLiteral(" WHERE ") + where.sql)
                       + QStringLiteral(" GROUP BY ") + columns.join(u','));
    for (sets.bindAll(where.values); sets.step();) {
        const int row = m_t->rows.placeOf(int(sets.integer(0)));
        if (row < 0) // it came after the list was read
            continue;
        AlikeRows &rows = alike.emplace_back(AlikeRows{row, int(sets.integer(1)), {}});
        for (int i = 0; i < numbers.size(); ++i)
            rows.sums << Currency::fromRaw(sets.integer(2 + i));
    }
    std::ranges::sort(alike, {}, &AlikeRows::row);
    std::vector<int> first; // which the caller will want to see
    for (const AlikeRows &rows : alike)
        first.push_back(rows.row);
    m_t->cache.expect(std::move(first));
    return alike;
}
