/*
 * Takes the converter wizard through its pages with keys and clicks, and checks the texts it
 * shows, the firms that reach the database and the result it closes with. The fixture stores a
 * program name and version in the settings, and show() builds the window from parameters, so a
 * test changes those first. Source data is made in temporary folders. Conversions, searches and
 * dialogs run inside the click that starts them, so whatever must act meanwhile is set up before
 * that click.
 */
#include "core/program.h"
#include "core/secrets.h"
#include "core/settings.h"
#include "import/earlier.h"
#include "import/windows/konwerter_p.h"
#include "support/oldfiles.h"
#include "support/open_database.h"
#include "support/own_settings.h"
#include "support/protectedfile.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/dialogs/messagedialogs.h"
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTableWidget>
#include <QUuid>
#include <gmock/gmock.h>

namespace {

const QString endQuestion = "? Zakończyć KONWERTER przed zakończeniem konwersji danych?";

class Wizard : public testing::Test {
protected:
    Wizard()
    {
        ProgIniWriteString(u"Ogólne", u"Nazwa programu", "Lidvar");
        ProgIniWriteString(u"Ogólne", u"Wersja", "3.08");
    }
    // Makes a new window at each call and drops the former one, so a test can change parameters
    // and call it again.
    void show()
    {
        window = std::make_unique<Konwerter>(parameters, nullptr);
        showAndActivate(*window);
    }
    /// Up to the folder page, with this folder typed.
    void showAt(const QString &folder)
    {
        show();
        // Space presses the button that has the focus; one press leaves the first page and the
        // next leaves the program page.
        press(Qt::Key_Space);
        picture(*window, "konwerter-program");
        press(Qt::Key_Space);
        type(folder);
    }
    /// The texts of the page that shows.
    std::string shown() const
    {
        // Joins the visible labels with a bar. A label that is visible but empty still counts,
        // hence the bar at the end of "Wersja 2.95|".
        QStringList texts;
        for (const QLabel *label : window->findChildren<QLabel *>())
            if (label->isVisible())
                texts << label->text();
        return texts.join('|').toStdString();
    }
    QString focusedButton() const { return focused()->property("text").toString(); }
    // The text has to match with its & included. Hidden buttons are passed over, since another
    // page may have one with the same text. If none matches, the test is marked as failed but runs
    // on.
    void pressVisible(const QString &text) const
    {
        for (QPushButton *button : window->findChildren<QPushButton *>())
            if (button->text() == text && button->isVisible())
                return button->click();
        ADD_FAILURE() << "no button " << text;
    }
    QString status() const { return window->findChild<QLineEdit *>("SearchStatus")->text(); }
    // The names joined by commas; without firms group_concat gives NULL, which reads as an empty
    // string.
    QString firms() const { return database().value("SELECT group_concat(Nazwa) FROM bin.FIRM").toString(); }

