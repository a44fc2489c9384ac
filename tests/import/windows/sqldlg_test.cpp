/*
 * Tests the dialog that turns entities of the other program into firms, with no server behind it.
 * show() gives the dialog a connectTo that checks the password and then serves either the list of
 * names or the SQLite tables of entity. Through names and damaged a test decides what the dialog
 * meets, while asked and prepared record what it did. Both callbacks use the fixture, so a window
 * must not outlive it.
 */
#include "core/secrets.h"
#include "core/settings.h"
#include "import/sqlserver/vendortables.h"
#include "import/windows/sqldlg.h"
#include "support/open_database.h"
#include "support/own_settings.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/controls/controllooks.h"
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <gmock/gmock.h>

namespace {

/// A server with one entity, "SWIT", for who knows the password.
class SqlDialog : public testing::Test {
protected:
    SqlDialog()
    {
        makeWindowsWorkByKeyboard();
        userIni(1).open(session().binFile("user1.ini"));
        database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Katalog","RodzajPodatnika","Ksiegowosc")
                           VALUES(1,'Stara','DANE.1',0,0))");
        // Without a column list the values follow the order of the table: pd_TypKsiegowosci 1,
        // pd_TypDzialalnosci 3, pd_Regon '1', pd_FormaPrawna 1.
        entity.exec("INSERT INTO pd__Podmiot VALUES(1,3,'1',1)");
        entity.exec("INSERT INTO adr__Ewid(adr_Id,adr_NazwaPelna) VALUES(1,'Świt spółka jawna')");
        entity.exec("INSERT INTO sl_Opis VALUES('Czynsz')");
    }
    std::unique_ptr<TfrmSQLDlg> show(VendorProgram program = VendorProgram::Rachmistrz)
    {
        auto window = std::make_unique<TfrmSQLDlg>(program);
        window->connectTo = [this](const VendorServer &server, const QString &name) -> VendorDatabase {
            // Noted before the password is checked, so refused attempts are recorded too. A
            // request for the list has an empty name and leaves a space at the end, as in "KSIEGI
            // sa ".
            asked << server.server + ' ' + server.user + ' ' + name;
            if (server.password != "tajne")
                throw Error("Login failed");
            // The damage shows only after prepare has run, so the entity can still be listed and
            // the failure comes in the middle of the transfer.
            if (name == damaged && prepared > 0)
                throw Error("Table is damaged");
            // Each name leads to the same tables, so entities differ in nothing but their names.
            if (!name.isEmpty())
                return entity.database();
            // Stands for the server's own list: whatever the query says, it returns one row for
            // each name.
            return [this](const QString &) {
                QList<VendorRow> rows;
                for (const QString &each : names)
                    rows.emplaceBack().insert("name", each);
                return rows;
            };
        };
        window->prepare = [this] { ++prepared; };
        showAndActivate(*window);
        QApplication::processEvents();
        return window;
    }

    /// The list is filled then; the keyboard returns to the window.
    static void openList(QWidget &window)
    {
        auto *entities = window.findChild<QComboBox *>("Edit2");
        entities->showPopup();
        entities->hidePopup();
        QApplication::processEvents();
        showAndActivate(window);
        entities->setFocus();
    }

    OwnSettings settings;
    OpenDatabase db;
    ScriptedMessages user;
    VendorTables entity;
    QStringList asked;
    QStringList names{"SWIT"};
    QString damaged;
    int prepared = 0;
};

} // namespace

TEST_F(SqlDialog, MakesAFirmOfAnEntity)
{
    auto window = show();
    EXPECT_TRUE(asked.isEmpty()) << "nobody is asked without a password";
    auto *entities = window->findChild<QComboBox *>("Edit2");
    press(Qt::Key_S, Qt::AltModifier);
    press(Qt::Key_A, Qt::ControlModifier);
    type("KSIEGI\\INSERTGT");
    press(Qt::Key_H, Qt::AltModifier);
    type("zle");
    press(Qt::Key_P, Qt::AltModifier);
    openList(*window);
    EXPECT_EQ(user.take(), "E Nie udało się podłączenie do baz danych programu INSERT-GT. Login failed");
    press(Qt::Key_H, Qt::AltModifier);
    // Selects the wrong password, so that the right one replaces it.
    press(Qt::Key_A, Qt::ControlModifier);
    type("tajne");
    press(Qt::Key_P, Qt::AltModifier);
    openList(*window);
    ASSERT_EQ(entities->count(), 1);
    entities->setCurrentIndex(0);
    // setCurrentIndex doesn't emit activated, which Qt keeps for a choice made by the user, so the
    // test sends it itself.
    Q_EMIT entities->activated(0);
    EXPECT_EQ(asked.last(), "KSIEGI\\INSERTGT sa SWIT");
    picture(*window, "insert");
    EXPECT_THAT(window->findChildren<QLabel *>(),
                testing::Contains(testing::Property(&QLabel::text, QString("Świt spółka jawna"))));

    click(*window, "Dopisz dane wybranego podmiotu do &bieżącej firmy "); // no, into a new one
    click(*window, "OK");
    EXPECT_EQ(prepared, 1);
    EXPECT_EQ(window->result(), QDialog::Accepted);
    EXPECT_TRUE(user.texts().last().startsWith("I Przenoszenie danych zakończone.\r\n\r\nLiczba przeniesionych"))
        << user.take();
    EXPECT_EQ(session().firm().name, "SWIT");

    // The database and the password are remembered under firm 1, not under the firm just made, and
    // the password is tied to its server.
    EXPECT_EQ(ProgIniReadString(u"Firma_1", u"SQLBaza"), "SWIT");
    EXPECT_EQ(readSecret("firm 1 insert", "KSIEGI\\INSERTGT"), "tajne");
    EXPECT_EQ(readSecret("firm 1 insert", "INNY\\INSERTGT"), "") << "no other server gets it";
}

