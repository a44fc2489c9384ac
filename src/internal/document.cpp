#include "internal/document.h"

#include "base/formats.h"
#include "entries/columns.h"
#include <algorithm>

static constexpr LedgerColumns costs{9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 20, remarkColumn};

InternalTotal totalOf(std::span<const InternalPosition> positions, QDate date)
{
    InternalTotal total;
    for (const InternalPosition &position : positions) {
        total.amount += costs.has(position.column) ? -position.amount : position.amount;
        const QString column = LedgerColumnName(position.column, date);
        total.column = total.column.isEmpty() || total.column == column ? column : "różne";
        total.described |= !position.description.isEmpty();
    }
    total.amount = total.amount.rounded();
    return total;
}

int freeNumber(std::span<const int> taken, int proposed)
{
    if (std::ranges::find(taken, proposed) == taken.end())
        return proposed;
    return std::ranges::max(taken) + 1;
}

QString NrDowoduDW(int number, QDate date)
{
    return QString("%1/%2").arg(number).arg(date.year());
}

QString forPeriod(QDate from, QDate to)
{
    return "za okres od " + formatDate(from) + " do " + formatDate(to);
}
