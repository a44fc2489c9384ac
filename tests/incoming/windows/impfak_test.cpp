/*
 * Drives the import window and the file preview as a user would and checks what remains: the
 * entries in the books, the messages and the file itself. IncomingTest gives the firm and its
 * folder; ImportWindowTest adds the settings and open(), which chooses the program, runs the
 * window with a callback and closes it if it is still there. Answers to questions are given before
 * the window opens, in the order in which it asks, and user.take() hands over what was told since
 * the last call.
 */
#include "incoming/windows/impfak.h"

#include "core/settings.h"
#include "data/dm.h"
#include "incoming/incomingfixture.h"
#include "incoming/samples.h"
#include "incoming/windows/register.h"
#include "incoming/windows/txtprev.h"
#include "support/accesskeys.h"
#include "support/windows.h"
#include "ui/windows/registry.h"
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTimer>
#include <gmock/gmock.h>

namespace {

struct ImportWindowTest : IncomingTest {
    ImportWindowTest()
    {
        userIni(1).open(session().binFile("user1.ini"));
        DM().FirmT.EnsureOpen();
        session().tempFolder = db.folder();
    }
    // userIni(1) outlives the fixture, so its file is closed before another test opens its own.
    ~ImportWindowTest() override { userIni(1).close(); }

    /// Opens the window of a program, which does the rest.
    static void open(int program, const std::function<void(TfrmImpFak &)> &inside)
    {
        // Execute() is not told the program: it is written to the firm first and the firm is
        // located again, so that the window finds it there.
        setFirm("@ImportDok", program);
        DM().locateCurrentFirm();
        // Set up before Execute(), which does not return until the window is closed. A Start that
        // succeeds closes it; otherwise the callback has to, or the test would hang.
        inDialog<TfrmImpFak>([=](TfrmImpFak &window) {
            picture(window, window.objectName() + QString::number(program));
            EXPECT_EQ(doubledNow(window), "");
            inside(window);
            if (window.isVisible())
                click(window, "&Zakończ");
        });
        TfrmImpFak::Execute(nullptr);
    }
    static void check(const TfrmImpFak &window, const QString &text, bool on)
    {
        // Takes the first box whose text starts so, without the & of its access key. If there is
        // none, the test fails instead of going on with the box unchanged.
        for (QCheckBox *box : window.findChildren<QCheckBox *>())
            if (QString(box->text()).remove('&').startsWith(text))
                return box->setChecked(on);
        ADD_FAILURE() << text.toStdString();
    }
    static std::string entered() { return stored(R"(SELECT "Nr dowodu" FROM firm."KSIEGA" ORDER BY "@I")"); }
};

QStringList textsOf(const QComboBox &list)
{
    QStringList texts;
    for (int i = 0; i < list.count(); ++i)
        texts << list.itemText(i);
    return texts;
}

} // namespace

TEST_F(ImportWindowTest, ReadsAnImportText)
{
    const QString file = fileOf(sampleFile("import-text/damaged.txt"), "faktury.buf");
    user.answer(Answer::Yes); // version
    user.answer(Answer::Yes); // count
    user.answer(Answer::No); // errors
    open(ImportProgram::Quendra, [&](TfrmImpFak &window) {
        EXPECT_EQ(window.windowTitle(), "Import dokumentów z programu KORVAN - Quendra");
        EXPECT_EQ(textsOf(*window.findChildren<QComboBox *>()[0]),
                  QStringList({"Automatycznie", "S - Sprzedaż", "D - Wewn.dost.tow.", "E - Eksport tow.",
                               "U - Eksport usług", "F - Faktura wewn."}));
        window.findChild<QLineEdit *>()->setText(file);
        check(window, "Zaznacz płatności", false);
        click(window, "&Start");
        EXPECT_FALSE(window.isVisible()) << "it has done its work";
    });
    EXPECT_EQ(entered(), "FV 1/04/2024\nFV 12/04/2024");
    EXPECT_THAT(user.take().toStdString(),
                testing::AllOf(testing::HasSubstr("\n? Wybrany plik zawiera 12 dokumentów. Kontynuować?\n"),
                               testing::HasSubstr("I OK. Import zakończony pomyślnie.\rZaimportowano 2, pominięto 10 "
                                                  "dokumentów (w tym 10 z powodu błędów).\n"),
                               testing::EndsWith("wystąpiły błędy (10). Pokazać listę błędów?")));
    EXPECT_EQ(readFile(db.folder() + "/faktury.old"), sampleFile("import-text/damaged.txt"));

    // The path given under one program is offered under another too, now in quotation marks.
    open(ImportProgram::Dos, [&](TfrmImpFak &window) {
        EXPECT_EQ(window.findChild<QLineEdit *>()->text(), '"' + file + '"') << "remembered";
    });
}

