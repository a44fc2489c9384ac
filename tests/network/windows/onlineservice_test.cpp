/*
 * Checks how the program talks to the outside: downloads over HTTPS, web pages opened from a
 * setting, SOAP messages, the line that announces a release, and the window with its notes.
 * Downloads go to a local server whose certificate is accepted only while a Trusted object lives,
 * so the same address is tried before and within that scope. The other tests need no server and
 * feed text straight to the parsers or the window.
 */
#include "base/errors.h"
#include "base/files.h"
#include "core/administratorsini.h"
#include "core/settings.h"
#include "network/windows/newversion.h"
#include "network/windows/onlineservice.h"
#include "network/windows/releasenotes.h"
#include "support/https_server.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "support/windows.h"
#include <QTemporaryDir>
#include <QTest>
#include <QTextBrowser>
#include <gmock/gmock.h>

/// What a download ends with: the file, or "!" and the fault.
static QString fetched(const QString &address)
{
    // The callback comes from the event loop, which qWaitFor keeps turning. A filled result is the
    // sign that it came, so an empty file would look like a timeout; the body is cut to 100 bytes
    // to keep failures readable.
    QString result;
    download(address, [&](const QByteArray &file, const QString &fault) {
        result = fault.isEmpty() ? QString::fromUtf8(file.left(100)) : '!' + fault;
    });
    EXPECT_TRUE(QTest::qWaitFor([&] { return !result.isEmpty(); }, 60'000)); // a busy computer takes its time
    return result;
}

/// Accounts of tax offices come this way.
TEST(OnlineService, FetchesOnlyFromWhoProvesToBeThatHost)
{
    const OpenDatabase books;
    ScriptedMessages user;
    HttpsServer server;
    server.answer = "lista";
    const QString address = "https://" + server.host() + "/banki.csv";
    EXPECT_TRUE(fetched(address).startsWith('!'));
    EXPECT_THROW(DownloadFile(address), AbortError);
    EXPECT_EQ(server.requests, "") << "nothing is even asked of him";
    {
        // From here to the closing brace the server's certificate counts as good.
        const HttpsServer::Trusted trusted;
        EXPECT_EQ(fetched(address), "lista");
        EXPECT_EQ(DownloadFile(address), "lista");
        // 9 << 20 is 9,437,184 bytes, more than the download accepts, so the fault replaces the
        // file.
        server.answer = QByteArray(9 << 20, 'x');
        EXPECT_EQ(fetched(address), "!Odpowiedź serwera jest zbyt długa.");
    }
    // Drops the messages so far, so that the next check sees just the one about plain http.
    user.take();
    EXPECT_THROW(DownloadFile("http://" + server.host()), AbortError);
    EXPECT_THAT(user.take().toStdString(), testing::HasSubstr("nie zapewnia bezpiecznego połączenia"));
}

TEST(OnlineService, OpensOnlyPagesOfTheWeb)
{
    const OpenDatabase books;
    for (const char *page : {"file:///usr/bin/true", "/usr/bin/true", "smb://obcy/x", "mailto:a@b"}) {
        // openWebPage is given the name of the setting, not the address, so each address has to go
        // through the administrators' file.
        administratorsIni().write(u"Serwis", u"Strona", page);
        EXPECT_THROW(openWebPage("Strona"), Error) << page;
    }
}

TEST(OnlineService, MessagesAreWrittenAndRead)
{
    // The request is read back by the parser of answers: the angle brackets and the ampersand must
    // be escaped on the way out and restored on the way in.
    const QByteArray request = soapRequest("SendRecomendation", {{"Tresc", "<Żółw> & co"}});
    EXPECT_EQ(soapAnswer(request)["Tresc"], "<Żółw> & co");
    EXPECT_TRUE(request.contains("urn:OnlineServiceIntf-IOnlineService"));
    EXPECT_THROW(soapAnswer("<a><faultstring>Nie</faultstring></a>"), Error);
    EXPECT_THROW(soapAnswer("<html><p>"), Error);
}

TEST(OnlineService, ANewerProgramIsRecognised)
{
    // Versions are compared first, part by part as numbers: 12 is above 9 although it sorts lower
    // as text, and its older date does not matter. Between equal versions the build time decides,
    // to the second, and the same second is not newer. A line that cannot be read is never newer.
    const QDateTime built(QDate(2024, 5, 10), QTime(8, 0));
    const struct {
        const char *line;
        bool newer;
    } cases[]{
        {"3.08.12 z dnia 01-01-2020 godz.08:00:00 (data", true},
        {"3.08.9 z dnia 10-05-2024 godz.08:00:01 (data", true},
        {"3.08.9 z dnia 10-05-2024 godz.08:00:00 (data", false},
        {"3.08.8 z dnia 01-01-2030 godz.08:00:00 (data", false},
        {"<html>", false},
        {"", false},
    };
    for (const auto &[line, newer] : cases)
        EXPECT_EQ(ProgramRelease::fromLine(line).isNewerThan("3.08.9", built), newer) << line;
    EXPECT_EQ(ProgramRelease::fromLine(cases[0].line).text, "3.08.12 z dnia 01-01-2020 godz.08:00:00");
    EXPECT_EQ(ProgramRelease::newestOf("3.08.9 z dnia 01.01.2020\r\n3.08.12 z dnia 02.01.2020 (data\r\n").version,
              "3.08.12");
}

/// A page from outside shows its text, and nothing of this computer.
TEST(OnlineService, TellsWhatIsNewInTheNewestProgram)
{
    const QTemporaryDir folder;
    // The page links a style sheet on this disk. Had it been loaded, its colour would turn up in
    // the HTML of the browser.
    const QString secret = folder.filePath("secret.css");
    replaceFile(secret, "p { color: #123456 }");
    ReleaseNotes notes("3.08.9", "3.08.12 z dnia 01-01-2020", true,
                       ("<html><head><link rel='stylesheet' type='text/css' href='file://" + secret
                        + "'></head><body><p>Nowe wydruki</p></body></html>")
                           .toUtf8());
    showAndActivate(notes);
    picture(notes, "release");
    const auto *page = notes.findChild<QTextBrowser *>();
    EXPECT_EQ(page->toPlainText().trimmed(), "Nowe wydruki");
    EXPECT_FALSE(page->toHtml().contains("#123456"));
}
