/*
 * Tests the print preview by driving a subclass that records what would otherwise reach a file
 * dialog, a printer queue, a viewer or an editor. The fixture keeps the database folder and the
 * ini file of user 1 in a temporary folder. A typical test builds a printout with form(), shows
 * it, presses keys or calls a click handler, and then reads labels, actions, files or the recorded
 * fields. A modal dialog holds up the call that opens it, so the code that answers it is handed
 * over before that call.
 */
#include "base/errors.h"
#include "base/files.h"
#include "core/program.h"
#include "core/session.h"
#include "core/settings.h"
#include "print/formpieces.h"
#include "print/paper/signing.h"
#include "print/windows/askpdff.h"
#include "print/windows/browsef.h"
#include "print/windows/pageseef.h"
#include "print/windows/register.h"
#include "print/windows/sheetview.h"
#include "print/windows/stronyf.h"
#include "support/open_database.h"
#include "support/print.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include "ui/windows/registry.h"
#include <QAbstractItemView>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QFileInfo>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QRegularExpression>
#include <QScrollBar>
#include <QSpinBox>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

namespace {

// The text has to match exactly, with the ampersand of the shortcut: "&OK" is found where "OK"
// would not be. The first match wins.
template <class Widget> Widget *child(QWidget &window, const QString &text)
{
    for (Widget *widget : window.findChildren<Widget *>())
        if (widget->text() == text)
            return widget;
    // A fatal assertion returns without a value and so can't stand in a function that returns a
    // pointer; the failure is added and null goes back.
    ADD_FAILURE() << text.toStdString();
    return nullptr;
}

// Page numbers start again at 1 in each document, so two documents of two pages make four pages,
// numbered 1, 2, 1, 2.
void addForms(Printout &printout, int documents, int pages)
{
    for (int document = 1; document <= documents; ++document) {
        // A single document goes without a name of its own. From two on, each is announced before
        // its pages are written, as "styczeń 1", "styczeń 2".
        if (documents > 1)
            printout.addDocument(QString("styczeń %1").arg(document));
        for (int number = 1; number <= pages; ++number) {
            Page page(printout, "_v7", document, number);
            page.head("VAT-7");
            WriteVat7PageStyles(page);
            page.body();
            page.line("<TABLE width=\"100%\" cellspacing=0 cellpadding=0>");
            // Tests lean on this text: saved files must exceed 1000 bytes, and the raw printer
            // output is searched for "Dostawa towarów".
            for (int row = 0; row < 30; ++row) {
                page.line("<TR>");
                page.cell({.css = "stylLT", .width = "70%", .bg = CellBgLight}, div("Naglowek", "Dostawa towarów"));
                page.cell({.css = "stylLTR", .align = "right"}, div("WartoscL", amountHtml(1234.5_zl)));
                page.line("</TR>");
            }
            page.line("</TABLE>");
            page.save();
        }
    }
}

// The kind matters to tests about file names, stored settings and how much is printed by default;
// the others take 219.
Printout form(int documents, int pages, int kind = 219)
{
    Printout printout(kind);
    addForms(printout, documents, pages);
    return printout;
}

// Takes the place of the user and the system around the preview. Answers are set before an action,
// and what the preview asked for or sent is read from the fields afterwards. The using
// declarations let tests call the two print methods directly.
struct Preview : TBrowseF {
    QString saveName;
    QString opened;
    QString askSaveName(const QString &proposed) override
    {
        this->proposed = proposed;
        return saveName;
    }
    void openFile(const QString &file) override { opened = file; }
    // A raw job is kept byte for byte. Any other becomes one line with queue, paper and sides,
    // followed by a word for each page.
    void send(const QString &pdf, const PrintJob &job) override
    {
        // This queue name plays a printer that refuses, so that a test can see the error come out
        // of printTo.
        if (job.queue == "zepsuta")
            throw Error("nie przyjęła");
        QFile file(pdf);
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        if (job.raw)
            return raw.append(file.readAll());
        sent << QString("%1 %2x%3 %4").arg(job.queue).arg(job.paper.width()).arg(job.paper.height()).arg(job.sides);
        static const QRegularExpression box("/MediaBox \\[0 0 ([\\d.]+) ([\\d.]+)\\]");
        // Orientation is read from the PDF itself, not from the job: a box wider than it is high
        // adds "leży", any other "stoi". Two landscape pages therefore end the line with "leży
        // leży".
        for (const auto &page : box.globalMatch(QString::fromLatin1(file.readAll())))
            sent.last() += page.captured(1).toDouble() > page.captured(2).toDouble() ? " leży" : " stoi";
    }
    QStringList sent;
    QByteArrayList raw;
    using TBrowseF::printAsText;
    using TBrowseF::printTo;
    // Nothing is started. Reporting success lets the caller go on as if the editor had opened.
    bool startEditor(const QString &program, const QString &) override
    {
        started = program;
        return true;
    }
    QString proposed;
    QString started;
    // The label is found by its beginning because the numbers behind it change; without such a
    // label the result is empty and the comparison fails.
    QString position() const
    {
        for (const QLabel *label : findChildren<QLabel *>())
            if (label->text().startsWith("Strona dokumentu"))
                return label->text();
        return {};
    }
    // An unknown action adds a failure, since the false returned for it would otherwise satisfy a
    // test that expects the action to be disabled.
    bool isEnabled(const QString &text) const
    {
        for (const QAction *action : actions())
            if (action->text() == text)
                return action->isEnabled();
        ADD_FAILURE() << text.toStdString();
        return false;
    }
};

struct PreviewWindow : testing::Test {
    PreviewWindow()
    {
        session().databaseFolder = folder.path();
        userIni(1).open(folder.filePath("user1.ini"));
        window.resize(1100, 800);
    }
    // The window is closed first, while the settings and the session it works with are still
    // there; only then are those closed and cleared.
    ~PreviewWindow() override
    {
        window.close();
        userIni(1).close();
        session().clear();
    }
    // Declared before the window and so destroyed after it: the files outlive the window that uses
    // them.
    QTemporaryDir folder;
    ScriptedMessages user;
    Preview window;
};

TEST_F(PreviewWindow, WalksThroughPagesAndDocuments)
{
    window.show(form(2, 2));
    EXPECT_EQ(window.position(), "Strona dokumentu 1 z 2");
    EXPECT_FALSE(window.isEnabled("Poprzednia strona"));
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window)); // keys need it
    QTest::keyClick(&window, Qt::Key_Right, Qt::ControlModifier);
    EXPECT_EQ(window.position(), "Strona dokumentu 2 z 2");
    QTest::keyClick(&window, Qt::Key_Right, Qt::ControlModifier);
    EXPECT_EQ(window.findChild<QComboBox *>()->currentText(), "[0002] styczeń 2");
    picture(window, "documents");
    // The window is at page 1 of document 2. One step forward reaches the last page of all, so
    // there is no next one. Two steps back lead over page 1 into document 1, which is entered at
    // its last page, not its first.
    window.NextBtnClick();
    EXPECT_FALSE(window.isEnabled("Następna strona"));
    window.PrevBtnClick();
    window.PrevBtnClick();
    EXPECT_EQ(window.findChild<QComboBox *>()->currentIndex(), 0);
    EXPECT_EQ(window.position(), "Strona dokumentu 2 z 2");
}

