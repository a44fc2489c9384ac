/*
 * Checks the way of a table's rows into a text file and back, from splitting a single line up to
 * the export and import dialogs. The fixture opens a contractors table and shows it in a grid;
 * tests fill it with add(), write a file if they need one, and drive the dialogs by keys and
 * clicks. Answers to questions are queued before "&Start" is clicked, because the click returns
 * after the questions have been asked. ScriptedMessages also collects what was shown, and take()
 * hands it over for comparison.
 */
#include "base/codepages.h"
#include "base/files.h"
#include "core/qztable.h"
#include "core/settings.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/files/exporttextdialog.h"
#include "ui/files/fieldjoins.h"
#include "ui/files/importtextdialog.h"
#include "ui/files/textexport.h"
#include "ui/files/textlines.h"
#include "ui/grid/datagrid.h"
#include <QCheckBox>
#include <QLineEdit>
#include <QListWidget>
#include <QScopeGuard>

TEST(TextLines, AreReadAsTheyAreWritten)
{
    const TextLayout quoted;
    const TextLayout plain{.separator = u';', .delimiter = QChar()};
    const TextLayout fixed{.fixed = true, .lengths = {3, 2}};
    const QStringList fields{"Firma \"ABC\", s.c.", "", "3"};
    EXPECT_EQ(textLine(fields, quoted), R"("Firma ""ABC"", s.c.","","3")");
    EXPECT_EQ(textFields(textLine(fields, quoted), quoted), fields);
    // The bare 1 is dropped, while the last text counts although its closing quote is missing.
    EXPECT_EQ(textFields(R"("a",1,"b)", quoted), QStringList({"a", "b"})) << "only enclosed texts are fields";
    EXPECT_EQ(textFields(" a ;;b", plain), QStringList({"a", "", "b"}));
    EXPECT_EQ(textFields("ABCDE", fixed), QStringList({"ABC", "DE"}));
    // Fixed fields are cut or padded to their length: "ABCDE" becomes "ABC" for length 3, and "F"
    // becomes "F " for length 2.
    EXPECT_EQ(textLine({"ABCDE", "F"}, fixed), "ABCF ");
}

class TextFiles : public testing::Test {
protected:
    TextFiles()
    {
        userIni(1).open(session().binFile("user1.ini"));
        contractors.EnsureOpen();
        source.setDataset(&contractors);
        grid.setSource(&source);
        grid.setColumns({"Skrot", "LimitKredytu", "Dane"});
    }
    ~TextFiles() override
    {
        // The grid lets go of the source while both still exist, and the settings opened in the
        // constructor are closed before the database goes.
        grid.setSource(nullptr);
        userIni(1).close();
    }
    void add(const QString &name, Currency limit, const QString &address = {})
    {
        contractors.append();
        contractors["Skrot"] = name;
        contractors["LimitKredytu"] = limit;
        contractors["Dane"] = address;
        contractors.post();
    }
    QString path(const char *name) const { return openDatabase.folder() + '/' + name; }
    QString rows() const
    {
        QStringList rows;
        for (int row = 0; row < contractors.recordCount(); ++row) {
            // While peek lives, the table's fields read from the given row, so the loop needs no
            // moves of its own.
            const RowPeek peek(contractors, row);
            rows.append(contractors["Skrot"].asString() + ' ' + contractors["LimitKredytu"].asString());
        }
        return rows.join('\n');
    }

    // Declared first, so it is built before the table that reads from the database and destroyed
    // after it. The source likewise outlives the grid.
    OpenDatabase openDatabase;
    ScriptedMessages user;
    QzTable contractors{"KONTRAH"};
    DataSource source;
    DataGrid grid;
};

TEST_F(TextFiles, AreExportedFromAGrid)
{
    add("Żółw \"ABC\"", 1234.5_zl, "ul. Polna 5\r\n00-001 Warszawa");
    add("Cis", 0_zl);
    // The old value is captured as the guard is made, so this has to stand before HOME is changed.
    // Without it later tests would work in this test's folder.
    const auto homeAgain = qScopeGuard([home = qgetenv("HOME")] { qputenv("HOME", home); });
    qputenv("HOME", openDatabase.folder().toUtf8()); // for files beside a server's tables
    {
        TExportTxtF dialog(grid);
        EXPECT_EQ(dialog.fileName(), path("KONTRAH.TXT"));
        showAndActivate(dialog);
        picture(dialog, "export-text");
        press(Qt::Key_Space); // "Start" has the focus
        EXPECT_FALSE(dialog.isVisible());
    }
    EXPECT_EQ(user.take(), "I OK. Export zakończony pomyślnie");
    // Shows four conversions at once: column titles head the file, quotes inside a text are
    // doubled, the line break in the address becomes one space, and 1234.5 is written as
    // "1234,50". An empty address still gets its pair of quotes.
    EXPECT_EQ(decodeWin1250(readFile(path("KONTRAH.TXT"))),
              "\"Skrót nazwy\",\"Limit kredytu\",\"Nazwa i adres\"\r\n"
              "\"Żółw \"\"ABC\"\"\",\"1234,50\",\"ul. Polna 5 00-001 Warszawa\"\r\n"
              "\"Cis\",\"0,00\",\"\"\r\n");
}

/// Names come from other firms' invoices.
/// Colleagues can write the user's settings in the shared folder, and the contractors.
TEST_F(TextFiles, ReplaceNoFileThatSomebodyElseNamed)
{
    replaceFile(path("profile"), "moje");
    userIni(1).write(u"KONTRAH.DB_ExportTXT", u"Filename", path("profile"));
    TExportTxtF dialog(grid);
    showAndActivate(dialog);
    // The test gives the dialog no file name, so if the one from the settings were simply taken
    // over, "moje" would be overwritten here.
    press(Qt::Key_Space);
    EXPECT_EQ(readFile(path("profile")), "moje");
}

TEST_F(TextFiles, HoldNoFormulas)
{
    // A space goes before a sign that would start a formula, at the beginning of the text or after
    // a separator or quote inside it. Plain numbers and phone numbers such as "-5" and "+48 22 1"
    // stay as they are, and so does a sign in the middle of a word, as in "a=b". Full-width signs
    // are first turned into their ASCII forms: "a；＂＝1" becomes a;"=1, and then gets its space
    // before the equals sign.
    for (const auto &[name, exported] : {std::pair{"=HYPERLINK(1)", " =HYPERLINK(1)"},
                                         {"@SUM(A1)", " @SUM(A1)"},
                                         {"-cmd|' /C calc'!A0", " -cmd|' /C calc'!A0"},
                                         {"+1+cmd|' /C calc'!A0", " +1+cmd|' /C calc'!A0"},
                                         {"+48 22 1", "+48 22 1"},
                                         {"-5", "-5"},
                                         {"Ul. Nowa 5, -5", "Ul. Nowa 5, -5"},
                                         {"a;=1+1", "a; =1+1"}, // where nothing stands around the fields
                                         {"a,\"@A1\"", "a,\" @A1\""},
                                         {"＝1+1", " =1+1"},
                                         {"a；＂＝1", "a;\" =1"},
                                         {"a=b", "a=b"}}) {
        // The row just posted stays current, so the field read in the next line is the new one.
        add(name, 0_zl);
        EXPECT_EQ(exportedText(contractors["Skrot"]), exported);
    }
}

TEST_F(TextFiles, LeaveTheOldFileWhenTheExportFails)
{
    add("Cis", 1_zl);
    replaceFile(path("OLD.TXT"), "old");
    TExportTxtF dialog(grid);
    dialog.setFileName('"' + path("OLD.TXT") + '"');
    showAndActivate(dialog);
    // Has to be queued before Start, since that click comes back when the export is over. The
    // timer fires as soon as the running export lets events through, and so presses the button in
    // the middle of the work.
    QTimer::singleShot(0, &dialog, [&] { click(dialog, "&Przerwij"); });
    click(dialog, "&Start");
    EXPECT_EQ(user.take(), "E Błąd. Export przerwany\r\n\r\nExport przerwany przez użytkownika");
    EXPECT_TRUE(dialog.isVisible());
    EXPECT_EQ(readFile(path("OLD.TXT")), "old");

    // No file can be made under /proc, so this export fails on opening. The reason comes from the
    // system, hence the comparison of the beginning alone.
    dialog.setFileName("/proc/nowhere/X.TXT");
    click(dialog, "&Start");
    EXPECT_TRUE(user.take().startsWith("E Błąd. Export przerwany\r\n\r\n"));
}

TEST_F(TextFiles, HoldWhatTheBankingProgramTakes)
{
    add("Cis", 0_zl, "Jan Cis\r\nul. Polna 5");
    // The address is split at its line break into separate fields, and the lines it doesn't have
    // become empty quotes. One field further on stays bare, without quotes.
    EXPECT_EQ(multiCashContractor(contractors), R"("Cis","Jan Cis","ul. Polna 5","","",,"","")");
    database().exec(R"(INSERT INTO bin."BANK"("@I","Nazwa","Nr banku") VALUES(1,'PKO BP','10201026-1'))");
    QzTable banks("BANK");
    banks.EnsureOpen();
    // The bank's number loses its hyphen and what follows: 10201026-1 is written as 10201026.
    // Fields are parted by tabs here.
    EXPECT_EQ(multiCashBank(banks), "10201026\tPKO BP\tNie");
}

TEST_F(TextFiles, JoinTheirFieldsByKeyboard)
{
    FieldJoins joins(contractors, 9);
    showAndActivate(joins);
    auto *sources = joins.findChild<QListWidget *>();
    sources->setFocus();
    // Goes from the list of sources to the list of fields, picks one there, and goes on to the
    // button. It counts on the focus being in the sources when it starts, and on the button giving
    // it back there, as the calls below follow each other without setting it.
    const auto join = [](Qt::Key toField) {
        press(Qt::Key_Tab);
        press(toField);
        press(Qt::Key_Tab);
        press(Qt::Key_Space); // "Połącz"
    };
    press(Qt::Key_Home);
    join(Qt::Key_Home);
    // The same key gives another pair, because after a join the next source is selected and the
    // joined field is no longer offered: first 1 with @I, then 2 with Skrot.
    join(Qt::Key_Home);
    EXPECT_EQ(joins.joins(), QStringList({"1 -> @I", "2 -> Skrot"}));
    press(Qt::Key_Home);
    join(Qt::Key_Home);
    // Source 1 was joined a second time, to the first field still free, and its entry shows the
    // number of its joins.
    EXPECT_EQ(sources->item(0)->text(), "1 <2>");
}

TEST_F(TextFiles, AreImportedLineByLine)
{
    // The first column of the file goes to @IWaluta, so the currency with number 1 has to exist;
    // its @UC is checked below.
    database().exec(R"(INSERT INTO bin."WALUTY"("@I") VALUES(1))");
    add("Cis", 1_zl);
    // Record 1 is good, record 2 has a comma in its number, and record 3 has a day that doesn't
    // exist. The import stops at record 2, so the third isn't reached; its date isn't joined to a
    // field anyway.
    replaceFile(path("in.txt"),
                encode(QString("\"1\",\"Żółw\",\"1234.5\",\"01-02-2024\"\r\n"
                               "\"1\",\"Dąb\",\"1,234\",\"01-02-2024\"\r\n"
                               "\"1\",\"Buk\",\"7\",\"31-02-2024\"\r\n\r\n"),
                       CodePage::Latin2));
    const auto prepare = [&](TImportTxtF &dialog) {
        dialog.setFileName(path("in.txt"));
        // The table has no field "Gone". Such a join is dropped, as the remembered list shows
        // further down.
        dialog.findChild<FieldJoins *>()->setJoins({"1 -> @IWaluta", "2 -> Skrot", "3 -> LimitKredytu", "9 -> Gone"});
        click(dialog, "ISO-8859-2");
        showAndActivate(dialog);
        picture(dialog, "import-text");
    };
    {
        TImportTxtF dialog(contractors);
        prepare(dialog);
        // The second question is whether to delete the rows already there. No keeps "Cis", so the
        // new row is added behind it.
        for (const Answer answer : {Answer::Yes, Answer::No, Answer::Yes})
            user.answer(answer);
        click(dialog, "&Start");
        dialog.reject();
    }
    // Three questions and the error that ended the import.
    EXPECT_EQ(user.texts().size(), 4);
    EXPECT_EQ(user.texts()[1], "? W oknie KONTRAHENCI jest już 1 pozycji. Usunąć je przed importem danych?");
    const QString badValue = "E Błąd. Import przerwany\r\n\r\nRekord 2, pole 3: Niedozwolona liczba.";
    EXPECT_EQ(user.texts().last().left(badValue.size()), badValue);
    user.take();
    EXPECT_EQ(rows(), "Cis 1\nŻółw 1234,5") << "rows before the error stay";
    EXPECT_EQ(database().value(R"(SELECT "@UC" FROM bin."WALUTY")").toInt(), 1) << "uses are counted";

    // This dialog gets no joins from the test; those it shows come from the earlier one, which was
    // closed with reject().
    TImportTxtF again(contractors); // remembers what goes where
    EXPECT_EQ(again.findChild<FieldJoins *>()->joins(),
              QStringList({"1 -> @IWaluta", "2 -> Skrot", "3 -> LimitKredytu"}));
    showAndActivate(again);
    for (const Answer answer : {Answer::Yes, Answer::Yes, Answer::Yes, Answer::No}) // not after all
        user.answer(answer);
    click(again, "&Start");
    // Deleting is agreed to here, but the file doesn't exist, so the import has to fail before the
    // old rows are touched.
    again.setFileName(path("gone.txt"));
    for (const Answer answer : {Answer::Yes, Answer::Yes, Answer::Yes, Answer::Yes})
        user.answer(answer);
    click(again, "&Start");
    EXPECT_TRUE(user.take().contains("E Błąd. Import przerwany"));
    EXPECT_EQ(contractors.recordCount(), 2) << "nothing is deleted without an import";

    again.setFileName(path("in.txt"));
    // Agrees to everything, deleting included, so what is left in the table afterwards depends on
    // the file alone.
    const auto replaceAll = [&] {
        for (const Answer answer : {Answer::Yes, Answer::Yes, Answer::Yes, Answer::Yes})
            user.answer(answer);
        click(again, "&Start");
        return user.take();
    };
    // The same file as at first, now with deleting allowed. Record 1 is good, yet it is neither
    // added again nor put in place of the old rows, because record 2 would fail.
    EXPECT_TRUE(replaceAll().contains(badValue));
    EXPECT_EQ(rows(), "Cis 1\nŻółw 1234,5") << "nor for a file that would fail";
    // The blank line is skipped, the last line counts without a line end, and an empty text leaves
    // the limit empty. That is why "Iwa" is followed by a bare space in rows().
    replaceFile(path("in.txt"), "\"1\",\"Buk\",\"7\"\r\n\r\n\"1\",\"Iwa\",\"\"");
    EXPECT_TRUE(replaceAll().endsWith("I OK. Import zakończony pomyślnie"));
    EXPECT_EQ(rows(), "Buk 7\nIwa ");
    // Lines without quotes, an empty file and a wrong separator yield no usable fields. They must
    // count as errors, or the agreed deletion would leave an empty table behind.
    for (const char *written : {"1,Dąb,9\r\n1,Cis,9", "", "\"1\";Dąb;9"}) { // without the signs that are asked for
        replaceFile(path("in.txt"), written);
        EXPECT_TRUE(replaceAll().contains("E Błąd. Import przerwany")) << written;
        EXPECT_EQ(rows(), "Buk 7\nIwa ");
    }
}

TEST_F(TextFiles, BringBackWhatWasExportedAsText)
{
    // The field stores a number and shows a text for it. The file holds the text that belongs to
    // 3, and the import has to find the number again.
    const QString region = contractors["Wojewodztwo"].codedValues.value(3);
    replaceFile(path("in.txt"), encode("\"Cis\",\"" + region + '"', CodePage::Win1250));
    TImportTxtF dialog(contractors);
    dialog.setFileName(path("in.txt"));
    dialog.findChild<FieldJoins *>()->setJoins({"1 -> Skrot", "2 -> Wojewodztwo"});
    showAndActivate(dialog);
    // Two answers are enough, as the table is empty and there is nothing to delete.
    for (const Answer answer : {Answer::Yes, Answer::Yes})
        user.answer(answer);
    click(dialog, "&Start");
    EXPECT_TRUE(user.take().endsWith("I OK. Import zakończony pomyślnie"));
    EXPECT_EQ(contractors["Wojewodztwo"].asInteger(), 3);
}

TEST_F(TextFiles, AreImportedOnlyByThoseWhoMayAddRows)
{
    add("Cis", 1_zl);
    replaceFile(path("in.txt"), "\"Buk\"\r\n");
    // A hidden field can't be the target of a join, so of the two joins for column 1 the one to
    // Nip disappears.
    contractors["Nip"].visible = false; // as a password is
    TImportTxtF dialog(contractors);
    dialog.setFileName(path("in.txt"));
    dialog.findChild<FieldJoins *>()->setJoins({"1 -> Skrot", "1 -> Nip"});
    EXPECT_EQ(dialog.findChild<FieldJoins *>()->joins(), QStringList("1 -> Skrot"));
    showAndActivate(dialog);

    contractors.RightsEnforced = true;
    contractors.MayCreate = false;
    user.answer(Answer::Yes);
    click(dialog, "&Start");
    EXPECT_TRUE(user.take().endsWith("E Nie masz praw do tworzenia nowych pozycji (KONTRAHENCI)"));

    contractors.MayCreate = true;
    // The filter hides "Cis" from this user, and it must survive the import. The rows are
    // therefore counted by SQL, past the table's filter: "Cis" and the new "Buk" make 2.
    contractors.RightsFilter = "[Skrot]='D*'";
    for (const Answer answer : {Answer::Yes, Answer::Yes}) // nobody asks whether to delete what he doesn't see
        user.answer(answer);
    click(dialog, "&Start");
    EXPECT_EQ(database().value("SELECT count(*) FROM " + contractors.sqlName()).toInt(), 2);
    user.take();
}

TEST_F(TextFiles, HoldDatesInAnyOrder)
{
    QzTable ledger("KSIEGA");
    ledger.EnsureOpen();
    // Gives back either the date in ISO form or the text of the error, so good and bad input are
    // compared alike. The ledger only lends its date field; no row is needed.
    const auto read = [&](const char *text, const char *format, const char *separator) -> QString {
        TextImport how;
        how.dateFormat = format;
        how.dateSeparator = separator;
        try {
            return valueOfText(ledger["Data wpisu"], text, how).toDate().toString(Qt::ISODate);
        } catch (const Error &error) {
            return error.message;
        }
    };
    EXPECT_EQ(read("31-1-2024", "DD-MM-RRRR", "-"), "2024-01-31");
    EXPECT_EQ(read("01/31/24", "MM/DD/RR", "/"), "2024-01-31");
    EXPECT_EQ(read("20240131", "RRRRMMDD", ""), "2024-01-31");
    // Dots are accepted although a hyphen is asked for. The day still has to exist, as the next
    // line shows, and an empty text gives no date instead of an error.
    EXPECT_EQ(read("31.01.2024", "DD-MM-RRRR", "-"), "2024-01-31");
    EXPECT_EQ(read("31-02-2024", "DD-MM-RRRR", "-"), "'31-02-2024' is not a valid date");
    EXPECT_EQ(read("", "DD-MM-RRRR", "-"), "");
}
