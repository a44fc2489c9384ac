#include "firms/windows/register.h"

#include "firms/windows/firmcard.h"
#include "ui/registry.h"

void registerFirmWindows(WindowRegistry &windows)
{
    windows.add({.name = "actFirmy",
                 .kind = ModuleWindow::Kind::Companion,
                 .caption = "Fir&my",
                 .shortCaption = "&Firmy",
                 .hint = "Firmy - dane i ustawienia firm",
                 .icon = "view-bank",
                 .menu = "&Zbiory",
                 .place = 120,
                 .toolbar = "Firmy / Użytkownicy",
                 .right = "GO_FI",
                 .window = kept<TFirmF>});
}
