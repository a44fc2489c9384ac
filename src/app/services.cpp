#include "app/services.h"

#include "app/openwindows.h"
#include "core/desktop.h"
#include "core/program.h"
#include "core/session.h"
#include "users/rights.h"
#include "users/users.h"
#include <QApplication>
#include <QWidget>

/// The window that the user works in, though a question about it may have the focus now.
static const QWidget *moduleWindowInUse()
{
    for (const QWidget *window : QApplication::topLevelWidgets())
        if (window->objectName() == session().activeWindow)
            return window;
    return nullptr;
}

void installServices()
{
    ProgramServices &services = program();
    services.checkSessionAlive = CheckSessionAlive;
    services.leaveClosedFirm = leaveClosedFirm;
    services.runCalculator = RunCalculator;
    services.logOffAndQuit = [] { QCoreApplication::exit(1); };
    services.hasRight = groupAllows;
    services.applyTableRights = CheckRightsTable;
    services.closeOtherWindows = [] { return CloseAllWindows(moduleWindowInUse()); };
    services.userName = [](int number) { return userNumbered(number).name; };
}
