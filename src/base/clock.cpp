/*
 * Gives the local time without its milliseconds, or, unchanged, the time last handed to set(),
 * which today() follows too.
 */
#include "base/clock.h"

static std::optional<QDateTime> fixedTime;

QDateTime Clock::now()
{
    if (fixedTime)
        return *fixedTime;
    auto now = QDateTime::currentDateTime();
    now.setTime(QTime(now.time().hour(), now.time().minute(), now.time().second()));
    return now;
}

QDate Clock::today()
{
    return now().date();
}

void Clock::set(std::optional<QDateTime> fixed)
{
    fixedTime = fixed;
}
