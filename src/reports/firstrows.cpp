#include "reports/firstrows.h"

#include "base/polish.h"
#include "core/sharedfiles.h"
#include "engine/lookups.h"
#include "engine/statement.h"
#include "engine/table.h"
#include "engine/values.h"
#include <algorithm>
#include <numeric>
#include <random>

namespace {

using Terms = std::vector<StatementPlan::Term>;

/// SQL for the rows that come before the one that the fields read, or together with it.
class RowsBefore {
public:
    RowsBefore(const Table &table, const StatementPlaces &places) : m_table(table), m_places(places) { }

    /// In the order of all terms. Nothing where SQL doesn't know it.
    std::optional<Condition> in(const Terms &terms, bool orEqual) const
    {
        Condition rows;
        for (auto term = terms.rbegin(); term != terms.rend(); ++term) {
            const auto before = in(*term, rows.isEmpty() && orEqual);
            auto upTo = rows.isEmpty() ? before : in(*term, true);
            if (!before || !upTo)
                return {};
            if (rows.isEmpty()) {
                rows = *before;
                continue;
            }
            *upTo += rows;
            rows = {'(' + before->sql + ") OR (" + upTo->sql + ')', before->values + upTo->values};
        }
        return rows;
    }

private:
    std::optional<Condition> in(const StatementPlan::Term &term, bool orEqual) const
    {
        const StatementPlace &place = m_places.all[term.place];
        const Field &field = *place.field;
        if (showsUsers(field) || field.kind() == Field::Kind::Calculated)
            return {};
        const bool isByText = isTextual(field.type()) || !field.codedValues.isEmpty();
        if (isByText && field.onGetText)
            return {};
        if (field.kind() == Field::Kind::Lookup)
            return lookedUp(place, term.descending, orEqual);
        if (!field.codedValues.isEmpty()) {
            QHash<int, QVariant> codes;
            for (int code = 0; code < field.codedValues.size(); ++code)
                codes[code] = code;
            return among(quotedName(field.name()), codes, place, term.descending, orEqual);
        }
        return stored(field, term.descending, orEqual);
    }

    static Condition stored(const Field &field, bool descending, bool orEqual)
    {
        const bool isYesNo = field.type() == FieldType::Boolean; // no value is "no"
        const QString name = QString(isYesNo ? "coalesce(%1,0)" : "%1").arg(quotedName(field.name()));
        QVariant value = isYesNo ? QVariant(int(field.asBoolean())) : field.value();
        if (value.isNull())
            return {descending    ? (orEqual ? "TRUE" : name + " IS NOT NULL")
                        : orEqual ? name + " IS NULL"
                                  : "FALSE",
                    {}};
        if (isTextual(field.type())) // all writings of a text stand together: its capitals first, small letters last
            value = orEqual != descending ? PolishLowerCase(value.toString().trimmed())
                                          : PolishUpperCase(value.toString().trimmed());
        const QString sign = QString(descending ? ">" : "<") + (orEqual ? "=?" : "?");
        return {descending ? name + sign : name + " IS NULL OR " + name + sign, {value}};
    }

    std::optional<Condition> lookedUp(const StatementPlace &place, bool descending, bool orEqual) const
    {
        const LookupDef &lookup = place.field->lookup;
        const Field *key = m_table.findField(lookup.key);
        const TableDef *from = Catalogue::instance().find(lookup.from);
        if (place.field->lookupDataset || !from || !key || key->kind() != Field::Kind::Data || !isIntegral(key->type()))
            return {};
        Database &database = m_table.database();
        const QString folder = m_table.databaseName();
        QSet<int> keys;
        Statement all(database,
                      QString("SELECT %1 FROM %2.%3")
                          .arg(quotedName(lookup.fromKey), database.schema(folderSeenFrom(database, folder, *from)),
                               quotedName(from->name)));
        while (all.step())
            keys.insert(int(all.integer(0)));
        QHash<int, QVariant> found = lookUpAll(database, folder, lookup, keys);
        found.insert(0, {}); // nothing is chosen
        return among(quotedName(key->name()), found, place, descending, orEqual);
    }

