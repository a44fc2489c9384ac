/*
 * Enters four commands in the window registry and installs the function that fetches files. The
 * two page commands test for and open a page under the same name, and the update command runs a
 * function directly. The recommendation is the one entry with a dialog, which its window function
 * makes and its show function runs and disposes of.
 */
#include "network/windows/register.h"

#include "network/fetchfile.h"
#include "network/windows/newversion.h"
#include "network/windows/onlineservice.h"
#include "network/windows/recommend.h"
#include "ui/windows/registry.h"

void registerNetworkWindows(WindowRegistry &windows)
{
    // The call on the left yields the place where the fetching function is kept, so this
    // assignment installs fetchOrThrow there.
    fetchFile() = fetchOrThrow;
    windows.add({.name = "actStrona",
                 .caption = "Strona w internecie",
                 .icon = "globe",
                 .menu = "Pomo&c",
                 .place = 220,
                 .visible = [] { return hasWebPage("Strona"); },
                 .run = [] { openWebPage("Strona"); }});
    windows.add({.name = "actForum",
                 .caption = "Forum użytkowników",
                 .icon = "group",
                 .menu = "Pomo&c",
                 .place = 225,
                 .visible = [] { return hasWebPage("Forum"); },
                 .run = [] { openWebPage("Forum"); }});
    windows.add({.name = "actAktualizacja",
                 .caption = "&Aktualizacja programu",
                 .icon = "update-none",
                 .menu = "&Zbiory/&Narzędzia",
                 .place = 420,
                 .right = "NAD",
                 .run = showNewestVersion});
    windows.add({.name = "actPolec",
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Poleć znajomemu",
                 .icon = "mail-send",
                 .menu = "Pomo&c",
                 .place = 230,
                 .visible = isServiceSetUp,
                 .window = []() -> QWidget * { return new TfrmZnajomy; },
                 .show =
                     [](QWidget &dialog) {
                         static_cast<TfrmZnajomy &>(dialog).exec();
                         // The dialog is closed by now, but the caller still holds the reference.
                         // deleteLater leaves the deletion to the event loop.
                         dialog.deleteLater();
                     }});
}
