/*
 * Finds the rows that may show a typed text by asking the database rather than by making the text
 * of each row. `rowsThatMayContain` sends a query to `rowsShown` and a table to `whereShown`,
 * which chooses by the kind of field: stored values are compared in SQL, lookups through the table
 * they name, calculated fields by their SQL or their parts. Conditions may let in too many rows.
 * An empty optional means that nothing can be said and is passed up through every step, while
 * `nowhere` means that no row can match.
 */
#include "engine/columnsearch.h"

#include "base/formats.h"
#include "base/polish.h"
#include "engine/condition.h"
#include "engine/database_p.h"
#include "engine/lookups.h"
#include "engine/query.h"
#include "engine/table.h"
#include "engine/values.h"
#include <QRegularExpression>
#include <algorithm>
#include <array>
#include <ranges>

/// The stored column behind the field; null for one that has none.
static const Field *columnOf(const Table &table, const Field &field)
{
    if (field.kind() == Field::Kind::Data)
        return &field;
    if (field.kind() != Field::Kind::Lookup || field.lookupDataset)
        return nullptr;
    // A lookup can be followed from here only when its key is a whole number stored in the same
    // table. A key that is a lookup itself gives null.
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
    // For a lookup `columnOf` gives its key, so a result other than the field itself means that
    // the value has to be fetched through that key.
    const Field *stored = columnOf(table, field);
    if (!stored || stored == &field)
        return stored ? columnSql(table, field) : QString();
    return lookedUpSql(table.database(), table.databaseName(), field.lookup, columnSql(table, *stored), false).first();
}

