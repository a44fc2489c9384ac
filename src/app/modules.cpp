#include "app/modules.h"

#include "contractors/windows/register.h"
#include "data/dm.h"
#include "print/windows/register.h"
#include "ui/registry.h"

void registerWindows()
{
    WindowRegistry &windows = WindowRegistry::instance();
    registerContractorWindows(windows);
    registerPrintWindows(windows);
}

void makeDataModules()
{
    dataModule<TDM>();
}
