#include "contractors/windows/register.h"

#include "contractors/windows/forma.h"
#include "ui/registry.h"

void registerContractorWindows(WindowRegistry &windows)
{
    windows.add({.name = "actForma",
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Formy płatności",
                 .icon = "view-financial-payment-mode",
                 .menu = "&Ustawienia",
                 .place = 440,
                 .right = "NA_PS",
                 .window = kept<TfrmForma>});
}
