#include "core/session.h"

#include "base/clock.h"
#include "base/fileplace.h"

Session &session()
{
    static Session theOne;
    return theOne;
}

static const bool databasePlaceKnown = [] {
    setDatabasePlace([] { return session().databaseFolder; });
    return true;
}();

WorkDates WorkDates::atStart()
{
    const QDate today = Clock::today();
    WorkDates dates;
    dates.date = today;
    dates.periodBegin = YearStartDate(today);
    dates.periodEnd = YearEndDate(today);
    dates.year = today.year();
    return dates;
}

void Session::setUser(const User &user)
{
    m_user = user;
    Q_EMIT userChanged();
}

void Session::setFirm(const Firm &firm)
{
    m_firm = firm;
    Q_EMIT firmChanged();
}

void Session::setDates(const WorkDates &dates)
{
    m_dates = dates;
    Q_EMIT datesChanged();
}

void Session::clear()
{
    databaseFolder = tempFolder = connectionId = activeWindow = QString();
    serviceMode = diagnostics = false;
    m_user = {};
    m_firm = {};
    m_dates = WorkDates::atStart();
}

int userBit(int user)
{
    return user >= 1 && user <= 32 ? int(1u << (user - 1)) : 0;
}

QString userMark(int user)
{
    return QString(R"((coalesce("@P",0)&(%1))<>0)").arg(userBit(user));
}
