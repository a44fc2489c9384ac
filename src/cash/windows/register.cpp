#include "cash/windows/register.h"

#include "cash/dtmkasa.h"
#include "cash/printouts.h"
#include "cash/windows/kasa.h"
#include "cash/windows/kpopis.h"
#include "ui/windows/registry.h"

void registerCashWindows(WindowRegistry &windows)
{
    keepDataModule<TdtmKasa>();
    registerCashDocuments();
    windows.add({.name = "actKasaBank",
                 .caption = "Ka&sa/Bank - raporty kasowe i bankowe",
                 .shortCaption = "Ka&sa",
                 .icon = "wallet-open",
                 .place = 210,
                 .toolbar = "Kasa / Windykacja",
                 .right = "GO_KAS",
                 .firmSwitch = "KasaWlaczona",
                 .window = kept<TfrmKasa>});
    windows.add({.name = "actKpOpis",
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Opisy dokumentów kasowych",
                 .icon = "view-list-text",
                 .menu = "&Okna/&Biblioteki",
                 .place = 780,
                 .right = "GO_KAS",
                 .window = kept<TfrmKpOpis>});
}
