#include "reports/places.h"

#include "base/text.h"
#include "core/program.h"
#include "engine/values.h"
#include <algorithm>

size_t StatementPlaces::add(const StatementPlace &place)
{
    all.push_back(place);
    if (place.summed)
        plan.summed.push_back(all.size() - 1);
    return all.size() - 1;
}

StatementPlaces placesOf(const StatementDefinition &statement, const Dataset &rows)
{
    StatementPlaces places;
    places.plan.total = statement.total;
    for (const StatementColumn &column : statement.columns) {
        const Field *field = column.label == rowNumberLabel ? nullptr : &statementField(rows, column.label);
        places.add({field, column.isSummed(field)});
    }
    for (const auto &term : statement.order) { // rows that became one go by their sums
        const Field *field = &statementField(rows, term.label);
        const auto shown = std::ranges::find(places.all, field, &StatementPlace::field);
        const size_t place = shown != places.all.end() ? size_t(shown - places.all.begin())
                                                       : places.add({field, StatementColumn().isSummed(field)});
        places.plan.order.push_back({place, term.descending});
    }
    for (const auto &group : statement.groups)
        places.plan.groups.push_back({places.add({&statementField(rows, group.label)}), group.descending, group.sum});
    for (const QString &label : statement.merged)
        places.plan.merged.push_back(places.add({&statementField(rows, label)}));
    return places;
}

/// By their names.
static bool showsUsers(const Field &field)
{
    return (field.name() == "@F6" || field.name() == "@F7") && program().userName;
}

/// What orders a value of that field. `text` is how it shows.
static decltype(StatementValue::key) keyOf(const StatementPlace &place, const QVariant &value, const QString &text)
{
    const Field &field = *place.field;
    const auto as = [&](FieldType type) { return convertedValue(value, type, 0, field.name()); };
    if (field.type() == FieldType::Boolean)
        return double(value.toBool());
    if (value.isNull())
        return {};
    if (place.summed || field.type() == FieldType::Currency)
        return as(FieldType::Currency).value<Currency>();
    if (field.isNumeric() && field.codedValues.isEmpty())
        return as(FieldType::Float).toDouble();
    switch (field.type()) {
    case FieldType::Date:
        return double(value.toDate().toJulianDay());
    case FieldType::Time:
        return double(value.toTime().msecsSinceStartOfDay());
    case FieldType::DateTime:
        return double(value.toDateTime().toSecsSinceEpoch());
    default:
        if (text.isEmpty())
            return {};
        if (bool isNumber = false; !field.codedValues.isEmpty())
            if (const double number = text.toDouble(&isNumber); isNumber) // of a ledger's column: 7 stands before 10
                return number;
        return text;
    }
}

StatementValue valueOf(const StatementPlace &place)
{
    if (!place.field)
        return {};
    const Field &field = *place.field;
    const QVariant value = field.value();
    if (field.type() == FieldType::Boolean)
        return {keyOf(place, value, {}), BoolToTakNie(value.toBool())};
    const QString text = field.displayText().trimmed();
    if (showsUsers(field))
        if (const QString user = program().userName(field.asInteger()); !user.isEmpty())
            return {user, user};
    return {keyOf(place, value, text), text};
}