/// One document with many pages, as a long list: none of them is far away.
TEST_F(PreviewWindow, GoesToAnyPageOfALongList)
{
    window.show(form(1, 5));
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    QTest::keyClick(&window, Qt::Key_End, Qt::ControlModifier);
    EXPECT_EQ(window.position(), "Strona dokumentu 5 z 5");
    QTest::keyClick(&window, Qt::Key_Home, Qt::ControlModifier);
    EXPECT_EQ(window.position(), "Strona dokumentu 1 z 5");
    auto &list = *window.findChild<QComboBox *>();
    list.setFocus();
    QTest::keyClicks(&list, " "); // opens it
    // With a single document the list holds its pages. End goes to page 5, Up to page 4, and
    // Return takes it.
    QTest::keyClick(list.view(), Qt::Key_End);
    QTest::keyClick(list.view(), Qt::Key_Up);
    QTest::keyClick(list.view(), Qt::Key_Return);
    EXPECT_EQ(window.position(), "Strona dokumentu 4 z 5");
    EXPECT_TRUE(list.currentText().endsWith("(4 z 5)"));
}

/// There Enter doesn't print, and Escape doesn't close the window.
TEST_F(PreviewWindow, KeysInTheOpenListOfDocumentsAreTheLists)
{
    window.show(form(3, 1));
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    auto &list = *window.findChild<QComboBox *>();
    QStringList asked;
    for (const auto key : {Qt::Key_Return, Qt::Key_Escape}) {
        list.showPopup();
        ASSERT_TRUE(QTest::qWaitFor([&] { return list.view()->isVisible(); }));
        QTest::keyClick(list.view(), Qt::Key_Down);
        // Should the key open a modal dialog after all, this runs inside its event loop, notes the
        // title and closes it. The test then fails on the title instead of hanging.
        QTimer::singleShot(0, [&] {
            if (QWidget *dialog = QApplication::activeModalWidget()) {
                asked += dialog->windowTitle();
                dialog->close();
            }
        });
        QTest::keyClick(list.view(), key);
        EXPECT_FALSE(list.view()->isVisible());
    }
    EXPECT_EQ(asked, QStringList());
    // Return took entry 1 in the first round. In the second, Down moved on in the list but Escape
    // dropped that move, so 1 is still current.
    EXPECT_EQ(list.currentIndex(), 1);
    EXPECT_TRUE(window.isVisible());
}

