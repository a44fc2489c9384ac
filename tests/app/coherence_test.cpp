/*
 * Checks books whose sums disagree, from the menu and on the way to an archive. The fixture stores
 * one entry by SQL, and each test adds or changes rows until they have the fault it needs. The
 * user's answer and the steps for the dialogs must be ready before run() triggers the command,
 * because the steps happen inside that call. Afterwards the messages, the stored sums, the report
 * or the archive file are compared.
 */
#include "app/program.h"
#include "base/files.h"
#include "core/opendatabase.h"
#include "maintenance/coherence.h"
#include "maintenance/windows/newarchiv.h"
#include "maintenance/windows/vercoherrors.h"
#include "maintenance/windows/verifycoherence.h"
#include <QLabel>
#include <QLineEdit>
#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

class BooksThatDisagree : public Program {
protected:
    BooksThatDisagree()
    {
        start();
        // The entry claims a net sum of 10 that no position backs.
        database().exec(R"(INSERT INTO firm."KSIEGA"("@I","Nr dowodu","Data wpisu","Rodzaj","VatSumaNetto")
                           VALUES(1,'FV 1','2024-05-06',1,10))");
    }
    void run(const QString &command) const
    {
        // The text must match whole, with its ampersand, as in "&Archiwizacja"; otherwise nothing
        // is triggered.
        for (QAction *action : window->findChildren<QAction *>())
            if (action->text() == command)
                action->trigger();
    }
};

} // namespace

/// The books are checked as soon as the window shows; what is wrong can be looked at, and mended.
TEST_F(BooksThatDisagree, AreShownAndMended)
{
    database().exec(R"(INSERT INTO firm."KSIEGPOZ"("@IKsiega") VALUES(1))");
    user.answer(Answer::Yes);
    inDialog<TfrmVerifyCoherence>([&](TfrmVerifyCoherence &dialog) {
        // Lets the check that begins once the window shows finish, so that its verdict can be
        // taken.
        QApplication::processEvents();
        EXPECT_EQ(user.take(), "E Weryfikacja zakończona. Wykryto błędy.");
        picture(dialog, "coherence");
        click(dialog, "...");
        auto *list = dialog.findChild<TfrmVerCohErrors *>();
        ASSERT_TRUE(list);
        picture(*list, "coherence_errors");
        EXPECT_EQ(list->Query["Nr dowodu"].asString(), "FV 1");
        list->close();
        click(dialog, "&Napraw");
        EXPECT_THAT(user.take().toStdString(), HasSubstr("Nie wykryto żadnych błędów."));
        picture(dialog, "coherence_mended");
        click(dialog, "&Zakończ");
    });
    run("Weryfikacja spójności danych");
    // The sum of 10 became null, not 0: the only position has no amount.
    EXPECT_TRUE(database().value(R"(SELECT "VatSumaNetto" FROM firm."KSIEGA")").isNull());
    // The report names the entry by its row number and its document number, and still does after
    // the mending.
    EXPECT_THAT(readFile(coherenceReportFile()).toStdString(), HasSubstr("- 1; FV 1; "));
}

TEST_F(BooksThatDisagree, MayKeepWhatNobodyCanMend)
{
    // The second position belongs to no entry, so errors remain after the first has been dealt
    // with.
    database().exec(R"(INSERT INTO firm."KSIEGPOZ"("@IKsiega") VALUES(1),(NULL))");
    user.answer(Answer::Yes);
    inDialog<TfrmVerifyCoherence>([&](TfrmVerifyCoherence &dialog) {
        QApplication::processEvents();
        user.take();
        click(dialog, "&Napraw");
        EXPECT_TRUE(
            user.take().endsWith("\nE Wykonano ponowne sprawdzenie spójności danych, ale niestety nadal występują "
                                 "błędy, których nie można naprawić."));
        click(dialog, "&Zakończ");
    });
    run("Weryfikacja spójności danych");
}

TEST_F(BooksThatDisagree, StayAsTheyAreWhenTheUserDeclines)
{
    // Moves the disagreement from the VAT sum to the sum of positions, which brings the question
    // expected below.
    database().exec(R"(UPDATE firm."KSIEGA" SET "VatSumaNetto"=NULL,"PozSumaNetto"=10)");
    user.answer(Answer::No);
    inDialog<TfrmVerifyCoherence>([&](TfrmVerifyCoherence &dialog) {
        QApplication::processEvents();
        user.take();
        click(dialog, "&Napraw");
        // The expression has to match the whole text, and no capital E may follow the question; so
        // no further message marked "E" came after the No.
        EXPECT_THAT(user.take().toStdString(), testing::MatchesRegex("\\? Pozycje niezgodne z dokumentem[^E]*"));
        click(dialog, "&Zakończ");
    });
    run("Weryfikacja spójności danych");
    EXPECT_EQ(database().value(R"(SELECT "PozSumaNetto" FROM firm."KSIEGA")").toInt(), 10);
}

TEST_F(BooksThatDisagree, AreArchivedOnlyWhenTheUserWantsThat)
{
    const QString file = home.filePath("kopia.spx");
    user.answer(Answer::No);
    inDialog<TfrmNewArchiv>([&](TfrmNewArchiv &dialog) {
        dialog.findChild<QLineEdit *>("FilenameEdit")->setText(file);
        click(dialog, "Dodaj datę do nazwy pliku");
        // Archiving opens the check first, so its steps are set up before that click.
        inDialog<TfrmVerifyCoherence>([](TfrmVerifyCoherence &check) { click(check, "&Zakończ"); });
        click(dialog, "Archiwizuj");
        // After the refusal the window stays open and has to be left by hand.
        click(dialog, "Powrót");
    });
    run("&Archiwizacja");
    // The verdict of the check comes first, then the question, whose No leaves no file behind.
    EXPECT_EQ(user.take(),
              "E Weryfikacja zakończona. Wykryto błędy.\n? Wykryto niespójne dane. Kontynuować archiwizację?");
    EXPECT_FALSE(QFileInfo::exists(file));
}

/// Nobody can mend an invoice that came a year late, and nothing is wrong with it.
TEST_F(BooksThatDisagree, AreArchivedOnceTheyAreMended)
{
    database().exec(R"(INSERT INTO firm."KSIEGPOZ"("@IKsiega") VALUES(1))");
    // The entry itself is dated 2024-05-06, exactly a year later.
    database().exec(R"(UPDATE firm."KSIEGA" SET "Data wystawienia"='2023-05-06')");
    const QString file = home.filePath("kopia.spx");
    user.answer(Answer::Yes);
    inDialog<TfrmNewArchiv>([&](TfrmNewArchiv &dialog) {
        dialog.findChild<QLineEdit *>("FilenameEdit")->setText(file);
        // Switches off the date in the name, so that the file is found below under exactly the
        // name given.
        click(dialog, "Dodaj datę do nazwy pliku");
        inDialog<TfrmVerifyCoherence>([](TfrmVerifyCoherence &check) {
            // Mended before the check is closed, so that archiving goes on without asking.
            click(check, "&Napraw");
            click(check, "&Zakończ");
        });
        click(dialog, "Archiwizuj");
    });
    run("&Archiwizacja");
    EXPECT_THAT(user.take().toStdString(), Not(HasSubstr("Wykryto niespójne dane")));
    EXPECT_TRUE(QFileInfo::exists(file));
}