std::optional<QStringList> columnsBehind(const Table &table, const Field &field)
{
    const bool isJoined = namesParts(table, field);
    // A text that the owner makes could come from anything, unless the lookup names its parts.
    if (!isJoined && field.onGetText)
        return {};
    QStringList columns;
    const QStringList names = isJoined ? field.lookup.result.split(QStringLiteral("; ")) : QStringList(field.name());
    for (const QString &name : names) {
        const Field *part = table.findField(name);
        const Field *stored = part ? columnOf(table, *part) : nullptr;
        // One part without a column spoils the whole answer: `whereAlike` takes rows with equal
        // columns for rows that show the same, so the list has to be complete.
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

/// One of several conditions holds, each of which can be nothing; then this is, too.
template <class Range, class Of> std::optional<Condition> anyOf(const Range &range, const Of &conditionOf)
{
    Condition any{nowhere, {}};
    for (const auto &each : range) {
        const std::optional<Condition> one = conditionOf(each);
        if (!one)
            return {};
        // `nowhere` is left out, so that the result is still exactly `nowhere` when no condition
        // remains; callers compare it. The values follow in the order of their question marks.
        if (one->sql != nowhere)
            any = {any.sql == nowhere ? one->sql : any.sql + QLatin1String(" OR ") + one->sql,
                   any.values + one->values};
    }
    return any;
}

struct TypedText {
    QString text;
    TextPart part = TextPart::Fragment;
    bool isInLine = false; ///< the field shows several texts in one line, and one of them is asked for it
};

QStringList wordsOf(const QString &text)
{
    static const QRegularExpression blanks(QStringLiteral("\\s+")); // also ends of lines
    return text.split(blanks, Qt::SkipEmptyParts);
}

/// A text that is searched in a stored or looked up field, as conditions on the values for which it may be shown. They
/// are nothing where that can't be said.
class SearchedText {
public:
    SearchedText(const Field &field, const TypedText &typed)
        : m_field(field), m_typed(typed), m_text(PolishUpperCase(typed.text))
    {
    }

    std::optional<Condition> inValue(const QString &value, FieldType type) const; ///< `value` is SQL
    /// `lookup` of a table that lies in `folder`
    std::optional<Condition> inLookup(Database &database, const QString &folder, const TableDef &owner,
                                      const LookupDef &lookup) const;
    Condition inDays(const QString &date, QDate last) const; ///< from that date to the last one
    bool isIn(const QString &shown) const;

private:
    std::optional<Condition> inOneOf(Database &database, const QString &folder, const TableDef &table,
                                     const QStringList &names) const;
    std::optional<Condition> inLine(const QString &value) const;
    Condition inCodes(const QString &value) const;
    std::optional<Condition> inMoment(const QString &value, FieldType type) const;
    Condition inText(const QString &value) const;
    Condition isLike(const QString &shown, QStringList pieces) const; ///< of the text, with anything between them
    SearchedText with(const QString &text, TextPart part) const { return {m_field, {text, part}}; }

    // Held by reference, so the field has to outlive this object.
    const Field &m_field;
    TypedText m_typed;
    QString m_text; ///< in capitals
};

bool SearchedText::isIn(const QString &shown) const
{
    const QString text = PolishUpperCase(shown);
    return m_typed.part == TextPart::Fragment ? text.contains(m_text)
        : m_typed.part == TextPart::Beginning ? text.startsWith(m_text)
                                              : text == m_text;
}

Condition SearchedText::isLike(const QString &shown, QStringList pieces) const
{
    static const QRegularExpression wildcard(QStringLiteral("([%_~])"));
    static const QRegularExpression foreign(QStringLiteral("[^\\x00-\\x7FĄĆĘŁŃÓŚŹŻ]"));
    // The pieces are compared with the text before they are escaped, since "50~%" would no longer
    // end "50%". A pattern is also open where the typed text has something before the first piece
    // or behind the last, such as blanks.
    const bool isOpen = m_typed.part == TextPart::Fragment || !m_text.startsWith(pieces.first());
    const bool isOpenBehind = m_typed.part != TextPart::Whole || !m_text.endsWith(pieces.last());
    // The signs that LIKE treats specially are escaped before foreign letters become "%", or those
    // would be escaped too. The beginning "50%" becomes "50~%%".
    pieces.replaceInStrings(wildcard, QStringLiteral("~\\1"));
    pieces.replaceInStrings(foreign, QStringLiteral("%")); // a server has other capitals for "ß" and "µ"
    const auto end = [](bool open) { return open ? QStringLiteral("%") : QString(); };
    return {shown + QStringLiteral(" LIKE ? ESCAPE '~'"), {end(isOpen) + pieces.join(u'%') + end(isOpenBehind)}};
}

/// The blanks between words can be ends of lines.
Condition SearchedText::inText(const QString &value) const
{
    const QString text = QStringLiteral("upper(%1)").arg(value);
    const QStringList words = wordsOf(m_text);
    Condition where = isLike(text, {m_text});
    // There is at least one word, because `rowsThatMayContain` turns blank texts away. A single
    // word without blanks around it needs no second pattern.
    if (words.first() == m_text)
        return where;
    const Condition inLines = isLike(text, words);
    // "JAN NOWAK" as a fragment also looks for "%JAN%NOWAK%", but only in values with a carriage
    // return, so that other values aren't let in by words standing far apart.
    return {where.sql + QStringLiteral(" OR (%1 LIKE ? AND %2)").arg(value, inLines.sql),
            where.values + QVariantList{QStringLiteral("%\r%")} + inLines.values};
}

/// Numbers without a text of their own are shown as they are.
Condition SearchedText::inCodes(const QString &value) const
{
    const QStringList &texts = m_field.codedValues;
    // The -1 keeps the list from being empty when no text matches.
    QStringList codes{QStringLiteral("-1")};
    for (int code = 0; code < texts.size(); ++code)
        if (isIn(texts[code]))
            codes << QString::number(code);
    Condition condition = isLike(QStringLiteral("CAST(%1 AS text)").arg(value), {m_text});
    // With the texts "Sprzedaż; Zakup; Inny" and "zak" typed, this asks for IN (-1,1), or for a
    // number outside 0 to 2 whose digits match. AND binds closer than OR, so the pattern applies
    // to the numbers outside only.
    condition.sql.prepend(QStringLiteral("%1 IN (%2) OR %1 NOT BETWEEN 0 AND %3 AND ")
                              .arg(value, codes.join(u','), QString::number(texts.size() - 1)));
    return condition;
}

/// Where the file, which has "2014-03-12T08:15:00", keeps what stands at a place of a format; -1 for signs between.
int placeInFile(const QString &format, qsizetype at)
{
    static const QHash<QChar, int> first{{u'y', 0}, {u'M', 5}, {u'd', 8}, {u'H', 11}, {u'm', 14}, {u's', 17}};
    const QChar letter = format[at];
    // In "dd.MM.yyyy" the sign at 4 is the second "M": 5 for the month and one "M" before it give
    // 6. The point at 2 gives -1.
    return first.contains(letter) ? first[letter] + int(QStringView(format).first(at).count(letter)) : -1;
}

/// A pattern for each place at which the text can stand in a date, or in a date with its time.
std::optional<Condition> SearchedText::inMoment(const QString &value, FieldType type) const
{
    const QString format = formats().date + (type == FieldType::Date ? QString() : u' ' + formats().time);
    QList<qsizetype> starts;
    // A text longer than the format has no start, so `anyOf` answers `nowhere`. Other than a
    // fragment, it can only stand at the beginning.
    for (qsizetype start = 0; start + m_text.size() <= format.size(); ++start)
        if (start == 0 || m_typed.part == TextPart::Fragment)
            starts << start;
    // The whole of a date is as long as its format; a shorter text can't be all of it.
    if (m_typed.part == TextPart::Whole && m_text.size() < format.size())
        starts.clear();
    return anyOf(starts, [&](qsizetype start) -> std::optional<Condition> {
        QString stored(19, u'_');
        for (qsizetype i = 0; i < m_text.size(); ++i) {
            const int place = placeInFile(format, start + i);
            // Signs between must be the same as in the format, and digits must stand where it has
            // letters; otherwise the text can't stand at this start. "12.03" in "dd.MM.yyyy" fits
            // at 0 as day and month, giving "_____03_12%", and at 3 as month and the beginning of
            // a year, giving "03___12%".
            if (place < 0 ? m_text[i] != format[start + i] : !m_text[i].isDigit())
                return Condition{nowhere, {}};
            if (place >= 0)
                stored[place] = m_text[i];
        }
        // The pattern begins with 19 signs, but a date without a time has only ten, so the open
        // places at its end must go.
        while (stored.endsWith(u'_'))
            stored.chop(1);
        return Condition{value + QStringLiteral(" LIKE ?"), {stored + u'%'}};
    });
}

Condition SearchedText::inDays(const QString &date, QDate last) const
{
    constexpr int most = 20 * 366; // those before them are reckoned
    // The field shows how many days lie between the date and `last`. If 5 is typed as the whole
    // text and `last` is 2014-03-12, the list holds 20140307. Dates more than `most` days back are
    // let in unchecked, and those on or after `last` aren't listed.
    std::vector<int> dates; // 20140312
    for (int days = 1; days <= most; ++days)
        if (isIn(QString::number(days)))
            dates.push_back(last.addDays(-days).toString(QStringLiteral("yyyyMMdd")).toInt());
    return {
        QStringLiteral("(%1<? OR CAST(replace(%1,'-','') AS integer) IN (SELECT value FROM json_each(?)))").arg(date),
        {last.addDays(-most), jsonOf(dates)}};
}

/// One of the texts has the longest word, or begins the line: with its first word, and of a whole line with so many as
/// it has itself.
std::optional<Condition> SearchedText::inLine(const QString &value) const
{
    const QString text = QStringLiteral("upper(%1)").arg(value);
    const QStringList words = wordsOf(m_text);
    if (m_typed.part == TextPart::Fragment) {
        // The typed text may run across several values of the line, but a word has no blank and so
        // lies within one of them, as long as blanks part the values. The longest word lets in the
        // fewest rows. `with` makes `isLike` judge the ends by this word instead of the whole
        // text.
        const QString longest = *std::ranges::max_element(words, {}, &QString::size);
        return with(longest, TextPart::Fragment).isLike(text, {longest});
    }
    const QString trimmed = QStringLiteral("trim(%1,' \r\n\t')").arg(text);
    if (m_typed.part == TextPart::Beginning)
        return with(words.first(), TextPart::Beginning).isLike(trimmed, {words.first()});
    // The first value may hold one, two or more of the words. For "Jan Nowak" it has to be "JAN"
    // or match "JAN%NOWAK"; what the other values hold isn't checked.
    return anyOf(std::views::iota(qsizetype(1), words.size() + 1), [&](qsizetype count) {
        const QStringList own = words.first(count);
        return std::optional(with(own.join(u' '), TextPart::Whole).isLike(trimmed, own));
    });
}

std::optional<Condition> SearchedText::inValue(const QString &value, FieldType type) const
{
    // Coded numbers are left to `inCodes` even if the column holds text. Within a line only plain
    // texts can be judged, so another type there gives nothing.
    const bool isText = (type == FieldType::Text || type == FieldType::Memo) && m_field.codedValues.isEmpty();
    if (m_typed.isInLine)
        return isText ? inLine(value) : std::nullopt;
    if (isText)
        return inText(value);
    if (!m_field.codedValues.isEmpty())
        return inCodes(value);
    if (type == FieldType::Date || type == FieldType::DateTime)
        return inMoment(value, type);
    if (isIntegral(type))
        return isLike(QStringLiteral("CAST(%1 AS text)").arg(value), {m_text});
    if (type != FieldType::Currency)
        return {};
    const QString number = QStringLiteral("CAST(trim_scale(%1) AS text)").arg(value);
    QString typed = QString(m_text).replace(formats().decimalPoint, u'.');
    if (m_field.kind() != Field::Kind::Lookup)
        return with(typed, m_typed.part).isLike(number, {typed});
    // As a beginning, with a comma for the decimal point, "1 100,00" becomes "1 100.00", then "1
    // 100", and is looked for as "1%100%", which meets the stored "1100". The blanks between
    // thousands are thus left open.
    static const QRegularExpression zeros(QStringLiteral("\\D?0*$")); // it shows "1 100,00"
    typed.remove(zeros);
    // `std::max` goes by the order of the values in TextPart. The pattern must not be closed at
    // its end, since the zeros that were removed may be digits of the number.
    return with(typed, std::max(m_typed.part, TextPart::Beginning)).isLike(number, typed.split(u' '));
}

/// Whether "%1" names a row of `from` that meets a condition.
Condition namesRow(Database &database, const QString &folder, const TableDef &from, const QString &fromKey,
                   const Condition &where)
{
    // The "%1" stays open here; `isAmong` puts the column in its place.
    return {QStringLiteral("%1 IN (SELECT ") + quotedName(fromKey) + QStringLiteral(" FROM ") + database.schema(folder)
                + u'.' + quotedName(from.name) + QStringLiteral(" WHERE ") + where.sql + u')',
            where.values};
}

/// `names`, a condition on "%1", for the column of a table, which can be looked up itself.
std::optional<Condition> isAmong(Database &database, const QString &folder, const TableDef &table,
                                 const QString &column, Condition names)
{
    if (table.column(column))
        return Condition{names.sql.replace(QLatin1String("%1"), quotedName(column)), names.values};
    // When the column is a lookup, the condition is first put on the table it shows, then turned
    // into one on the key of this table. That key may be a lookup too, so this goes on until a
    // stored column takes the "%1". A lookup without a table, or one whose table has no folder
    // here, gives nothing.
    const LookupDef *lookup = findNamed(table.lookups, column);
    const TableDef *from = lookup ? Catalogue::instance().find(lookup->from) : nullptr;
    const QString place = from ? folderSeenFrom(database, folder, *from) : QString();
    const auto there = place.isEmpty() ? std::nullopt : isAmong(database, place, *from, lookup->result, names);
    if (!there)
        return {};
    return isAmong(database, folder, table, lookup->key, namesRow(database, place, *from, lookup->fromKey, *there));
}

std::optional<Condition> SearchedText::inLookup(Database &database, const QString &folder, const TableDef &owner,
                                                const LookupDef &lookup) const
{
    const TableDef *from = Catalogue::instance().find(lookup.from);
    const QString place = from ? folderSeenFrom(database, folder, *from) : QString();
    const auto there = place.isEmpty() ? std::nullopt : inOneOf(database, place, *from, lookup.result.split(u';'));
    // `nowhere` goes up as it is: wrapped into a query it would no longer be recognised, and the
    // database would be asked in vain.
    if (!there || there->sql == nowhere)
        return there;
    return isAmong(database, folder, owner, lookup.key, namesRow(database, place, *from, lookup.fromKey, *there));
}

std::optional<Condition> SearchedText::inOneOf(Database &database, const QString &folder, const TableDef &table,
                                               const QStringList &names) const
{
    // Several columns make one line, so the search starts again with `isInLine` set. That happens
    // once, as the flag then stops it, and lookups further down keep the flag.
    if (names.size() > 1 && !m_typed.isInLine)
        return SearchedText(m_field, {m_typed.text, m_typed.part, true}).inOneOf(database, folder, table, names);
    return anyOf(names, [&](const QString &name) -> std::optional<Condition> {
        if (const ColumnDef *column = table.column(name.trimmed()))
            return inValue(quotedName(column->name), column->type);
        const LookupDef *lookup = findNamed(table.lookups, name.trimmed());
        return lookup ? inLookup(database, folder, table, *lookup) : std::nullopt;
    });
}

// Declared early, because `whereReckoned` calls it for the parts of a field and is itself called
// by it.
std::optional<Condition> whereShown(const Table &table, const Field &field, const TypedText &typed);

std::optional<Condition> whereReckoned(const Table &table, const Field &field, const TypedText &typed)
{
    const LookupDef &from = field.lookup;
    if (namesParts(table, field)) {
        const QStringList parts = from.result.split(QStringLiteral("; "));
        TypedText inPart{typed.text, typed.part, parts.size() > 1};
        if (typed.part == TextPart::Whole && typed.text.size() >= field.size()) // the line may have been cut
            inPart.part = TextPart::Beginning;
        return anyOf(parts, [&](const QString &part) { return whereShown(table, table[part], inPart); });
    }
    // Rows with a null or 0 in the key are left out; the others are let in whatever was typed.
    if (const Field *key = table.findField(from.key);
        key && from.fromKey == QLatin1String("@I")) // it tells of that row
        return Condition{QStringLiteral("coalesce(%1,0)<>0").arg(quotedName(key->name())), {}};
    const QDate last = QDate::fromString(from.fromKey, Qt::ISODate);
    // Here `result` is an SQL expression for the value. A key must come with a valid last day in
    // `fromKey`, or nothing can be said.
    if (from.result.isEmpty() || (!from.key.isEmpty() && !last.isValid()))
        return {};
    const SearchedText searched(field, typed);
    const auto where = searched.inValue(from.result, field.type());
    if (!where)
        return {};
    // Where the expression is null, a field with a last day is judged by the count of days up to
    // it.
    Condition reckoned{u'(' + from.result + QStringLiteral(") IS NULL"), {}};
    if (last.isValid())
        reckoned += searched.inDays(quotedName(from.key), last);
    else if (where->sql != nowhere)
        return Condition{u'(' + where->sql + QStringLiteral(") IS NOT FALSE"), where->values};
    return anyOf(std::array{*where, reckoned}, [](const Condition &one) { return std::optional(one); });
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
    // One row of each set is enough, since rows with equal columns show the same text. Each set
    // that matches adds a condition on its values; the work grows with the number of sets, not of
    // rows.
    return anyOf(table.alikeRows(*behind, {}, {}), [&](const Table::AlikeRows &rows) -> std::optional<Condition> {
        // Has to live until the key is bound below, because both the shown text and the bookmark
        // are read for this row.
        const RowPeek peek(table, rows.row);
        if (!searched.isIn(field.displayText()))
            return Condition{nowhere, {}};
        Statement values(table.database(), select);
        values.bind(1, table.bookmark().key.first()).step();
        Condition same;
        // IS rather than "=", so that a null in the row matches the nulls of its set.
        for (int i = 0; i < behind->size(); ++i)
            same += {behind->at(i) + QStringLiteral(" IS ?"), {values.value(i)}};
        return same;
    });
}

std::optional<Condition> whereShown(const Table &table, const Field &field, const TypedText &typed)
{
    if (field.kind() == Field::Kind::Calculated)
        return whereReckoned(table, field, typed);
    const SearchedText searched(field, typed);
    const bool isStored = field.kind() == Field::Kind::Data;
    // The stored value of a lookup or of a coded number isn't what the user sees. Other stored
    // fields are searched by their value, even when the owner gives them a text.
    const bool isAsShown = !isStored || !field.codedValues.isEmpty();
    // A field that comes first among its own parts is searched by its codes, although the owner
    // makes its text.
    const bool isCodeOrNothing = namesParts(table, field) && field.lookup.result.startsWith(field.name() + u';');
    if (isStored && isAsShown && field.onGetText && !isCodeOrNothing)
        return whereAlike(table, field, searched);
    const bool hasOwnText = field.onGetText && !isCodeOrNothing && field.name() != QLatin1String("Lp");
    // A lookup whose shown text is made by the owner or by a format can't be compared in SQL.
    if (field.lookupDataset || (isAsShown && (hasOwnText || !field.displayFormat.isEmpty())))
        return {};
    return isStored ? searched.inValue(quotedName(field.name()), field.type())
                    : searched.inLookup(table.database(), table.databaseName(), *table.definition(), field.lookup);
}

/// Of a list that counts its rows.
std::vector<int> rowsNumbered(int count, const SearchedText &searched)
{
    std::vector<int> places;
    // Places count from 0 and the shown numbers from 1: of 12 rows, the fragment "1" finds 1, 10,
    // 11 and 12, at places 0, 9, 10 and 11.
    for (int place = 0; place < count; ++place)
        if (searched.isIn(QString::number(place + 1)))
            places.push_back(place);
    return places;
}

std::optional<std::vector<int>> rowsShown(const Query &query, const Field &field, const SearchedText &searched)
{
    if (field.kind() == Field::Kind::Data) {
        const auto where = searched.inValue(quotedName(field.name()), field.type());
        return !where ? std::nullopt : where->sql == nowhere ? std::vector<int>() : query.rowsWhere(*where);
    }
    if (!query.keysWhere)
        return {};
    // The query's owner supplies the keys for a calculated value. It calls back with each amount
    // to be judged, which is compared as plain text.
    return query.rowsWith(
        query.keysWhere(field, [&](Currency value) { return searched.isIn(plainText(QVariant::fromValue(value))); }));
}

} // namespace

std::optional<std::vector<int>> rowsThatMayContain(const Dataset &rows, const Field &field, const QString &text,
                                                   TextPart part)
{
    const TypedText typed{text, part};
    // What is being edited isn't in the database yet, so its answer could miss the row. A blank
    // text has no words, which `inText` and `inLine` need.
    if (rows.isEditing() || text.trimmed().isEmpty())
        return {};
    if (const auto *query = dynamic_cast<const Query *>(&rows))
        return rowsShown(*query, field, SearchedText(field, typed));
    const auto *table = dynamic_cast<const Table *>(&rows);
    if (!table || !table->definition() || table->databaseName().isEmpty())
        return {};
    // The running number follows from the place in the list, so it is reckoned here without asking
    // for a condition.
    if (field.kind() == Field::Kind::Calculated && field.name() == QLatin1String("Lp"))
        return rowsNumbered(rows.recordCount(), SearchedText(field, typed));
    const auto where = whereShown(*table, field, typed);
    if (!where)
        return {};
    // An empty list says that no row matches, unlike the empty optional, and needs no question to
    // the database.
    return where->sql == nowhere ? std::vector<int>() : table->rowsWhere(where->sql, where->values);
}