TEST_F(SqlDialog, AsksBeforeItAddsToTheCurrentFirm)
{
    // Leaves the password, the server and the database as an earlier use would, so the dialog
    // connects when it opens and "SWIT" is already chosen.
    writeSecret("firm 1 insert", "tajne", "KSIEGI");
    IniWriteString(u"Firma_1", u"SQLSerwer", 1, "KSIEGI");
    ProgIniWriteString(u"Firma_1", u"SQLBaza", "SWIT");
    auto window = show();
    EXPECT_EQ(asked.value(0), "KSIEGI sa ") << "a known server answers at once";
    EXPECT_EQ(window->findChild<QComboBox *>("Edit2")->currentText(), "SWIT");
    user.answer(Answer::No);
    press(Qt::Key_Return);
    EXPECT_EQ(user.take(), "? Czy na pewno chcesz dopisać dane do bieżącej firmy?");
    EXPECT_TRUE(window->isVisible());
    // One row of equipment is enough to stop the transfer. The error comes before the question, so
    // no answer is queued for it.
    database().exec(R"(INSERT INTO firm."WYP"("@I","Nazwa") VALUES(1,'x'))");
    press(Qt::Key_Return);
    EXPECT_EQ(user.take(), "E Kartoteka wyposażenia nie jest pusta");
    // After this key the same row no longer stands in the way, and the transfer gets to its
    // question.
    press(Qt::Key_E, Qt::AltModifier);
    user.answer(Answer::Yes);
    press(Qt::Key_Return);
    EXPECT_EQ(window->result(), QDialog::Accepted) << user.take();
    // No firm was added; the data went into number 1, and "Czynsz" from sl_Opis became an entry of
    // its ZDARZEN.
    EXPECT_EQ(session().firm().number, 1);
    EXPECT_EQ(database().value(R"(SELECT "Zdarzenie" FROM firm."ZDARZEN")"), "Czynsz");
}

TEST_F(SqlDialog, TakesAllEntities)
{
    writeSecret("firm 1 insert", "tajne", "KSIEGI");
    IniWriteString(u"Firma_1", u"SQLSerwer", 1, "KSIEGI");
    auto window = show();
    press(Qt::Key_W, Qt::AltModifier);
    press(Qt::Key_Return);
    EXPECT_TRUE(user.texts().last().contains("Liczba przeniesionych firm: 1.")) << user.take();
}

TEST_F(SqlDialog, TakesTheOthersOnceADamagedEntityIsMended)
{
    // The repeated name has 80 characters, and later runs must still recognise the firm and report
    // that name whole.
    const QString first = QString("SWIT").repeated(20); // longer than the name of a firm
    names = {first, "BUK", "ŻAK"};
    damaged = "BUK";
    // A run can change the current firm, so the password and the server are saved again for
    // whichever is current. Resetting prepared lets the list be read before the damage strikes
    // again. Only the last three lines of the messages are returned.
    const auto takeAll = [&] {
        const QString firm = "firm " + QString::number(session().firm().number) + " insert";
        writeSecret(firm, "tajne", "KSIEGI");
        IniWriteString(session().firm().section(), u"SQLSerwer", 1, "KSIEGI");
        prepared = 0;
        auto window = show();
        press(Qt::Key_W, Qt::AltModifier);
        press(Qt::Key_Return);
        return user.take().section('\n', -3);
    };
    // The first run makes one firm, fails at BUK and never reaches ŻAK. The second skips the firm
    // it finds and fails at BUK again, so it makes none. Once BUK is mended, the third makes the
    // remaining two.
    EXPECT_TRUE(takeAll().contains("Table is damaged\r\nLiczba przeniesionych firm: 1."));
    EXPECT_TRUE(takeAll().contains("Liczba przeniesionych firm: 0.\r\nTakie firmy już były: " + first));
    damaged.clear();
    EXPECT_TRUE(takeAll().contains("Liczba przeniesionych firm: 2.\r\nTakie firmy już były: " + first));
    // "Stara" from the fixture and the three entities, none of them twice.
    EXPECT_EQ(database().value(R"(SELECT count(*) FROM bin."FIRM")"), 4);
}
