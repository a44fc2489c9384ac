/*
 * Computes month names, quarters, period limits and working days from the dates it is given. Only
 * PeriodToDates() also looks at today's date. The working-day functions rest on one holiday test,
 * which joins a table of fixed days with those counted from Easter, and each adds its own rule for
 * weekends. Months count from 1 except in QuarterOfMonth(), whose callers here subtract 1.
 */
#include "base/dates.h"

#include "base/clock.h"
#include "base/formats.h"
#include <QStringList>
#include <algorithm>

QString MonthName(int month, MonthCase form)
{
    static const QStringList nominative{"Styczeń", "Luty",     "Marzec",   "Kwiecień",    "Maj",      "Czerwiec",
                                        "Lipiec",  "Sierpień", "Wrzesień", "Październik", "Listopad", "Grudzień"};
    static const QStringList genitive{"stycznia", "lutego",   "marca",    "kwietnia",     "maja",      "czerwca",
                                      "lipca",    "sierpnia", "września", "października", "listopada", "grudnia"};
    // value() gives an empty string for an index outside the list, where operator[] would not be
    // allowed.
    return (form == MonthCase::Genitive ? genitive : nominative).value(month - 1);
}

QString MonthRoman(int month)
{
    static const QStringList numerals{"I", "II", "III", "IV", "V", "VI", "VII", "VIII", "IX", "X", "XI", "XII"};
    return numerals.value(month - 1);
}

int QuarterOfMonth(int year, int month)
{
    // Months just past the end matter to IsQuarterEndMonth(): 12 gives 5 here and -1 in 2004, both
    // different from December's 4.
    if (year != 2004)
        return month / 3 + 1;
    return month < 0 || month > 11 ? -1 : month <= 3 ? 1 : month <= 5 ? 2 : month <= 8 ? 3 : 4;
}

bool IsQuarterEndMonth(int year, int month)
{
    // With months counted from 0, `month` is the following one. For March the quarters of 2 and 3
    // are compared: 1 and 2 in an ordinary year, but 1 and 1 in 2004.
    return QuarterOfMonth(year, month - 1) != QuarterOfMonth(year, month);
}

QString QuarterRoman(int year, int month)
{
    return month < 1 || month > 12 ? "Brak" : MonthRoman(QuarterOfMonth(year, month - 1));
}

int DaysInMonth(int year, int month)
{
    return year > 0 && month >= 1 && month <= 12 ? QDate(year, month, 1).daysInMonth() : 0;
}

QDate FirstDayOfYear(QDate date)
{
    return QDate(date.year(), 1, 1);
}
QDate YearStartDate(QDate date)
{
    return FirstDayOfYear(date);
}
QDate YearEndDate(QDate date)
{
    return QDate(date.year(), 12, 31);
}
QDate StartOfMonthDate(QDate date)
{
    return QDate(date.year(), date.month(), 1);
}
QDate EndOfMonthDate(QDate date)
{
    return QDate(date.year(), date.month(), date.daysInMonth());
}
int QuarterFirstMonth(int month)
{
    // May gives 4 / 3 * 3 + 1 = 4, April. These are calendar quarters in every year; the exception
    // of 2004 isn't applied.
    return (month - 1) / 3 * 3 + 1;
}
int QuarterLastMonth(int month)
{
    return QuarterFirstMonth(month) + 2;
}
QDate SameDayNextMonth(QDate date)
{
    return date.addMonths(1);
}

QDate QuarterStartIf(bool quarterly, QDate date)
{
    return quarterly ? QDate(date.year(), QuarterFirstMonth(date.month()), 1) : date;
}

bool DateInRange(QDate date, QDate from, QDate to)
{
    // A null date sorts before every valid one, so a null `from` sets no limit, but a null `to`
    // lets no valid date pass.
    return date >= from && date <= to;
}

bool DateInPeriod(QDate date, QDate from, QDate to)
{
    // A null `date` passes as well, unless `from` is set.
    return (from.isNull() || date >= from) && (to.isNull() || date <= to);
}

QString dateToDMY(QDate date)
{
    return date.toString("dd-MM-yyyy");
}

QDate StrToDateDMY(const QString &text)
{
    // The guard needs a name to live until parseDate() has returned; a temporary would be gone
    // before the text is read.
    const FormatsGuard stored{Formats{}};
    return parseDate(text);
}

