#include "data/windows/register.h"

#include "banks/banks.h"
#include "banks/windows/banks.h"
#include "core/program.h"
#include "core/session.h"
#include "currencies/windows/currencies.h"
#include "data/dm.h"
#include "data/windows/about.h"
#include "data/windows/background.h"
#include "data/windows/dates.h"
#include "data/windows/help.h"
#include "data/windows/parameters.h"
#include "network/fetchfile.h"
#include "network/windows/newversion.h"
#include "network/windows/onlineservice.h"
#include "network/windows/recommend.h"
#include "ui/windows/registry.h"
#include "users/rdm.h"
#include "users/windows/groups.h"
#include "users/windows/password.h"
#include "users/windows/users.h"

namespace {

template <class Window> QWidget *fresh()
{
    return new Window;
}

void showOnce(QWidget &dialog)
{
    static_cast<QDialog &>(dialog).exec();
    dialog.deleteLater();
}

/// The same for a panel that makes its own dialog.
template <class Panel> void executeOnce(QWidget &panel)
{
    static_cast<Panel &>(panel).Execute();
    panel.deleteLater();
}

} // namespace

void registerDataWindows(WindowRegistry &windows)
{
    keepDataModule<TDM>();
    keepDataModule<TRDM>();
    keepDataModule<TdtmBanks>();
    fetchFile() = FetchFile;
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
    windows.add({.name = "actParametry",
                 .kind = dialog,
                 .caption = "Parametry naliczania",
                 .icon = "view-statistics",
                 .menu = "&Ustawienia",
                 .place = 210,
                 .right = "NA_PS",
                 .window = kept<TParametryF>});
    windows.add({.name = "actWaluty",
                 .kind = dialog,
                 .caption = "Waluty",
                 .icon = "format-currency",
                 .menu = "&Ustawienia",
                 .place = 220,
                 .visible = [] { return DM().CurrenciesOn(); },
                 .window = kept<TfrmWaluty>});
    windows.add({.name = "actHaslo",
                 .kind = dialog,
                 .caption = "Hasło użytkownika",
                 .icon = "document-encrypt",
                 .menu = "&Ustawienia",
                 .place = 110,
                 .window = fresh<TfrmPass>,
                 .show = executeOnce<TfrmPass>});
    windows.add({.name = "actTlo",
                 .kind = dialog,
                 .caption = "Tło",
                 .icon = "viewimage",
                 .menu = "&Ustawienia",
                 .place = 450,
                 .window = fresh<TfrmSetTlo>,
                 .show = executeOnce<TfrmSetTlo>});
    windows.add({.name = "actPomoc",
                 .kind = ModuleWindow::Kind::Companion,
                 .caption = "Instrukcja obsługi",
                 .icon = "help-contents",
                 .menu = "Pomo&c",
                 .place = 110,
                 .window = [] { return HelpWindow(); }});
    windows.add({.name = "actSzybkiStart",
                 .caption = "Szybki start",
                 .icon = "help-hint",
                 .menu = "Pomo&c",
                 .place = 115,
                 .run = [] { ShowHelp("20"); }});
    windows.add({.name = "actInstrukcjaDruk",
                 .caption = "Instrukcja obsługi do wydrukowania",
                 .icon = "document-print",
                 .menu = "Pomo&c",
                 .place = 120,
                 .visible = hasPrintableManual,
                 .run = OpenPrintableManual});
    windows.add({.name = "actStrona",
                 .caption = "Strona w internecie",
                 .icon = "globe",
                 .menu = "Pomo&c",
                 .place = 220,
                 .visible = [] { return hasWebPage("Strona"); },
                 .run = [] { OpenWebPage("Strona"); }});
    windows.add({.name = "actForum",
                 .caption = "Forum użytkowników",
                 .icon = "group",
                 .menu = "Pomo&c",
                 .place = 225,
                 .visible = [] { return hasWebPage("Forum"); },
                 .run = [] { OpenWebPage("Forum"); }});
    windows.add({.name = "actAktualizacja",
                 .caption = "&Aktualizacja programu",
                 .icon = "update-none",
                 .menu = "&Zbiory/&Narzędzia",
                 .place = 420,
                 .right = "NAD",
                 .run = ShowNewestVersion});
    windows.add({.name = "actPolec",
                 .kind = dialog,
                 .caption = "Poleć znajomemu",
                 .icon = "mail-send",
                 .menu = "Pomo&c",
                 .place = 230,
                 .visible = isServiceSetUp,
                 .window = fresh<TfrmZnajomy>,
                 .show = showOnce});
    windows.add({.name = "actOProgramie",
                 .kind = dialog,
                 .caption = "&O programie ...",
                 .icon = "help-about",
                 .menu = "Pomo&c",
                 .place = 310,
                 .window = fresh<TAboutF>,
                 .show = showOnce});
    program().showHelp = ShowHelp;
    program().showDatesDialog = [] { return TSetDateF().Execute(); };
}
