#include "base/files.h"
#include "cash/cashfixture.h"
#include "cash/importcontractor.h"
#include "cash/statements/windows/impkasa.h"
#include "cash/statements/windows/impkasakontr.h"
#include "cash/statements/windows/importactions.h"
#include "cash/windows/kasa.h"
#include "support/windows.h"
#include "ui/controls/lookupcombo.h"
#include <QAction>
#include <QLineEdit>

TEST_F(CashTest, StatementsAreReadInTheWindowOfItems)
{
    TfrmKasa window;
    showAndActivate(window);
    database().exec(R"(INSERT INTO bin."BANKACC"("@I","@IFirma","Nazwa","Konto","@SystemImp")
                       VALUES(5,1,'MULTI','74114020170000004002300011','3'))");
    storeUncounted(R"(UPDATE bin."BANKACC" SET "@IWaluta"=1)");
    storeUncounted(R"(INSERT INTO firm."KASA"("@I","@Nr","@Uklad","Rodzaj","@IBankAcc","@IWaluta","Od","Do")
                      VALUES(9,3,'"WB/"#',1,5,1,'2013-01-01T00:00:00','2013-01-31T23:59:00'))");
    const QString file = db.folder() + "/wyciag.sta";
    replaceFile(file,
                ":20:130115\r\n:25:74114020170000004002300011\r\n:28C:15\r\n:61:1301150115DN12,00NTRF\r\n"
                ":86:020<20OPLATA\r\n:62F:C130115PLN1,00\r\n");
    cash.tblKasa.refresh();
    press(Qt::Key_Return);
    QWidget *items = nullptr;
    for (QWidget *shown : QApplication::topLevelWidgets())
        if (shown->objectName() == "frmKP" && shown->isVisible())
            items = shown;
    ASSERT_TRUE(items);
    QAction *import = nullptr;
    for (QAction *action : items->findChildren<QAction *>())
        if (action->text() == "Import płatności z systemu \"Multibank (MT940)\"")
            import = action;
    ASSERT_TRUE(import);
    ScriptedMessages told;
    SetImportContractor(contractor("NIEZNANY"));
    inDialog<TfrmImpKasa>([&](TfrmImpKasa &dialog) {
        dialog.findChild<QLineEdit *>()->setText(file);
        inDialog<QDialog>([](QDialog &preview) { click(preview, "&Tak"); });
        click(dialog, "&Start");
    });
    import->trigger();
    EXPECT_EQ(CashTest::items(), "15 3 15 NIEZNANY 0 12 1");
    EXPECT_EQ(cash.tblKP.recordCount(), 1);
    picture(*items, "cash-statement");

    contractor("BANK");
    ASSERT_TRUE(isItemUnidentified());
    inDialog<TfrmImpKasaKontr>([](TfrmImpKasaKontr &dialog) {
        picture(dialog, "cash-identify");
        dialog.findChild<QzDBLookupComboBox *>()->Choose(contractor("BANK"));
        click(dialog, "&OK");
    });
    identifyItem(items);
    EXPECT_EQ(CashTest::items(), "15 3 15 BANK 0 12 1");
    window.close();
}
