#include "banks/windows/banks.h"
#include "core/settings.h"
#include "firms/dtmfirms.h"
#include "firms/dtmowners.h"
#include "firms/windows/firmcard.h"
#include "firms/windows/localities.h"
#include "firms/windows/owners.h"
#include "firms/windows/places.h"
#include "firms/windows/shareholders.h"
#include "firms/windows/viewer.h"
#include "support/accesskeys.h"
#include "support/day.h"
#include "support/localities.h"
#include "support/open_database.h"
#include "support/rows.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/controls/dbcontrols.h"
#include "ui/windows/registry.h"
#include "ui/windows/statuspanels.h"
#include <QMenu>
#include <QPushButton>
#include <QRadioButton>
#include <QTabWidget>

// The windows behind the firm card: owners, shareholders, localities.

namespace {

class Partners : public testing::Test {
protected:
    Partners()
    {
        OpenDatabase::setUser(1, true);
        WorkDates dates;
        dates.date = day("15.6.2026");
        session().setDates(dates);
        userIni(1).open(session().binFile("user1.ini"));
        dataModule<TdtmFirms>();
        for (const char *rows :
             {R"("KRAJ"("@I","Nazwa") VALUES(1,'Polska'))",
              R"("FIRM"("@I","Nazwa","Katalog","RodzajPodatnika","Ksiegowosc")
                 VALUES(1,'ALFA','DANE.1',1,0),(2,'BETA','DANE.2',0,1),(3,'GAMMA','DANE.3',2,4))",
              R"("OWNERS"("@I","Nazwisko","Imię","@UC") VALUES(101,'Nowak','Anna',1),(102,'Lis','Jan',0))",
              R"("PRZYCH"("@I","@IOwner","@IFirma") VALUES(101,101,1))",
              R"("UDZIAL"("@I","@IPrzych","Od","Udzial") VALUES(101,101,'2020-01-01',60))"})
            storeUncounted("INSERT INTO bin." + QString(rows));
    }
    ~Partners() override { userIni(1).close(); }

    static QWidget &control(const QWidget &window, const QString &field) { return *window.findChild<QWidget *>(field); }
    /// Turns to the page that holds the field, and goes there.
    static void goTo(const QWidget &window, const QString &field)
    {
        QWidget &wanted = control(window, field);
        for (QTabWidget *tabs : window.findChildren<QTabWidget *>())
            for (int page = 0; page < tabs->count(); ++page)
                if (tabs->widget(page)->isAncestorOf(&wanted))
                    tabs->setCurrentIndex(page);
        wanted.setFocus();
    }
    /// Ctrl+Enter, and in the list of localities these keys.
    static void chooseLocality(QWidget &window, const std::vector<Qt::Key> &keys)
    {
        inDialog<TfrmMSC>([=](TfrmMSC &list) {
            picture(list, "localities");
            for (const Qt::Key key : keys)
                press(key);
        });
        press(Qt::Key_Return, Qt::ControlModifier);
        showAndActivate(window);
    }

    OpenDatabase db;
    ScriptedMessages user;
    TdtmOwners &rules = dataModule<TdtmOwners>();
    QzTable &firms = DM().FirmT;
    QzTable &owners = DM().OwnerT;
};

class OwnersWindow : public Partners {
protected:
    OwnersWindow() { showAndActivate(window); }
    ~OwnersWindow() override
    {
        owners.cancel();
        window.close();
    }
    /// The fields through which Enter leads, up to the first control that is none.
    static QString walk()
    {
        QStringList fields;
        for (; fields.size() < 99; press(Qt::Key_Return)) {
            const bool isChoice = qobject_cast<QRadioButton *>(focused());
            const auto *field = dynamic_cast<DBControl *>(isChoice ? focused()->parentWidget() : focused());
            if (!field)
                break;
            fields << field->fieldName();
        }
        return fields.join(',');
    }

    TfrmOwners window;
};

