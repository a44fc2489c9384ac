#pragma once

#include <QDate>
#include <QString>
#include <optional>
#include <span>
#include <vector>

class Field;
class QzTable;

// What the tables of periods share: rows from "Od" to "Do" of which no two of one master hold on the same day.

/// Both days count; a null `to` is open.
struct DateSpan {
    QDate from, to;

    bool operator==(const DateSpan &) const = default;
};

/// Throws when the period has no beginning, ends before it, or has a day in common with one of the others. `what` is
/// the period's name in that message: "udziału".
void checkPeriod(const DateSpan &period, std::span<const DateSpan> others, const QString &what);
/// The stored periods of the row's master, without the row's own, in the order of their beginning.
std::vector<DateSpan> otherPeriods(const QzTable &row, const QString &masterField);

/// The first of January of the year whose books are kept: that of the period of work, which can be long over.
QDate firstDayOfWorkYear();

struct Share {
    DateSpan period;
    double percent = 0;
};
/// From the first day on which the shares add up to more than the whole firm: that day and their sum.
std::optional<std::pair<QDate, double>> firstExcess(std::span<const Share> shares);

/// A boolean that users read and type as one of two words.
void showAsWords(Field &field, const QString &yes, const QString &no);