/// Of a long page the first sheet is there before the others are laid out.
TEST_F(PreviewWindow, GoesOnWithTheSheetsOfALongPage)
{
    Printout list(900);
    Page page(list, "_p", 1);
    page.line("<TABLE>");
    for (int row = 0; row < 1000; ++row)
        page.line("<TR><TD>Wpis</TD></TR>");
    page.line("</TABLE>");
    page.save();
    window.show(std::move(list));
    QScrollBar &bar = *window.findChild<SheetView *>()->verticalScrollBar();
    // Read before events are processed again, so the range covers what show() itself laid out.
    const int ofOneSheet = bar.maximum();
    bar.setValue(10);
    // Waiting runs the event loop, in which the remaining sheets are added and the range grows
    // more than tenfold. The scroll position must not move meanwhile.
    EXPECT_TRUE(QTest::qWaitFor([&] { return bar.maximum() > 10 * ofOneSheet; }));
    EXPECT_EQ(bar.value(), 10) << "the user goes on reading";
}

TEST_F(PreviewWindow, CanBeUsedAboveADialog)
{
    window.show(form(1, 1));
    QDialog list;
    // Runs inside list.exec(). A modal dialog blocks the other windows, so the preview has to
    // become modal itself to take input above it. Closing the list at the end is what lets exec()
    // return.
    inDialog<QDialog>([&](QDialog &) {
        window.show(form(1, 1));
        EXPECT_EQ(QApplication::activeModalWidget(), &window);
        window.close();
        list.close();
    });
    list.exec();
    // The modality must not stick: shown again with no dialog open, the same window is an ordinary
    // one.
    window.show(form(1, 1));
    EXPECT_FALSE(window.isModal());
}