class BehindTheCard : public Partners {
protected:
    BehindTheCard() { showAndActivate(card); }
    ~BehindTheCard() override
    {
        holders.cancel();
        firms.cancel();
        card.close();
        window.deleteLater();
        QCoreApplication::sendPostedEvents(&window, QEvent::DeferredDelete);
    }
    QAction &button() const
    {
        const auto actions = card.findChildren<QAction *>();
        return **std::ranges::find(actions, "Udziałowcy", &QAction::text);
    }
    void openShareholders()
    {
        button().trigger();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    }

    QzTable &holders = rules.tblUdzialowcy;
    TFirmF card;
    TfrmUdzialowcy &window = static_cast<TfrmUdzialowcy &>(*kept<TfrmUdzialowcy>());
};

} // namespace

// --- Owners

TEST_F(OwnersWindow, LooksAsItShould)
{
    picture(window, "owners-list");
    press(Qt::Key_Insert);
    for (const char *field : {"NIP", "Konto", "Ulica", "Z Ulica", "K Ulica", "PStInd", "Kwota_wolna"}) {
        goTo(window, field);
        picture(window, "owner-" + QString(field));
    }
    press(Qt::Key_Return); // to PIT-28
    press(Qt::Key_Insert);
    picture(window, "owner-pit28");
}

TEST_F(OwnersWindow, TheLumpSumIsOfferedByMonthsOrQuarters)
{
    press(Qt::Key_F6);
    goTo(window, "Kwota_wolna");
    press(Qt::Key_2, Qt::AltModifier);
    press(Qt::Key_Insert);
    DataGrid &periods = *gridAround(*focused());
    EXPECT_EQ(periods.columns().last().pickList.first(), "miesięcznie");
    press(Qt::Key_Return);
    press(Qt::Key_Return);
    type("kwartalna");
    press(Qt::Key_Return);
    EXPECT_EQ(periods.columns().last().pickList.first(), "kwartalnie");
    ASSERT_EQ(periods.currentField()->name(), "Ryczalt");
    type("narastająco");
    user.answer(Answer::Yes);
    press(Qt::Key_PageDown, Qt::AltModifier);
    EXPECT_EQ(database().select(R"(SELECT "Pit28K","Ryczalt" FROM bin."PIT28TYPE")").value(0), QVariantList({1, 1}));
    EXPECT_FALSE(owners.isEditing());
}

TEST_F(OwnersWindow, AProposedPeriodIsKeptAsItStands)
{
    press(Qt::Key_F6);
    goTo(window, "Kwota_wolna");
    press(Qt::Key_Return); // into the grid
    press(Qt::Key_Insert);
    goTo(window, "Urząd Skarbowy");
    user.answer(Answer::Yes);
    press(Qt::Key_PageDown);
    EXPECT_EQ(database().value(R"(SELECT count(*) FROM bin."PITTYPE")"), 1);
}

/// Enter behind the last column of a period proposes the next one.
TEST_F(OwnersWindow, APeriodThatIsOnlyProposedGoesByItself)
{
    press(Qt::Key_F6);
    goTo(window, "Kwota_wolna");
    press(Qt::Key_Return);
    press(Qt::Key_Insert);
    const DataGrid &periods = *gridAround(*focused());
    for (int column = 0; column < periods.columns().size(); ++column)
        press(Qt::Key_Return);
    EXPECT_EQ(periods.dataset()->state(), DatasetState::Insert);
    user.answer(Answer::Yes);
    press(Qt::Key_PageDown);
    EXPECT_EQ(database().value(R"(SELECT count(*) FROM bin."PITTYPE")"), 1);
    EXPECT_FALSE(owners.isEditing());
}

TEST_F(OwnersWindow, EnterLeadsThroughAllPages)
{
    press(Qt::Key_Insert);
    type("kowalska");
    press(Qt::Key_Return);
    type("ewa");
    const QString way = walk();
    for (const char *turn :
         {"Imię,Rodzaj,NIP,", "Obywatelstwo,Nazwa 1,Nazwa 2,Konto,Bank,Kraj,Miejscowość,Gmina,",
          "E-mail,@ZOps,@KOps,Ubezp. E.,", "ZusDataZapl,Urząd Skarbowy,Ograniczenie_podatku,Kwota_wolna"})
        EXPECT_TRUE(way.contains(turn)) << turn << " in " << way.toStdString();
    user.answer(Answer::Yes);
    press(Qt::Key_PageDown, Qt::AltModifier); // from the grid
    EXPECT_EQ(column(owners, "NazwiskoImie").join(','), "Kowalska Ewa,Lis Jan,Nowak Anna");

    press(Qt::Key_Insert);
    EXPECT_TRUE(control(window, "NIP").isVisible()) << "the next one begins on the first page";
}

