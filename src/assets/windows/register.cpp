/*
 * Enters two register windows and two dictionaries in the window registry, after making the data
 * module and the document templates available. Each window is handed over as kept<...>, not as a
 * finished object, so no form is constructed in this function itself.
 */
#include "assets/windows/register.h"

#include "assets/forms/assetforms.h"
#include "assets/windows/dictionaries.h"
#include "assets/windows/srodkitrwale.h"
#include "assets/windows/wyposazenie.h"
#include "ui/windows/registry.h"

void registerAssetWindows(WindowRegistry &windows)
{
    // Comes before the windows, since TfrmST reaches for dataModule<TSrDM>() as soon as it is
    // constructed.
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
    windows.addLibrary("actGrupy", "Grupy środków", "folder-group", 740, kept<TfrmGrupa>,
                       "Grupy środków trwałych i wyposażenia");
    windows.addLibrary("actKST", "KŚT", "view-list-tree", 805, kept<TfrmKST>, "Klasyfikacja środków trwałych");
}
