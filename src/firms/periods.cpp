#include "firms/periods.h"

#include "base/dates.h"
#include "base/errors.h"
#include "core/qztable.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/openperiod.h"

void checkPeriod(const DateSpan &period, std::span<const DateSpan> others, const QString &what)
{
    if (period.from.isNull())
        throw Error(ErrorKind::InvalidValue, "Data początkowa nie może być pusta.");
    if (period.to.isValid() && period.to < period.from)
        throw Error(ErrorKind::InvalidValue, "Data początkowa nie może być większa od daty końcowej.");
    for (const DateSpan &other : others)
        if (DateInPeriod(period.from, other.from, other.to) || DateInPeriod(other.from, period.from, period.to))
            throw Error(ErrorKind::InvalidValue,
                        "Wprowadzony okres " + what + " pokrywa się z istniejącymi już okresami."
                            + howToEndPeriod(other.from, other.to, period.from));
}

std::vector<DateSpan> otherPeriods(const QzTable &row, const QString &masterField)
{
    std::vector<DateSpan> periods;
    for (const auto &[from, to] :
         rowsOf<QDate, QDate>(QString(R"(SELECT "Od","Do" FROM %1 WHERE %2=?1 AND "@I"<>?2 ORDER BY "Od")")
                                  .arg(row.sqlName(), quotedName(masterField)),
                              {row[masterField].value(), row["@I"].asInteger()}))
        periods.push_back({from, to});
    return periods;
}

QDate firstDayOfWorkYear()
{
    return YearStartDate(firstWorkingDay());
}

static double sumOn(QDate day, std::span<const Share> shares)
{
    double sum = 0;
    for (const Share &share : shares)
        if (DateInPeriod(day, share.period.from, share.period.to))
            sum += share.percent;
    return sum;
}

std::optional<std::pair<QDate, double>> firstExcess(std::span<const Share> shares)
{
    constexpr double whole = 100.005; // thirds and sixths are typed rounded
    std::optional<std::pair<QDate, double>> first;
    for (const Share &beginning : shares) { // the sum grows only where a share begins
        const QDate day = beginning.period.from;
        if (const double sum = sumOn(day, shares); sum > whole && (!first || day < first->first))
            first = {day, sum};
    }
    return first;
}

void showAsWords(Field &field, const QString &yes, const QString &no)
{
    field.onGetText = [=](const Field &value, bool) {
        return value.isNull() ? QString() : value.asBoolean() ? yes : no;
    };
    field.onSetText = [=](Field &value, const QString &text) {
        text.isEmpty() ? value.clear() : value.setValue(text.compare(yes, Qt::CaseInsensitive) == 0);
    };
}