TEST_F(PreviewWindow, ShowsAPrintoutWithoutPages)
{
    window.show(Printout(219));
    EXPECT_FALSE(window.isEnabled("&Drukuj"));
    EXPECT_FALSE(window.isEnabled("Następna strona"));
    // With one page there is something to print but nothing to choose from, so "print all" and the
    // list stay disabled.
    window.show(form(1, 1));
    EXPECT_TRUE(window.isEnabled("&Drukuj"));
    EXPECT_FALSE(window.isEnabled("Drukuj &wszystko"));
    EXPECT_FALSE(window.findChild<QComboBox *>()->isEnabled());
}

TEST_F(PreviewWindow, IsUsedByKeyboard)
{
    QStringList done;
    program().showHelp = [&](const QString &topic) { done += topic; };
    window.show(form(1, 1));
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    QTest::keyClick(&window, Qt::Key_F1, Qt::ControlModifier);
    inDialog<TStronyF>([&](TStronyF &ask) {
        done += ask.windowTitle();
        press(Qt::Key_Escape);
    });
    QTest::keyClick(&window, Qt::Key_Return);
    inDialog<TPageSeeF>([&](TPageSeeF &setup) {
        done += setup.windowTitle();
        press(Qt::Key_Escape);
    });
    // The dialog took the activation away, and the next key needs an active window.
    showAndActivate(window);
    QTest::keyClick(&window, Qt::Key_F4);
    EXPECT_EQ(done, QStringList({"313", "Wydruk", "Właściwości"}));
    showAndActivate(window);
    QTest::keyClick(&window, Qt::Key_Escape);
    EXPECT_FALSE(window.isVisible());
    // The help callback refers to the local list `done`, so it is removed before that list goes
    // out of scope.
    program() = {};
}

/// From the menu to the form on the screen.
TEST_F(PreviewWindow, ShowsBlankForms)
{
    WindowRegistry windows;
    registerPrintWindows(windows);
    // The menu commands show their forms through the viewer set here. The former one is kept and
    // put back at the end, because this window lives no longer than the test.
    PrintoutViewer *program = setPrintoutViewer(&window);
    EXPECT_TRUE(windows.open("acVAT7"));
    EXPECT_EQ(window.position(), "Strona dokumentu 1 z 2");
    picture(window, "vat7");
    // Leaves page 1, so that the next form shows whether a new printout starts from its first page
    // again.
    window.NextBtnClick();
    EXPECT_TRUE(windows.open("acPIT36L"));
    EXPECT_EQ(window.position(), "Strona dokumentu 1 z 3");
    picture(window, "pit36l");
    setPrintoutViewer(program);
}

TEST_F(PreviewWindow, SavesThePageShown)
{
    window.show(form(1, 2, 244));
    window.NextBtnClick();
    window.saveName = folder.filePath("kopia.htm");
    window.SaveBtnClick();
    // The proposal is made of the name of the kind and the position of the page shown. After
    // saving, the folder is remembered for the next time.
    EXPECT_EQ(QFileInfo(window.proposed).fileName(), "VAT-R UE (2 z 2).htm");
    EXPECT_TRUE(QFileInfo(window.saveName).size() > 1000);
    EXPECT_EQ(computerIni().read().readString(u"BrowseF", u"SaveDir"), folder.path());
}

/// Names with blanks stay whole on their way to the editor.
TEST_F(PreviewWindow, OpensTheEditor)
{
    window.show(form(1, 1));
    EXPECT_THROW(window.WordBtnClick(), Error); // none is set
    // Three states follow: no editor set throws, a path without a file gives a message, and an
    // executable file is started.
    const QString editor = folder.filePath("moj edytor");
    computerIni().write(u"Wydruki HTML", u"EditorExe", editor);
    window.WordBtnClick();
    EXPECT_EQ(user.take(), "E Uruchomienie edytora tekstu jest niemożliwe.");
    QFile program(editor);
    ASSERT_TRUE(program.open(QIODevice::WriteOnly));
    // An empty file with the right to execute is enough, as startEditor() just records the path.
    program.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    window.WordBtnClick();
    EXPECT_EQ(window.started, editor);
}

