#include "engine/columnsearch.h"

#include "base/polish.h"
#include "base/text.h"
#include "engine/condition.h"
#include "engine/database_p.h"
#include "engine/lookups.h"
#include "engine/query.h"
#include "engine/readtogether.h"
#include "engine/slices.h"
#include "engine/table.h"
#include "engine/values.h"
#include <QRegularExpression>
#include <algorithm>
#include <limits>
#include <sqlite3.h>

/// The stored column behind the field; null for one that has none.
static const Field *columnOf(const Table &table, const Field &field)
{
    if (field.kind() == Field::Kind::Data)
        return &field;
    if (field.kind() != Field::Kind::Lookup || field.lookupDataset)
        return nullptr;
    const Field *key = table.findField(field.lookup.key);
    return key && key->kind() == Field::Kind::Data && isIntegral(key->type()) ? key : nullptr;
}

namespace {

/// Keys between which all rows shown lie: those of one year stand close together.
struct KeySpan {
    int first = std::numeric_limits<int>::max(), last = 0;

    explicit KeySpan(const Table &table)
    {
        for (int row = 0; row < table.recordCount(); ++row) {
            const RowPeek peek(table, row);
            const int key = table.bookmark().key.first().toInt();
            first = std::min(first, key);
            last = std::max(last, key);
        }
    }
    int size() const { return last - first + 1; }
};

/// The different values of the columns behind the key. Many rows say the same: it is looked up and compared once.
struct SaidByRows {
    std::vector<QVariantList> values;

    /// Where the row's values stand, and whether they have to be put there.
    std::pair<int, bool> placeOf(const Statement &row, int columns)
    {
        m_bytes.resize(0);
        for (int column = 1; column <= columns; ++column)
            addValue(row.handle(), column);
        const auto known = m_places.constFind(m_bytes);
        if (known != m_places.constEnd())
            return {*known, false};
        m_places.insert(QByteArray(m_bytes.constData(), m_bytes.size()), int(values.size()));
        return {int(values.size()), true};
    }

private:
    void addValue(sqlite3_stmt *row, int column)
    {
        const int type = sqlite3_column_type(row, column);
        const auto add = [this](const auto &value) {
            m_bytes.append(reinterpret_cast<const char *>(&value), sizeof value);
        };
        add(type);
        if (type == SQLITE_INTEGER) {
            add(sqlite3_column_int64(row, column));
        } else if (type == SQLITE_FLOAT) {
            add(sqlite3_column_double(row, column));
        } else if (type != SQLITE_NULL) {
            const auto *text = static_cast<const char *>(sqlite3_column_blob(row, column));
            const int size = sqlite3_column_bytes(row, column);
            add(size);
            m_bytes.append(text, size);
        }
    }

    QByteArray m_bytes; ///< of the present row
    QHash<QByteArray, int> m_places;
};

/// Whether the field's `lookup` names those of the same row that its text is put together of.
bool namesParts(const Table &table, const Field &field)
{
    return field.kind() != Field::Kind::Lookup && !field.lookupDataset && field.lookup.from == table.tableName()
        && field.lookup.key == table.keyName();
}

/// These fields of a calculated text.
QStringList partsOf(const Table &table, const Field &field)
{
    const bool ofThisRow = field.kind() == Field::Kind::Calculated && namesParts(table, field);
    return ofThisRow ? field.lookup.result.split(QStringLiteral("; ")) : QStringList(field.name());
}

} // namespace

