/*
 * Turns the user's conditions, each a field, the name of a comparison and a typed value, into
 * something that selects rows. conditionsSql() writes a whole query with the values in it,
 * rowCondition() gives SQL with placeholders and the values beside it, and rowTest() checks the
 * dataset's current row in memory. All three take the operators from one table, join the
 * conditions with AND, skip those that aren't effective, ignore case in texts and count an empty
 * yes/no as no. A change to the meaning of a comparison must therefore reach each of the three
 * ways.
 */
#include "ui/dialogs/conditions.h"

#include "base/errors.h"
#include "base/polish.h"
#include "base/text.h"
#include "core/opendatabase.h"
#include "engine/columnsearch.h"
#include "engine/values.h"
#include <QRegularExpression>

namespace {

/// How a comparison is written in SQL, and what stands around the value.
struct Comparison {
    // Offered to the user and also kept in the condition and its saved text, so a renamed
    // comparison is no longer found in texts saved earlier.
    const char *name;
    const char *sql;
    // The wildcards of LIKE. meets() also tells from them, without any SQL, which end of the text
    // to look at.
    const char *before = "";
    const char *after = "";
    bool hasValue = true;
};
// The order counts: the first eight are offered for each type of field. The SQL is set straight
// behind the column, so words need their spaces. meets() looks in it for NOT and for the signs <,
// > and =, so a new entry has to be spelled the same way.
constexpr Comparison comparisons[] = {
    {"=", "="},
    {"<>", "<>"},
    {"<", "<"},
    {"<=", "<="},
    {">", ">"},
    {">=", ">="},
    {"jest puste", " IS NULL", "", "", false},
    {"nie jest puste", " IS NOT NULL", "", "", false},
    {"zaczyna się od", " LIKE ", "", "%"},
    {"nie zaczyna się od", " NOT LIKE ", "", "%"},
    {"kończy się na", " LIKE ", "%", ""},
    {"nie kończy się na", " NOT LIKE ", "%", ""},
    {"zawiera", " LIKE ", "%", "%"},
    {"nie zawiera", " NOT LIKE ", "%", "%"},
};
constexpr int forAnyField = 8; ///< the first comparisons; those behind them are for texts

// Null for an unknown name and for the empty one that comparisonsFor() puts first. The pointer
// stays valid, as the table is static.
const Comparison *find(const QString &name)
{
    const auto *found = std::find_if(std::begin(comparisons), std::end(comparisons),
                                     [&](const Comparison &one) { return name == one.name; });
    return found == std::end(comparisons) ? nullptr : found;
}

bool isMoment(FieldType type)
{
    return type == FieldType::Date || type == FieldType::Time || type == FieldType::DateTime;
}

// Such an integer is entered as a text that stands for its number, so "0" would be no fitting
// start value.
bool isCoded(const Field &field)
{
    return isIntegral(field.type()) && (field.onSetText || !field.codedValues.isEmpty());
}

/// What the field would hold had the user typed this into it. Throws when the field refuses it.
QVariant typedInto(const Field &field, const QString &text)
{
    const FieldType type = field.type() == FieldType::Autoinc ? FieldType::Integer : field.type();
    // A table in memory with a single field does the conversion, so the user's row isn't touched.
    // The coded values and onSetText are copied because they turn words into numbers.
    MemoryTable row(database(), {{.name = "Wartosc", .type = type, .isRate = field.isRate()}});
    row.open();
    row.insert();
    Field &loose = row["Wartosc"];
    loose.codedValues = field.codedValues;
    loose.onSetText = field.onSetText;
    // Checked here by their words, without regard to case or outer spaces: "tak" is accepted, "x"
    // throws.
    static const QStringList truths{"True", "False", "Tak", "Nie", "1", "0"};
    if (type == FieldType::Boolean && !truths.contains(text.trimmed(), Qt::CaseInsensitive))
        throw Error(ErrorKind::InvalidValue, text);
    loose.setText(text);
    return loose.value();
}

// Doubles the quote inside the text: a"b becomes "a""b", which SQL reads as one text.
QString quoted(QString text, QChar quote)
{
    return quote + text.replace(quote, QString(2, quote)) + quote;
}

/// The value in SQL: a text in quotes, or a number.
QString literal(const Field &field, QString value, const Comparison &how)
{
    if (isTextual(field.type()) || isMoment(field.type())) {
        static const QRegularExpression wildcard(R"(([%_\\]))");
        const bool matches = QString(how.sql).contains("LIKE");
        // % and _ are special only for LIKE, so a plain = compares them as they are.
        const bool escaped = matches && value.contains(wildcard);
        // Escaped before the comparison's own wildcards are added. A search for texts containing
        // 50% gives "%50\%%", where only the first and last % stand for any text.
        if (escaped)
            value.replace(wildcard, R"(\\1)");
        return quoted(how.before + value + how.after, u'"') + (escaped ? R"( ESCAPE "\")" : "");
    }
    // The typed form goes into the SQL, not what the user wrote: a coded word becomes its number,
    // and a value that the field refuses throws here.
    const QVariant number = typedInto(field, value);
    // Fixed notation, so that a small number such as 0.00001 isn't written with an exponent.
    if (number.typeId() == QMetaType::Double)
        return QString::number(number.toDouble(), 'f', QLocale::FloatingPointShortest);
    if (number.metaType() == QMetaType::fromType<Currency>())
        return number.value<Currency>().toString(0);
    return number.typeId() == QMetaType::Bool ? BoolToTrueFalse(number.toBool()) : number.toString();
}

/// A column that a condition compares, and the joins that lead to it.
struct Operand {
    QString tables; ///< what FROM gets: `, "…\BANK.DB" B`
    QString joins; ///< `A.'@IBank'=B.'@I' AND `
    QString column; ///< `B.'Nazwa'`
    // Decides whether conditionsSql() compares in upper case.
    bool isText = false;
};

/// Follows a lookup, and a lookup in the table looked into, to the column that holds the value.
Operand operandOf(const Table &table, const Field &field, char &lastAlias)
{
    Operand operand;
    // A is the table itself and each table looked into gets the next letter. lastAlias is shared
    // by the conditions of one query: if the first needs B, the second starts with C, so their
    // joins don't mix.
    char alias = 'A';
    QString column = field.name();
    const TableDef *definition = table.definition();
    // Takes the alias by reference, so the same call writes A before the step to the next table
    // and B after it.
    const auto name = [&](const QString &text) { return QString(QChar(alias)) + '.' + quoted(text, u'\''); };
    const ColumnDef *stored = definition ? definition->column(column) : nullptr;
    LookupDef lookup = field.lookup;
    // A field stored in the table itself skips the loop and leaves tables and joins empty.
    while (field.kind() == Field::Kind::Lookup && !stored) {
        definition = Catalogue::instance().find(lookup.from);
        // The letters B to Z allow 25 joined tables in one query.
        if (!definition || lastAlias == 'Z')
            throw Error("Warunek na niedozwolone pole: " + field.label());
        // The left side of the join still has the old alias; the right side, two lines on, has the
        // new one. Both must be written in this order around the change of alias.
        operand.joins += name(lookup.key) + '=';
        alias = ++lastAlias;
        operand.joins += name(lookup.fromKey.isEmpty() ? definition->key : lookup.fromKey) + " AND ";
        const QString file = table.database().folderOf(definition->name) + '/' + definition->name + ".DB";
        operand.tables += ", " + quoted(file, u'"') + ' ' + QChar(alias);
        column = lookup.result;
        stored = definition->column(column);
        if (stored)
            break;
        const auto next = std::find_if(definition->lookups.begin(), definition->lookups.end(),
                                       [&](const LookupDef &one) { return samePolishText(one.name, column); });
        // The next step joins by this key, so it has to be a real column of the table just
        // reached.
        if (next == definition->lookups.end() || !definition->column(next->key))
            throw Error("Warunek na niedozwolone pole: " + field.label());
        lookup = *next;
    }
    operand.column = name(column);
    // The type of the column found at the end counts, as that is what the SQL compares.
    operand.isText = isTextual(stored ? stored->type : field.type());
    return operand;
}

/// Whether the value that a lookup shows is stored somewhere.
bool isStored(const Field &field)
{
    // A dataset that isn't a Table has no definitions to follow, so there only plain data fields
    // count.
    const auto *table = dynamic_cast<const Table *>(&field.dataset());
    if (field.kind() != Field::Kind::Lookup || !table)
        return field.kind() == Field::Kind::Data;
    const Field *key = table->findField(field.lookup.key);
    if (!key || key->kind() != Field::Kind::Data)
        return false;
    try {
        // A trial run with an alias of its own: the result is thrown away, and an error means that
        // no column was found.
        char alias = 'A';
        operandOf(*table, field, alias);
        return true;
    } catch (const Error &) {
        return false;
    }
}

// Turns 01-02-25 into 01.02.25 and throws when the form doesn't fit. An empty value passes, since
// it only makes the condition ineffective.
QString dateWithPoints(QString value)
{
    static const QRegularExpression form(R"(^\d\d\D\d\d\D\d\d(\d\d)?$)");
    value.replace(u'-', u'.');
    if (!value.isEmpty() && !form.match(value).hasMatch())
        throw Error("Data musi być wprowadzona w formacie DD.MM.RR lub DD.MM.RRRR");
    return value;
}

/// Negative, 0 or positive, of two values of one type.
int compareValues(const QVariant &a, const QVariant &b)
{
    if (a.typeId() == QMetaType::QString)
        return comparePolish(PolishUpperCase(a.toString()), PolishUpperCase(b.toString()));
    if (a.metaType() == QMetaType::fromType<Currency>())
        return (a.value<Currency>() - b.value<Currency>()).sign();
    // Values that can't be ordered count as 1, like greater ones.
    return a == b ? 0 : QVariant::compare(a, b) == QPartialOrdering::Less ? -1 : 1;
}

bool meets(const QVariant &value, const Comparison &how, const QVariant &wanted)
{
    // With "jest puste" the wanted value is a text, so an empty yes/no is still found to be empty.
    if (value.isNull() && wanted.typeId() == QMetaType::Bool) // an empty yes/no is no
        return meets(false, how, wanted);
    const QLatin1String sql(how.sql);
    const bool negated = sql.contains(QLatin1String("NOT"));
    if (!how.hasValue)
        return value.isNull() != negated;
    // As in SQL, an empty value meets no comparison with a value, not even a negated one: "nie
    // zawiera" is false for it.
    if (value.isNull())
        return false;
    // No wildcard in front means the start of the text, none behind means its end, and two mean
    // anywhere.
    if (*how.before || *how.after) {
        const QString text = PolishUpperCase(value.toString());
        const QString part = PolishUpperCase(wanted.toString());
        return (!*how.before      ? text.startsWith(part)
                    : !*how.after ? text.endsWith(part)
                                  : text.contains(part))
            != negated;
    }
    const int order = compareValues(value, wanted);
    // The sign of the result is looked for in the operator. For 3 against 5 it is <, which is
    // found in <, <= and <>, so these three are met.
    return sql.contains(QChar(order < 0 ? u'<' : order > 0 ? u'>' : u'='));
}

} // namespace

