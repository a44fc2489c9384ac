/*
 * Drives the dialogs that export and import a buffer file by key presses, and checks the messages,
 * the ticked boxes and the results. The fixture puts one firm, "Stara" with the folder DANE.1,
 * into an open database. Answers to questions are queued before the key that raises them, because
 * the question comes up while that key is being handled.
 */
#include "base/codepages.h"
#include "base/files.h"
#include "import/windows/hvdos.h"
#include "import/windows/hvdoseksport.h"
#include "support/open_database.h"
#include "support/own_settings.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/controls/controllooks.h"
#include <QCheckBox>
#include <QLineEdit>
#include <gmock/gmock.h>

namespace {

class BufferDialogs : public testing::Test {
protected:
    BufferDialogs()
    {
        makeWindowsWorkByKeyboard();
        database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Katalog","RodzajPodatnika","Ksiegowosc")
                           VALUES(1,'Stara','DANE.1',0,0))");
    }
    // Drops the & that marks the shortcut key, so that the tests can compare plain captions. The
    // order is that of findChildren, and the expected lists depend on it.
    static QStringList ticked(const QWidget &window)
    {
        QStringList texts;
        for (const QCheckBox *box : window.findChildren<QCheckBox *>())
            if (box->isChecked())
                texts << QString(box->text()).remove(u'&');
        return texts;
    }
    /// By its keys, as a user who doesn't reach for the mouse.
    static void typeFile(const QString &file)
    {
        press(Qt::Key_L, Qt::AltModifier);
        // Selects what the field holds, so that the typed path replaces an earlier one instead of
        // being added to it.
        press(Qt::Key_A, Qt::ControlModifier);
        type(file);
    }

    OwnSettings settings;
    OpenDatabase db;
    ScriptedMessages user;
    // Built from db, so it has to be declared after it.
    const QString file = db.folder() + "/plik.buf";
};

} // namespace

TEST_F(BufferDialogs, WriteAndReadAFile)
{
    TfrmEksportHvDos out;
    showAndActivate(out);
    typeFile(file);
    picture(out, "bufor-eksport");
    press(Qt::Key_S, Qt::AltModifier);
    EXPECT_EQ(user.take(), "I Eksport zakończony pomyślnie.");
    EXPECT_TRUE(readFile(file).startsWith("v3.08\r\n*W\r\n*F\r\nStara;"));
    // The file exists by now, so the same key raises the overwrite question.
    user.answer(Answer::No);
    press(Qt::Key_S, Qt::AltModifier);
    EXPECT_EQ(user.take(), "? Plik o podanej nazwie już istnieje - czy chcesz go nadpisać?");
    EXPECT_EQ(user.byDefault, Answer::No);
    press(Qt::Key_Escape);
    EXPECT_FALSE(out.isVisible());

    TfrmHvDos in;
    bool prepared = false;
    // Records whether the import got as far as calling prepare; a cancelled one must not.
    in.prepare = [&] { prepared = true; };
    showAndActivate(in);
    // The path is typed in quotation marks here, and the import has to find the file all the same.
    typeFile('"' + file + '"');
    press(Qt::Key_I, Qt::AltModifier);
    picture(in, "bufor-import");
    // The two questions run in opposite directions: Yes to the first means go on, Yes to the
    // second means give up. So Yes, Yes stops the import and Yes, No carries it out.
    user.answer(Answer::Yes);
    user.answer(Answer::Yes); // he gives up after all
    press(Qt::Key_S, Qt::AltModifier);
    EXPECT_EQ(user.take(),
              "? Bieżące dane zostaną bezpowrotnie utracone. Kontynuować?\n"
              "? Bieżące dane zostaną bezpowrotnie utracone. Rezygnujesz z wykonania tej operacji?");
    EXPECT_FALSE(prepared);
    user.answer(Answer::Yes);
    user.answer(Answer::No);
    press(Qt::Key_S, Qt::AltModifier);
    EXPECT_TRUE(prepared);
    EXPECT_EQ(user.texts().last(),
              "I Import zakończony pomyślnie. Aplikacja zostanie teraz zamknięta, aby baza danych "
              "mogła zostać poprawnie zainicjalizowana.");
    EXPECT_EQ(in.result(), QDialog::Accepted);
    EXPECT_EQ(in.newFirm(), 1);
}

TEST_F(BufferDialogs, OfferWhatFitsTogether)
{
    TfrmHvDos window;
    showAndActivate(window);
    EXPECT_EQ(ticked(window), QStringList{"Kontrahenci"});
    press(Qt::Key_W, Qt::AltModifier);
    press(Qt::Key_B, Qt::AltModifier);
    EXPECT_EQ(ticked(window), (QStringList{"Importuj  tylko dane bieżącej firmy", "Kontrahenci"}));
    press(Qt::Key_I, Qt::AltModifier);
    EXPECT_EQ(ticked(window), (QStringList{"Kasuj istniejące dane", "Właściciele i udziały", "Kontrahenci"}));
}

TEST_F(BufferDialogs, TellWhatWentWrong)
{
    TfrmHvDos window;
    showAndActivate(window);
    typeFile(db.folder() + "/brak.buf");
    press(Qt::Key_S, Qt::AltModifier);
    EXPECT_EQ(user.take(), "E Plik o podanej nazwie nie istnieje");
    // The path is typed once, and the window keeps it through both rounds below; only the contents
    // of the file change.
    replaceFile(file, "*F\nA;\n\n");
    typeFile(file);
    // The first letter of the expected message also picks the course of the round. The empty file
    // ends in an error after one answer; the file with the firm "Obca", which the database doesn't
    // have, is imported for the current firm alone and takes two answers.
    for (const auto &[contents, told] : std::initializer_list<std::pair<const char *, const char *>>{
             {"", "E Import przerwany. Baza danych nie została zmieniona.\r(Nie można odczytać podanego pliku)"},
             {"*F\nObca;\n*K\n", "I Import przerwany."}}) {
        replaceFile(file, contents);
        showAndActivate(window);
        if (told[0] == 'I') { // the current firm alone
            press(Qt::Key_B, Qt::AltModifier);
        }
        user.answer(Answer::Yes);
        if (told[0] == 'I')
            user.answer(Answer::No);
        press(Qt::Key_S, Qt::AltModifier);
        EXPECT_EQ(user.texts().last(), told);
        EXPECT_FALSE(window.isVisible());
        EXPECT_EQ(window.result(), QDialog::Rejected);
    }
}
