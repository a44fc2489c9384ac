#include "app/configuration.h"

#include "app/settingcontrols.h"
#include "cash/importcontractor.h"
#include "cash/statements/windows/impkasakontr.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/settings.h"
#include "data/dm.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "ui/controls/radiobox.h"
#include "ui/dialogs/paneldialog.h"
#include <QBoxLayout>
#include <QCheckBox>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QSpinBox>
#include <QTabWidget>

static const QString ledger = "Ksiega", general = "OgólneCfg";

/// Documents are paid by transfer within so many days, or in cash.
static QWidget *usualPayment(SettingControls &program)
{
    QCheckBox *transfer = program.flag({ledger, "Przelew"}, "&Przelew", true);
    QWidget *days = beside(program.number({ledger, "PrzelewDni"}, 14, 9999), new QLabel("dni"));
    days->setVisible(transfer->isChecked());
    QObject::connect(transfer, &QCheckBox::toggled, days, &QWidget::setVisible);
    QWidget *line = beside(transfer, days);
    static_cast<QBoxLayout *>(line->layout())->addStretch();
    return line;
}

static QWidget *ledgerPage(SettingControls &program, SettingControls &user)
{
    QList<QWidget *> parts{usualPayment(program),
                           program.flag({ledger, "AutoCont"}, "&Automatyczna kontynuacja wpisów", false),
                           program.flag({ledger, "WholeNettoFromCar"},
                                        "&Całe netto od zakupu/leasingu samochodu osobowego na deklaracji VAT", false),
                           program.flag({ledger, "CheckVatRates"}, "&Sprawdzanie stawek VAT", true),
                           user.flag({ledger, "KontrolaNrDowodu"}, "Kontrola &nr dowodu tylko w obrębie roku", true),
                           user.choice({"Waluty", "KursyWalutInternet"},
                                       "Pobieranie kursów z internetu podczas wpisywania dowodów księgowych",
                                       {"Pytaj przed pobraniem", "Pobieraj bez pytania", "Nie pobieraj kursów"}, 0)};
    if (!DM().IsFullAccounting())
        parts << program.choice({general, "KiedyVatRRKoszty"}, "Miesiąc zaliczania w koszty podatku VAT RR",
                                {"Termin płatności", "Data zapłaty"}, 0);
    return column(parts);
}

/// Who gets payments of bank statements that nobody can identify, and which day's rate counts.
static QWidget *cashPage(SettingControls &program, ContractorChoice &unidentified)
{
    auto *box = new QGroupBox("Kontrahent (import płatności)");
    auto *layout = new QVBoxLayout(box);
    layout->addWidget(&unidentified);
    unidentified.choose(importContractor());
    QList<QWidget *> parts{box};
    if (DM().ForeignTradeOn())
        parts.prepend(program.flag({"Kasa", "KasaKursZDniaPoprzedniego"}, "Kurs wa&luty z dnia poprzedniego", true));
    return column(parts);
}

static bool hasCash()
{
    return session().firm().number > 0 && (DM().ForeignTradeOn() || DM().CurrentFirmValue("KasaWlaczona").toBool());
}

/// Back to what a new installation has.
static void forgetSettings()
{
    ProgIniEraseSection(ledger);
    for (const char *key : {"DniWolneOdsetki", "KiedyVatRRKoszty"})
        ProgIniWriteInteger(general, QString(key), 0);
}

void showConfiguration(QWidget *parent)
{
    SettingControls program(programIni()), user(userIni(1));
    QWidget *declarations = program.flag({"Deklaracje", "DodatkowePotwierdzenie"},
                                         "Wymaganie dodatkowe&go potwierdzenia do wysłania e-deklaracji", false);
    QWidget *interest = program.choice({general, "DniWolneOdsetki"}, "Dni wolne przy obliczaniu odsetek",
                                       {"Nie uwzględniaj dni wolnych", "Uwzględniaj dni wolne, ale bez sobót",
                                        "Uwzględniaj dni wolne wraz z sobotami"},
                                       0); // as all others read it: else "Zamknij" alone would change it
    QWidget *copies = user.flag({"SMTP", "SaveCC"}, "Zapamiętywać &adres DW", false);
    const std::unique_ptr<QTabWidget> pages(tabsOf({{ledgerPage(program, user), "&Księga"},
                                                    {column({declarations}), "&Deklaracje"},
                                                    {column({interest}), "&Windykacja"},
                                                    {column({copies}), "&Inne"}}));
    ContractorChoice *unidentified = hasCash() ? new ContractorChoice : nullptr;
    if (unidentified)
        pages->insertTab(1, cashPage(program, *unidentified), "Kasa/&Bank");
    const int before = unidentified ? unidentified->contractor() : 0;
    PanelDialog dialog("Konfiguracja", *pages, parent, "1412");
    dialog.okButton->setText("&Zamknij");
    dialog.cancelButton->hide();
    dialog.onOk = [&] {
        program.save();
        user.save();
        if (unidentified && unidentified->contractor() != before)
            SetImportContractor(unidentified->contractor());
    };
    QObject::connect(dialog.addButton("Do&myślne"), &QPushButton::clicked, &dialog, [&dialog] {
        guarded([&dialog] {
            if (!confirmed("Na pewno przywrócić domyślne ustawienia parametrów?"))
                return;
            forgetSettings();
            dialog.reject();
        });
    });
    dialog.Execute();
}
