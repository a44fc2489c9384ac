/*
 * Drives the windows for bank accounts, banks and tax offices by key presses, clicks and menu
 * entries, then checks the tables, the messages and the visible controls. A fixture opens a
 * database with two differently equipped firms and closes the windows after each test. Messages
 * are answered from a queue filled beforehand, and handlers for modal dialogs are set before the
 * step that opens them, because that step returns only when the dialog is closed. Library
 * downloads go to an HTTPS server run by the test itself.
 */
#include "banks/windows/banks.h"
#include "base/codepages.h"
#include "base/files.h"
#include "core/administratorsini.h"
#include "core/program.h"
#include "core/settings.h"
#include "currencies/windows/currencies.h"
#include "firms/dtmfirms.h"
#include "firms/windows/bankaccounts.h"
#include "firms/windows/firmcard.h"
#include "support/accesskeys.h"
#include "support/https_server.h"
#include "support/open_database.h"
#include "support/rows.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/dialogs/finddialog.h"
#include "ui/files/exporttextdialog.h"
#include "ui/windows/registry.h"
#include "ui/windows/windowmenus.h"
#include "users/rdm.h"
#include <QMenu>
#include <QPushButton>
#include <QTabWidget>

namespace {

// Digits 3 to 10, after the two check digits, are 10901522, the number of the bank Zachodni in the
// fixture. That is how an account with this number gets its bank.
const QString nrb = "94 1090 1522 0000 0000 5225 5177";

// Firm 1 has foreign transactions, currencies and cash switched on, firm 2 has them off; tests
// move between the two to see fields appear and vanish. Firm 1 also carries 7 in "@F7", the key of
// the user JAN in the test of rights.
struct BankWindows : testing::Test {
    BankWindows()
    {
        OpenDatabase::setUser(1, true);
        for (const int kind : {1, 2})
            userIni(kind).open(session().binFile(QString("user%1.ini").arg(kind)));
        firms.BeforePostConfirmation = false;
        for (const char *row :
             {R"("FIRM"("@I","Nazwa","Katalog","Transakcje zagraniczne","Waluty","KasaWlaczona","@F7")
                 VALUES(1,'PIERWSZA','DANE.1',1,1,1,7),(2,'ZWYKŁA','DANE.2',0,0,0,1))",
              R"("WALUTY"("@I","NAZWA_NUM") VALUES(next_key('bin','WALUTY'),0))",
              R"("BANK"("@I","Nazwa","Nr banku") VALUES(next_key('bin','BANK'),'Zachodni','10901522'))"})
            database().exec("INSERT INTO bin." + QString(row));
    }
    ~BankWindows() override
    {
        // Open edits are cancelled first, so that closing a window finds nothing left to store or
        // ask about.
        DataModules::forEachTable([](QzTable &table) { table.isEditing() ? table.cancel() : void(); });
        for (QWidget *window : QApplication::topLevelWidgets()) // the kept ones end with the database
            if (qobject_cast<GridWindow *>(window)) {
                window->close();
                window->deleteLater();
            }
        // deleteLater() only posts an event. Sending it here destroys the windows while the
        // database, a member that goes after this body, still exists.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        // Set on the shared program object, so it would otherwise carry over into the next test.
        program().applyTableRights = {};
        for (const int kind : {1, 2})
            userIni(kind).close();
    }

    template <class Window> static Window &the() { return *static_cast<Window *>(kept<Window>()); }
    // Looks the control up by object name and dereferences the result, so the window must have a
    // control of that name.
    static QWidget &control(const QWidget &window, const QString &field) { return *window.findChild<QWidget *>(field); }
    static QMenu &menuOf(TLForm &window)
    {
        // The menu is never popped up here, so the signal that brings its entries up to date is
        // sent by hand.
        Q_EMIT window.GridPopupMenu->aboutToShow();
        return *window.GridPopupMenu;
    }
    /// From the page "Przelewy" of the card.
    TBankAccountsF &openAccounts()
    {
        showAndActivate(card());
        // Enter starts the edit. It is skipped for a firm that is already being typed, as in the
        // test with new firms.
        if (!firms.isEditing())
            press(Qt::Key_Return);
        press(Qt::Key_P, Qt::AltModifier);
        press(Qt::Key_Return, Qt::ControlModifier);
        EXPECT_TRUE(QTest::qWaitForWindowActive(&the<TBankAccountsF>()));
        return the<TBankAccountsF>();
    }
    static TFirmF &card() { return the<TFirmF>(); }