    /// Of a column whose numbers stand for these values.
    static Condition among(const QString &column, const QHash<int, QVariant> &values, const StatementPlace &place,
                           bool descending, bool orEqual)
    {
        const StatementValue here = valueOf(place);
        const auto isBefore = [&](const QVariant &value) {
            const QString plain = plainText(value);
            const QString text = place.field->codedValues.value(value.isNull() ? -1 : value.toInt(), plain).trimmed();
            const int order = compareValues({keyOf(place, value, text), text}, here);
            return (descending ? order > 0 : order < 0) || (orEqual && order == 0);
        };
        std::vector<int> before;
        for (const auto &[number, value] : values.asKeyValueRange())
            if (isBefore(value))
                before.push_back(number);
        const QString isAmong = column + " IN (SELECT value FROM json_each(?))";
        return {isBefore({}) ? column + " IS NULL OR " + isAmong : isAmong, {jsonOf(before)}};
    }

    const Table &m_table;
    const StatementPlaces &m_places;
};

struct Sample {
    StatementRow values;
    int row;
};

/// Some of the rows, from everywhere, in the order of the statement. Not every hundredth one: documents have their
/// rhythm.
std::vector<Sample> sampleOf(const std::vector<int> &rows, size_t size, const Dataset &dataset,
                             const StatementPlaces &places, const Terms &terms)
{
    std::vector<Sample> sample;
    std::minstd_rand random; // always the same: a statement takes the same time again
    std::vector<int> chosen;
    std::ranges::sample(rows, std::back_inserter(chosen), ptrdiff_t(size), random);
    for (const int row : chosen) {
        const RowPeek peek(dataset, row);
        StatementRow values(places.all.size());
        for (const StatementPlan::Term &term : terms)
            values[term.place] = valueOf(places.all[term.place]);
        sample.push_back({std::move(values), row});
    }
    std::ranges::stable_sort(
        sample, [&](const Sample &a, const Sample &b) { return compareRows(a.values, b.values, terms) < 0; });
    return sample;
}

} // namespace

/// A sample tells up to which row there are enough; one question finds all that come before it.
std::optional<std::vector<int>> firstRows(const Dataset &rows, const StatementPlaces &places, int count,
                                          const Condition &among)
{
    const auto *table = dynamic_cast<const Table *>(&rows);
    if (!table || !table->definition() || table->isEditing() || !places.plan.merged.empty())
        return {};
    Terms terms = places.plan.groups;
    terms.insert(terms.end(), places.plan.order.begin(), places.plan.order.end());

    const auto enough = size_t(count);
    const bool isFar = isDatabaseOnServer(); // each row of a sample is a question
    const size_t few = isFar ? 3 * enough : 3'000, sampleSize = isFar ? 60 : 700;
    const auto rowsWhere = [&](const Condition &condition) {
        Condition where = among;
        where += condition;
        return table->rowsWhere(where.sql, where.values);
    };
    std::vector<int> first;
    if (among.isEmpty()) {
        first.resize(size_t(rows.recordCount()));
        std::iota(first.begin(), first.end(), 0);
    } else {
        first = rowsWhere({});
    }
    if (terms.empty())
        first.resize(std::min(first.size(), enough));

    const RowsBefore before(*table, places);
    for (size_t share = 1; first.size() > few;) {
        const std::vector<Sample> sample = sampleOf(first, sampleSize, rows, places, terms);
        const size_t wanted = share * (enough * sampleSize / first.size() + 2);
        const auto sampleAt = [&](size_t place) -> const Sample & { return sample[std::min(place, sampleSize - 1)]; };
        const Sample &last = sampleAt(wanted);
        const RowPeek peek(rows, last.row);
        const auto rowsUpTo = [&](bool orEqual) -> std::optional<std::vector<int>> {
            const auto condition = before.in(terms, orEqual);
            return condition ? std::optional(rowsWhere(*condition)) : std::nullopt;
        };
        const bool areMany = compareRows(last.values, sampleAt(2 * wanted + 1).values, terms) == 0; // equal to it
        auto found = rowsUpTo(!areMany);
        if (!found)
            return {};
        if (areMany && found->size() < enough) { // equal ones stay as they came
            const std::vector<int> others = rowsUpTo(true).value_or(std::vector<int>());
            std::vector<int> equal;
            std::ranges::set_difference(others, *found, std::back_inserter(equal));
            equal.resize(std::min(equal.size(), enough));
            found->insert(found->end(), equal.begin(), equal.end());
            std::ranges::sort(*found);
            return found;
        }
        if (found->size() >= enough && found->size() < first.size()) {
            first = *std::move(found);
            share = 1;
        } else if (wanted >= sampleSize) {
            return {};
        } else {
            share *= 2;
        }
    }
    return first;
}
