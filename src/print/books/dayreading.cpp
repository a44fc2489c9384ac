/*
 * Reads a span of days in portions whose length follows from the number of rows. `start` has to
 * come first, since it sets the row count and the first day that readSome works from; readSome
 * then moves m_next on until it has passed m_last. SummaryReading takes its span from the session
 * and counts the ledger rows in it.
 */
#include "print/books/dayreading.h"
#include "base/errors.h"
#include "core/opendatabase.h"
#include "core/remembered.h"
#include "core/session.h"
#include "print/books/longtable.h"

DayReading::DayReading(QDate first, QDate last) : GradualReading("Czytanie księgi"), m_first(first), m_last(last)
{
    if (!first.isValid() || !last.isValid())
        throw Error("Wybierz najpierw odpowiedni okres.");
}

QDate DayReading::nextUsedDay(QDate from, const QString &table, const QString &column) const
{
    const QString sql = QString(R"(SELECT min("%1") FROM firm."%2" WHERE "%1" BETWEEN ?1 AND ?2)").arg(column, table);
    // The minimum of no rows is NULL, which becomes an invalid date and so m_last.
    const QDate day = database().value(sql, {from, m_last}).toDate();
    return day.isValid() ? day : m_last;
}

QList<qint64> DayReading::changes() const
{
    return changesOf({"KSIEGA", "KSIEGPOZ", "KSIEGVAT", "KONTRAH", "KONTRADR", "ZDARZEN", "KNTRKTKS"});
}

int DayReading::start(int count)
{
    m_rows = count;
    m_next = m_first;
    clear(count);
    return count;
}

int DayReading::readSome()
{
    constexpr int rowsAtOnce = 2'000;
    // With 36,500 rows over 365 days, 364 * 2,000 / 36,500 gives portions of 19 days. The inner
    // max avoids a division by zero when there are no rows, the outer one asks for at least one
    // day.
    const int days = std::max(int(m_first.daysTo(m_last) * rowsAtOnce / std::max(m_rows, 1)), 1);
    const QDate end = lastOf(m_next, days);
    read(m_next, end);
    m_next = end.addDays(1);
    // Rows are estimated from the days passed; after the last day the fraction is 1 and the result
    // is m_rows itself.
    return int(m_rows * m_first.daysTo(m_next) / (m_first.daysTo(m_last) + 1));
}

SummaryReading::SummaryReading()
    : DayReading(session().dates().periodBegin, session().dates().periodEnd), m_period(periodPhrase())
{
}

Html SummaryReading::period() const
{
    const QDate last = lastRead();
    return last.isValid() && last < m_last ? periodPhrase(m_first, last) : m_period;
}

int SummaryReading::count() const
{
    return database()
        .value(R"(SELECT count(*) FROM firm."KSIEGA" WHERE "Data wpisu" BETWEEN ? AND ?)", {m_first, m_last})
        .toInt();
}
