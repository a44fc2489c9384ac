#include "users/windows/register.h"

#include "core/session.h"
#include "ui/windows/registry.h"
#include "users/rdm.h"
#include "users/windows/groups.h"
#include "users/windows/password.h"
#include "users/windows/users.h"

void registerUserWindows(WindowRegistry &windows)
{
    keepDataModule<TRDM>();
    const auto dialog = ModuleWindow::Kind::Dialog;
    windows.add({.name = "actUzytkownicy",
                 .kind = ModuleWindow::Kind::Companion,
                 .caption = "Użytko&wnicy",
                 .shortCaption = "&Użytk.",
                 .hint = "Użytkownicy programu",
                 .icon = "view-process-users",
                 .menu = "&Zbiory",
                 .place = 130,
                 .toolbar = "Firmy / Użytkownicy",
                 .enabled = IsAdministrator,
                 .window = kept<TUserF>});
    windows.add({.name = "actGrupyUzytk",
                 .kind = dialog,
                 .caption = "Grupy użytkowników",
                 .icon = "user-group-properties",
                 .menu = "&Zbiory/&Narzędzia",
                 .place = 335,
                 .right = "NA_GU",
                 .window = kept<TfrmGrpRights>});
    windows.add({.name = "actHaslo",
                 .kind = dialog,
                 .caption = "Hasło użytkownika",
                 .icon = "document-encrypt",
                 .menu = "&Ustawienia",
                 .place = 110,
                 .window = []() -> QWidget * { return new TfrmPass; },
                 .show =
                     [](QWidget &panel) {
                         static_cast<TfrmPass &>(panel).Execute();
                         panel.deleteLater();
                     }});
}
