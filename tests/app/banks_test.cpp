/*
 * Drives the choice of banks and tax offices from the forms that need them, mostly with the
 * keyboard. The fixture starts the program with an empty bank table and closes its window at the
 * end. Each test prepares what a dialog will be told, then presses the key that opens it, and
 * finally compares the table behind the form, or the exported text, with what was typed.
 */
#include "app/program.h"
#include "banks/windows/banks.h"
#include "base/codepages.h"
#include "base/files.h"
#include "contractors/kdm.h"
#include "contractors/windows/kontabankowe.h"
#include "core/session.h"
#include "data/dm.h"
#include "support/rows.h"
#include "ui/files/exporttextdialog.h"
#include "ui/windows/windowmenus.h"
#include <QMenu>
#include <QTabWidget>

// Banks and tax offices where other windows of the running program ask for them.

namespace {

struct BanksInTheProgram : Program {
    BanksInTheProgram()
    {
        start();
        DM().BankT.emptyTable(); // they are typed here
    }
    // Runs before the base class is torn down, while the window still exists. A window that
    // refuses to close, say over an unsaved row, fails the test.
    ~BanksInTheProgram() override { EXPECT_TRUE(window->close()); }
};

} // namespace

TEST_F(BanksInTheProgram, TheFirmGetsItsTaxOfficeFromTheCard)
{
    EXPECT_EQ(column(DM().BankAccT, "Nazwa"), QStringList("Główny"));
    TLForm &card = open("actFirmy");
    press(Qt::Key_F6);
    card.MainPage->findChild<QTabWidget *>()->setCurrentIndex(2);
    card.findChild<QWidget *>("UrzadSkarbowy")->setFocus();
    press(Qt::Key_Down);
    // Set up before Insert is pressed below, as that key opens the dialog and the steps run while
    // it is up.
    inDialog<TUrzSkarbF>([](TUrzSkarbF &offices) {
        // The keys that follow need a row in editing. The assertion leaves just this lambda, and
        // the test itself goes on.
        ASSERT_TRUE(QTest::qWaitFor([&] { return offices.Table->isEditing(); }));
        type("Urząd Skarbowy w Opolu");
        press(Qt::Key_N, Qt::AltModifier);
        type("Opole");
        press(Qt::Key_PageDown);
        press(Qt::Key_Return);
    });
    press(Qt::Key_Insert);
    // The dialog took the keyboard, so the card has to be active again before Page Down can save
    // it.
    showAndActivate(card);
    user.answer(Answer::Yes);
    press(Qt::Key_PageDown);
    EXPECT_EQ(DM().FirmT["UrzadSkarbowy"].asString() + '|' + DM().FirmT["USNazwa1"].asString(),
              "Opole|Urząd Skarbowy w Opolu");

    // Drops what was said so far, so that the check below sees the refusal alone: the firm now
    // uses the office.
    user.take();
    inDialog<TUrzSkarbF>([](TUrzSkarbF &offices) {
        press(Qt::Key_Delete);
        offices.close();
    });
    WindowRegistry::instance().open("actUS");
    EXPECT_TRUE(user.take().startsWith("D Tej pozycji nie można usunąć."));
}

TEST_F(BanksInTheProgram, ContractorsGoToMultiCashWithTheirBanks)
{
    QzTable &contractors = dataModule<TKDM>().KontrT;
    TLForm &list = open("actKontrahenci");
    // One account for each way of finding the bank's number: "94 1090 1522 ..." has it after the
    // two check digits, once the spaces are gone; "10901522-1699986-128" has it before the first
    // dash; "8310101023..." gives 10101023; the German one gives none.
    for (const auto &[name, account] : {std::pair{"Brzoza", "94 1090 1522 0000 0000 5225 5177"},
                                        {"Cis", "10901522-1699986-128"},
                                        {"Dąb", "83101010230000261395100000"},
                                        {"Eiche", "DE89370400440532013000"}}) {
        contractors.append();
        contractors["Skrot"] = name;
        contractors["Dane"] = name + QString(" s.c.\r\nPolna 5");
        contractors["BankKonto"] = account;
        contractors.post();
    }
    contractors.first();
    press(Qt::Key_F6);
    press(Qt::Key_P, Qt::AltModifier);
    list.findChild<QWidget *>("BankNazwa")->setFocus();
    press(Qt::Key_Down);
    inDialog<TBankF>([](TBankF &banks) {
        ASSERT_TRUE(QTest::qWaitFor([&] { return banks.Table->isEditing(); }));
        type("Zachodni");
        press(Qt::Key_Return);
        type("10901522");
        press(Qt::Key_Return, Qt::AltModifier);
    });
    press(Qt::Key_Insert);
    showAndActivate(list);
    picture(list, "contractor-bank");
    press(Qt::Key_PageDown);
    EXPECT_EQ(contractors["BankNazwa"].asString(), "Zachodni");

    contractors.last();
    inDialog<TfrmKontaBankowe>([](TfrmKontaBankowe &accounts) {
        press(Qt::Key_Right);
        // Set up inside the outer steps, as the list of banks opens from the accounts window.
        inDialog<TBankF>([](TBankF &) { press(Qt::Key_Return, Qt::AltModifier); });
        press(Qt::Key_Return, Qt::ControlModifier);
        accounts.close();
    });
    click(list, "Ra&chunki...");
    EXPECT_EQ(column(dataModule<TKDM>().KontaBankoweT, "BankNazwa"), QStringList("Zachodni"));

    const QString file = home.path() + "/kontrahenci.txt";
    inDialog<TExportTxtF>([&](TExportTxtF &dialog) {
        dialog.setFileName(file);
        click(dialog, "&Start");
    });
    // Sent by hand, so that what waits for this signal runs without the menu popping up and taking
    // the keyboard.
    Q_EMIT list.GridPopupMenu->aboutToShow();
    exportMenuOf(*list.GridPopupMenu)->actions().last()->trigger();
    // The bank was picked for one row, yet Cis has the name too, as both share 10901522. Dąb has a
    // number without a known bank, so its name is empty. The last empty string comes from the line
    // end after the final row.
    EXPECT_EQ(decodeWin1250(readFile(file)).split("\r\n"),
              QStringList({R"("Brzoza","Brzoza s.c.","Polna 5","","",10901522,"94109015220000000052255177","Zachodni")",
                           R"("Cis","Cis s.c.","Polna 5","","",10901522,"1699986-128","Zachodni")",
                           R"("Dąb","Dąb s.c.","Polna 5","","",10101023,"83101010230000261395100000","")",
                           R"("Eiche","Eiche s.c.","Polna 5","","",,"DE89370400440532013000","")", ""}));
}
