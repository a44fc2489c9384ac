#include "banks/windows/register.h"

#include "banks/banks.h"
#include "banks/windows/banks.h"
#include "ui/windows/registry.h"

void registerBankWindows(WindowRegistry &windows)
{
    keepDataModule<TdtmBanks>();
    const auto dialog = ModuleWindow::Kind::Dialog;
    windows.add({.name = "actUS",
                 .kind = dialog,
                 .caption = "Urzędy skarbowe",
                 .icon = "view-catalog",
                 .menu = "&Okna/&Biblioteki",
                 .place = 801,
                 .window = kept<TUrzSkarbF>});
    windows.add({.name = "actBanki",
                 .kind = dialog,
                 .caption = "Banki",
                 .icon = "view-institution",
                 .menu = "&Okna/&Biblioteki",
                 .place = 802,
                 .window = kept<TBankF>});
}
