/*
 * Drives the window of correction notes as a user would, with keys, mouse and dialogs, and checks
 * fields, settings and the printed page. The fixture stores a firm, a contractor and one issued
 * note before the window is shown, so each test starts on that note. Dialogs are modal: inDialog
 * is given what to do in them first, and the next key or click opens them.
 */
#include "base/codepages.h"
#include "base/files.h"
#include "contractors/windows/kontrah.h"
#include "data/dm.h"
#include "notes/windows/notyko.h"
#include "support/accesskeys.h"
#include "support/day.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "templates/documents.h"
#include "ui/controls/dbcontrols.h"
#include "ui/dialogs/paneldialog.h"
#include "ui/windows/registry.h"
#include <QLabel>

namespace {

struct NoteWindow : testing::Test {
    NoteWindow()
    {
        WorkDates dates;
        dates.date = day("31.12.2014");
        dates.year = 2014;
        session().setDates(dates);
        database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Miejscowosc") VALUES(1,'Młyn','Łódź'))");
        database().exec(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Dane","Nip") VALUES(3,'JEŻ','Jeż S.A.','1'))");
        // The wrong text has a < and an & on purpose: the printing test checks that they reach the
        // page escaped.
        database().exec(R"(INSERT INTO firm."NOTYKO"("@I","Data","@Nr","@Uklad","@AutoUklad","Numer","Dane","Bledna")
                           VALUES(1,'2014-05-06',1,'#"/14/Nk"',1,'1/14/Nk','Młyn','a < b & c'))");
        showAndActivate(window);
    }
    ~NoteWindow() override
    {
        // A test that failed half way may leave a note being edited; it is dropped before the
        // window closes.
        if (window.Table->isEditing())
            window.Table->cancel();
        window.close();
    }

    OpenDatabase db;
    ScriptedMessages user;
    TNotyKoF window;
};

} // namespace

TEST_F(NoteWindow, ADoubleClickOnTheNumberShowsItsLayout)
{
    picture(window, "notes-list");
    press(Qt::Key_F6);
    picture(window, "notes-entry");
    EXPECT_EQ(doubledNow(window), "");
    QzDBEdit *number = nullptr;
    // The edit is found by the field it shows, and it is this same edit whose field changes below,
    // from @Nr to @Uklad and back.
    for (QzDBEdit *edit : window.Pozycja->findChildren<QzDBEdit *>())
        if (edit->fieldName() == "@Nr")
            number = edit;
    ASSERT_TRUE(number);
    QTest::mouseDClick(number, Qt::LeftButton);
    EXPECT_EQ(number->fieldName(), "@Uklad");
    EXPECT_TRUE(number->isReadOnly()) << "the layout comes from the settings";
    (*window.Table)["@AutoUklad"] = false;
    // Lets the control learn of the changed field before its state is read; with @AutoUklad off
    // the layout may be typed.
    QApplication::processEvents();
    EXPECT_FALSE(number->isReadOnly());
    picture(window, "notes-entry-layout");
    // The second double click returns to the number, 1 in the stored note.
    QTest::mouseDClick(number, Qt::LeftButton);
    EXPECT_EQ(number->text(), "1");
}

TEST_F(NoteWindow, ItsPropertiesAreTheFirms)
{
    inDialog<PanelDialog>([](PanelDialog &dialog) {
        picture(dialog, "notes-properties");
        // The box is recognised by the default pattern it shows, so a changed default would leave
        // it untouched and fail the check below.
        for (QLineEdit *edit : dialog.findChildren<QLineEdit *>())
            if (edit->text() == "#/RR/Nk")
                edit->setText("NK/#");
        press(Qt::Key_PageDown);
    });
    window.StLocBtnClick();
    EXPECT_EQ(NoteSettings::ofFirm().numbering.pattern, "NK/#");
    EXPECT_TRUE(window.isVisible());

    // Restoring the defaults asks first. It then closes the window, whereas accepting the
    // properties leaves it open.
    user.answer(Answer::Yes);
    inDialog<PanelDialog>([](PanelDialog &dialog) { click(dialog, "Do&myślne"); });
    window.StLocBtnClick();
    EXPECT_EQ(NoteSettings::ofFirm().numbering.pattern, "#/RR/Nk");
    EXPECT_FALSE(window.isVisible()) << "it opens anew with the defaults";
}

TEST_F(NoteWindow, ANoteIsPrintedAsItWasTyped)
{
    registerCorrectionNote();
    DM(); // whose tables the page names
    // The page is written to a file, so its folder has to exist first.
    QDir().mkpath(session().binFile({}));
    (*window.Table).edit();
    (*window.Table)["@IKontrahent"] = 3;
    (*window.Table)["@IAdresat"] = 3;
    (*window.Table)["Poprawna"] = "a = b";
    (*window.Table)["NumerDoc"] = "FZ 7/2014";
    (*window.Table)["DataDoc"] = day("2.5.2014");
    (*window.Table)["DataSp"] = day("30.4.2014");
    (*window.Table)["Wystawil"] = "Anna Żuk";
    // The note is still being edited here, so the page must show values that have not been posted
    // by the test.
    const Printout note = PrintDocument(740, chosenLayout(740, NoteSettings::ofFirm().layout), window.Table);
    // The page is stored in Windows-1250, and its Polish letters would not match without decoding.
    const QString page = decodeWin1250(readFile(note.firstFile()));
    // The place comes from the firm's row and the date from the note. Text typed with < and &
    // appears as entities.
    for (const char *text :
         {"Nota korygująca nr 1/14/Nk", "a &lt; b &amp; c", "a = b", "Jeż S.A.", "FZ 7/2014", "Łódź, 06-05-2014"})
        EXPECT_TRUE(page.contains(text)) << text << page;
    EXPECT_FALSE(page.contains("#NK")) << page;
}

TEST_F(NoteWindow, ASellersCardThatIsCorrectedMeanwhileChangesWhatWasTakenFromIt)
{
    QzTable &notes = *window.Table;
    press(Qt::Key_Insert);
    notes["@IKontrahent"] = 3;
    notes["@IAdresat"] = 3;
    // Unlike the number on the contractor's card, so it counts as the user's own and must survive
    // the card's change from 1 to 2.
    notes["AdresatNIP"] = "typed";
    window.findChild<QWidget *>("Kontrahent")->setFocus();
    // Prepared for the list that F2 opens below: it corrects the card of the chosen contractor,
    // posts it and returns with Enter.
    inDialog<TfrmKontrah>([](TfrmKontrah &contractors) {
        contractors.Table->edit();
        (*contractors.Table)["Dane"] = "Jeż sp. z o.o.";
        (*contractors.Table)["Nip"] = "2";
        contractors.Table->post();
        press(Qt::Key_Return);
    });
    press(Qt::Key_F2);
    // Both texts came from the card when contractor 3 was chosen, so both follow its new wording.
    for (const char *text : {"Sprzedawca", "AdresatDane"})
        EXPECT_EQ(notes[text].asString(), "Jeż sp. z o.o.") << text;
    EXPECT_EQ(notes["AdresatNIP"].asString(), "typed");
    notes.cancel();
    delete kept<TfrmKontrah>(); // it ends with the database
}