// The empty name at the front stands for no condition.
QStringList comparisonsFor(const Field &field)
{
    const int count = isTextual(field.type()) ? int(std::size(comparisons)) : forAnyField;
    QStringList names("");
    for (int i = 0; i < count; ++i)
        names.append(comparisons[i].name);
    return names;
}

QString startValue(const Field &field)
{
    return field.isNumeric() && !isCoded(field) ? "0" : "";
}

// A label with @ marks a system field. The pointers belong to the dataset and hold only as long as
// its fields do.
QList<const Field *> conditionFields(const Dataset &rows, bool systemFields)
{
    QList<const Field *> fields;
    for (const auto &field : rows.fields())
        if (field->visible && !field->isConcealed() && (systemFields || !field->label().contains(u'@'))
            && isStored(*field))
            fields.append(field.get());
    return fields;
}

// A half-filled condition is skipped without an error. Once this returns true, find() can't give
// null, which conditionsSql() and testsOf() rely on.
bool isEffective(const FieldCondition &condition)
{
    const Comparison *how = find(condition.comparison);
    return how && (!how->hasValue || !condition.value.isEmpty());
}

// Returns the value in the form to be kept, or throws a message for the user. Dates get points,
// texts and times stay as typed, and the rest is tried out in the field and trimmed.
QString checkedValue(const Field &field, const FieldCondition &condition)
{
    // Refuses for example "zawiera" on a number. The empty comparison is allowed.
    if (!comparisonsFor(field).contains(condition.comparison))
        throw Error("Niedozwolony warunek: " + condition.comparison);
    const QString &value = condition.value;
    if (field.type() == FieldType::Date)
        return dateWithPoints(value);
    if (field.kind() == Field::Kind::Lookup && HasPolishLetters(value))
        throw Error("W obecnej wersji programu nie działa selekcja dla pól wyszukiwanych zawierających polskie "
                    "litery.\r\n\r\nWpisz w kolumnę 'Wartość' część wyrażenia \""
                    + value + "\" sprzed lub po polskiej literze i spróbuj ponownie.");
    if (isTextual(field.type()) || isMoment(field.type()))
        return value;
    // Whatever the field objects to, the user gets one message that names the value.
    try {
        if (!value.trimmed().isEmpty())
            typedInto(field, value);
    } catch (const Error &) {
        throw Error("Niedozwolona wartość: " + value);
    }
    return value.trimmed();
}

