#pragma once

#include <QDate>
#include <QString>
#include <cstdlib>

// Dates of the books. A null date is "none", or an open end where a period is meant.

enum class MonthCase { Nominative, Genitive };
QString MonthName(int month, MonthCase form = MonthCase::Nominative); ///< "Styczeń", "stycznia"; empty outside 1 to 12
QString MonthRoman(int month); ///< "I" to "XII"; empty outside 1 to 12

int DaysInMonth(int year, int month); ///< 0 for a month or a year that does not exist
QDate FirstDayOfYear(QDate date);
QDate YearStartDate(QDate date);
QDate YearEndDate(QDate date);
QDate StartOfMonthDate(QDate date);
QDate EndOfMonthDate(QDate date);
int QuarterFirstMonth(int month);
int QuarterLastMonth(int month);

// Quarters of declarations: in 2004, when Poland joined the EU in May, they ended with April, June, September and
// December.
int QuarterOfMonth(int year, int month); ///< 1 to 4, for a month counted from 0
bool IsQuarterEndMonth(int year, int month);
QString QuarterRoman(int year, int month); ///< "I" to "IV"; "Brak" outside 1 to 12

QDate QuarterStartIf(bool quarterly, QDate date); ///< the first day of the date's quarter, or the date itself
QDate SameDayNextMonth(QDate date); ///< 31 January gives the last day of February
bool DateInRange(QDate date, QDate from, QDate to);
bool DateInPeriod(QDate date, QDate from, QDate to); ///< a null `to` is open

/// The form of stored dates, "31-12-2024". Reading throws ErrorKind::InvalidDate.
QString dateToDMY(QDate date);
QDate StrToDateDMY(const QString &text);
QString CompactDateToShort(const QString &yyyymmdd); ///< "20241231" gives "31-12-24"

/// What the period of work covers: 1 to 12 is a month, the rest by name.
enum PeriodKind { WholeYear = 13, FromTo = 14, Everything = 15 };

struct DatePeriod {
    int year = 0;
    QDate from;
    QDate to;
    bool operator==(const DatePeriod &) const = default;
};

/// The first and last day of a period. A year more than 100 years away from today gives way to that of `byDefault`.
/// FromTo keeps the days and months of `from` and `to` (the whole year when both are null) and moves them into the
/// year; Everything has neither dates nor year. A kind that does not exist changes nothing.
DatePeriod PeriodToDates(int year, int kind, QDate from, QDate to, QDate byDefault);

QDate easterSunday(int year);
/// Neither a weekend nor a public holiday; 6 January counts as one since 2011, 24 December since 2025.
bool IsWorkingDay(QDate date);

enum class Shift { Forward, Back };
/// The nearest working day in that direction, the date itself when it is one: for due dates. 6 January is skipped in
/// every year.
QDate ShiftToWorkingDay(Shift direction, bool saturdayWorks, QDate date);

/// Dates of one document seldom lie more than half a year from each other: rather is one of them mistyped.
inline constexpr int farDays = 183;
inline bool isFarFrom(QDate entered, QDate date)
{
    return entered.isValid() && date.isValid() && std::abs(entered.daysTo(date)) > farDays;
}
