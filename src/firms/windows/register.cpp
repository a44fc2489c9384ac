#include "firms/windows/register.h"

#include "data/dm.h"
#include "firms/dtmfirms.h"
#include "firms/dtmowners.h"
#include "firms/localities.h"
#include "firms/windows/firmcard.h"
#include "firms/windows/firmimport.h"
#include "firms/windows/localities.h"
#include "firms/windows/owners.h"
#include "ui/files/importtextdialog.h"
#include "ui/windows/registry.h"

void registerFirmWindows(WindowRegistry &windows)
{
    keepDataModule<TdtmFirms>();
    keepDataModule<TdtmOwners>();
    keepDataModule<TdtmLocalities>();
    gridMenus().importDbf = [general = gridMenus().importDbf](GridWindow &window) {
        qobject_cast<TFirmF *>(&window) ? void(TFImportDbfF(&window).exec()) : general(window);
    };
    gridMenus().importText = [general = gridMenus().importText](GridWindow &window) {
        if (!qobject_cast<TFirmF *>(&window))
            return general(window);
        TImportTxtF dialog(DM().FirmT, &window);
        dialog.offersDeleting = false; // a firm goes with its books, and the current one never does
        dialog.exec();
    };
    windows.add({.name = "actFirmy",
                 .kind = ModuleWindow::Kind::Companion,
                 .caption = "Fir&my",
                 .shortCaption = "&Firmy",
                 .hint = "Firmy - dane i ustawienia firm",
                 .icon = "go-home",
                 .menu = "&Zbiory",
                 .place = 120,
                 .toolbar = "Firmy / Użytkownicy",
                 .right = "GO_FI",
                 .window = kept<TFirmF>});
    windows.add({.name = "actOwners",
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Właściciel&e - ewidencja właścicieli i wspólników",
                 .shortCaption = "W&łaśc.",
                 .icon = "user-identity",
                 .key = Qt::Key_E,
                 .place = 410,
                 .toolbar = "Firmy / Użytkownicy",
                 .right = "GO_OWN",
                 .enabled = [] { return DM().CurrentFirmValue("RodzajPodatnika").toInt() < 2; }, // no legal person
                 .window = kept<TfrmOwners>});
    windows.addLibrary("actMSC", "Miejscowości", "map-flat", 803, kept<TfrmMSC>);
    windows.addLibrary("actKodyPoczt", "Kody pocztowe", "mark-location", 804, kept<TfrmKodyPoczt>);
}
