/*
 * Sends and saves printouts from the preview window against a mail server that runs inside the
 * test. letters builds a Printout with one page for each document, the window shows it, and queued
 * answers operate the dialogs that its buttons open. Results are read from the dialog's log, the
 * mails that arrived, the files in the folder "Zapis" and the messages to the user. Much of it
 * rests on notes about earlier mails, kept in the second ini file, which decide who is asked about
 * and who is skipped in a later run.
 */
#include "base/errors.h"
#include "base/files.h"
#include "core/session.h"
#include "core/settings.h"
#include "mail/windows/rundialog.h"
#include "print/page.h"
#include "print/paper/signing.h"
#include "print/windows/browsef.h"
#include "support/mail_server.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include <QComboBox>
#include <QDirIterator>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTemporaryDir>

namespace {

// The last two members may be left out and are then empty strings, not null.
struct Letter {
    const char *name;
    const char *address;
    const char *contractor = "";
    const char *comment = "";
};

Printout letters(const QList<Letter> &all, int kind = 774)
{
    Printout printout(kind);
    printout.recipients = "kontrahentów";
    for (const Letter &letter : all) {
        const int number = printout.addDocument(letter.name);
        Page page(printout, "_p", number);
        page.head("Wezwanie do zapłaty");
        page.body();
        // The comment goes into the page itself, where a mail address or contractor code can be
        // found that outweighs those of the document.
        page.line(Html::markup(letter.comment));
        // The picture has a path on the local disk; a mail without attachment must not refer to
        // it.
        page.line(Html::markup("<img src=\"/home/jan/logo.png\">") + "Proszę o zapłatę: " + QString(letter.name));
        page.save();
        // Name, address and code belong to the document and not to the page.
        PrintoutDocument &document = printout.document(number);
        document.name = letter.name;
        document.mailAddress = letter.address;
        document.contractorCode = letter.contractor;
    }
    return printout;
}

struct PreviewMail : testing::Test {
    PreviewMail()
    {
        session().databaseFolder = folder.path();
        userIni(1).open(folder.filePath("user1.ini"));
        userIni(2).open(folder.filePath("user1_2.ini"));
        IniWriteString(u"SMTP", u"Host", 1, "localhost");
        // The test server's own port is used, so server has to be constructed before this body
        // runs, as the order of the members ensures.
        IniWriteInteger(u"SMTP", u"Port", 1, server.serverPort());
        IniWriteString(u"SMTP", u"Email", 1, "biuro@x.pl");
        IniWriteString(u"SMTP", u"Name", 1, "Biuro Łoś");
        window.resize(1100, 800);
    }
    ~PreviewMail() override
    {
        // The window goes first, while both ini files are still open.
        window.close();
        userIni(2).close();
        userIni(1).close();
        session().clear();
    }

    /// Answers the dialog of a series and returns its log.
    QStringList sendAll(const std::function<void(RunDialog &)> &first = {})
    {
        QStringList log;
        // The answer is only queued here and runs inside SendAllBtnClick, so the references to log
        // and first are still valid. PageDown returns when the run is over, which is why the log
        // can be read right after it.
        inDialog<RunDialog>([&](RunDialog &dialog) {
            if (first)
                first(dialog);
            press(Qt::Key_PageDown);
            log = dialog.findChild<QPlainTextEdit *>()->toPlainText().split('\n');
            picture(dialog, "series");
            // After a run the button is off, so the same dialog can't start the series twice.
            EXPECT_FALSE(dialog.okButton->isEnabled());
            press(Qt::Key_Escape);
        });
        window.SendAllBtnClick();
        return log;
    }
    QStringList recipients() const
    {
        QStringList all;
        // One entry stands for one mail, with several addresses joined by a space, in the order of
        // arrival.
        for (const ArrivedMail &mail : server.arrived)
            all << mail.to.join(' ');
        return all;
    }
    QStringList saved() const
    {
        QStringList files;
        // Cuts off the folder and "/Zapis/", which has 7 characters. The iterator promises no
        // order, hence the sorting.
        for (QDirIterator each(folder.filePath("Zapis"), QDir::Files, QDirIterator::Subdirectories); each.hasNext();)
            files << each.next().mid(folder.path().size() + 7);
        files.sort();
        return files;
    }