/// From the files of another program to the books.
TEST_F(ImportWindowTest, ConvertsFirst)
{
    for (const auto &[program, names] :
         {std::pair{ImportProgram::Subiekt, QStringList{"subiekt/es4-852.txt"}},
          {ImportProgram::Pharmacy, {"pharmacy/apteka.dbf"}},
          {ImportProgram::ProfiPiek, {"profipiek/dokumenty.txt", "profipiek/dokumenty-pozycje.txt"}},
          {ImportProgram::Comarch, {"comarch/dokumenty.txt"}}}) {
        if (program == ImportProgram::Subiekt)
            for (int i = 0; i < 2; ++i) // this file, and it is paid
                user.answer(Answer::Yes);
        open(program, [&](TfrmImpFak &window) {
            // ProfiPiek has two files, and the fields are filled in the order of the window: the
            // documents first, then their rows.
            const auto edits = window.findChildren<QLineEdit *>();
            for (qsizetype i = 0; i < names.size(); ++i)
                edits[i]->setText(samplesFolder() + names[i]);
            click(window, "&Start");
            EXPECT_FALSE(window.isVisible());
        });
        EXPECT_THAT(user.take().toStdString(), testing::HasSubstr("I OK. Import zakończony pomyślnie.")) << program;
    }
    // Nothing is cleared between the programs, so the books now hold the documents of all four.
    EXPECT_EQ(entered(), "FS 12/2024\n881/24\nFV 1/04\nF/77\nRAP 5\nFV 1/06\nFV 2/06\n12/02\nF 9\nKASA 1");
    EXPECT_EQ(stored(R"(SELECT count(*) FROM firm."PLATNOSC" WHERE "Paid" IS NULL)"), "3")
        << "for a new user all is paid but what its file says is paid by transfer";
}

TEST_F(ImportWindowTest, TellsWhatStopsIt)
{
    // The window stays open after each failure, so one window serves for all of them, each time
    // with another file or choice.
    open(ImportProgram::Comarch, [&](TfrmImpFak &window) {
        QLineEdit &file = *window.findChild<QLineEdit *>();
        file.setText("/tmp/nie ma.txt");
        click(window, "&Start");
        EXPECT_EQ(user.take(), "E Błąd. Brak pliku /TMP/NIE MA.TXT");
        file.setText(fileOf(" \r\n"));
        click(window, "&Start");
        EXPECT_EQ(user.take(), "E Nie można pliku " + file.text());
        file.setText(samplesFolder() + "comarch/dokumenty-data.txt");
        click(window, "&Start");
        EXPECT_EQ(user.take(), "E Konwersja przerwana na linii nr 2. Błąd:\rNieprawidłowa data: 24/13/01");
        EXPECT_TRUE(window.isVisible());
        // The file with month 13 is still named in the field, yet the message is about the kind:
        // the choices are checked before the file is converted.
        window.findChildren<QComboBox *>()[1]->setCurrentIndex(-1);
        click(window, "&Start");
        EXPECT_EQ(user.take(), "E Nieokreślony rodzaj dokumentów zakupu");
    });
    EXPECT_EQ(entered(), "");
    // Without the right to create entries Execute() throws instead of showing a window, so nothing
    // is set up here to close one.
    dataModule<TdtmKsiega>().tblKsiega.MayCreate = false; // who may only read
    EXPECT_THROW(TfrmImpFak::Execute(nullptr), Error);
}

TEST_F(ImportWindowTest, OpensTheLedgerFirst)
{
    // Static, since the registry is shared and keeps the lambdas after this test has ended; locals
    // captured by reference would be gone by then.
    static bool mayOpenLedger = false;
    static int opened = 0;
    WindowRegistry &registry = WindowRegistry::instance();
    registry.add({.name = "actKsiega", .enabled = [] { return mayOpenLedger; }, .run = [] { ++opened; }});
    registerIncomingWindows(registry);
    registry.open("actImportDokumentow"); // no window, which nobody would close here
    mayOpenLedger = true;
    // Set up only now, as the call before shows no window. The count of 1 proves that the ledger
    // was opened by the second call alone, and before the import window appeared.
    inDialog<TfrmImpFak>([](TfrmImpFak &window) {
        EXPECT_EQ(opened, 1);
        click(window, "&Zakończ");
    });
    registry.open("actImportDokumentow");
}

