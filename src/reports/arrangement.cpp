#include "reports/arrangement.h"

#include "base/polish.h"
#include <algorithm>
#include <span>

using Lines = std::vector<StatementLine>;
using Terms = std::vector<StatementPlan::Term>;

namespace {

/// Below 0 when a comes before b, 0 when both stand together.
int compareValues(const StatementValue &a, const StatementValue &b)
{
    const QString *first = std::get_if<QString>(&a.key);
    const QString *second = std::get_if<QString>(&b.key);
    if (first && second)
        return samePolishText(*first, *second) ? 0 : comparePolish(*first, *second);
    return a.key < b.key ? -1 : b.key < a.key;
}

int compareRows(const StatementRow &a, const StatementRow &b, const Terms &terms)
{
    for (const StatementPlan::Term &term : terms)
        if (const int order = compareValues(a[term.place], b[term.place]))
            return term.descending ? -order : order;
    return 0;
}

void sortBy(Lines &rows, const Terms &terms)
{
    std::ranges::stable_sort(rows,
                             [&](const auto &a, const auto &b) { return compareRows(a.values, b.values, terms) < 0; });
}

/// Cuts sorted rows into the runs that agree in the terms.
std::vector<std::span<StatementLine>> runsOf(std::span<StatementLine> rows, const Terms &terms)
{
    std::vector<std::span<StatementLine>> runs;
    for (auto first = rows.begin(); first != rows.end();) {
        const auto end = std::find_if(first, rows.end(),
                                      [&](const auto &row) { return compareRows(first->values, row.values, terms); });
        runs.emplace_back(first, end);
        first = end;
    }
    return runs;
}

StatementLine sumOf(std::span<const StatementLine> rows, const StatementPlan &plan, StatementLine::Kind kind)
{
    StatementLine line{.kind = kind, .values = rows.front().values, .count = 0};
    for (const StatementLine &row : rows)
        line.count += row.count;
    for (const size_t place : plan.summed) {
        Currency sum;
        for (const StatementLine &row : rows)
            if (const auto *amount = std::get_if<Currency>(&row.values[place].key))
                sum += *amount;
        line.values[place] = {sum, {}};
    }
    return line;
}

Lines mergedRows(Lines rows, const StatementPlan &plan)
{
    Terms terms = plan.groups;
    for (const size_t place : plan.merged)
        terms.push_back({place});
    sortBy(rows, terms);
    Lines merged;
    for (const auto run : runsOf(rows, terms)) {
        StatementRow &values = merged.emplace_back(sumOf(run, plan, StatementLine::Row)).values;
        for (size_t place = 0; place < values.size(); ++place) {
            const auto differs = [&](const StatementLine &row) {
                return compareValues(row.values[place], values[place]);
            };
            if (!std::ranges::count(plan.summed, place) && std::ranges::any_of(run, differs))
                values[place] = {};
        }
    }
    return merged;
}

/// Moves the rows into `lines`, inside the groups from `level` on.
void addGroups(std::span<StatementLine> rows, const StatementPlan &plan, size_t level, Lines &lines)
{
    if (level == plan.groups.size()) {
        std::ranges::move(rows, std::back_inserter(lines));
        return;
    }
    for (const auto group : runsOf(rows, {plan.groups[level]})) {
        StatementLine sum = sumOf(group, plan, StatementLine::GroupSum);
        sum.level = level;
        lines.emplace_back(sum).kind = StatementLine::Heading;
        addGroups(group, plan, level + 1, lines);
        if (plan.groups[level].sum)
            lines.push_back(std::move(sum));
    }
}

} // namespace

std::vector<StatementLine> arrangeStatement(std::vector<StatementLine> rows, const StatementPlan &plan)
{
    if (rows.empty())
        return {};
    if (!plan.merged.empty())
        rows = mergedRows(std::move(rows), plan);
    Terms terms = plan.groups;
    terms.insert(terms.end(), plan.order.begin(), plan.order.end());
    sortBy(rows, terms);

    StatementLine total = sumOf(rows, plan, StatementLine::Total);
    Lines lines;
    int number = 0;
    for (StatementLine &row : rows)
        row.number = ++number;
    addGroups(rows, plan, 0, lines);
    if (plan.total)
        lines.push_back(std::move(total));
    return lines;
}