    /// "Zapisz na dysku wszystkie dokumenty", into the folder "Zapis".
    void saveAll(int format)
    {
        inDialog<RunDialog>([&](RunDialog &dialog) {
            dialog.findChild<QLineEdit *>()->setText(folder.filePath("Zapis"));
            // Index 0 saves HTML, 1 PDF and 2 signed PDF.
            dialog.findChild<QComboBox *>()->setCurrentIndex(format);
            picture(dialog, "save");
            press(Qt::Key_Z, Qt::AltModifier);
        });
        window.miSaveAllClick();
    }
    /// A card that refuses each second signature.
    static PdfSigner signsEverySecond()
    {
        // The counter is shared through a pointer, so copies of the signer go on counting
        // together: calls 1 and 3 append "podpis", calls 2 and 4 throw.
        return [turn = std::make_shared<int>(0)](const QByteArray &document) {
            if (++*turn % 2 == 0)
                throw Error("karta nie odpowiada");
            return document + "podpis";
        };
    }

    // The order matters: the window is destroyed first and the folder, which holds the ini files,
    // last.
    QTemporaryDir folder;
    TestMailServer server;
    TestMailServer::Trusted trusted;
    ScriptedMessages user;
    TBrowseF window;
};

TEST_F(PreviewMail, SendsWhatIsShown)
{
    Printout printout = letters({{"Wezwanie nr 5/2026 \"Żuk\"", "zuk@x.pl"}});
    window.show(std::move(printout));
    picture(window, "preview");
    inDialog<RunDialog>([&](RunDialog &dialog) {
        EXPECT_EQ(focused()->property("text").toString(), "zuk@x.pl");
        // The document's address is already in the focused field; a second one is added behind a
        // semicolon, and both get the same mail.
        press(Qt::Key_End);
        type("; szef@x.pl");
        dialog.findChild<QComboBox *>()->setCurrentIndex(1);
        picture(dialog, "send");
        press(Qt::Key_PageDown);
    });
    window.SendBtnClick();
    EXPECT_EQ(user.take(), "I Wydruk został wysłany");
    ASSERT_EQ(recipients(), QStringList("zuk@x.pl szef@x.pl"));
    const ArrivedMail &mail = server.arrived.front();
    EXPECT_EQ(mail.header("From"), "Biuro Łoś <biuro@x.pl>");
    // Slash and quotation marks can't stay in the file name and become hyphens. The part without a
    // name is the text of the mail.
    EXPECT_TRUE(mail.parts()["Wezwanie nr 5-2026 -Żuk-.pdf"].startsWith("%PDF"));
    EXPECT_TRUE(QString::fromUtf8(mail.parts()[""]).startsWith("W załączniku: WEZWANIE NR 5/2026"));
}

TEST_F(PreviewMail, AsksForAServerFirst)
{
    window.show(letters({{"A", "a@x.pl"}}));
    // Without a host both buttons throw before a dialog opens, so no answer is queued.
    IniWriteString(u"SMTP", u"Host", 1, "");
    EXPECT_THROW(window.SendBtnClick(), Error);
    EXPECT_THROW(window.SendAllBtnClick(), Error);
}

/// A wrong address or a refusal leaves the others alone, and who was served isn't served again: not even from a
/// printout that was made anew.
TEST_F(PreviewMail, NobodyGetsADocumentTwice)
{
    const QList<Letter> all{{"Pismo 1", "a@x.pl"},   {"Pismo 2", ""},       {"Pismo 3", "zly adres"},
                            {"Pismo 4", "nie@x.pl"}, {"Pismo 5", "e@x.pl"}, {"Pismo 6", "f@x.pl"}};
    server.refused = "nie@x.pl";
    window.show(letters(all));
    // The dialog doesn't exist yet; sendAll hands it over before the run starts, and the server's
    // callback then uses it to press the button.
    RunDialog *running = nullptr;
    server.onMail = [&] {
        if (server.arrived.size() == 2) // while it goes on the user presses "&Przerwij"
            click(*running, "&Przerwij");
    };
    // The break comes while the second mail is being delivered, so that one still counts as sent.
    // Pismo 6 is not tried and has no line of its own, but it is in the closing list: 2 sent, and
    // 2, 3, 4 and 6 passed over.
    QStringList log = sendAll([&](RunDialog &dialog) { running = &dialog; });
    EXPECT_EQ(log,
              QStringList({"Rozpoczęcie wysyłania", "Pismo 1 > OK", "Pismo 2 > Błąd: brak adresu e-mail",
                           "Pismo 3 > Błąd: nieprawidłowy adres e-mail: zly adres",
                           "Pismo 4 > Błąd: serwer nie przyjął adresu nie@x.pl: 550 nie ma takiej skrzynki",
                           "Pismo 5 > OK", "Wysyłanie e-maili przerwane.", "Wysłano: 2", "Pominięto: 4",
                           "Nie wysłano:", "Pismo 2", "Pismo 3", "Pismo 4", "Pismo 6"}));
    EXPECT_EQ(recipients(), QStringList({"a@x.pl", "e@x.pl"}));
    EXPECT_EQ(user.take(), "I Wysyłanie e-maili przerwane.\nWysłano: 2\nPominięto: 4");

    // The callback holds a pointer to the dialog that has closed by now.
    server.onMail = {};
    server.refused.clear();
    // No to sending again: the two who were served are left out, while the address refused before
    // and the one not reached get their mail.
    user.answer(Answer::No);
    window.show(letters(all));
    sendAll();
    EXPECT_EQ(recipients(), QStringList({"a@x.pl", "e@x.pl", "nie@x.pl", "f@x.pl"}));
    EXPECT_TRUE(user.take().startsWith("? Wysłano już wcześniej dokumentów: 2. Wysłać je jeszcze raz?\nI "));
}

/// Another firm's first letter has the same number, and may have the same debtor.
TEST_F(PreviewMail, EachFirmSendsItsOwnLetters)
{
    for (const int firm : {1, 2}) {
        // Name and address stay the same and just the firm changes. No answer is queued, as no
        // question about an earlier mail is expected.
        session().setFirm({firm, "FIRMA", folder.path()});
        window.show(letters({{"Wezwanie nr 1/26", "a@x.pl"}}));
        sendAll();
    }
    EXPECT_EQ(server.arrived.size(), 2);
}

/// What one debtor owes isn't proposed to another one: neither to whom the last mail went, nor a whole series to one.
TEST_F(PreviewMail, ProposesNobodyWhomItIsNotFor)
{
    IniWriteString(u"SMTP", u"EmailToSend", 1, "poprzedni@x.pl");
    const auto proposed = [&](const QList<Letter> &all) {
        // The dash would remain if no dialog opened, which tells that case from an empty proposal.
        // Escape makes sure that nothing is sent.
        QString address = "-";
        window.show(letters(all));
        inDialog<RunDialog>([&](RunDialog &) {
            address = focused()->property("text").toString();
            press(Qt::Key_Escape);
        });
        window.SendBtnClick();
        return address;
    };
    // Without a contractor the last address used is proposed.
    EXPECT_EQ(proposed({{"Zestawienie", ""}}), "poprzedni@x.pl");
    // A contractor without an address leaves the field empty, as the last address belongs to
    // someone else.
    EXPECT_EQ(proposed({{"Wezwanie 1", "", "LIS"}}), "");
    // The address in the page's comment goes before that of the document.
    EXPECT_EQ(proposed({{"Wezwanie 1", "lis@x.pl", "LIS", "<!-- Email kontrahenta: faktury@lis.pl -->"}}),
              "faktury@lis.pl");
    // Two documents for the same contractor and address may go to that address together.
    EXPECT_EQ(proposed({{"Wezwanie 1", "lis@x.pl", "LIS"}, {"Nota 1", "lis@x.pl", "LIS"}}), "lis@x.pl");
    // With two contractors a question comes first, and after Yes the field stays empty for the
    // user to fill in.
    user.answer(Answer::Yes);
    EXPECT_EQ(proposed({{"Wezwanie 1", "lis@x.pl", "LIS"}, {"Wezwanie 2", "rak@x.pl", "RAK"}}), "");
    EXPECT_TRUE(
        user.take().startsWith("? Pod jeden wskazany adres zostaną wysłane wszystkie dokumenty tego wydruku (2)"));
}

/// The server had all of it when the line broke: it may have arrived.
TEST_F(PreviewMail, AsksAboutWhatMayHaveArrived)
{
    // The server confirms the first mail and is silent on the second. The user breaks off during
    // that silence, so Pismo 1 is sent, Pismo 2 uncertain and Pismo 3 not tried.
    server.answersUntil = 1;
    window.show(letters({{"Pismo 1", "a@x.pl"}, {"Pismo 2", "b@x.pl"}, {"Pismo 3", "c@x.pl"}}));
    const QStringList log =
        sendAll([&](RunDialog &dialog) { server.onSilence = [&dialog] { click(dialog, "&Przerwij"); }; });
    EXPECT_EQ(log.value(2), "Pismo 2 > Błąd: przerwano, zanim serwer odpowiedział - nie wiadomo, czy dotarł");
    server.answersUntil = 10;
    // Two questions come in this order: No for the document that was sent, Yes for the uncertain
    // one. So b and c follow, and a isn't served again.
    user.answer(Answer::No);
    user.answer(Answer::Yes);
    user.take();
    sendAll();
    EXPECT_EQ(recipients(), QStringList({"a@x.pl", "b@x.pl", "c@x.pl"}));
}

/// A second try that fails changes nothing about the first one.
TEST_F(PreviewMail, RemembersTheFirstMailWhenTheSecondFails)
{
    // After one answered mail the server drops the connection, which leaves one document sent and
    // the other uncertain.
    server.answersUntil = 1;
    server.hangsUp = true;
    window.show(letters({{"Pismo 1", "a@x.pl"}, {"Pismo 2", "b@x.pl"}}));
    EXPECT_EQ(sendAll().value(2), "Pismo 2 > Błąd: połączenie z serwerem zostało przerwane - nie wiadomo, czy dotarł");
    user.take();
    const QString questions = "? Wysłano już wcześniej dokumentów: 1. Wysłać je jeszcze raz?\n"
                              "? Wysyłanie zostało wcześniej przerwane i nie wiadomo, czy dotarły dokumenty w liczbie: "
                              "1. Wysłać je jeszcze raz?\n";
    // Now the first address is refused as well, so sending again can't succeed for either
    // document.
    server.refused = "a@x.pl";
    // The first round tries both again and fails. The second must still ask the same two questions
    // with the same counts, so the failure has not overwritten the earlier notes.
    for (const Answer again : {Answer::Yes, Answer::No}) {
        user.answer(again);
        user.answer(again);
        sendAll();
        EXPECT_TRUE(user.take().startsWith(questions)) << int(again);
    }
}

/// What is sent is sent, even when it can't be noted: then it stays uncertain for the next run.
TEST_F(PreviewMail, CountsAMailThatItCannotNote)
{
    const QString notes = folder.filePath("user1_2.ini");
    // Runs when the mail has arrived but before its success is noted. A folder in the place of the
    // ini file makes the writing fail.
    server.onMail = [&] { // nothing can be written there for a while
        QFile::rename(notes, notes + ".bak");
        QDir().mkdir(notes);
    };
    window.show(letters({{"Pismo 1", "a@x.pl"}}));
    const QStringList log = sendAll();
    EXPECT_TRUE(log.value(1).startsWith("Pismo 1 > OK")) << log.join('|').toStdString();
    EXPECT_TRUE(user.take().contains("Wysłano: 1"));
    server.onMail = {};
    // The ini file comes back as it was before the mail arrived. It already holds the note that a
    // mail was under way, so the next run asks about an uncertain document.
    QDir().rmdir(notes);
    QFile::rename(notes + ".bak", notes);
    user.answer(Answer::No);
    sendAll();
    EXPECT_TRUE(user.take().contains("nie wiadomo, czy dotarły dokumenty w liczbie: 1"));
    // After No there is still one mail.
    EXPECT_EQ(server.arrived.size(), 1);
}

/// A server that takes nobody is asked once, not once for each contractor.
TEST_F(PreviewMail, ASeriesEndsWithItsServer)
{
    // With the server closed the first connection fails. One line with a result is logged, and the
    // second document just appears among those not sent.
    server.close();
    window.show(letters({{"Pismo 1", "a@x.pl"}, {"Pismo 2", "b@x.pl"}}));
    const QStringList log = sendAll();
    EXPECT_EQ(log.filter(" > ").size(), 1);
    EXPECT_TRUE(log.endsWith("Pismo 2"));
}

/// What couldn't be signed isn't sent unsigned.
TEST_F(PreviewMail, SignsEachDocumentOfASeries)
{
    int asked = 0;
    // The count shows that the signer is asked for once and then serves the whole series.
    askForPdfSigner() = [&](QWidget *) -> PdfSigner {
        ++asked;
        return signsEverySecond();
    };
    window.show(letters({{"Pismo 1", "a@x.pl"}, {"Pismo 2", "b@x.pl"}, {"Pismo 3", "c@x.pl"}}));
    // Yes goes on after the second document, whose signature fails.
    user.answer(Answer::Yes);
    QString onItsWay;
    const QStringList log = sendAll([&](RunDialog &dialog) {
        dialog.findChild<QComboBox *>()->setCurrentText("PDF (podpis elektroniczny)");
        const auto *lines = dialog.findChild<QPlainTextEdit *>();
        // Reads the last log line at the moment a mail arrives, so the value left over belongs to
        // the last one. The line says that Pismo 3 is signed before the server has taken it.
        server.onMail = [&onItsWay, lines] { onItsWay = lines->toPlainText().section('\n', -1); };
    });
    EXPECT_EQ(onItsWay, "Pismo 3 > PODPISANO");
    // The hook outlives the test, while its lambda refers to a local variable.
    askForPdfSigner() = {};
    EXPECT_EQ(log.value(2), "Pismo 2 > NIE UDAŁO SIĘ PODPISAĆ!!!");
    EXPECT_TRUE(user.take().startsWith("? Nie udało się podpisać dokumentu nr 2 - kontynuować?"));
    EXPECT_EQ(recipients(), QStringList({"a@x.pl", "c@x.pl"}));
    EXPECT_TRUE(server.arrived.back().parts()["Pismo 3.pdf"].endsWith("podpis"));
    EXPECT_EQ(asked, 1);
}

/// A file under the name of a signed one is signed: what can't be leaves the earlier one as it was.
TEST_F(PreviewMail, SavesNothingUnsignedInPlaceOfASignedFile)
{
    askForPdfSigner() = [](QWidget *) { return signsEverySecond(); };
    // The folder is there beforehand, so no question about creating it uses up an answer.
    QDir(folder.path()).mkdir("Zapis");
    replaceFile(folder.filePath("Zapis/Pismo 2.pdf"), "podpisany wcześniej");
    window.show(letters({{"Pismo 1", ""}, {"Pismo 2", ""}, {"Pismo 3", ""}, {"Pismo 4", ""}}));
    // One Yes for each refused signature, those of documents 2 and 4.
    user.answer(Answer::Yes);
    user.answer(Answer::Yes);
    saveAll(2);
    askForPdfSigner() = {};
    // Pismo 2 is the earlier file with its old content, and Pismo 4 has none at all.
    EXPECT_EQ(saved(), QStringList({"Pismo 1.pdf", "Pismo 2.pdf", "Pismo 3.pdf"}));
    EXPECT_EQ(readFile(folder.filePath("Zapis/Pismo 2.pdf")), "podpisany wcześniej");
    EXPECT_TRUE(user.take().endsWith("D Nie zapisano dokumentów: 2 z 4. | Pismo 2\nPismo 4"));
}

TEST_F(PreviewMail, TaxNotesAreTheMessageItself)
{
    Printout notes = letters({{"Informacja dla Łoś", "los@x.pl"}, {"Informacja dla Lis", "lis@x.pl"}}, 270);
    notes.recipients = "właścicieli";
    window.show(std::move(notes));
    // Yes sends each owner his own document, so two mails are expected and not one with both.
    user.answer(Answer::Yes); // each his own
    inDialog<RunDialog>([&](RunDialog &dialog) {
        auto *format = dialog.findChild<QComboBox *>();
        // The format is looked up by its text. Without an attachment the page becomes the nameless
        // part of the mail.
        format->setCurrentIndex(format->findText("treść (bez załącznika)"));
        press(Qt::Key_PageDown);
        press(Qt::Key_Escape);
    });
    window.SendBtnClick();
    EXPECT_TRUE(user.take().startsWith("? Wybierz TAK jeśli chcesz seryjnie rozesłać informacje o podatkach do "
                                       "wszystkich właścicieli."));
    ASSERT_EQ(recipients(), QStringList({"los@x.pl", "lis@x.pl"}));
    const QByteArray page = server.arrived[0].parts()[""];
    EXPECT_EQ(server.arrived[0].header("Subject"), "Informacja dla Łoś");
    // The page is in Windows-1250, where \xa3 is Ł, \x9c is ś and \xb3 is ł. The last literal is
    // split because the "a" that follows would be read as part of the hex number.
    EXPECT_TRUE(page.contains("Informacja dla \xa3o\x9c")
                && page.contains("E-mail wys\xb3"
                                 "any z programu"));
    EXPECT_FALSE(page.contains("logo.png"));
}

/// Names come from contractors: none leads out of the folder, and none takes another one's place.
TEST_F(PreviewMail, SavesEachDocumentForItself)
{
    // The contractor's code names the folder, and the one in a page's comment goes before it, with
    // &amp; decoded. Slashes become hyphens, ".." is replaced by "bez nazwy", and a document
    // without a contractor lies directly in "Zapis". The second of two equal names gets "(2)".
    window.show(letters({{"Nota 1/2026", "", "LIS"},
                         {"Nota 1/2026", "", "LIS"},
                         {"../../Nota", "", ".."},
                         {"Nota 2", "", "A/B"},
                         {"Nota 4", "", "LIS", "<!-- KOD KONTRAHENTA: JEŻ&amp;S -->"},
                         {"Nota 3", ""}}));
    // Yes to creating the folder, which doesn't exist yet.
    user.answer(Answer::Yes);
    saveAll(1);
    EXPECT_EQ(saved(),
              QStringList({"A-B/Nota 2.pdf", "JEŻ&S/Nota 4.pdf", "LIS/Nota 1-2026 (2).pdf", "LIS/Nota 1-2026.pdf",
                           "Nota 3.pdf", "bez nazwy/-..-Nota.pdf"}));
    EXPECT_EQ(user.take(),
              "? Folder " + folder.filePath("Zapis") + " nie istnieje. Utworzyć go?\nI Zapisywanie zakończone.");
    QDir(folder.filePath("Zapis/LIS")).removeRecursively();
    // A plain file now has the name of the folder, so both documents for LIS fail while the other
    // four are saved.
    QFile file(folder.filePath("Zapis/LIS"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly)); // no folder can be there now
    saveAll(0);
    // The filter leaves out the PDF files of the first round and the file that blocks the folder.
    EXPECT_EQ(saved().filter(".htm").size(), 4);
    EXPECT_TRUE(user.take().startsWith("D Nie zapisano dokumentów: 2 z 6. | Nota 1/2026 ("));
}

} // namespace