std::optional<QSet<int>> keysWhere(const Table &table, const Field &field,
                                   const std::function<bool(const QVariant &value)> &matches)
{
    constexpr int cheaperThanOneByOne = 4; // times
    if (table.isEditing() || table.databaseName().isEmpty() || table.recordCount() == 0)
        return {};
    QList<const Field *> parts, stored;
    QStringList columns{quotedName(table.keyName())};
    for (const QString &name : partsOf(table, field)) {
        parts << table.findField(name);
        stored << (parts.last() ? columnOf(table, *parts.last()) : nullptr);
        if (!stored.last())
            return {};
        columns << quotedName(stored.last()->name());
    }
    const KeySpan keys(table);
    if (table.recordCount() < keys.size() / cheaperThanOneByOne)
        return {};

    Database &database = table.database();
    const ReadTogether together(database);
    SaidByRows said;
    std::vector<std::pair<int, int>> rows; // key, and the place of what it says
    std::vector<QSet<int>> lookedUp(size_t(parts.size()));
    {
        Statement read(database,
                       QStringLiteral("SELECT %1 FROM %2.%3 WHERE %4 BETWEEN ?1 AND ?2")
                           .arg(columns.join(u','), database.schema(table.databaseName()),
                                quotedName(table.tableName()), columns.first()));
        for (read.bindAll({keys.first, keys.last}); read.step();) {
            const auto [place, isNew] = said.placeOf(read, int(parts.size()));
            rows.emplace_back(int(read.integer(0)), place);
            if (!isNew)
                continue;
            QVariantList values;
            for (int i = 0; i < parts.size(); ++i) {
                values << read.value(i + 1, stored[i]->type());
                if (stored[i] != parts[i])
                    lookedUp[size_t(i)] << values.last().toInt();
            }
            said.values.push_back(std::move(values));
        }
    }
    std::vector<QHash<int, QVariant>> texts(lookedUp.size());
    for (int i = 0; i < parts.size(); ++i)
        if (stored[i] != parts[i])
            texts[size_t(i)] = lookUpAll(database, table.databaseName(), parts[i]->lookup, lookedUp[size_t(i)]);

    std::vector<bool> isMatching;
    for (QVariantList &values : said.values) {
        for (int i = 0; i < parts.size(); ++i)
            if (stored[i] != parts[i])
                values[i] = texts[size_t(i)].value(values[i].toInt());
        if (parts.size() > 1) {
            QString text;
            for (const QVariant &value : std::as_const(values))
                text += plainText(value) + u' ';
            values[0] = EncodeLineBreaks(text, QStringLiteral(" ")).trimmed().left(field.size());
        }
        isMatching.push_back(matches(values.first()));
    }
    QSet<int> found;
    for (const auto &[key, place] : rows)
        if (isMatching[size_t(place)])
            found.insert(key);
    return found;
}

static QString columnSql(const Table &table, const Field &column)
{
    return quotedName(table.tableName()) + u'.' + quotedName(column.name());
}

QString storedValueSql(const Table &table, const Field &field)
{
    const Field *stored = columnOf(table, field);
    if (!stored || stored == &field)
        return stored ? columnSql(table, field) : QString();
    return lookedUpSql(table.database(), table.databaseName(), field.lookup, columnSql(table, *stored), false).first();
}

std::optional<QStringList> columnsBehind(const Table &table, const Field &field)
{
    const bool isJoined = namesParts(table, field);
    if (!isJoined && field.onGetText)
        return {};
    QStringList columns;
    const QStringList names = isJoined ? field.lookup.result.split(QStringLiteral("; ")) : QStringList(field.name());
    for (const QString &name : names) {
        const Field *part = table.findField(name);
        const Field *stored = part ? columnOf(table, *part) : nullptr;
        if (!stored)
            return {};
        const QString column = columnSql(table, *stored);
        if (part == stored)
            columns << column;
        else
            columns << lookedUpSql(table.database(), table.databaseName(), part->lookup, column, true);
    }
    return columns;
}

// --- Texts, sorted out by SQL

namespace {

/// The condition that no row meets.
const QString nowhere = QStringLiteral("0");

class TextCondition {
public:
    TextCondition(Database &database, QString pattern) : m_database(database), m_pattern(std::move(pattern)) { }

    /// One of the fields in a row of this table matches. Nothing where that can't be said.
    std::optional<Condition> of(const QString &folder, const TableDef &table, const QStringList &fields) const
    {
        if (fields.size() > 1 && !m_pattern.startsWith(u'%')) // the first one may be empty
            return {};
        QStringList alternatives;
        QVariantList values;
        for (const QString &name : fields) {
            const auto condition = ofField(folder, table, name.trimmed());
            if (!condition)
                return {};
            if (condition->sql == nowhere)
                continue;
            alternatives << condition->sql;
            values << condition->values;
        }
        return alternatives.isEmpty() ? Condition{nowhere, {}}
                                      : Condition{alternatives.join(QLatin1String(" OR ")), values};
    }

