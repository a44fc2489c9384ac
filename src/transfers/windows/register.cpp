#include "transfers/windows/register.h"

#include "transfers/windows/printsettings.h"
#include "transfers/windows/przelewy.h"
#include "ui/windows/registry.h"

void registerTransferWindows(WindowRegistry &windows)
{
    keepDataModule<TPrzDM>();
    windows.add({.name = "actPrzelewy",
                 .caption = "&Przelewy - polecenia przelewów oraz bankowe dowody wpłaty",
                 .shortCaption = "&Przelewy",
                 .icon = "view-bank",
                 .place = 240,
                 .toolbar = "Kasa / Windykacja",
                 .right = "GO_PZ",
                 .window = kept<TKPrzelewF>});
    windows.add({.name = "actSetPrzel",
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Konfiguracja przelewów",
                 .icon = "view-bank",
                 .menu = "&Ustawienia",
                 .place = 430,
                 .right = "NA_PS",
                 .run = ConfigureTransferPrint});
}