    // Declared first, so the database is there before the tables below are bound and goes after
    // them.
    OpenDatabase db;
    ScriptedMessages user;
    QzTable &firms = DM().FirmT;
    QzTable &accounts = DM().BankAccT;
};

/// The online service on this computer: one answer to every request.
struct Service : HttpsServer {
    Service() { administratorsIni().write(u"Serwis", u"Host", host()); }
    // Sets the answer for the requests that follow. A positive missing promises more bytes than
    // are sent, which looks like a broken connection. Earlier requests are forgotten, so asked()
    // tells only of later ones.
    void give(const QByteArray &file, const QByteArray &withStatus = "200 OK", int missing = 0)
    {
        answer = file;
        status = withStatus + "\r\nContent-Length: " + QByteArray::number(file.size() + missing);
        requests.clear();
    }
    // The second word of a request line such as "GET /path HTTP/1.1" is the path; the result is
    // empty when no request has come.
    QByteArray asked() const { return requests.split(' ').value(1); }

    const Trusted trusted;
};

} // namespace

TEST_F(BankWindows, AnAccountInEuroIsTyped)
{
    TBankAccountsF &window = openAccounts();
    picture(card(), "card-transfers");
    press(Qt::Key_Insert);
    type("Euro");
    for (int field = 0; field < 2; ++field) // past the bank
        press(Qt::Key_Return);
    type(nrb); // the box of the country's letters passes it on
    press(Qt::Key_Return);
    press(Qt::Key_Down);
    // Queued before Insert is pressed, because the list of currencies opens inside that press and
    // has to be answered there.
    QTimer::singleShot(0, [] {
        inDialog<TfrmWaluty>([](TfrmWaluty &currencies) {
            type("EUR");
            picture(currencies, "currency");
            press(Qt::Key_Return, Qt::AltModifier);
        });
    });
    press(Qt::Key_Insert);
    showAndActivate(window);
    click(window, "&Domyślny");
    // The choice of bank system appears only after the export box is ticked.
    EXPECT_FALSE(control(window, "@System").isVisible());
    click(window, "&eksportowane do systemu bankowego");
    control(window, "@System").setFocus();
    type("Net");
    picture(window, "account");
    EXPECT_EQ(accounts["Uklad"].asString(), "#/RR/2") << "the first account has #/RR";
    press(Qt::Key_M, Qt::AltModifier);
    type("#/RR/E");
    picture(window, "account-numbering");
    press(Qt::Key_PageDown);
    picture(window, "accounts");
    EXPECT_EQ(user.take(), "");
    // The currency comes from the dialog, the bank from the account number, and 5 is the system
    // picked by typing "Net".
    EXPECT_EQ(accounts["Waluta"].displayText() + ' ' + accounts["Bank"].asString() + ' '
                  + accounts["@System"].asString(),
              "EUR Zachodni 5");
    // Both accounts are marked: the one in euro becomes a default without taking the mark from the
    // first. Compare the test with "Stary", where the mark moves.
    EXPECT_EQ(database().value(R"(SELECT sum("Domyślny") FROM bin."BANKACC")").toInt(), 2);
}

