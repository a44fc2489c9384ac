#include "app/services.h"

#include "core/datamodule.h"
#include "core/desktop.h"
#include "core/program.h"
#include "core/session.h"
#include "data/users.h"

/// A column of the user's group; a user without a group has no right.
static bool groupAllows(const QString &right)
{
    return CurrentUserNumber() == 1
        || database()
               .value(QString(R"(SELECT g."%1" FROM bin."USERS" u JOIN bin."RIGHTS" g ON g."@I"=u."@IRights"
                                 WHERE u."@I"=?1)")
                          .arg(right),
                      {CurrentUserNumber()})
               .toBool();
}

void installServices()
{
    ProgramServices &services = program();
    services.checkSessionAlive = CheckSessionAlive;
    services.runCalculator = RunCalculator;
    services.hasRight = groupAllows;
    services.userName = [](int number) { return UserOf(number).name; };
}