TEST_F(PreviewWindow, WritesPdfAfterAskingForItsName)
{
    window.show(form(1, 2, 244));
    const QString file = folder.filePath("VAT-R_UE.pdf");
    computerIni().write(u"BrowseF", u"SaveDir", folder.path());
    // Queued before btnPDFClick(), which returns only when its dialog is done. Return accepts the
    // proposed name, so the file expected below also checks the proposal: the remembered folder
    // and "VAT-R_UE.pdf", with an underscore for the blank.
    QTimer::singleShot(0, [&] {
        QWidget *dialog = QApplication::activeModalWidget();
        child<QCheckBox>(*dialog, "&pokaż po zapisaniu")->setChecked(true);
        QTest::keyClick(dialog, Qt::Key_Return);
    });
    window.btnPDFClick();
    EXPECT_GT(QFileInfo(file).size(), 1000);
    EXPECT_EQ(window.opened, file);
}

/// A file that could not be signed is none.
TEST_F(PreviewWindow, SignsPdfBeforeItGetsItsName)
{
    QStringList signedFiles;
    // The outer function stands for asking the user, the inner one for signing. It notes whether
    // the document was already encrypted when it came, returns it unchanged the first time and
    // throws the second time.
    askForPdfSigner() = [&](QWidget *) -> PdfSigner {
        return [&](const QByteArray &document) {
            signedFiles += document.contains("/Encrypt") ? "chroniony" : "otwarty";
            if (signedFiles.size() > 1)
                throw Error("Brak karty w czytniku.");
            return document;
        };
    };
    window.show(form(1, 1));
    computerIni().write(u"BrowseF", u"SaveDir", folder.path());
    const auto save = [&](const QString &name) {
        inDialog<QDialog>([&](QDialog &dialog) {
            dialog.findChild<QLineEdit *>()->setText(name);
            child<QCheckBox>(dialog, "podpis &elektroniczny")->setChecked(true);
            picture(dialog, "save-pdf");
            press(Qt::Key_Return);
        });
        window.btnPDFClick();
    };
    save("a.pdf");
    EXPECT_THROW(save("b.pdf"), Error);
    EXPECT_EQ(signedFiles, QStringList({"otwarty", "otwarty"}));
    // The failed second save leaves no b.pdf behind, while a.pdf from the first is still there.
    EXPECT_EQ(QDir(folder.path()).entryList({"*.pdf"}), QStringList("a.pdf"));
    // The signer refers to the local list above and must not outlive it.
    askForPdfSigner() = {};
}

TEST_F(PreviewWindow, ProposesAFolderThatIsThere)
{
    window.show(form(1, 1));
    computerIni().write(u"BrowseF", u"SaveDir", folder.filePath("gone"));
    qputenv("HOME", folder.path().toUtf8()); // a home without a folder for documents
    window.SaveBtnClick();
    EXPECT_EQ(QFileInfo(window.proposed).path(), folder.path());
}

/// Not where the program happened to be started.
TEST_F(PreviewWindow, WritesPdfBesideTheLastOneWhenOnlyItsNameIsTyped)
{
    TAskPDFF ask(folder.filePath("VAT-7.pdf"));
    ask.findChild<QLineEdit *>()->setText("styczeń");
    // A bare name gets the folder of the path the dialog was given and the ending ".pdf".
    EXPECT_EQ(ask.file(), folder.filePath("styczeń.pdf"));
}