TEST_F(BankWindows, AccountsFollowTheCardAndCloseWithIt)
{
    TBankAccountsF &window = openAccounts();
    EXPECT_EQ(window.windowTitle(), "RACHUNKI BANKOWE - PIERWSZA");
    EXPECT_EQ(column(accounts, "Nazwa"), QStringList("Główny"));
    press(Qt::Key_G, Qt::ControlModifier);
    ASSERT_TRUE(QTest::qWaitForWindowActive(&card()));
    // The window of accounts stays open behind the card and must follow it to firm 2, which has no
    // accounts yet.
    firms.next();
    EXPECT_EQ(window.windowTitle(), "RACHUNKI BANKOWE - ZWYKŁA");
    EXPECT_TRUE(accounts.isEmpty());

    showAndActivate(window);
    press(Qt::Key_Insert);
    type("Jedyny");
    picture(window, "account-plain");
    // Firm 2 has no foreign transactions, so the fields for them are not shown.
    EXPECT_FALSE(control(window, "Swift").isVisible() || control(window, "Prefix").isVisible());
    // The account is still unsaved. Cancel keeps the card open; Yes stores the account for firm 2
    // and closes both windows.
    user.answer(Answer::Cancel);
    EXPECT_FALSE(card().close());
    user.answer(Answer::Yes);
    EXPECT_TRUE(card().close());
    EXPECT_FALSE(window.isVisible());
    EXPECT_EQ(database().value(R"(SELECT "@IFirma" FROM bin."BANKACC" WHERE "Nazwa"='Jedyny')").toInt(), 2);
    EXPECT_EQ(column(accounts, "Nazwa"), QStringList("Główny")) << "of the current firm again";
}

// An account needs the key of its firm, so a firm still being typed has to be stored first. This
// is tried with the accounts opened after the firm was begun, and with them already open.
TEST_F(BankWindows, ANewFirmIsStoredBeforeItGetsAnAccount)
{
    const auto typeFirm = [](const QString &name) {
        showAndActivate(card());
        press(Qt::Key_Insert);
        type(name);
        press(Qt::Key_Return);
    };
    const auto typeAccount = [](const QString &name) {
        showAndActivate(the<TBankAccountsF>());
        press(Qt::Key_Insert);
        type(name);
        press(Qt::Key_PageDown);
    };
    accounts.EnsureOpen(); // as all tables at the start
    typeFirm("Trzecia");
    openAccounts();
    // The insert has turned into an edit: the firm was stored on the way, and its typing can go
    // on.
    EXPECT_EQ(firms.state(), DatasetState::Edit);
    EXPECT_EQ(card().MainPage->currentWidget(), card().Pozycja) << "where the typing goes on";
    typeAccount("A");
    firms.post();
    typeFirm("Czwarta"); // while the accounts stand open
    typeAccount("B");
    EXPECT_EQ(user.take(), "");
    // Keys above 2 leave out the firms of the fixture. An account stored without a valid firm
    // would drop out of the join and be missed here.
    EXPECT_EQ(database()
                  .value(R"(SELECT group_concat(f."Nazwa"||' '||a."Nazwa") FROM bin."BANKACC" a
                            JOIN bin."FIRM" f ON f."@I"=a."@IFirma" WHERE f."@I">2)")
                  .toString(),
              "Trzecia A,Czwarta B");
}

TEST_F(BankWindows, AccountsOpenOverACardInWhichAFirmIsChosen)
{
    inDialog<TFirmF>([](TFirmF &chooser) {
        // Set before the click, which returns only after the accounts are closed again. The outer
        // handler likewise stands before Choose().
        inDialog<TBankAccountsF>([](TBankAccountsF &) { press(Qt::Key_Escape); });
        click(chooser, "Rachunki &bankowe");
        EXPECT_FALSE(the<TBankAccountsF>().isVisible());
        chooser.ZamknijBtnClick();
    });
    // Closing the chooser without moving gives back 2, the key it was opened with.
    EXPECT_EQ(card().Choose(0, 2), 2);
}