TEST_F(ImportWindowTest, CanBeBrokenOff)
{
    ImportDocument document;
    document.kind = EntryKind::Sale;
    document.date = document.other = document.due = {2024, 4, 10};
    document.contractor.shortName = "BUK";
    document.event = "usługa";
    document.rows = {{.column = "7", .net = 100, .rate = "23", .vat = 23, .gross = 123}};
    std::vector<ImportDocument> documents(150, document);
    for (std::size_t i = 0; i < documents.size(); ++i)
        documents[i].number = QString::number(i);
    const QString file = fileOf(writeImportText(documents), "faktury.buf");
    user.answer(Answer::Yes); // count
    user.answer(Answer::No); // break
    user.answer(Answer::Yes);
    open(ImportProgram::Dos, [&](TfrmImpFak &window) {
        window.findChild<QLineEdit *>()->setText(file);
        QTimer turns;
        // A timeout of 0 fires whenever the import lets events through. The click at turn 20 is
        // answered No, so the import goes on; the one at turn 40 is answered Yes and ends it. Both
        // answers are prepared above, after the one for the count.
        QObject::connect(&turns, &QTimer::timeout, &window, [&, turn = 0]() mutable {
            if (++turn == 20 || turn == 40)
                click(window, "&Przerwij");
        });
        turns.start(0);
        click(window, "&Start");
        EXPECT_FALSE(window.isVisible());
    });
    const int in = database().value(R"(SELECT count(*) FROM firm."KSIEGA")").toInt();
    // How many documents pass in a turn is not fixed, hence bounds: more than 20, since the first
    // question did not stop it, and fewer than all.
    EXPECT_THAT(in, testing::AllOf(testing::Gt(20), testing::Lt(150)));
    // Each document ends in one line with Y, so counting these counts documents: with 40 imported,
    // 110 must remain.
    EXPECT_EQ(readFile(file).count("Y\t"), 150 - in) << "the others wait in the file";
    EXPECT_THAT(user.take().toStdString(),
                testing::AllOf(testing::HasSubstr(QString("(zaimportowano %1, pominięto 0").arg(in).toStdString()),
                               testing::HasSubstr("Import przerwany przez użytkownika.")));
}

/// Who imports from a folder that he may only read is told what came in nevertheless.
TEST_F(ImportWindowTest, TellsWhatCameInWhenTheFileStays)
{
    QDir().mkdir(db.folder() + "/cudze");
    const QString file = fileOf(sampleFile("import-text/documents.txt"), "cudze/faktury.buf");
    // A folder of that name stands in the way, so putting the former content aside fails without
    // any change of access rights.
    QDir().mkdir(db.folder() + "/cudze/faktury.old"); // where the former content would go
    user.answer(Answer::Yes); // count
    user.answer(Answer::Yes); // paid
    user.answer(Answer::No); // the list of invoices to receipts
    open(ImportProgram::Dos, [&](TfrmImpFak &window) {
        window.findChild<QLineEdit *>()->setText(file);
        click(window, "&Start");
        EXPECT_FALSE(window.isVisible());
    });
    EXPECT_NE(entered(), "");
    EXPECT_THAT(
        user.take().toStdString(),
        testing::AllOf(testing::HasSubstr("I OK. Import zakończony pomyślnie.\rZaimportowano "),
                       testing::HasSubstr("W Zaimportowane dokumenty pozostały w pliku " + file.toStdString())));
    EXPECT_EQ(readFile(file), sampleFile("import-text/documents.txt"));
}

/// In the code page that it has.
TEST_F(ImportWindowTest, TheFileCanBeCorrected)
{
    const QByteArray told = sampleFile("import-text/documents.txt"); // in code page 852
    const QString text = decode(told, CodePage::Cp852);
    const QByteArray mark = "\xEF\xBB\xBF";
    QString file;
    // Each pair is the file before and after ą is typed at its start: A5 in code page 852, B9 in
    // Windows-1250, two bytes in UTF-8. With a mark the letter comes after it. ShowFile() is given
    // 852 each time, so the others must be recognised from the content.
    for (const auto &[before, after] : {std::pair{told, "\xa5" + told},
                                        {encodeWin1250(text), "\xb9" + encodeWin1250(text)},
                                        {text.toUtf8(), "ą" + text.toUtf8()},
                                        {mark + text.toUtf8(), mark + "ą" + text.toUtf8()}}) {
        file = fileOf(before);
        user.answer(Answer::Yes);
        inDialog<TTxtPreviewF>([](TTxtPreviewF &window) {
            EXPECT_THAT(window.findChild<QPlainTextEdit *>()->toPlainText().toStdString(),
                        testing::HasSubstr("Hurtownia Żółć"));
            type("ą");
            picture(window, "preview");
            press(Qt::Key_Escape);
        });
        TTxtPreviewF(nullptr).ShowFile(file, CodePage::Cp852);
        EXPECT_EQ(user.take(), "? Zawartość pliku uległa zmianie. Zapamiętać zmiany?");
        EXPECT_EQ(readFile(file), after);
    }
    // The file is still the last one of the loop. Closed without typing, the preview asks nothing,
    // so no answer is prepared.
    inDialog<TTxtPreviewF>([](TTxtPreviewF &) { press(Qt::Key_Escape); });
    TTxtPreviewF(nullptr).ShowFile(file, CodePage::Cp852);
    EXPECT_EQ(user.take(), "");
}