QString conditionsSql(const Table &table, const QList<FieldCondition> &conditions)
{
    QString tables;
    QStringList wheres;
    char lastAlias = 'A';
    for (const FieldCondition &condition : conditions) {
        const Field *field = table.findField(condition.field);
        if (!field || !isEffective(condition))
            continue;
        const Comparison &how = *find(condition.comparison);
        const Operand operand = operandOf(table, *field, lastAlias);
        if (!operand.joins.isEmpty() && condition.comparison == "jest puste") { // also where nothing is chosen
            // The join moves into a subquery, because in the outer query it would drop the rows
            // without a match. mid(1) cuts the leading comma of the table list, and these tables
            // stay out of the outer FROM.
            wheres.append("NOT EXISTS (SELECT * FROM" + operand.tables.mid(1) + " WHERE " + operand.joins
                          + operand.column + " IS NOT NULL)");
            continue;
        }
        QString where = (operand.isText ? "UPPER(" + operand.column + ')' : operand.column) + how.sql;
        if (how.hasValue)
            where += literal(*field, operand.isText ? PolishUpperCase(condition.value) : condition.value, how);
        // Asks whether a no would meet the condition. If so, empty fields are let in too, which
        // SQL alone would leave out.
        if (field->type() == FieldType::Boolean && how.hasValue
            && meets(false, how, typedInto(*field, condition.value)))
            where = '(' + where + " OR " + operand.column + " IS NULL)";
        tables += operand.tables;
        // The joins stand with the condition that needs them; each already ends in AND.
        wheres.append(operand.joins.isEmpty() ? where : '(' + operand.joins + where + ')');
    }
    const QString sql = "SELECT A.'@I' FROM " + table.tableName() + ".DB A" + tables;
    return wheres.isEmpty() ? sql : sql + " WHERE " + wheres.join(" AND ");
}

