#include "app/modules.h"

#include "contractors/windows/register.h"
#include "data/dm.h"
#include "ui/registry.h"

void registerWindows()
{
    WindowRegistry &windows = WindowRegistry::instance();
    registerContractorWindows(windows);
}

void makeDataModules()
{
    dataModule<TDM>();
}