TEST_F(BankWindows, InactiveAccountsAreHiddenAndOneIsMadeTheDefault)
{
    TBankAccountsF &window = openAccounts();
    database().exec(R"(UPDATE bin."FIRM" SET "KasaWlaczona"=0)");
    // The row was changed by SQL behind the table's back, so the table has to read it again.
    firms.refresh();
    press(Qt::Key_F4, Qt::ShiftModifier);
    press(Qt::Key_Insert);
    type("Stary");
    click(window, "Ak&tywny");
    press(Qt::Key_PageDown);
    EXPECT_EQ(accounts["Nazwa"].asString(), "Stary") << "stays in sight";
    // Shift+F4 switches which accounts are listed. After this press only active ones remain; after
    // the next one "Stary" can be reached with Down.
    press(Qt::Key_F4, Qt::ShiftModifier);
    EXPECT_EQ(window.shownRows() + ' ' + column(accounts, "Nazwa").join(','), "AKTYWNY Główny");
    picture(window, "accounts-active");
    press(Qt::Key_F4, Qt::ShiftModifier);
    press(Qt::Key_Down);
    // The first menu entry makes the current account the default. "Główny" loses the mark, even
    // though "Stary" is inactive.
    menuOf(window).actions().first()->trigger();
    EXPECT_EQ(database().value(R"(SELECT group_concat("Nazwa") FROM bin."BANKACC" WHERE "Domyślny")").toString(),
              "Stary");
}

TEST_F(BankWindows, AccountsAreChangedByThoseWhoMayChangeTheirFirm)
{
    QzTable &groups = dataModule<TRDM>().RightsT;
    groups.EnsureOpen();
    groups.append();
    groups["NAZWA"] = "Księgowi";
    groups["PRZELEWY"] = int(AccessLevel::Enter);
    dataModule<TRDM>().SetAccessRights();
    // Stored before the user is added, because his row refers to the key of this group.
    groups.post();
    storeUncounted(R"(INSERT INTO bin."USERS"("@I","Nazwa","@IRights") VALUES(7,'JAN',?1))", {groups["@I"].value()});
    OpenDatabase::setUser(7);
    // Switched on only now, after the group has been set up and JAN has become the current user.
    program().applyTableRights = CheckRightsTable;
    openAccounts();
    press(Qt::Key_F6);
    EXPECT_TRUE(accounts.isEditing()) << "of the firm that he founded";
    // Firm 2 has 1 in "@F7", not JAN's 7, so here his group's level decides and Insert is refused.
    firms.next();
    press(Qt::Key_Insert);
    EXPECT_EQ(user.take(), "E Nie masz praw do tworzenia nowych pozycji (RACHUNKI BANKOWE FIRMY)");
}

TEST_F(BankWindows, ABankIsTypedAndExported)
{
    TBankF &window = the<TBankF>();
    showAndActivate(window);
    press(Qt::Key_Insert);
    type("Śląski");
    press(Qt::Key_Return);
    type("10501214");
    press(Qt::Key_Return);
    picture(window, "banks");
    const QString file = db.folder() + "/banki.txt";
    inDialog<TExportTxtF>([&](TExportTxtF &dialog) {
        dialog.setFileName(file);
        picture(dialog, "multicash");
        click(dialog, "&Start");
    });
    exportMenuOf(menuOf(window))->actions().last()->trigger();
    // Tab-separated lines in Windows-1250, where "Ś" is a single byte; without the decoding the
    // comparison would fail.
    EXPECT_EQ(decodeWin1250(readFile(file)), "10501214\tŚląski\tNie\r\n10901522\tZachodni\tNie\r\n");
}

/// As in all lists: whoever looks for a bank must not rename the one on which he stands.
TEST_F(BankWindows, ALetterSearchesTheListOfBanks)
{
    TBankF &window = the<TBankF>();
    showAndActivate(window);
    // The handler runs only if the search dialog opens, so the flag is what proves that it did.
    bool searches = false;
    inDialog<TFindRecDlg>([&](TFindRecDlg &) {
        searches = true;
        press(Qt::Key_Escape);
    });
    type("p");
    EXPECT_TRUE(searches);
    // The letter went to the search and not into the name.
    EXPECT_EQ(column(DM().BankT, "Nazwa"), QStringList("Zachodni"));
    press(Qt::Key_Return); // and Enter corrects it
    EXPECT_TRUE(window.LGrid->isEditing());
    press(Qt::Key_Escape);
}

TEST_F(BankWindows, EveryLetterReachesOneControl)
{
    for (TLPRForm *window : std::initializer_list<TLPRForm *>{&the<TUrzSkarbF>(), &the<TBankAccountsF>()}) {
        showAndActivate(*window);
        // Insert opens an empty record, so that the controls of the card are there to be compared.
        // Both records stay unfinished and are cancelled by the fixture.
        press(Qt::Key_Insert);
        EXPECT_EQ(doubledMnemonics(*window->Pozycja), "") << window->windowTitle();
    }
}