namespace {

/// A condition on a field that can have one, and what it compares with.
struct FieldTest {
    // Points into the dataset, which must outlive the test.
    const Field *field;
    const Comparison *how;
    // Text as typed for textual fields and comparisons without a value, otherwise already of the
    // field's type.
    QVariant wanted;
};

QList<FieldTest> testsOf(const Dataset &rows, const QList<FieldCondition> &conditions)
{
    const QList<const Field *> allowed = conditionFields(rows, true);
    QList<FieldTest> tests;
    for (const FieldCondition &condition : conditions) {
        if (!isEffective(condition))
            continue;
        const Field *field = rows.findField(condition.field);
        // An unknown field is null and isn't in the list either, so it throws here, while
        // conditionsSql() skips it.
        if (!allowed.contains(field))
            throw Error("Warunek na niedozwolone pole: " + condition.field);
        const Comparison *how = find(condition.comparison);
        const bool asTyped = !how->hasValue || isTextual(field->type());
        // Converted once here, so that rowTest() needn't do it again for each row.
        tests.append({field, how, asTyped ? condition.value : typedInto(*field, condition.value)});
    }
    return tests;
}

/// `value`: SQL for what the field shows.
Condition conditionOf(const FieldTest &test, QString value)
{
    const auto &[field, how, wanted] = test;
    if (!how->hasValue)
        return {value + how->sql, {}};
    if (isTextual(field->type())) {
        value = "upper(" + value + ')';
        const QString text = PolishUpperCase(wanted.toString());
        // Without wildcards the comparison is one of order or equality and needs the Polish
        // collation; LIKE gets an escape sign instead.
        if (!*how->before && !*how->after)
            return {value + " COLLATE polish" + how->sql + '?', {text}};
        static const QRegularExpression wildcard("([%_~])");
        // For "zawiera" with 5% the bound value is %5~%%, so the user's own % is looked for as a
        // sign.
        return {value + how->sql + "? ESCAPE '~'",
                {how->before + QString(text).replace(wildcard, "~\\1") + how->after}};
    }
    if (field->type() == FieldType::Boolean) // an empty one is no
        value = "coalesce(" + value + ",0)";
    return {value + how->sql + '?', {wanted}};
}

} // namespace

