#include "banks/banks.h"
#include "core/settings.h"
#include "firms/windows/bankaccounts.h"
#include "support/accesskeys.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "transfers/printconfig.h"
#include "transfers/windows/register.h"
#include "ui/dialogs/paneldialog.h"
#include "ui/windows/registry.h"
#include <QComboBox>
#include <QPushButton>
#include <QTabWidget>

/// An account has print settings of its own for as long as its card says so.
TEST(AccountPrintTest, SettingsOfOneAccountComeAndGoWithItsCard)
{
    const OpenDatabase db;
    ScriptedMessages user;
    programIni().open(db.folder() + "/BIN/program.ini");
    WindowRegistry windows;
    registerTransferWindows(windows);
    database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Katalog","KasaWlaczona") VALUES(1,'A','DANE.1',1))");
    DM().locateCurrentFirm();
    TBankAccountsF window;
    showAndActivate(window);
    QzTable &account = *window.Table;
    account.BeforePostConfirmation = false;
    ASSERT_EQ(account.recordCount(), 1);
    const Row transfer{{"@IBankAccZlec", account["@I"].value()}, {"Rodzaj", 0}};

    press(Qt::Key_F6);
    picture(window, "account-common");
    EXPECT_EQ(doubledMnemonics(*window.Pozycja), "");
    account["@CommonPrintOps"] = false;
    window.findChildren<QTabWidget *>().last()->setCurrentIndex(0);
    picture(window, "account-own");
    inDialog<PanelDialog>([](PanelDialog &dialog) {
        dialog.findChildren<QComboBox *>().first()->setCurrentIndex(1); // plain paper, four sections
        dialog.okButton->click();
    });
    click(window, "Z&wykły");
    account.post();
    EXPECT_EQ(printConfigOf(transfer).layout, 1);

    account.edit();
    account["@CommonPrintOps"] = true;
    account.post();
    EXPECT_EQ(printConfigOf(transfer).layout, 0);
    EXPECT_FALSE(programIni().read().hasSection(BankAccPrintSection()));
    window.close();
    programIni().close();
}