TEST_F(BankWindows, ATaxOfficeWithoutANameLeadsToThatField)
{
    TUrzSkarbF &window = the<TUrzSkarbF>();
    showAndActivate(window);
    press(Qt::Key_Insert);
    type("Urząd Skarbowy w Opolu");
    press(Qt::Key_PageDown);
    // take() also empties the messages, so the later check sees only the second attempt. The name
    // typed next lands in the right field only because the refusal moved the focus there.
    EXPECT_EQ(user.take(), "E Nieokreślone pole NAZWA");
    type("Opole");
    press(Qt::Key_PageDown);
    EXPECT_EQ(user.take(), "");
    EXPECT_EQ(column(DM().UrzSkarbT, "Nazwa"), QStringList("Opole"));
}

TEST_F(BankWindows, LibrariesComeFromTheService)
{
    // Agrees to the question, runs the first menu entry and drops the first line, which is that
    // question. What is left is the outcome.
    const auto update = [&](TLForm &window) {
        showAndActivate(window);
        user.answer(Answer::Yes);
        menuOf(window).actions().first()->trigger();
        return user.take().section(u'\n', 1);
    };
    TBankF &banks = the<TBankF>();
    // Run without an answer in the queue: with no host configured, the entry must stop before it
    // asks anything.
    showAndActivate(banks);
    menuOf(banks).actions().first()->trigger();
    EXPECT_EQ(user.take(), "E Serwis internetowy programu nie jest skonfigurowany.");

    // Created only after the check above, because its constructor writes the host into the
    // settings.
    Service service;
    const QByteArray file = encodeWin1250(u"1;10501214;Śląski\r\n");
    // After each kind of failure the old list must still be whole, so nothing may be deleted
    // before the complete file has arrived.
    const auto expectFailure = [&](const char *why) {
        EXPECT_TRUE(update(banks).startsWith("E Przerwano pobieranie danych ze strony https://localhost")) << why;
        EXPECT_EQ(column(DM().BankT, "Nazwa"), QStringList("Zachodni")) << why;
    };
    service.give(file, "404 Not Found");
    expectFailure("refused");
    service.give(file, "200 OK", 100);
    expectFailure("broken off");
    // 19 bytes times 500,000 make 9.5 million, more than the download accepts.
    service.give(file.repeated(500'000));
    expectFailure("without an end");

    service.give(file);
    EXPECT_EQ(update(banks), "I Poprawnie odczytano bibliotekę banków.");
    EXPECT_EQ(service.asked(), "/Service/Biblioteki/banki.csv");
    // The library replaces the list: "Zachodni" is gone, not kept beside the new bank.
    EXPECT_EQ(column(DM().BankT, "Nazwa"), QStringList("Śląski"));

    TUrzSkarbF &offices = the<TUrzSkarbF>();
    // A heading line and one office, with bare line feeds where the file of banks has carriage
    // returns as well.
    service.give(encodeWin1250(u"nazwa;kod\nOpole;Urząd Skarbowy;Opole, Polna 5;77;111 (centrala),222;333;;"
                               u"10501214-22-33;;;;;;;;;;;;1609"));
    EXPECT_EQ(update(offices), "I Import biblioteki urzędów skarbowych zakończony");
    EXPECT_EQ(service.asked(), "/Service/Biblioteki/uskarb.csv");
    EXPECT_FALSE(exportMenuOf(menuOf(offices))->menuAction()->isVisible());
    picture(offices, "offices");
    // F6 can edit only if the import has left the window on a row.
    press(Qt::Key_F6);
    EXPECT_TRUE(DM().UrzSkarbT.isEditing()) << "the list was empty before";
    auto *pages = offices.Pozycja->findChild<QTabWidget *>();
    // Each page is shown in turn, so that every one gets its own picture.
    for (int page = 0; page < pages->count(); ++page) {
        pages->setCurrentIndex(page);
        picture(offices, "office-" + QString::number(page));
    }
}