/// On a dot-matrix printer: the bytes of its driver, as one job that the queue passes on untouched.
TEST(PreviewAsText, SendsWhatThePrinterUnderstands)
{
    const OpenDatabase books;
    userIni(1).open(books.folder() + "/user1.ini");
    ScriptedMessages user;
    Preview window;
    window.show(form(2, 1));
    // Document -1 stands for all of them: both arrive together as one raw job.
    window.printAsText("igłowa", {.document = -1});
    ASSERT_EQ(window.raw.size(), 1);
    EXPECT_EQ(window.raw.front().count("\x1BP\x0F"), 2) << "each page file begins so";
    // The ó of "towarów" arrives as the single byte A2, not as UTF-8.
    EXPECT_TRUE(window.raw.front().contains("Strona 2/2") && window.raw.front().contains("Dostawa towar\xA2w"));
    // Two copies that are not to be one job arrive as two, which with the earlier one makes three.
    window.printAsText("igłowa", {.document = 0, .copies = 2, .asOneJob = false});
    EXPECT_EQ(window.raw.size(), 3);

    inDialog<TStronyF>([&](TStronyF &ask) {
        click(ask, "Drukuj &znakowo (na drukarce igłowej)");
        EXPECT_FALSE(child<QRadioButton>(ask, "&Parzyste")->isEnabled()) << "text is printed whole";
        picture(ask, "print-as-text");
        ask.reject();
    });
    window.DrukujClick();
    window.close();
    userIni(1).close();
}

/// A printer gets the paper that was chosen, and pages that lie as they are shown.
TEST_F(PreviewWindow, SendsPagesToAPrinterAsTheyAreShown)
{
    Printout printout = form(1, 2);
    printout.settings.landscape = true;
    window.show(std::move(printout));
    PrinterSettings printer("biuro");
    printer.paper = {297, 420};
    printer.duplex = QPrinter::DuplexLongSide;
    window.printTo(printer, {.copies = 2});
    // Two copies arrive as two equal jobs. The paper keeps the size that was chosen, 297x420, and
    // lying pages show in the PDF instead of swapping its sides.
    EXPECT_EQ(window.sent, QStringList(2, "biuro 297x420 two-sided-long-edge leży leży"));
    printer.name = "zepsuta";
    EXPECT_THROW(window.printTo(printer, {}), Error);
}

/// Its pages stand in the list one by one.
TEST_F(PreviewWindow, ABookLeavesTheProgramWhole)
{
    computerIni().write(u"BrowseF", u"SaveDir", folder.path());
    // Both printouts have three documents of one page. Kind 216 is taken whole, so 3 pages are
    // proposed and written; for 219 it is the document shown, 1 page.
    for (const auto &[kind, pages] : {std::pair{216, 3}, {219, 1}}) {
        window.show(form(3, 1, kind));
        // Before C++20 a lambda can't capture a structured binding, so `pages` is copied into a
        // variable of its own.
        inDialog<TStronyF>([&, pages = pages](TStronyF &ask) {
            EXPECT_EQ(ask.choice().to, pages) << kind;
            ask.reject();
        });
        window.DrukujClick();
        const QString file = folder.filePath(QString("%1.pdf").arg(kind));
        inDialog<TAskPDFF>([&](TAskPDFF &ask) {
            ask.findChild<QLineEdit *>()->setText(file);
            press(Qt::Key_Return);
        });
        window.btnPDFClick();
        EXPECT_EQ(readFile(file).count("/MediaBox"), pages) << kind;
    }
}

/// A layout that somebody sent ends neither the program nor the preview.
TEST_F(PreviewWindow, GoesOnAfterAPageThatCannotBeLaidOut)
{
    Printout endless(900);
    Page page(endless, "_p", 1);
    // Thirty tables nested in each other and never closed, which the layout refuses with an error.
    page.line(Html::markup(QByteArray("<TABLE><TR><TD>").repeated(30)));
    page.save();
    EXPECT_THROW(window.show(std::move(endless)), Error);
    // Gives work that the failed show() may have left in the event queue the chance to run before
    // the window is used again.
    QTest::qWait(50); // what it does by itself
    window.show(form(1, 1));
    EXPECT_TRUE(window.isVisible());
    window.SaveBtnClick();
    EXPECT_TRUE(window.close());
}

