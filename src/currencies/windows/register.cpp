/*
 * Enters the currencies window in the registry as a dialog of the settings menu, with its
 * visibility given as a function, so that it can follow the current firm's switch.
 */
#include "currencies/windows/register.h"

#include "currencies/windows/currencies.h"
#include "data/dm.h"
#include "ui/windows/registry.h"

void registerCurrencyWindows(WindowRegistry &windows)
{
    windows.add({.name = "actWaluty",
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Waluty",
                 .icon = "format-currency",
                 .menu = "&Ustawienia",
                 .place = 220,
                 .visible = [] { return DM().CurrenciesOn(); },
                 .window = kept<TfrmWaluty>});
}