TEST_F(OwnersWindow, ANumberTellsTheBirthDateAndATownItsPostOffice)
{
    press(Qt::Key_Insert);
    goTo(window, "PESEL");
    type("44051401359");
    press(Qt::Key_Return);
    EXPECT_EQ(owners["Data urodzenia"].asDate(), QDate(1944, 5, 14));
    for (const char *town : {"Dolna", "Las"}) {
        goTo(window, "Miejscowość");
        static_cast<QLineEdit &>(*focused()).selectAll();
        type(town);
        press(Qt::Key_Return);
        EXPECT_EQ(owners["Poczta"].asString(), town);
        EXPECT_EQ(owners["K Poczta"].asString(), town);
    }
}

TEST_F(OwnersWindow, AnAddressThatRepeatsAnotherIsOnlyShown)
{
    prefillLocalities();
    press(Qt::Key_F6);
    goTo(window, "Gmina");
    type("wpisana");
    chooseLocality(window, {Qt::Key_Return});
    EXPECT_EQ(focused(), &control(window, "Województwo"));
    EXPECT_EQ(owners["K Gmina"].asString(), "Dolna");

    goTo(window, "Z Miejscowość");
    type("x");
    press(Qt::Key_Return, Qt::ControlModifier); // opens nothing
    EXPECT_EQ(owners["Z Miejscowość"].asString(), "Wólka");
    for (QRadioButton *choice : window.findChildren<QRadioButton *>())
        if (choice->isVisible() && choice->text() == "inny adres")
            choice->click();
    goTo(window, "Z Powiat");
    chooseLocality(window, {Qt::Key_Down, Qt::Key_Return});
    EXPECT_EQ(owners["Gmina"].asString() + owners["Z Gmina"].asString() + owners["K Gmina"].asString(),
              "DolnaGórnaDolna");

    owners.cancel();
    EXPECT_TRUE(static_cast<QLineEdit &>(control(window, "Z Ulica")).isReadOnly());
}

TEST_F(OwnersWindow, ControlsFollowTheSettings)
{
    const auto enabled = [&](const char *field) { return control(window, field).isEnabled(); };
    press(Qt::Key_F6);
    goTo(window, "EwidencjaSkladekZUS");
    user.answer(Answer::No);
    press(Qt::Key_Space);
    EXPECT_FALSE(owners["EwidencjaSkladekZUS"].asBoolean() || enabled("CzyZUS53") || enabled("Podstawa Zdr"));
    user.answer(Answer::Yes);
    press(Qt::Key_Space);
    EXPECT_TRUE(enabled("DataStartZus") && !enabled("ZusDataZapl"));

    EXPECT_TRUE(enabled("Kwota_wolna") && window.AnulujBtn->isEnabled());
    rules.tblPitType.append();
    rules.tblPitType["Pit5L"] = true;
    rules.tblPitType.post();
    EXPECT_FALSE(enabled("Kwota_wolna") || window.AnulujBtn->isEnabled());
    user.answer(Answer::Yes);
    press(Qt::Key_PageDown);
}

TEST_F(OwnersWindow, ShowsThoseOfTheCurrentFirmUntilAnotherIsStored)
{
    press(Qt::Key_F4, Qt::ShiftModifier);
    EXPECT_EQ(window.StatusBar->text(5), "TYLKO WŁAŚCICIELE AKTUALNEJ FIRMY");
    window.close();
    db.setFirm(2);
    showAndActivate(window);
    EXPECT_TRUE(owners.isEmpty());
    window.close();
    db.setFirm(1);
    showAndActivate(window);
    EXPECT_EQ(column(owners, "Nazwisko").join(' '), "Nowak");

    press(Qt::Key_Insert);
    type("Lis");
    press(Qt::Key_Return);
    type("Jan");
    const int namesake = owners["@I"].asInteger();
    user.answer(Answer::Yes);
    press(Qt::Key_PageDown);
    EXPECT_EQ(column(owners, "Nazwisko").join(' '), "Lis Lis Nowak");
    EXPECT_EQ(owners["@I"].asInteger(), namesake);
    EXPECT_EQ(window.StatusBar->text(5), "");
}