    OwnSettings settings;
    OpenDatabase present;
    QTemporaryDir disk;
    ScriptedMessages user;
    ConverterParameters parameters = ConverterParameters::ofSession("WINDOWS");
    // Declared last and so destroyed first, while the settings, the database and the messages
    // still exist.
    std::unique_ptr<Konwerter> window;
};

TEST_F(Wizard, LeadsToTheConversionByKeyboard)
{
    // The data lies one level below the folder typed first, so that folder is refused and the test
    // can correct it.
    const Earlier earlier(disk.filePath("Baza.20x"));
    earlier.addFirm(2, "DRUGA");
    // Kept so that the second attempt can run on the same source with the damage undone.
    const QByteArray sound = readFile(earlier.tables("DANE.2"));
    replaceFile(earlier.tables("DANE.2"), "zniszczony");

    showAt(disk.path());
    picture(*window, "konwerter-folder");
    press(Qt::Key_Return);
    ASSERT_EQ(focusedButton(), "&Dalej >>");
    press(Qt::Key_Space);
    EXPECT_EQ(user.take(), "E Błąd. Wybrany katalog nie zawiera danych źródłowych");
    // The focus stays on the button after the error, so the path is set directly and the next
    // Space tries again.
    window->folderPage->findChild<QLineEdit *>()->setText(earlier.folder);
    press(Qt::Key_Space);
    EXPECT_EQ(shown(), "Dane źródłowe prawidłowe. Wersja 2.95|");
    picture(*window, "konwerter-conversion");

    ASSERT_EQ(focusedButton(), "Start");
    press(Qt::Key_Space);
    EXPECT_TRUE(user.take().startsWith("E Błąd konwersji danych:\r\n\r\nUszkodzony zbiór "));
    EXPECT_THAT(shown(), testing::EndsWith("Błąd. Konwersja przerwana"));
    // Only the tables of DANE.2 are damaged, yet no firm at all may be left behind by the broken
    // conversion.
    EXPECT_EQ(firms(), "");

    replaceFile(earlier.tables("DANE.2"), sound);
    // pressVisible returns only when the conversion is over, so these checks wait in a zero timer
    // that fires once the running conversion handles events. The window is the context object, so
    // the call is dropped if the window is gone.
    QTimer::singleShot(0, window.get(), [&] {
        EXPECT_EQ(window->windowTitle(), "Konwerter (BIN)");
        EXPECT_THAT(shown(), testing::StartsWith("Plik: /"));
        EXPECT_FALSE(window->close()) << "not in the middle of it";
        picture(*window, "konwerter-running");
    });
    pressVisible("Start");
    EXPECT_FALSE(window->isVisible());
    EXPECT_EQ(window->result(), QDialog::Accepted);
    EXPECT_EQ(firms(), "DRUGA,STARA");
}

/// Books of the time when each table was a file, with a doubled key, and a password on the contractors.
TEST_F(Wizard, ShowsWhatIsWrongWithOldBooksAndAsksForAPassword)
{
    const QString old = disk.filePath("HV");
    // DANE.2 is left out on purpose: the list of firms below names it for ZGUBA, and the wizard
    // has to report that.
    for (const char *name : {"/BIN", "/DANE.1"})
        QDir().mkpath(old + name);
    // The text is in a single-byte code page, where F3 is ó. The escape ends before the l, which
    // is no hexadecimal digit.
    replaceFile(old + "/BIN/program.ini", "[Og\xF3lne]\r\nNazwa programu=Lidvar\r\nWersja=2.05\r\n");
    OldFile{{{"@I", 'I'}, {"Nazwa", 'A', 20}}, {{1, "ADMIN"}}}.write(old + "/BIN/USERS.DB");
    OldFile{{{"@I", 'I'}, {"Nazwa", 'A', 60}, {"Katalog", 'A', 40}}, {{1, "STARA", "DANE.1"}, {2, "ZGUBA", "DANE.2"}}}
        .write(old + "/BIN/FIRM.DB");
    const QString contractors = old + "/DANE.1/KONTRAH.DB";
    // Two rows share the key 7 and the third has no Skrot. All three must survive the conversion,
    // as the count at the end shows.
    OldFile{{{"@I", 'I'}, {"Skrot", 'A', 20}}, {{7, "ŻÓŁW"}, {7, "JEŻ"}, {9, {}}}}.write(contractors);
    protectOldFile(contractors, 0x0001FFF0);

    showAt(old);
    press(Qt::Key_Return);
    press(Qt::Key_Space);
    // Registered before Start is pressed, because the dialog opens within that click and holds it
    // up until it is answered.
    inDialog<ListQuestion>([](ListQuestion &question) {
        picture(question, "konwerter-faults");
        press(Qt::Key_Return); // "Nie"
    });
    pressVisible("Start");
    EXPECT_TRUE(window->isVisible());
    EXPECT_EQ(firms(), "") << "nothing is replaced without his consent";

    inDialog<ListQuestion>([](ListQuestion &question) {
        EXPECT_THAT(question.findChild<QPlainTextEdit *>()->toPlainText().toStdString(),
                    testing::AllOf(testing::HasSubstr("Skrot JEŻ"), testing::HasSubstr("Firma ZGUBA")));
        // The password dialog opens from the click on "&Tak", so its handler has to be in place
        // before that click.
        inDialog<QDialog>([](QDialog &password) {
            type("Żółwik1");
            press(Qt::Key_Return);
            type("Żółwik1");
            picture(password, "konwerter-password");
            press(Qt::Key_PageDown);
        });
        click(question, "&Tak");
    });
    pressVisible("Start");
    EXPECT_EQ(window->result(), QDialog::Accepted);
    EXPECT_EQ(firms(), "STARA,ZGUBA");
    // The password was typed as "Żółwik1" but is checked in capitals, so the stored form must not
    // depend on the case typed.
    EXPECT_TRUE(verifyPassword("ŻÓŁWIK1", database().value("SELECT Haslo FROM bin.USERS").toString()));
    // Queries on firm. need a chosen firm; number 1 is STARA, the one with contractors.
    present.setFirm(1);
    EXPECT_EQ(database().value("SELECT count(*) FROM firm.KONTRAH").toInt(), 3);
    EXPECT_THAT(user.take().toStdString(), testing::HasSubstr("oprócz ADMIN"));
}

TEST_F(Wizard, AsksBeforeItEnds)
{
    show();
    picture(*window, "konwerter-start");
    EXPECT_THAT(shown(), testing::EndsWith("bezpowrotnym skasowaniem aktualnych danych WSZYSTKICH FIRM!"));
    // With an archive copy named, the last text of the start page tells where the old data stays
    // instead of warning that it is lost. The window has to be made anew to show it.
    parameters.copy = "/home/Ewa/Lidvar-zastapione-2024-05-06-120000.spx";
    show();
    picture(*window, "konwerter-start-with-copy");
    EXPECT_THAT(shown(), testing::EndsWith("pozostaną w archiwum " + parameters.copy.toStdString()));
    QString topic;
    // The hook belongs to the whole program and refers to a local variable, so it is cleared
    // straight after the key.
    program().showHelp = [&](const QString &asked) { topic = asked; };
    press(Qt::Key_F1);
    program().showHelp = {};
    EXPECT_EQ(topic, "207");
    // Yes has to come last, since it is the one answer that closes the window.
    for (const Answer answer : {Answer::No, Answer::Cancel, Answer::Yes}) {
        user.answer(answer);
        press(Qt::Key_Escape);
        EXPECT_EQ(user.take(), endQuestion);
        EXPECT_EQ(window->isVisible(), answer != Answer::Yes);
    }
    showAt("x");
    pressVisible("<< &Cofnij");
    user.answer(Answer::No);
    pressVisible("&Zakończ");
    EXPECT_EQ(user.take(), endQuestion);
    EXPECT_TRUE(window->close()) << "a page that the user came back to doesn't ask";
    EXPECT_EQ(window->result(), QDialog::Rejected);

    parameters.program.clear();
    EXPECT_THROW(RunKonwerter(parameters), AbortError);
    EXPECT_EQ(user.take(), "E Błędne wywołanie - nieokreślona nazwa programu");
}

TEST_F(Wizard, SearchesAWholeDisk)
{
    // The search covers the whole disk that holds the folder, so a small memory disk keeps it
    // short. Where there is none, the test is skipped.
    const QTemporaryDir small("/dev/shm/lidvar-XXXXXX");
    if (!small.isValid())
        GTEST_SKIP() << "no small disk";
    parameters.program = "Lidvar " + QUuid::createUuid().toString(); // other tests may use that disk too
    ProgIniWriteString(u"Ogólne", u"Nazwa programu", parameters.program);
    showAt(small.path());
    pressVisible("&Wyszukaj");
    // The first click only opens the search page, with the typed folder as its starting point; the
    // search itself begins with the Space below.
    EXPECT_EQ(status(), small.path());
    EXPECT_FALSE(window->nextButton->isEnabled());
    press(Qt::Key_Space);
    EXPECT_EQ(status(), "Nie znaleziono danych źródłowych");
    EXPECT_EQ(user.take(), "E Na wybranym dysku nie znaleziono danych źródłowych.\r\nZmień dysk i spróbuj jeszcze raz");
    EXPECT_EQ(focusedButton(), "<< &Cofnij");

    // The years are out of order so that the sorting shows. Each also gives the version and the
    // date of its file: 2023 makes version "2.23" and 1 May 2023.
    for (const auto &[name, year] : {std::pair{"a", 2022}, {"b", 2024}, {"c", 2023}}) {
        QFile tables(
            Earlier(small.filePath(name), "2." + QString::number(year % 100), parameters.program).tables("BIN"));
        // Qt can set the time of a file only while it is open.
        ASSERT_TRUE(tables.open(QIODevice::ReadWrite));
        tables.setFileTime(QDate(year, 5, 1).startOfDay(), QFile::FileModificationTime);
    }
    pressVisible("&Wyszukaj");
    auto *grid = window->findChild<QTableWidget *>();
    ASSERT_EQ(grid->rowCount(), 3);
    // The newest comes first: row 0 is b from 2024, row 1 is c from 2023 and row 2 is a from 2022.
    EXPECT_EQ(grid->item(0, 1)->text() + ' ' + grid->item(2, 1)->text(), "01-05-2024 01-05-2022");
    EXPECT_EQ(focusedButton(), "&Dalej >>");
    picture(*window, "konwerter-search");
    grid->setFocus();
    // Moves from row 0 to row 1, and the status line follows to folder c. Version 2.23 on the next
    // page proves that this row was taken.
    press(Qt::Key_Down);
    EXPECT_EQ(status(), small.filePath("c"));
    press(Qt::Key_Return);
    press(Qt::Key_Space);
    EXPECT_EQ(shown(), "Dane źródłowe prawidłowe. Wersja 2.23|");
    pressVisible("<< &Cofnij");
    EXPECT_TRUE(grid->isVisible() && grid->currentRow() == 1 && window->nextButton->isEnabled());
}

TEST_F(Wizard, KeepsWhatABrokenSearchFound)
{
    const Earlier earlier(disk.filePath("Baza"));
    showAt(earlier.folder);
    pressVisible("&Wyszukaj");
    auto *grid = window->findChild<QTableWidget *>();
    QTimer breaking;
    // Fires each time the running search handles events. It checks that the user can't leave the
    // page meanwhile, and breaks the search once a first folder is listed, so there is something
    // to keep.
    QObject::connect(&breaking, &QTimer::timeout, [&] {
        EXPECT_FALSE(window->backButton->isEnabled() || window->endButton->isEnabled());
        if (grid->rowCount() > 0)
            pressVisible("&Przerwij");
    });
    breaking.start(0);
    pressVisible("&Wyszukaj");
    // Stopped as soon as the search returns, because the checks in the timer hold only while it
    // runs.
    breaking.stop();
    if (user.texts().isEmpty())
        GTEST_SKIP() << "the disk is too small to break its search";
    EXPECT_EQ(user.take(), "E Wyszukiwanie przerwane");
    EXPECT_FALSE(grid->findItems(earlier.folder, Qt::MatchExactly).isEmpty());
    EXPECT_TRUE(grid->isVisible() && window->nextButton->isEnabled());
}

TEST_F(Wizard, GoesStraightToTheFolderOfAnArchive)
{
    const Earlier archive(disk.path());
    archive.exec("DANE.1", {R"(INSERT INTO KONTRAH("@I",Skrot) VALUES(1,'Z ARCHIWUM'))"});
    // Source and target are both given, so the wizard has no folder to ask for, and its title
    // names DANE.1 instead of BIN.
    parameters.archive = ConverterParameters::Archive::Dane;
    parameters.archiveSource = archive.folder + "/DANE.1";
    parameters.archiveTarget = parameters.firmFolder;
    show();
    EXPECT_EQ(window->windowTitle(), "Konwerter (DANE.1)");
    EXPECT_THAT(shown(), testing::EndsWith("aktualnych danych!"));
    // Two presses are enough here, as there is no folder page between the start and the
    // conversion.
    press(Qt::Key_Space);
    press(Qt::Key_Space);
    EXPECT_EQ(window->result(), QDialog::Accepted);
    present.setFirm(1);
    EXPECT_EQ(database().value("SELECT Skrot FROM firm.KONTRAH").toString(), "Z ARCHIWUM");
}

} // namespace
