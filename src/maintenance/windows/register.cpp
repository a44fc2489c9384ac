#include "maintenance/windows/register.h"

#include "maintenance/windows/tblmon.h"
#include "ui/windows/registry.h"

void registerMaintenanceWindows(WindowRegistry &windows)
{
    windows.add({.name = "actMonitorBazy",
                 .caption = "Monitor bazy danych",
                 .icon = "server-database",
                 .menu = "&Zbiory/&Narzędzia",
                 .place = 400,
                 .run = [] { static_cast<TfrmTblMon *>(kept<TfrmTblMon>())->Execute(); }});
}