TEST_F(OwnersWindow, BankAndTaxOfficeArePickedInTheirWindows)
{
    database().exec(R"(INSERT INTO bin."BANK"("@I","Nazwa","Nr banku") VALUES(101,'Zachodni','10901522'))");
    database().exec(R"(INSERT INTO bin."URZSKARB"("@I","Nazwa") VALUES(101,'Opole'))");
    press(Qt::Key_F6);
    for (const char *field : {"Bank", "Urząd Skarbowy"}) {
        showAndActivate(window);
        goTo(window, field);
        press(Qt::Key_Down);
        inDialog<TLForm>([](TLForm &) { press(Qt::Key_Return, Qt::AltModifier); });
        press(Qt::Key_F2);
    }
    EXPECT_EQ(owners["Konto"].asString() + ' ' + owners["Urząd Skarbowy"].asString(), "10901522 Opole");
    delete kept<TBankF>(); // they end with the database
    delete kept<TUrzSkarbF>();
}

TEST_F(OwnersWindow, EveryLetterReachesOneControl)
{
    press(Qt::Key_F6);
    EXPECT_EQ(doubledMnemonics(*window.Pozycja), "");
}

// --- Shareholders

TEST_F(BehindTheCard, AShareholderIsTyped)
{
    openShareholders();
    picture(window, "shareholders-list");
    press(Qt::Key_Insert);
    type("l");
    picture(*QApplication::activePopupWidget(), "shareholders-owners");
    press(Qt::Key_Return); // takes Lis, and goes on into the grid
    showAndActivate(window); // without a display nobody does when the list has closed
    for (int i = 0; i < 3; ++i) // its edit, "Do", "Udział%"
        press(Qt::Key_Return);
    type("140");
    press(Qt::Key_Return);
    EXPECT_TRUE(user.take().endsWith("od 0 do 100.") && rules.tblUdzialy.isEditing());
    press(Qt::Key_A, Qt::ControlModifier);
    type("40");
    press(Qt::Key_Return);
    picture(window, "shareholders-entry");
    EXPECT_EQ(focused(), window.OKBtn);
    user.answer(Answer::Yes);
    press(Qt::Key_Return);
    EXPECT_EQ(user.take(), "? Zatwierdzić nową pozycję w oknie UDZIAŁOWCY?");
    EXPECT_EQ(column(holders, "Nazwisko Imię") + column(rules.tblUdzialy, "Udzial"),
              QStringList({"Nowak Anna", "Lis Jan", "40"}));
}

TEST_F(BehindTheCard, ShareholdersFollowTheCardAndCloseWithIt)
{
    openShareholders();
    EXPECT_EQ(window.windowTitle(), "UDZIAŁOWCY - ALFA");
    press(Qt::Key_G, Qt::ControlModifier);
    ASSERT_TRUE(QTest::qWaitForWindowActive(&card));
    press(Qt::Key_Down);
    EXPECT_EQ(window.windowTitle(), "UDZIAŁOWCY - BETA");
    EXPECT_TRUE(holders.isEmpty());
    openShareholders(); // to the front
    EXPECT_TRUE(button().isChecked());
    button().trigger();
    EXPECT_FALSE(window.isVisible() || button().isChecked());

    showAndActivate(card);
    press(Qt::Key_F3);
    picture(*card.GridPopupMenu, "firms-menu");
    press(Qt::Key_Return);
    ASSERT_TRUE(window.isVisible());
    showAndActivate(window);
    press(Qt::Key_Insert);
    user.answer(Answer::Cancel);
    EXPECT_FALSE(card.close());
    EXPECT_EQ(firms["Nazwa"].asString(), "BETA");
    user.answer(Answer::No);
    EXPECT_TRUE(card.close());
    EXPECT_FALSE(window.isVisible());
    EXPECT_EQ(database().value(R"(SELECT count(*) FROM bin."UDZIAL")").toInt(), 1);
}

