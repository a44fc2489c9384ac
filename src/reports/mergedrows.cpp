#include "reports/mergedrows.h"

#include "engine/columnsearch.h"

std::optional<std::vector<Table::AlikeRows>> mergedRows(const Dataset &rows, const StatementPlaces &places,
                                                        const Condition &among)
{
    const auto *table = dynamic_cast<const Table *>(&rows);
    if (!table || !table->definition() || table->isEditing() || places.plan.merged.empty())
        return {};
    QList<const Field *> shown, summed;
    for (const auto &[field, isSummed] : places.all)
        if (field)
            (isSummed ? summed : shown) << field;
    if (!std::ranges::all_of(summed, [](const Field *one) { return one->kind() == Field::Kind::Data; }))
        return {};
    QStringList behind;
    for (const Field *field : std::as_const(shown)) {
        const auto columns = columnsBehind(*table, *field);
        if (!columns)
            return {};
        behind << *columns;
    }
    behind.removeDuplicates();
    return table->alikeRows(behind, summed, among);
}
