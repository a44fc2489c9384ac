#include "banks/windows/register.h"

#include "banks/banks.h"
#include "banks/windows/banks.h"
#include "ui/windows/registry.h"

void registerBankWindows(WindowRegistry &windows)
{
    keepDataModule<TdtmBanks>();
    windows.addLibrary("actUS", "Urzędy skarbowe", "view-catalog", 801, kept<TUrzSkarbF>);
    windows.addLibrary("actBanki", "Banki", "view-institution", 802, kept<TBankF>);
}
