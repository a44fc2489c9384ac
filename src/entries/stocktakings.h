#pragma once

#include <QDate>
#include <vector>

/// The stock of 31 December is that of the next morning, too: who didn't enter it a second time on 1 January has it all
/// the same. A business that begins later has an empty one, unless stock was taken by its first day. `taken` are
/// stocktakings in their order, from the last day before the year on; `begun` is null where it isn't known.
template <class Stocktaking> void beginWithOpeningStock(std::vector<Stocktaking> &taken, int year, QDate begun)
{
    const QDate newYear(year, 1, 1);
    while (taken.size() > 1 && taken[0].date < newYear && taken[1].date <= newYear)
        taken.erase(taken.begin()); // imported books can have several of one day: the last one counts
    if (!taken.empty() && taken[0].date < newYear)
        taken[0].date = newYear;
    if (begun >= newYear && !taken.empty() && taken[0].date > begun)
        taken.insert(taken.begin(), Stocktaking{.date = QDate(begun.year(), 1, 1)});
}
