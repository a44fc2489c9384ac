/*
 * Runs the conversion of an earlier installation inside the started program and checks what
 * session, database and windows are left afterwards. The fixture starts the program, opens a
 * window of contractors and builds the earlier installation beside it. The tests then take the
 * wizard to its end, refuse it or give it up, or start the program on a half-finished conversion.
 * Where nothing was replaced, expectAsBefore checks that the old firm, its window and the access
 * of others are intact.
 */
#include "app/logon.h"
#include "app/program.h"
#include "core/datamodule.h"
#include "core/program.h"
#include "core/secrets.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include "import/earlier.h"
#include "import/windows/konwerter_p.h"
#include "maintenance/restoring.h"
#include "support/uncounted.h"
#include "ui/windows/tlform.h"
#include <QAction>
#include <QDir>
#include <gmock/gmock.h>

// The conversion of an earlier installation, from the menu to the next logon.

namespace {

const QString command = "&Konwersja danych z wcześniejszej wersji";

class ConverterInTheProgram : public Program {
protected:
    ConverterInTheProgram()
    {
        start();
        WindowRegistry::instance().open("actKontrahenci");

        earlier.addFirm(2, "DRUGA");
        // The UPDATE has no condition, so EWA, inserted just before, gets the password and the
        // forced end as well. The first test relies on these leftovers: they must not end the new
        // session, nor leave EWA marked as in use.
        earlier.exec("BIN",
                     {R"(INSERT INTO USERS("@I",Nazwa,"@InUse") VALUES(2,'EWA',1))",
                      QString(R"(UPDATE USERS SET Haslo='%1',"@ForceEnd"=1)").arg(hashPassword("zima44"))});
        earlier.exec("DANE.2", {R"(INSERT INTO KONTRAH("@I",Skrot) VALUES(5,'ŻAK'))", "PRAGMA user_version=1"});
        // The user's last firm is the second one, which is why the logon after the conversion
        // arrives in DRUGA.
        earlier.set("BIN/user1.ini", "PMainF", "FirmaIde", "2");
    }
    ~ConverterInTheProgram() override { EXPECT_TRUE(window->close()); }

    QAction &action(const QString &text) const
    {
        const auto all = window->findChildren<QAction *>();
        // The first action whose text ends this way is taken, and there must be one, as the result
        // is dereferenced at once.
        return **std::ranges::find_if(all, [&](const QAction *one) { return one->text().endsWith(text); });
    }
    /// Through the wizard; `then` has the logon that follows.
    void convert(const std::function<void(TUserPass &)> &then)
    {
        // The keys follow the wizard's pages, with the folder typed on the third, so a page added
        // or moved breaks this sequence. The logon opens after the wizard has closed, so its
        // handler is set while the wizard is still being driven. If the ASSERT fails, no handler
        // is set.
        inDialog<Konwerter>([=, this](Konwerter &wizard) {
            press(Qt::Key_Space);
            press(Qt::Key_Space);
            type(earlier.folder);
            press(Qt::Key_Return);
            press(Qt::Key_Space);
            press(Qt::Key_Space);
            ASSERT_EQ(wizard.result(), QDialog::Accepted) << user.take();
            inDialog<TUserPass>(then);
        });
        action(command).trigger();
    }
    void expectAsBefore() const
    {
        EXPECT_EQ(session().firm().name, "Nazwa Twojej Firmy");
        EXPECT_EQ(database().firmFolder(), folder() + "/DANE.1");
        EXPECT_TRUE(WindowRegistry::instance().isOpen("actKontrahenci"));
        EXPECT_NO_THROW(Database{folder()}) << "others are let in again";
    }

    Earlier earlier{home.path() + "/Lidvar.20x"};
};

} // namespace

TEST_F(ConverterInTheProgram, OpensTheConvertedDatabaseWithALogon)
{
    convert([this](TUserPass &) {
        WindowRegistry::instance().onChange(); // as when a window opens
        EXPECT_FALSE(window->windowTitle().contains("BŁĄD")) << "nothing has failed";
        // The password was stored as "zima44"; typed in capitals it must be accepted too.
        type("ZIMA44");
        press(Qt::Key_Return);
    });
    EXPECT_EQ(user.take(), "I Konwersja danych zakończona.");
    EXPECT_EQ(session().user().name + ' ' + session().firm().name, "ADMIN DRUGA");
    const QFileInfoList kept = QDir(folderForFiles()).entryInfoList({"Lidvar-zastapione-*.spx"});
    ASSERT_EQ(kept.size(), 1);
    // The replaced database was archived whole: the shared part, which has no number or name, and
    // firm 1.
    EXPECT_EQ(ChosenArchive::read(kept.first().filePath(), {}).info.parts,
              QList<ArchiveInfo::Part>({{}, {1, "Nazwa Twojej Firmy"}}));
    EXPECT_NO_THROW(program().checkSessionAlive());
    EXPECT_EQ(database().value(R"(SELECT group_concat(Nazwa||"@InUse") FROM bin.USERS)").toString(), "ADMIN1,EWA0");
    EXPECT_TRUE(IniReadBool(u"Przelew", u"ShowPrintConfigMessage", 1, false));
    ASSERT_FALSE(WindowRegistry::instance().isOpen("actKontrahenci")) << "the windows of who was replaced";
    WindowRegistry::instance().open("actKontrahenci");
    auto *contractors = dynamic_cast<TLForm *>(WindowRegistry::instance().window("actKontrahenci"));
    EXPECT_EQ((*contractors->Table)["Skrot"].asString(), "ŻAK");
    EXPECT_NO_THROW(Database{folder()});

    // EWA gets the same rights as user 1, so the disabled command below cannot come from a lack of
    // rights.
    storeUncounted(R"(UPDATE bin.USERS SET "@IRights"=(SELECT "@IRights" FROM bin.USERS WHERE "@I"=1))");
    EXPECT_TRUE(action(command).isEnabled());
    switchUser("EWA");
    EXPECT_FALSE(action(command).isEnabled()) << "not even for another administrator";
}