TEST_F(PreviewWindow, KeepsTheSettingsOfTheKind)
{
    window.show(form(1, 1));
    window.plusClick();
    window.close();
    // A fresh printout of the same kind already has the size that plusClick() left, so the setting
    // belongs to the kind and not to one printout.
    EXPECT_EQ(Printout(219).settings.fontSize, 11);
}

TEST_F(PreviewWindow, StandsWhereEachUserLeftIt)
{
    // Chooses the user, stores a place and then shows the window, in this order because the window
    // takes up its stored place when shown. State 0 gives a normal window, 2 a maximized one.
    const auto place = [&](int user, int state, int left) {
        User other;
        other.number = user;
        session().setUser(other);
        IniWriteInteger(u"BrowseF", u"LWS", 1, state);
        IniWriteInteger(u"BrowseF", u"LL", 1, left);
        IniWriteInteger(u"BrowseF", u"LW", 1, 500);
        window.show(form(1, 1));
    };
    place(1, 0, 60);
    EXPECT_EQ(window.x(), 60);
    EXPECT_EQ(window.width(), 500);
    window.close();
    EXPECT_EQ(IniReadInteger(u"BrowseF", u"LL", 1, 0), 60);
    place(2, 2, 0);
    EXPECT_TRUE(window.isMaximized());
    window.close();
    // Back to the first user: the maximized state of the second must not carry over.
    place(1, 0, 30);
    EXPECT_FALSE(window.isMaximized());
    EXPECT_EQ(window.x(), 30);
}

TEST_F(PreviewWindow, RangesOfPagesRecount)
{
    Printout printout = form(3, 4);
    Sheets sheets(printout);
    TStronyF ask(printout, sheets, -1, "PDF");
    EXPECT_EQ(ask.choice().to, 12);
    const auto some = ask.findChildren<QRadioButton *>();
    // The boxes are used by position: 0 and 1 are the range within each document, 2 and 3 the
    // range among the pages so selected.
    const auto edits = ask.findChildren<QSpinBox *>();
    for (QRadioButton *button : some)
        if (button->text() == "Od - do")
            button->setChecked(true);
    edits[0]->setValue(2);
    edits[1]->setValue(3); // two pages of each document
    // Pages 2 to 3 of three documents make 2 x 3 = 6, down from 3 x 4 = 12.
    EXPECT_EQ(ask.choice().to, 6);
    child<QRadioButton>(ask, "&Parzyste")->setChecked(true);
    edits[2]->setValue(2);
    edits[3]->setValue(4);
    EXPECT_TRUE(child<QLabel>(ask, "2")); // sheets for the pages 2 and 4
    EXPECT_TRUE(ask.choice().asOneJob);
    EXPECT_TRUE(child<QPushButton>(ask, "&OK")->isEnabled());
    edits[3]->setValue(1); // to before from: nothing would be printed
    EXPECT_FALSE(child<QPushButton>(ask, "&OK")->isEnabled());
}

TEST_F(PreviewWindow, PageSetupGivesUpWithoutATrace)
{
    Printout printout = form(1, 1);
    printout.settings.leftMargin = 33;
    TPageSeeF setup(printout);
    child<QPushButton>(setup, "Do&myślne")->click();
    // The dialog works on its own copy: the default margin 10 shows in its settings, while the
    // printout keeps its 33 after reject().
    EXPECT_EQ(setup.settings().leftMargin, 10);
    setup.reject();
    EXPECT_EQ(printout.settings.leftMargin, 33);

    TPageSeeF greys(printout);
    child<QCheckBox>(greys, "&Bez odcieni szarości")->setChecked(true);
    greys.accept();
    EXPECT_TRUE(greys.settings().colours.noGreys);
    EXPECT_EQ(greys.settings().colours.colour(CellBgTable), "#bcbcbc");
    EXPECT_EQ(greys.settings().colours.lightCell, 1); // for the day when greys come back
    EXPECT_EQ(user.take(), "I Zmiany w odcieniach szarości będą widoczne dopiero po ponownym przygotowaniu dokumentu");
}

} // namespace
