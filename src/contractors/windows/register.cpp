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
    windows.addLibrary("actKontrakt", "Kontrakty", "view-task", 720, kept<TfrmKontrakt>,
                       "Kontrakty - pomocne przy analizie przychodów i kosztów (księga)");
    windows.addLibrary("acGrKontr", "Grupy kontrahentów", "folder-group", 780, kept<TfrmGrupaKontr>);
}
