/*
 * Runs the dialog that prepares tax notes for owners, from the choice of recipients to the
 * finished printout, on a small database with one firm and three owners. The fixture takes the
 * place of the printout viewer and records what would be shown, while scripted answers stand for
 * the user. Each test chooses a range of owners, then compares the recorded notes and the
 * messages.
 */
#include "taxinfo/windows/infopodatki.h"

#include "core/settings.h"
#include "data/dm.h"
#include "print/printout.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/controls/radiobox.h"
#include "ui/dialogs/paneldialog.h"
#include <QCheckBox>
#include <QLineEdit>

namespace {

/// Anna has settled March and an address, Ewa has not, Jan has no taxes here.
struct Run : testing::Test, PrintoutViewer {
    // Members are built before the constructor's body, so the database is already open when the
    // rows below are stored.
    Run() : before(setPrintoutViewer(this))
    {
        WorkDates dates;
        dates.date = QDate(2013, 4, 5);
        dates.year = 2013;
        dates.periodBegin = QDate(2013, 3, 1);
        dates.periodEnd = QDate(2013, 3, 31);
        session().setDates(dates);
        userIni(1).open(session().binFile("user1.ini"));
        // Months are stored from 0, so Miesiac 2 is March, the working period set above. Just the
        // first owner has a closed declaration there; the second has a share but no row, and the
        // third has no share.
        for (
            const char *rows :
            {R"("FIRM"("@I","Nazwa","Katalog","RodzajPodatnika","Ksiegowosc") VALUES(1,'LIS','DANE.1',1,0))",
             R"("OWNERS"("@I","Nazwisko","Imię","K E-mail") VALUES(1,'Lis','Anna','lis@example.org'),(2,'Rak','Ewa',NULL),
                 (3,'Żuk','Jan','zuk@example.org'))",
             R"("PRZYCH"("@I","@IOwner","@IFirma") VALUES(1,1,1),(2,2,1))",
             R"("UDZIAL"("@I","@IPrzych","Od","Udzial") VALUES(1,1,'2010-01-01',50),(2,2,'2010-01-01',50))",
             R"("PIT5"("@I","@IOwner","Rok","Miesiac","Closed","T_do_zaplaty") VALUES(1,1,2013,2,1,100))"})
            storeUncounted("INSERT INTO bin." + QString(rows));
        ProgIniWriteString(u"Przelew_PIT", u"_P5", "PIT36");
        ProgIniWriteString(u"Przelew_PIT", u"_P5L", "PIT36L");
        ProgIniWriteString(u"Przelew_PIT", u"_P28", "PIT28");
        DM().OwnerT.EnsureOpen();
        // The owners' table must stand on a row, because one of the ranges takes the current
        // owner.
        DM().OwnerT.first();
    }
    ~Run() override
    {
        userIni(1).close();
        // The viewer must be put back before this object is gone, or a later printout would go to
        // a destroyed one.
        setPrintoutViewer(before);
    }
    void show(Printout printout) override
    {
        // Keeps the entry and the mail address as one text, so a test can compare recipients
        // without opening a window.
        for (const PrintoutDocument &document : printout.documents())
            shown << document.entry() + ' ' + document.mailAddress;
    }
    void print(Printout) override { }

    /// Opens the dialog, chooses whom the notes are for and confirms.
    void run(int range)
    {
        // The steps must be handed over before the dialog opens, since prepareNotesForOwners comes
        // back only when it is closed.
        inDialog<PanelDialog>([range](PanelDialog &dialog) {
            picture(dialog, "infopodatki");
            dialog.findChild<RadioBox *>()->choose(range);
            dialog.findChild<QLineEdit *>("place")->setText("Gdynia");
            // Without VAT the notes don't depend on declarations that this database doesn't have.
            for (QCheckBox *box : dialog.findChildren<QCheckBox *>())
                if (box->text() == "&VAT")
                    box->setChecked(false);
            press(Qt::Key_PageDown);
        });
        prepareNotesForOwners(nullptr);
    }

    OpenDatabase db;
    ScriptedMessages user;
    PrintoutViewer *before;
    QStringList shown;
};

} // namespace

TEST_F(Run, PreparesANoteForEachOwner)
{
    // The question is whether to give up the printout, so No goes on with the other owners.
    user.answer(Answer::No);
    run(0);
    EXPECT_EQ(shown.join('|'), "[0001] Lis lis@example.org");
    const QString missing = "Właściciel Ewa Rak nie ma zamkniętej deklaracji PIT-5 w podanym miesiącu.";
    // Two owners get no note: the one without a closed declaration, who is also named at the end,
    // and the one without a share in the firm, who is just counted.
    EXPECT_EQ(user.take(),
              "? " + missing
                  + " Rezygnujesz z wydruku?\n"
                    "I Liczba poprawnie przygotowanych informacji : 1\r\n"
                    "Liczba właścicieli, dla których nie przygotowano informacji: 2\r\n"
                  + missing);
    // The place typed in the dialog is remembered for the next time.
    EXPECT_EQ(ProgIniReadString(u"InfoPodatki", u"Miejscowosc"), "Gdynia");
}

TEST_F(Run, LeavesOutWhoHasNoAddress)
{
    // Range 2 takes owners with an e-mail address. The second owner has none, so no question comes
    // up about the missing declaration, and the count of those left out is 1 instead of 2.
    run(2);
    EXPECT_EQ(shown.size(), 1);
    EXPECT_EQ(user.take(),
              "I Liczba poprawnie przygotowanych informacji : 1\r\n"
              "Liczba właścicieli, dla których nie przygotowano informacji: 1\r\n");
}

TEST_F(Run, EndsWhenTheUserHasEnough)
{
    // Yes ends the whole run, and even the note already prepared for the first owner isn't shown.
    user.answer(Answer::Yes);
    run(0);
    EXPECT_TRUE(shown.isEmpty());
    // Range 1 works on the current owner, so the table is moved to the one with neither an address
    // nor a closed declaration.
    DM().OwnerT.Locate("@I", {2});
    // Empties the messages of the first run, so that the comparison below sees only the second.
    user.take();
    run(1);
    EXPECT_EQ(user.take(),
              "W Właściciel nie ma wpisanego adresu e-mail\n"
              "W Właściciel Ewa Rak nie ma zamkniętej deklaracji PIT-5 w podanym miesiącu.");
}
