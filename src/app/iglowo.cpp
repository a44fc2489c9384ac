#include "app/iglowo.h"

#include "app/settingcontrols.h"
#include "core/settings.h"
#include "print/pin/pindrivers.h"
#include "print/windows/pindriversf.h"
#include "ui/controls/guarded.h"
#include "ui/controls/radiobox.h"
#include "ui/dialogs/paneldialog.h"
#include "ui/windows/registry.h"
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QPushButton>
#include <QSpinBox>

void showPinSettings(QWidget *parent)
{
    const QString section = "Wydruki";
    const PinSettings usual;
    SettingControls user(userIni(1));
    QComboBox *driver = user.oneOf({section, "PinPrtStandardDrv"}, dataModule<TdtmPinDrivers>().names(), "EPSON");
    const auto editDrivers = [driver] {
        static_cast<TfrmPinDrivers *>(kept<TfrmPinDrivers>())->ShowModalView();
        const QString chosen = driver->currentText();
        driver->clear();
        driver->addItems(dataModule<TdtmPinDrivers>().names());
        driver->setCurrentIndex(driver->findText(chosen));
    };

    QWidget panel;
    auto *rows = new QFormLayout(&panel);
    rows->addRow("S&zerokość (w znakach)", user.number({section, "PinPrtWidth"}, usual.width, 500));
    rows->addRow("&Wysokość (w znakach)", user.number({section, "PinPrtHeight"}, usual.height, 500));
    rows->addRow("&Sterownik", driver);
    rows->addRow({}, commandButton("Sterowniki &drukarek", editDrivers));
    rows->addRow("&Lewy margines (w znakach)", user.number({section, "LMargin"}, usual.leftMargin, 100));
    rows->addRow(
        user.choice({section, "CodePage"}, "Standard polskich liter", {"Latin2", "Mazovia", "Bez polskich liter"}, 0));
    rows->addRow("Dodatkowy w&ysuw", user.number({section, "WysuwKoncowy"}, usual.linesAtEnd, 100));
    rows->addRow(user.flag({section, "DopelniajDoStr"}, "Dopełnij automatycznie do &końca strony", usual.fillPage));
    rows->addRow(user.flag({section, "PoziomeLinie"}, "&Pomiń linie rozdzielające w tabelach", usual.fewerLines));

    PanelDialog dialog("Wydruki igłowe - tryb znakowy", panel, parent, "105");
    dialog.okButton->setText("&OK");
    dialog.cancelButton->setText("&Anuluj");
    dialog.onOk = [&user] { user.save(); };
    dialog.Execute();
}
