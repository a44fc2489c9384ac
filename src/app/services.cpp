#include "app/services.h"

#include "app/openwindows.h"
#include "core/desktop.h"
#include "core/program.h"
#include "data/rights.h"
#include "data/users.h"
#include <QApplication>

void installServices()
{
    ProgramServices &services = program();
    services.checkSessionAlive = CheckSessionAlive;
    services.runCalculator = RunCalculator;
    services.hasRight = GroupAllows;
    services.applyTableRights = CheckRightsTable;
    services.closeOtherWindows = [] { return CloseAllWindows(QApplication::activeWindow()); };
    services.userName = [](int number) { return UserOf(number).name; };
}
