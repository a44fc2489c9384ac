/*
 * Drives the configuration dialog as a user would and then reads the stored settings back, to show
 * when a choice is saved and what is left alone. Each test prepares settings or records, passes
 * its clicks to edit, which opens the dialog and leaves it by a given button or Esc, and checks
 * the values afterwards. Where a default is given to a read, it differs from the expected value,
 * so a setting that was never written cannot pass.
 */
#include "app/configuration.h"
#include "cash/importcontractor.h"
#include "core/settings.h"
#include "core/usersettings.h"
#include "support/accesskeys.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/controls/lookupcombo.h"
#include <QTabWidget>

namespace {

class Configuration : public testing::Test {
protected:
    // The members are constructed before this body runs, so the session of the opened database is
    // there; the destructor likewise releases the settings while it still exists.
    Configuration() { ApplyUserSettings(session().user()); }
    ~Configuration() override { releaseUserSettings(); }

    /// Opens the dialog, lets the user work in it, and leaves it by that button, or by Esc.
    static void edit(const std::function<void(QWidget &dialog)> &work, const QString &button = "&Zamknij")
    {
        inDialog([&](QWidget &dialog) {
            work(dialog);
            if (button.isEmpty())
                press(Qt::Key_Escape);
            else
                click(dialog, button);
        });
        showConfiguration();
    }

    OpenDatabase books;
    ScriptedMessages user;
};

} // namespace

TEST_F(Configuration, HoldsFromItsButtonOn)
{
    // The negative number shows whether the dialog has saved: it stores 30 in its place, so -30
    // after Esc means that nothing was written.
    ProgIniWriteInteger(u"Ksiega", u"PrzelewDni", -30);
    const auto change = [](QWidget &dialog) {
        for (const char *option :
             {"&Automatyczna kontynuacja wpisów", "Kontrola &nr dowodu tylko w obrębie roku", "Nie pobieraj kursów"})
            click(dialog, option);
        auto *pages = dialog.findChild<QTabWidget *>();
        for (int page = 0; page < pages->count(); ++page) {
            pages->setCurrentIndex(page);
            picture(dialog, "configuration" + QString::number(page));
        }
    };
    edit(change, "");
    EXPECT_FALSE(ProgIniReadBool(u"Ksiega", u"AutoCont"));
    EXPECT_EQ(ProgIniReadInteger(u"Ksiega", u"PrzelewDni"), -30);

    edit(change);
    EXPECT_TRUE(ProgIniReadBool(u"Ksiega", u"AutoCont"));
    EXPECT_EQ(ProgIniReadInteger(u"Ksiega", u"PrzelewDni"), 30);
    EXPECT_FALSE(IniReadBool(u"Ksiega", u"KontrolaNrDowodu", 1, true));
    EXPECT_EQ(IniReadInteger(u"Waluty", u"KursyWalutInternet", 1, 0), 2);
    EXPECT_EQ(ProgIniReadInteger(u"OgólneCfg", u"DniWolneOdsetki"), 0) << "which nobody touched";

    // The value changes while the dialog is open. Had closing written back all that the dialog
    // read on opening, the 2 would be 0 again.
    edit([](QWidget &) { ProgIniWriteInteger(u"OgólneCfg", u"DniWolneOdsetki", 2); });
    EXPECT_EQ(ProgIniReadInteger(u"OgólneCfg", u"DniWolneOdsetki"), 2) << "as a colleague chose meanwhile";
}

TEST_F(Configuration, GoesBackToThatOfANewInstallation)
{
    ProgIniWriteBool(u"Ksiega", u"AutoCont", true);
    ProgIniWriteBool(u"Deklaracje", u"DodatkowePotwierdzenie", true);
    // The answer has to be ready beforehand, as the question comes up while edit is still clicking
    // in the dialog.
    user.answer(Answer::Yes);
    edit([](QWidget &) {}, "Do&myślne");
    EXPECT_EQ(user.take(), "? Na pewno przywrócić domyślne ustawienia parametrów?");
    EXPECT_FALSE(ProgIniReadBool(u"Ksiega", u"AutoCont"));
    EXPECT_TRUE(ProgIniReadBool(u"Deklaracje", u"DodatkowePotwierdzenie")) << "only the ledger's";
}

TEST_F(Configuration, NamesWhoGetsUnidentifiedPayments)
{
    database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Katalog","KasaWlaczona","Transakcje zagraniczne")
                       VALUES(1,'FIRMA','DANE.1',1,1))");
    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Dane") VALUES(7,'JEŻ','ul. Leśna 1'))");
    edit([](QWidget &dialog) {
        auto *pages = dialog.findChild<QTabWidget *>();
        pages->setCurrentIndex(1);
        picture(dialog, "configuration-cash");
        EXPECT_EQ(doubledMnemonics(*pages), "");
        click(dialog, "Kurs wa&luty z dnia poprzedniego");
        // 7 is the key of the contractor inserted above, and importContractor must return this
        // key, not a position in the list.
        dialog.findChild<QzDBLookupComboBox *>()->Choose(7);
    });
    EXPECT_EQ(importContractor(), 7);
    EXPECT_FALSE(ProgIniReadBool(u"Kasa", u"KasaKursZDniaPoprzedniego", true));
}
