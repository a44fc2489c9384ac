#include "assets/windows/register.h"

#include "assets/forms/assetforms.h"
#include "assets/windows/dictionaries.h"
#include "assets/windows/srodkitrwale.h"
#include "assets/windows/wyposazenie.h"
#include "ui/windows/registry.h"

void registerAssetWindows(WindowRegistry &windows)
{
    keepDataModule<TSrDM>();
    RegisterFixedAssetTemplates();
    windows.add({.name = "actSrodkiTrwale",
                 .caption = "Ś&rodki trwałe - ewidencja środków trwałych",
                 .shortCaption = "Ś&rodki",
                 .icon = "view-financial-account-asset",
                 .place = 120,
                 .toolbar = "Główne okna",
                 .right = "GO_ST",
                 .window = kept<TfrmST>});
    windows.add({.name = "actWyposazenie",
                 .caption = "&Wyposażenie - ewidencja wyposażenia",
                 .shortCaption = "&Wyp.",
                 .icon = "package",
                 .place = 130,
                 .toolbar = "Główne okna",
                 .right = "GO_WYP",
                 .window = kept<TfrmWYP>});
    windows.add({.name = "actGrupy",
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Grupy środków",
                 .hint = "Grupy środków trwałych i wyposażenia",
                 .icon = "folder-group",
                 .menu = "&Okna/&Biblioteki",
                 .place = 740,
                 .window = kept<TfrmGrupa>});
    windows.add({.name = "actKST",
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "KŚT",
                 .hint = "Klasyfikacja środków trwałych",
                 .icon = "view-list-tree",
                 .menu = "&Okna/&Biblioteki",
                 .place = 805,
                 .window = kept<TfrmKST>});
}