TEST_F(BehindTheCard, ALegalPersonHasNoShareholders)
{
    firms.last();
    button().trigger();
    EXPECT_EQ(user.take(), "E W firmach typu OSOBA PRAWNA nie można określać udziałowców.");
    EXPECT_FALSE(window.isVisible() || button().isChecked());
}

TEST_F(BehindTheCard, WhoMayNotChangeTheFirmMayNotChangeItsShares)
{
    const Viewer viewer;
    openShareholders();
    press(Qt::Key_Return);
    press(Qt::Key_Return); // into the grid
    press(Qt::Key_Delete);
    EXPECT_EQ(user.take(), "E Nie masz praw do poprawiania (UDZIAŁOWCY)");
    EXPECT_EQ(rules.tblUdzialy.recordCount(), 1);
}

// --- Localities

TEST_F(BehindTheCard, AddressesAreChosenFromTheLocalities)
{
    prefillLocalities();
    press(Qt::Key_Return);
    goTo(card, "Miejscowosc");
    chooseLocality(card, {Qt::Key_Escape});
    EXPECT_FALSE(firms.isEditing());
    chooseLocality(card, {Qt::Key_Down, Qt::Key_Return});
    EXPECT_EQ(firms["Gmina"].asString() + ' ' + firms["Kod GUS gminy"].asString(), "Górna 3201012");
    picture(card, "firm-address");
    firms["Gmina"] = "Poprawiona";
    chooseLocality(card, {Qt::Key_Return});
    EXPECT_EQ(firms["Gmina"].asString(), "Poprawiona") << "the same one again changes nothing";

    goTo(card, "B Powiat");
    chooseLocality(card, {Qt::Key_Up, Qt::Key_Return});
    EXPECT_EQ(firms["B Miejscowosc"].asString() + ' ' + firms["B Powiat"].asString(), "Wólka dolny");
    firms["B Dokumentacja"] = 1;
    firms["@BIFirma"] = 2;
    EXPECT_FALSE(control(card, "B Powiat").actions().first()->isEnabled())
        << "the address is that of the office's card";
}

TEST_F(Partners, APlaceOfBusinessIsChosenFromTheLocalities)
{
    prefillLocalities();
    firms.open();
    TfrmAdrMjPD places;
    showAndActivate(places);
    press(Qt::Key_Insert);
    press(Qt::Key_Return);
    chooseLocality(places, {Qt::Key_Return});
    picture(places, "places-chosen");
    press(Qt::Key_PageDown);
    EXPECT_EQ(DM().tblADRMPD["Miejscowość"].asString() + DM().tblADRMPD["Kod GUS Gminy"].asString(), "Wólka1001012");
    places.close();
}

TEST_F(BehindTheCard, WithoutLocalitiesTheAddressIsTyped)
{
    prefill("MSC", "Nazwa\n"); // an office's file with a fault
    press(Qt::Key_Return);
    goTo(card, "Powiat");
    press(Qt::Key_Enter, Qt::ControlModifier | Qt::KeypadModifier);
    EXPECT_TRUE(user.take().contains("nieznana kolumna Nazwa\nI Biblioteka miejscowości jest pusta."));
    EXPECT_EQ(focused(), &control(card, "Miejscowosc"));
}

TEST_F(Partners, PostalCodesCanOnlyBeRead)
{
    prefill("KOD", "Kod;Miasto;IWOJ\n00-002;Wólka;10\n00-001;Żabno;14\n");
    TfrmKodyPoczt codes;
    showAndActivate(codes);
    for (const Qt::Key key : {Qt::Key_Insert, Qt::Key_F6, Qt::Key_Return, Qt::Key_Delete, Qt::Key_F8})
        press(key);
    picture(codes, "postal-codes");
    EXPECT_EQ(user.take(), "");
    EXPECT_EQ(column(DM().tblKOD, "Kod").join(' '), "00-001 00-002");
    codes.close();
}
