#include "contractors/windows/register.h"

#include "contractors/kdm.h"
#include "contractors/printout.h"
#include "contractors/windows/grupakontr.h"
#include "contractors/windows/kontrah.h"
#include "contractors/windows/kontrakt.h"
#include "ui/windows/registry.h"

void registerContractorWindows(WindowRegistry &windows)
{
    keepDataModule<TKDM>();
    registerContractorCard();
    windows.add({.name = "actKontrahenci",
                 .kind = ModuleWindow::Kind::Companion,
                 .caption = "&Kontrahenci - biblioteka kontrahentów",
                 .shortCaption = "&Kontrah.",
                 .icon = "view-pim-contacts",
                 .place = 330,
                 .toolbar = "Dodatkowe okna",
                 .right = "GO_KO",
                 .window = kept<TfrmKontrah>});
    windows.add({.name = "actKontrakt",
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Kontrakty",
                 .hint = "Kontrakty - pomocne przy analizie przychodów i kosztów (księga)",
                 .icon = "view-task",
                 .menu = "&Okna/&Biblioteki",
                 .place = 720,
                 .window = kept<TfrmKontrakt>});
    windows.add({.name = "acGrKontr",
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Grupy kontrahentów",
                 .icon = "folder-group",
                 .menu = "&Okna/&Biblioteki",
                 .place = 780,
                 .window = kept<TfrmGrupaKontr>});
}
