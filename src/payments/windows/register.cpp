#include "payments/windows/register.h"

#include "payments/dtmplatnosc.h"
#include "payments/windows/forma.h"
#include "payments/windows/odsetki.h"
#include "ui/windows/registry.h"

void registerPaymentWindows(WindowRegistry &windows)
{
    keepDataModule<TdtmPlatnosc>();
    windows.add({.name = "actCalcOdsetki",
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Kalkulator odsetkowy",
                 .icon = "view-group",
                 .place = 810,
                 .window = kept<TfrmCalcOdsetki>});
    windows.add({.name = "actOdsetki",
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Odsetki",
                 .hint = "Ustawowe odsetki za zwłokę w płatnościach",
                 .icon = "percent",
                 .menu = "&Ustawienia",
                 .place = 230,
                 .right = "NA_PS",
                 .window = kept<TfrmOdsetkiN>});
    windows.add({.name = "actForma",
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Formy płatności",
                 .icon = "view-financial-account-credit-card",
                 .menu = "&Ustawienia",
                 .place = 440,
                 .right = "NA_PS",
                 .window = kept<TfrmForma>});
}