QString CompactDateToShort(const QString &yyyymmdd)
{
    const QDate date = QDate::fromString(yyyymmdd, "yyyyMMdd");
    return (date.isValid() ? date : parseDate(yyyymmdd)).toString("dd-MM-yy");
}

/// The day and month of a date in another year; 29 February becomes the 28th where there is none.
static QDate movedInto(int year, QDate date)
{
    // Without the limit, 29 February moved into 2023 would be an invalid date.
    return QDate(year, date.month(), std::min(date.day(), DaysInMonth(year, date.month())));
}

DatePeriod PeriodToDates(int year, int kind, QDate from, QDate to, QDate byDefault)
{
    // Done first, since the branches below build their dates from the year. It also catches a year
    // left at 0.
    if (std::abs(year - Clock::today().year()) > 100)
        year = byDefault.year();
    if (kind >= 1 && kind <= 12)
        return {year, QDate(year, kind, 1), QDate(year, kind, DaysInMonth(year, kind))};
    switch (kind) {
    case WholeYear:
        return {year, QDate(year, 1, 1), QDate(year, 12, 31)};
    case FromTo:
        // Each end is filled by itself: a null `from` means 1 January even when `to` is given.
        return {year, from.isNull() ? QDate(year, 1, 1) : movedInto(year, from),
                to.isNull() ? QDate(year, 12, 31) : movedInto(year, to)};
    case Everything:
        return {};
    }
    // The dates stay as they came, but the year may already be that of `byDefault`.
    return {year, from, to};
}

/// The Gregorian Easter rule (Meeus, Jones, Butcher).
QDate easterSunday(int year)
{
    const int a = year % 19, b = year / 100, c = year % 100;
    // Days from 21 March to the Easter full moon; `l` counts on from the day after it to Sunday.
    // For 2024, h is 4 and l is 5.
    const int h = (19 * a + b - b / 4 - (b - (b + 8) / 25 + 1) / 3 + 15) % 30;
    const int l = (32 + 2 * (b % 4) + 2 * (c / 4) - h - c % 4) % 7;
    const int m = (a + 11 * h + 22 * l) / 451;
    const int days = h + l - 7 * m + 114;
    // 2024 has 4 + 5 + 114 = 123 days: 123 / 31 is month 3 and the remainder 30 plus 1 is the
    // 31st, so 31 March.
    return QDate(year, days / 31, days % 31 + 1);
}

static bool isMovableHoliday(QDate date)
{
    const auto sinceEaster = easterSunday(date.year()).daysTo(date);
    // Easter Sunday needs no entry, as both users of isHoliday() test for Sundays themselves.
    return sinceEaster == 1 || sinceEaster == 60; // Easter Monday, Corpus Christi
}

static bool isHoliday(QDate date)
{
    struct Holiday {
        int day, month, since;
    };
    // `since` is the first year in which the day counts; 0 sets no limit.
    static constexpr Holiday holidays[] = {{1, 1, 0},  {6, 1, 0},   {1, 5, 0},      {3, 5, 0},   {15, 8, 0},
                                           {1, 11, 0}, {11, 11, 0}, {24, 12, 2025}, {25, 12, 0}, {26, 12, 0}};
    return isMovableHoliday(date) || std::any_of(std::begin(holidays), std::end(holidays), [date](Holiday h) {
               return date.day() == h.day && date.month() == h.month && date.year() >= h.since;
           });
}

bool IsWorkingDay(QDate date)
{
    // This exception stands here and not in the table, because ShiftToWorkingDay() reads the table
    // directly and skips 6 January in earlier years too.
    const bool stillWorked = date.month() == 1 && date.day() == 6 && date.year() <= 2010;
    return date.dayOfWeek() < Qt::Saturday && (stillWorked || !isHoliday(date));
}

QDate ShiftToWorkingDay(Shift direction, bool saturdayWorks, QDate date)
{
    const bool forward = direction == Shift::Forward;
    // A step can land on another free day, so the tests start again after each. Forward from
    // Saturday, 4 April 2026, goes to Easter Monday and then to Tuesday, 7 April.
    for (;;) {
        if (isHoliday(date))
            date = date.addDays(forward ? 1 : -1);
        else if (date.dayOfWeek() == Qt::Saturday && !saturdayWorks)
            date = date.addDays(forward ? 2 : -1);
        else if (date.dayOfWeek() == Qt::Sunday)
            date = date.addDays(forward ? 1 : -2);
        else
            return date;
    }
}