TEST_F(ConverterInTheProgram, EndsWhenNobodyLogsOnAfterwards)
{
    // The old database is already replaced at this point, so there is none to go back to, and the
    // program ends with its database closed.
    convert([](TUserPass &logon) { logon.reject(); });
    EXPECT_EQ(user.take(), "I Konwersja danych zakończona.\nE Nieokreślony użytkownik");
    EXPECT_FALSE(isDatabaseOpen());
}

TEST_F(ConverterInTheProgram, GoesOnAsBeforeWhenItIsRefusedOrGivenUp)
{
    {
        // The second connection lives just to the end of this block. Beyond it, the same command
        // gets as far as the wizard.
        Database other(folder());
        other.setUserName("EWA");
        action(command).trigger();
        EXPECT_THAT(user.take().toStdString(), testing::HasSubstr("pracują użytkownicy:\r\n\r\nEWA\r\n"));
    }
    expectAsBefore();

    user.answer(Answer::Yes);
    inDialog<Konwerter>([&](Konwerter &wizard) {
        // While the wizard is open the database admits nobody else, and expectAsBefore shows
        // afterwards that this has been lifted.
        EXPECT_THROW(Database{folder()}, Error);
        EXPECT_FALSE(window->close()) << "as a signal to end would";
        click(wizard, "&Zakończ");
    });
    action(command).trigger();
    expectAsBefore();
    user.take();

    QAction &outside = action("dla &DOS");
    EXPECT_FALSE(outside.isVisible());
    // A hidden action cannot be chosen in the menu, so its signal is emitted directly.
    Q_EMIT outside.triggered();
    EXPECT_EQ(user.take(), "E Brak zbioru " + folder() + "/BIN/KONWERT.EXE");
    expectAsBefore();
}

TEST_F(ConverterInTheProgram, TellsTheRestoringWhetherAnArchiveWasConverted)
{
    // Just the data of one firm are converted here, from the earlier DANE.2 into the folder of the
    // current firm. Giving up throws, so that a restoring cannot take it for success; finishing
    // returns true without a message or a new logon.
    ConverterParameters archive = ConverterParameters::ofSession("WINDOWS");
    archive.archive = ConverterParameters::Archive::Dane;
    archive.archiveSource = earlier.folder + "/DANE.2";
    archive.archiveTarget = archive.firmFolder;
    user.answer(Answer::Yes);
    inDialog<Konwerter>([](Konwerter &wizard) { wizard.close(); });
    EXPECT_THAT([&] { window->RunConverter(TPMainF::Converter::Inside, archive); },
                testing::ThrowsMessage<Error>("Niewykonana konwersja danych"));
    user.take();

    inDialog<Konwerter>([](Konwerter &wizard) {
        click(wizard, "&Dalej >>");
        click(wizard, "Start");
    });
    EXPECT_TRUE(window->RunConverter(TPMainF::Converter::Inside, archive));
    EXPECT_EQ(user.take(), "");
    EXPECT_EQ(database().value("SELECT Skrot FROM firm.KONTRAH").toString(), "ŻAK");
}

TEST_F(ConverterInTheProgram, StartsOnADatabaseWhoseConversionCrashed)
{
    EXPECT_TRUE(window->close());
    // This builds the state after a crash: the plan lists what was to leave, and both items
    // already lie under "stare", with nothing come in their place. The next start must move them
    // back and remove the working folder.
    const QString work = folder() + "/KONWERSJA.robocza";
    replaceFile(work + "/plan.json", R"({"leaving":["BIN/program.ini","DANE.1"],"coming":[],"mark":5})");
    for (const char *name : {"/BIN/program.ini", "/DANE.1"})
        RenameFileReplacing(folder() + name, work + "/stare" + name);
    start();
    EXPECT_EQ(user.take(), "");
    expectAsBefore();
    EXPECT_FALSE(pathExists(work));
}