std::optional<Condition> rowCondition(const Table &table, const QList<FieldCondition> &conditions)
{
    Condition all;
    for (const FieldTest &test : testsOf(table, conditions)) {
        const QString value = storedValueSql(table, *test.field);
        // No SQL for one field means none for the whole. rowTest() can still check the rows one by
        // one. An empty list of conditions, in contrast, gives an empty Condition.
        if (value.isEmpty())
            return {};
        all += conditionOf(test, value);
    }
    return all;
}

std::function<bool()> rowTest(const Dataset &rows, const QList<FieldCondition> &conditions)
{
    // The conditions are checked and converted now, so errors come here and not in the later
    // calls. Each call reads the fields afresh and so judges the row that is current then; without
    // conditions each row passes.
    return [tests = testsOf(rows, conditions)] {
        return std::ranges::all_of(
            tests, [](const FieldTest &test) { return meets(test.field->value(), *test.how, test.wanted); });
    };
}

QString conditionWords(const FieldCondition &condition)
{
    // A value left over from another comparison isn't shown behind "jest puste".
    const Comparison *how = find(condition.comparison);
    return how && how->hasValue ? condition.comparison + ' ' + condition.value : condition.comparison;
}

/// A quote inside a text would end it.
QString conditionsToText(const QList<FieldCondition> &conditions)
{
    // Three quoted texts for each condition, in the order comparison, value, field, which
    // conditionsFromText() expects. The ampersand is replaced first, or it would spoil the code
    // just written for a quote.
    QStringList texts;
    for (const FieldCondition &condition : conditions)
        if (isEffective(condition))
            for (QString text : {condition.comparison, condition.value, condition.field})
                texts.append('"' + text.replace("&", "&amp;").replace("\"", "&quot;") + '"');
    return texts.join(u',');
}

QList<FieldCondition> conditionsFromText(QString text)
{
    // Takes the next text off the front and undoes the replacements in reverse order, so that a
    // value which itself contains such a code comes back unchanged.
    const auto take = [&text] { return TakeQuoted(text, u'"').replace("&quot;", "\"").replace("&amp;", "&"); };
    QList<FieldCondition> conditions;
    // Six quotes enclose the three texts of one condition; a shorter rest is dropped.
    while (text.count(u'"') >= 6) {
        const QString comparison = take();
        const QString value = take();
        // The field was written last, so it is taken only after the other two.
        conditions.append({take(), comparison, value});
    }
    return conditions;
}
