/*
 * Reads a period in pieces of a month at most, so that progress can be shown and the user can
 * break off between them. The reading itself is the caller's function; readPeriodOfWork adds the
 * checks before it and names what was read after it.
 */
#include "print/books/monthreading.h"
#include "base/dates.h"
#include "base/errors.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "core/session.h"
#include "data/typednow.h"
#include "engine/readtogether.h"
#include "print/books/longtable.h"

QDate readMonths(QDate first, QDate last, int rows, const QString &caption,
                 const std::function<void(QDate from, QDate to)> &read)
{
    constexpr int rowsInNoTime = 20'000;
    const ReadTogether together(database());
    Progress progress(rowsInNoTime, rows, caption, "Czytanie księgi");
    const qint64 days = first.daysTo(last) + 1;
    QDate next = first;
    do {
        // From 15 January to 10 March the pieces are 15 to 31 January, February, and 1 to 10
        // March.
        const QDate end = std::min(EndOfMonthDate(next), last);
        read(next, end);
        next = end.addDays(1);
        // Goes by days, not by rows read: of 900 rows over 90 days, January's 31 days count as
        // 310.
        progress.setPosition(int(rows * first.daysTo(next) / days));
    } while (next <= last && !progress.broken());
    // The first piece is read in any case, so this is no earlier than its end.
    return next.addDays(-1);
}

Html readPeriodOfWork(const QString &caption, const std::function<void(QDate from, QDate to)> &read)
{
    const auto &[first, last] = std::pair(session().dates().periodBegin, session().dates().periodEnd);
    if (!first.isValid() || !last.isValid())
        throw Error("Wybierz najpierw odpowiedni okres.");
    askAboutTyping(first, last);
    const QString count = R"(SELECT count(*) FROM firm."KSIEGA" WHERE "Data wpisu" BETWEEN ? AND ?)";
    const QDate end = readMonths(first, last, database().value(count, {first, last}).toInt(), caption, read);
    // A summary that was broken off must not bear the name of the whole period.
    return end < last ? periodPhrase(first, end) : periodPhrase();
}
