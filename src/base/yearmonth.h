#pragma once

#include "base/dates.h"
#include <compare>

/// A month of a year. Earlier months are less.
struct TRokMiesiac {
    int rok = 0;
    int miesiac = 1;

    static TRokMiesiac of(QDate date) { return {date.year(), date.month()}; }
    void NextMonth() { miesiac < 12 ? ++miesiac : (++rok, miesiac = 1); }
    void PriorMonth() { miesiac > 1 ? --miesiac : (--rok, miesiac = 12); }
    QDate firstDayDate() const { return QDate(rok, miesiac, 1); }
    QDate LastDayDate() const { return EndOfMonthDate(firstDayDate()); }
    auto operator<=>(const TRokMiesiac &) const = default;
};