    std::optional<Condition> ofLookup(const QString &folder, const LookupDef &lookup) const
    {
        const TableDef *from = Catalogue::instance().find(lookup.from);
        const QString place = from ? folderSeenFrom(m_database, folder, *from) : QString();
        const auto there = place.isEmpty() ? std::nullopt : of(place, *from, lookup.result.split(u';'));
        if (!there || there->sql == nowhere)
            return there;
        const QString key = quotedName(lookup.fromKey);
        const QString table = m_database.schema(place) + u'.' + quotedName(from->name);
        const bool isByKey = lookup.fromKey.compare(from->key, Qt::CaseInsensitive) == 0;
        if (const auto keys = isByKey ? keysThere(table, key, *there) : std::nullopt; keys && keys->empty())
            return Condition{nowhere, {}};
        else if (keys)
            return Condition{quotedName(lookup.key) + QStringLiteral(" IN (SELECT value FROM json_each(?))"),
                             {jsonOf(*keys)}};
        return Condition{
            QStringLiteral("%1 IN (SELECT %2 FROM %3 WHERE %4)").arg(quotedName(lookup.key), key, table, there->sql),
            there->values};
    }

private:
    /// The rows that are looked up, where they are few: mostly there are none, and then no more has to be read. A
    /// server is asked about all at once.
    std::optional<std::vector<int>> keysThere(const QString &table, const QString &key, const Condition &where) const
    {
        constexpr size_t few = 2'000;
        if (m_database.d().store->isServer())
            return {};
        const QString select = QStringLiteral("SELECT listed(%1) FROM %2").arg(key, table);
        std::vector<QByteArray> answers;
        if (const auto slices = Slices::ofAll(m_database, table, key, where)) {
            answers = slices->read(select);
        } else {
            Statement all(m_database, select + QStringLiteral(" WHERE ") + where.sql);
            all.bindAll(where.values).step();
            answers.push_back(all.value(0).toByteArray());
        }
        std::vector<int> keys = joined<int>(answers);
        return keys.size() > few ? std::nullopt : std::optional(std::move(keys));
    }

    std::optional<Condition> ofField(const QString &folder, const TableDef &table, const QString &name) const
    {
        if (const ColumnDef *column = table.column(name)) {
            if (column->type != FieldType::Text && column->type != FieldType::Memo)
                return {};
            return Condition{QStringLiteral("upper(%1) LIKE ? ESCAPE '~'").arg(quotedName(column->name)), {m_pattern}};
        }
        const auto lookup =
            std::ranges::find_if(table.lookups, [&](const LookupDef &one) { return samePolishText(one.name, name); });
        return lookup == table.lookups.end() ? std::nullopt : ofLookup(folder, *lookup);
    }

    Database &m_database;
    QString m_pattern;
};

/// For LIKE: the longest word of the text, since the blanks between words can be ends of lines.
QString patternOf(const QString &text, bool atStart)
{
    QString word;
    const QStringList words = text.split(QRegularExpression(QStringLiteral("\\s+")), Qt::SkipEmptyParts);
    for (const QString &one : words)
        if (one.size() > word.size())
            word = one;
    if (word.isEmpty())
        return {};
    atStart = atStart && text.startsWith(words.first());
    word = PolishUpperCase(atStart ? words.first() : word);
    word.replace(QRegularExpression(QStringLiteral("([%_~])")), QStringLiteral("~\\1"));
    return (atStart ? QString() : QStringLiteral("%")) + word + u'%';
}

} // namespace

std::optional<std::vector<int>> rowsThatMayContain(const Dataset &rows, const Field &field, const QString &text,
                                                   bool atStart)
{
    const bool isStored = field.kind() == Field::Kind::Data, isLookup = field.kind() == Field::Kind::Lookup;
    const QString pattern = patternOf(text, atStart && (isStored || isLookup) && field.type() == FieldType::Text);
    if (pattern.isEmpty() || rows.isEditing() || field.lookupDataset)
        return {};
    if (const auto *query = dynamic_cast<const Query *>(&rows);
        query && !query->rowKey.isEmpty() && isStored && isTextual(field.type()))
        return query->rowsLike(field.name(), pattern);
    const auto *table = dynamic_cast<const Table *>(&rows);
    if (!table || !table->definition() || table->databaseName().isEmpty())
        return {};
    const TextCondition condition(table->database(), pattern);
    const auto found = isLookup ? condition.ofLookup(table->databaseName(), field.lookup)
                                : condition.of(table->databaseName(), *table->definition(), partsOf(*table, field));
    if (!found)
        return {};
    if (found->sql == nowhere)
        return std::vector<int>();
    return table->rowsWhere(found->sql, found->values);
}
