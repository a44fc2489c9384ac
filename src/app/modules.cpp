#include "app/modules.h"

#include "contractors/dtmplatnosc.h"
#include "contractors/kdm.h"
#include "contractors/windows/register.h"
#include "data/banks.h"
#include "data/rdm.h"
#include "data/windows/register.h"
#include "edecl/history.h"
#include "firms/dtmfirms.h"
#include "firms/dtmowners.h"
#include "firms/localities.h"
#include "firms/windows/register.h"
#include "ledger/dtmksiega.h"
#include "ledger/windows/register.h"
#include "maintenance/windows/register.h"
#include "pit/dtmpit.h"
#include "pit/windows/register.h"
#include "print/windows/register.h"
#include "reports/dtmzestaw.h"
#include "reports/windows/register.h"
#include "templates/windows/register.h"
#include "ui/windows/registry.h"
#include "vat/vatdeclarations.h"
#include "vat/windows/register.h"

void registerWindows()
{
    WindowRegistry &windows = WindowRegistry::instance();
    registerDataWindows(windows);
    registerFirmWindows(windows);
    registerTaxCommands();
    registerLedgerWindows(windows);
    registerVatWindows(windows);
    registerContractorWindows(windows);
    registerPrintWindows(windows);
    registerTemplateWindows(windows);
    registerReportWindows(windows);
    registerMaintenanceWindows(windows);
}

void makeDataModules()
{
    dataModule<TDM>();
    dataModule<TRDM>();
    dataModule<TdtmBanks>();
    dataModule<TdtmFirms>();
    dataModule<TdtmOwners>();
    dataModule<TdtmPIT>();
    dataModule<TdtmLocalities>();
    dataModule<TKDM>();
    dataModule<TdtmPlatnosc>();
    dataModule<TdtmKsiega>();
    dataModule<VatDeclarations>();
    dataModule<TdtmEdek>();
    dataModule<TdtmZestaw>();
}
