#include "engine/server/serverwait.h"

#include "base/errors.h"
#include <QDeadlineTimer>
#include <QElapsedTimer>

static ServerWaitView *view = nullptr;
static int questions = 0; ///< one inside another
static QString computer; ///< that the outermost one asks
static QElapsedTimer since;
static bool isTelling = false;
static bool wasTold = false;
static bool isByItself = false;
static QDeadlineTimer givenUp;

void setServerWaitView(ServerWaitView *newView)
{
    view = newView;
    givenUp = {};
}

void giveUpServers()
{
    givenUp = QDeadlineTimer::Forever;
}

QScopedValueRollback<bool> askNoPassword()
{
    return QScopedValueRollback(isByItself, true);
}

ServerQuestion::ServerQuestion(const QString &asked)
{
    if (isTelling)
        throw AbortError();
    if (questions++ > 0)
        return;
    computer = asked;
    since.start();
}

ServerQuestion::~ServerQuestion()
{
    if (--questions == 0 && std::exchange(wasTold, false))
        view->isOver();
}

bool ServerQuestion::goesOn(bool isCutOff)
{
    if (givenUp.isForever())
        return false;
    const int seconds = int(since.elapsed() / 1000);
    if (!view || seconds == 0)
        return true;
    const QScopedValueRollback telling(isTelling, true);
    wasTold = true;
    const bool goesOn = view->waits({computer, seconds, isCutOff});
    if (!goesOn)
        givenUp.setRemainingTime(3'000);
    return goesOn;
}

QString ServerQuestion::newPassword(bool isWrong)
{
    if (!view || isByItself || givenUp.isForever())
        return {};
    const QScopedValueRollback telling(isTelling, true);
    wasTold = true;
    QString password = view->newPassword(isWrong);
    since.restart(); // it was the user who took so long
    if (password.isEmpty())
        givenUp.setRemainingTime(3'000);
    return password;
}

bool ServerQuestion::isTold()
{
    return view;
}

bool ServerQuestion::wasGivenUp()
{
    return !givenUp.hasExpired();
}
