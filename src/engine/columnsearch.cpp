#include "engine/columnsearch.h"

#include "base/formats.h"
#include "base/polish.h"
#include "engine/condition.h"
#include "engine/database_p.h"
#include "engine/lookups.h"
#include "engine/query.h"
#include "engine/slices.h"
#include "engine/table.h"
#include "engine/values.h"
#include <QRegularExpression>
#include <algorithm>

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

/// Whether the field's `lookup` names those of the same row that its text is put together of.
static bool namesParts(const Table &table, const Field &field)
{
    return field.kind() != Field::Kind::Lookup && !field.lookupDataset && field.lookup.from == table.tableName()
        && field.lookup.key == table.keyName();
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

// --- Rows that may show a text

namespace {

/// The condition that no row meets.
const QString nowhere = QStringLiteral("0");

/// A text that is searched in a stored or looked up field, as conditions on the values for which it may be shown. They
/// are nothing where that can't be said.
class SearchedText {
public:
    SearchedText(const Field &field, const QString &text, bool atStart);

    std::optional<Condition> inValue(const QString &value, FieldType type) const; ///< `value` is SQL
    /// `lookup` of a table that lies in `folder`
    std::optional<Condition> inLookup(Database &database, const QString &folder, const TableDef &owner,
                                      const LookupDef &lookup) const;
    bool isIn(const QString &text) const { return PolishUpperCase(text).contains(m_word); }

private:
    std::optional<Condition> inOneOf(Database &database, const QString &folder, const TableDef &table,
                                     const QStringList &names) const;
    Condition inCodes(const QString &value) const;
    Condition isLike(const QString &text, QString word) const;

    const Field &m_field;
    bool m_atStart;
    QString m_word; ///< the longest one, in capitals: the blanks between words can be ends of lines
};

SearchedText::SearchedText(const Field &field, const QString &text, bool atStart) : m_field(field)
{
    QStringList words = text.split(QRegularExpression(QStringLiteral("\\s+")), Qt::SkipEmptyParts);
    m_atStart = atStart && !words.isEmpty() && text.startsWith(words.first());
    if (!m_atStart)
        std::ranges::stable_sort(words, std::greater(), &QString::size);
    m_word = PolishUpperCase(words.value(0));
}

Condition SearchedText::isLike(const QString &text, QString word) const
{
    static const QRegularExpression wildcard(QStringLiteral("([%_~])"));
    word.replace(wildcard, QStringLiteral("~\\1"));
    static const QRegularExpression foreign(QStringLiteral("[^\\x00-\\x7FĄĆĘŁŃÓŚŹŻ]"));
    word.replace(foreign, QStringLiteral("%")); // a server has other capitals for "ß" and "µ"
    return {text + QStringLiteral(" LIKE ? ESCAPE '~'"), {(m_atStart ? QString() : QStringLiteral("%")) + word + u'%'}};
}

/// Numbers without a text of their own are shown as they are.
Condition SearchedText::inCodes(const QString &value) const
{
    const QStringList &texts = m_field.codedValues;
    QStringList codes{QStringLiteral("-1")};
    for (int code = 0; code < texts.size(); ++code)
        if (PolishUpperCase(texts[code]).contains(m_word))
            codes << QString::number(code);
    Condition condition = isLike(QStringLiteral("CAST(%1 AS text)").arg(value), m_word);
    condition.sql.prepend(QStringLiteral("%1 IN (%2) OR %1 NOT BETWEEN 0 AND %3 AND ")
                              .arg(value, codes.join(u','), QString::number(texts.size() - 1)));
    return condition;
}

/// A date, or a date with its time, as their formats write them.
QString shownMoment(const QString &value, FieldType type)
{
    QString sql = u'\'' + formats().date + (type == FieldType::Date ? QString() : u' ' + formats().time) + u'\'';
    for (const auto &[part, place] :
         {std::pair{"yyyy", "1,4"}, {"MM", "6,2"}, {"dd", "9,2"}, {"HH", "12,2"}, {"mm", "15,2"}, {"ss", "18,2"}})
        sql.replace(QLatin1String(part), QStringLiteral("'||substr(?,%1)||'").arg(QLatin1String(place)));
    return sql.replace(u'?', value);
}

std::optional<Condition> SearchedText::inValue(const QString &value, FieldType type) const
{
    if (!m_field.codedValues.isEmpty())
        return inCodes(value);
    if (type == FieldType::Text || type == FieldType::Memo)
        return isLike(QStringLiteral("upper(%1)").arg(value), m_word);
    if (type == FieldType::Date || type == FieldType::DateTime)
        return isLike(shownMoment(value, type), m_word);
    if (isIntegral(type))
        return isLike(QStringLiteral("CAST(%1 AS text)").arg(value), m_word);
    if (type != FieldType::Currency)
        return {};
    QString number = m_word;
    if (m_field.kind() == Field::Kind::Lookup) // it shows "100,00"
        number.remove(QRegularExpression(QStringLiteral("\\D?0*$")));
    return isLike(QStringLiteral("CAST(trim_scale(%1) AS text)").arg(value),
                  number.replace(formats().decimalPoint, u'.'));
}

/// The rows that are looked up, where they are few: mostly there are none, and then no more has to be read. A server is
/// asked about all at once.
std::optional<std::vector<int>> keysOfFew(Database &database, const QString &table, const QString &key,
                                          const Condition &where)
{
    constexpr size_t few = 2'000;
    if (database.d().store->isServer())
        return {};
    const QString select = QStringLiteral("SELECT listed(%1) FROM %2").arg(key, table);
    std::vector<QByteArray> answers;
    if (const auto slices = Slices::ofAll(database, table, key, where)) {
        answers = slices->read(select);
    } else {
        Statement all(database, select + QStringLiteral(" WHERE ") + where.sql);
        all.bindAll(where.values).step();
        answers.push_back(all.value(0).toByteArray());
    }
    std::vector<int> keys = joined<int>(answers);
    return keys.size() > few ? std::nullopt : std::optional(std::move(keys));
}

const LookupDef *findLookup(const TableDef &table, const QString &name)
{
    const auto found =
        std::ranges::find_if(table.lookups, [&](const LookupDef &one) { return samePolishText(one.name, name); });
    return found == table.lookups.end() ? nullptr : &*found;
}

/// `keys` for the column of a table, which can be looked up itself.
std::optional<Condition> isAmong(Database &database, const QString &folder, const TableDef &table,
                                 const QString &column, const Condition &keys)
{
    if (table.column(column))
        return Condition{quotedName(column) + keys.sql, keys.values};
    const LookupDef *lookup = findLookup(table, column);
    const TableDef *from = lookup ? Catalogue::instance().find(lookup->from) : nullptr;
    const QString place = from ? folderSeenFrom(database, folder, *from) : QString();
    const auto there = place.isEmpty() ? std::nullopt : isAmong(database, place, *from, lookup->result, keys);
    if (!there)
        return {};
    return isAmong(database, folder, table, lookup->key,
                   {QStringLiteral(" IN (SELECT %1 FROM %2.%3 WHERE %4)")
                        .arg(quotedName(lookup->fromKey), database.schema(place), quotedName(from->name), there->sql),
                    there->values});
}

std::optional<Condition> SearchedText::inLookup(Database &database, const QString &folder, const TableDef &owner,
                                                const LookupDef &lookup) const
{
    const TableDef *from = Catalogue::instance().find(lookup.from);
    const QString place = from ? folderSeenFrom(database, folder, *from) : QString();
    const auto there = place.isEmpty() ? std::nullopt : inOneOf(database, place, *from, lookup.result.split(u';'));
    if (!there || there->sql == nowhere)
        return there;
    const QString key = quotedName(lookup.fromKey);
    const QString table = database.schema(place) + u'.' + quotedName(from->name);
    const bool isByKey = lookup.fromKey.compare(from->key, Qt::CaseInsensitive) == 0;
    const auto keys = isByKey ? keysOfFew(database, table, key, *there) : std::nullopt;
    if (keys && keys->empty())
        return Condition{nowhere, {}};
    return isAmong(database, folder, owner, lookup.key,
                   keys ? Condition{QStringLiteral(" IN (SELECT value FROM json_each(?))"), {jsonOf(*keys)}}
                        : Condition{QStringLiteral(" IN (SELECT %1 FROM %2 WHERE %3)").arg(key, table, there->sql),
                                    there->values});
}

/// One of several conditions holds, each of which can be nothing; then this is, too.
template <class Range, class Of> std::optional<Condition> anyOf(const Range &range, const Of &conditionOf)
{
    Condition any{nowhere, {}};
    for (const auto &each : range) {
        const std::optional<Condition> one = conditionOf(each);
        if (!one)
            return {};
        if (one->sql != nowhere)
            any = {any.sql == nowhere ? one->sql : any.sql + QLatin1String(" OR ") + one->sql,
                   any.values + one->values};
    }
    return any;
}

std::optional<Condition> SearchedText::inOneOf(Database &database, const QString &folder, const TableDef &table,
                                               const QStringList &names) const
{
    if (names.size() > 1 && m_atStart) // the first one may be empty
        return {};
    return anyOf(names, [&](const QString &name) -> std::optional<Condition> {
        if (const ColumnDef *column = table.column(name.trimmed()))
            return inValue(quotedName(column->name), column->type);
        const LookupDef *lookup = findLookup(table, name.trimmed());
        return lookup ? inLookup(database, folder, table, *lookup) : std::nullopt;
    });
}

std::optional<Condition> whereShown(const Table &table, const Field &field, const QString &text, bool atStart);

std::optional<Condition> whereReckoned(const Table &table, const Field &field, const QString &text)
{
    const LookupDef &from = field.lookup;
    if (namesParts(table, field))
        return anyOf(from.result.split(QStringLiteral("; ")),
                     [&](const QString &part) { return whereShown(table, table[part], text, false); });
    if (const Field *key = table.findField(from.key);
        key && from.fromKey == QLatin1String("@I")) // it tells of that row
        return Condition{QStringLiteral("coalesce(%1,0)<>0").arg(quotedName(key->name())), {}};
    if (!from.key.isEmpty() || from.result.isEmpty())
        return {};
    auto where = SearchedText(field, text, false).inValue(from.result, field.type());
    if (where)
        where->sql = u'(' + where->sql + QStringLiteral(") IS NOT FALSE");
    return where;
}

/// Of a text that only its owner knows: where rows hold the same behind it, one of them tells what all show.
std::optional<Condition> whereAlike(const Table &table, const Field &field, const SearchedText &searched)
{
    const auto behind = columnsBehind(table, field);
    if (!behind)
        return {};
    const QString select = QStringLiteral("SELECT %1 FROM %2.%3 WHERE %4=?")
                               .arg(behind->join(u','), table.database().schema(table.databaseName()),
                                    quotedName(table.tableName()), quotedName(table.keyName()));
    return anyOf(table.alikeRows(*behind, {}, {}), [&](const Table::AlikeRows &rows) -> std::optional<Condition> {
        const RowPeek peek(table, rows.row);
        if (!searched.isIn(field.displayText()))
            return Condition{nowhere, {}};
        Statement values(table.database(), select);
        values.bind(1, table.bookmark().key.first()).step();
        Condition same;
        for (int i = 0; i < behind->size(); ++i)
            same += {behind->at(i) + QStringLiteral(" IS ?"), {values.value(i)}};
        return same;
    });
}

std::optional<Condition> whereShown(const Table &table, const Field &field, const QString &text, bool atStart)
{
    if (field.kind() == Field::Kind::Calculated)
        return whereReckoned(table, field, text);
    const SearchedText searched(field, text, atStart);
    const bool isStored = field.kind() == Field::Kind::Data;
    const bool isAsShown = !isStored || !field.codedValues.isEmpty();
    if (isStored && isAsShown && field.onGetText)
        return whereAlike(table, field, searched);
    if (field.lookupDataset || (isAsShown && (field.onGetText || !field.displayFormat.isEmpty())))
        return {};
    return isStored ? searched.inValue(quotedName(field.name()), field.type())
                    : searched.inLookup(table.database(), table.databaseName(), *table.definition(), field.lookup);
}

std::optional<std::vector<int>> rowsShown(const Query &query, const Field &field, const SearchedText &searched)
{
    if (field.kind() == Field::Kind::Data) {
        const auto where = searched.inValue(quotedName(field.name()), field.type());
        return where ? query.rowsWhere(*where) : std::nullopt;
    }
    if (!query.keysWhere)
        return {};
    return query.rowsWith(
        query.keysWhere(field, [&](Currency value) { return searched.isIn(plainText(QVariant::fromValue(value))); }));
}

} // namespace

std::optional<std::vector<int>> rowsThatMayContain(const Dataset &rows, const Field &field, const QString &text,
                                                   bool atStart)
{
    if (rows.isEditing() || text.trimmed().isEmpty())
        return {};
    if (const auto *query = dynamic_cast<const Query *>(&rows))
        return rowsShown(*query, field, SearchedText(field, text, atStart));
    const auto *table = dynamic_cast<const Table *>(&rows);
    if (!table || !table->definition() || table->databaseName().isEmpty())
        return {};
    const auto where = whereShown(*table, field, text, atStart);
    if (!where)
        return {};
    return where->sql == nowhere ? std::vector<int>() : table->rowsWhere(where->sql, where->values);
}
