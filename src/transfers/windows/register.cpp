#include "transfers/windows/register.h"

#include "firms/windows/bankaccounts.h"
#include "transfers/windows/printsettings.h"
#include "transfers/windows/przelewy.h"
#include "ui/windows/registry.h"

void registerTransferWindows(WindowRegistry &windows)
{
    keepDataModule<TPrzDM>();
    accountPrint() = {
        .buttons =
            [](const std::function<void(int)> &click) {
                return printSettingsButtons([click](TransferKind kind) { click(int(kind)); });
            },
        .edit = [](int kind, const QString &section,
                   QWidget *parent) { editPrintSettings(TransferKind(kind), section, false, parent); },
        .forget = TPrintPrzelCfg::RestoreDefaults,
    };
    windows.add({.name = "actPrzelewy",
                 .caption = "&Przelewy - polecenia przelewów oraz bankowe dowody wpłaty",
                 .shortCaption = "&Przelewy",
                 .icon = "view-financial-account-cash",
                 .place = 240,
                 .toolbar = "Kasa / Windykacja",
                 .right = "GO_PZ",
                 .window = kept<TKPrzelewF>});
    windows.add({.name = "actSetPrzel",
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Konfiguracja przelewów",
                 .icon = "view-financial-account-cash",
                 .menu = "&Ustawienia",
                 .place = 430,
                 .right = "NA_PS",
                 .run = configureTransferPrint});
}
