#include "core/administratorsini.h"
#include "core/secrets.h"
#include "core/session.h"
#include "core/settings.h"
#include "mail/sending.h"
#include "mail/sentmail.h"
#include "support/mail_server.h"
#include "support/own_settings.h"
#include <QCoreApplication>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

QString addressesIn(const QString &typed)
{
    QStringList read;
    for (const MailAddress &one : mailAddresses(typed))
        read << one.address + (one.name.isEmpty() ? QString() : " (" + one.name + ')');
    return read.join('|');
}

TEST(MailAddresses, AreReadAsUsersTypeThem)
{
    for (const auto &[typed, read] : std::initializer_list<std::pair<const char *, const char *>>{
             {"a@x.pl, b@x.pl;nikt", "a@x.pl|b@x.pl"},
             {"Jan Łoś <jan.los@x.pl>; \"Lis\" <b@x.pl>", "jan.los@x.pl (Jan Łoś)|b@x.pl (Lis)"},
             {"biuro@żółw.pl", "biuro@xn--w-uga1v8h.pl"},
             {"@", ""},
             {"", ""}})
        EXPECT_EQ(addressesIn(typed), read) << typed;
    for (const char *wrong :
         {"a@x.pl>\r\nRCPT TO:<b@x.pl", "a b@x.pl", "a@x.pl\nBcc: b@x.pl", "łoś@x.pl", "a@", "-f@x y"})
        EXPECT_THROW(mailAddresses(wrong), Error) << wrong;
    EXPECT_THROW(recipientsOf("nikt"), Error);
}

/// Names and subjects come from what contractors are called, and must stay where they are.
TEST(MailMessage, NothingReachesBeyondItsHeader)
{
    const QString evil = "Łąka\r\nBcc: obcy@x.pl\r\n\r\n--=_lidvar";
    MailMessage message{.from = {"ja@x.pl", evil},
                        .to = {{"ty@x.pl", "A\" <b@x.pl>, \""}},
                        .subject = evil + QString(300, u'ż'),
                        .body = textPart("Zażółć\n.\n--=_lidvar--\n")};
    message.attachments = {{"application/pdf", "%PDF", "Wezwanie \"5/2026\"\r\nBcc: x@x.pl; ł.pdf"}};
    const QByteArray bytes = mailBytes(message, QDateTime(QDate(2026, 12, 27), QTime(8, 5)));
    for (const QByteArray &line : bytes.split('\n')) {
        EXPECT_FALSE(line.startsWith("Bcc")) << line.constData();
        EXPECT_TRUE(line.size() < 990 && std::ranges::all_of(line, [](char c) { return uchar(c) < 128; }));
    }
    EXPECT_EQ(bytes.count("--=_lidvar"), 3);
    const ArrivedMail mail{.data = bytes};
    EXPECT_EQ(mail.header("Subject"), evil.simplified() + QString(300, u'ż'));
    EXPECT_TRUE(mail.header("From").endsWith(" <ja@x.pl>"));
    EXPECT_EQ(mail.header("Date").left(26), "27 Dec 2026 08:05:00 +0100");
    EXPECT_EQ(QString::fromUtf8(mail.parts()[""]), "Zażółć\r\n.\r\n--=_lidvar--\r\n");
    EXPECT_EQ(mail.parts()["Wezwanie \"5/2026\"\r\nBcc: x@x.pl; ł.pdf"], "%PDF");
}

struct Sending : testing::Test {
    OwnSettings settings;
    TestMailServer server;
    TestMailServer::Trusted trusted;
    MailServer account{
        .host = "localhost", .port = server.serverPort(), .logon = true, .user = "jan", .password = "tajne"};
    MailMessage message{.from = {"ja@x.pl"}, .to = {{"ty@x.pl"}}, .subject = "Próba", .body = textPart("Tekst")};

    Sending() { account.sender = message.from; }
    static bool live(MailConnection::State, qint64, qint64)
    {
        QCoreApplication::processEvents();
        return true;
    }
    /// "" when it was sent.
    QString sendingFails()
    {
        try {
            MailConnection(account).send(message, live);
        } catch (const MailError &error) {
            return error.message + (error.uncertain ? " ?" : "") + (error.ofServer ? " !" : "");
        }
        return {};
    }
};

TEST_F(Sending, ManyMessagesTakeOneEncryptedConnection)
{
    message.copies = {{"kopia@x.pl"}};
    message.attachments = {{"application/pdf", QByteArray(100'000, 'x'), "Księga.pdf"}};
    MailConnection connection(account);
    connection.send(message, live);
    connection.send(message, live);
    ASSERT_EQ(server.arrived.size(), 2);
    EXPECT_EQ(server.logons, QStringList("jan tajne"));
    const ArrivedMail &mail = server.arrived[1];
    EXPECT_TRUE(mail.encrypted);
    EXPECT_EQ(mail.from + ' ' + mail.to.join(' '), "ja@x.pl ty@x.pl kopia@x.pl");
    EXPECT_EQ(mail.header("Subject"), "Próba");
    EXPECT_EQ(mail.parts()["Księga.pdf"].size(), 100'000);
}

/// Nothing is said to a server that can't prove to be the one that is meant, nor over an open connection.
TEST_F(Sending, RefusesServersThatAreSomebodyElse)
{
    account.host = "127.0.0.1"; // its certificate is for "localhost"
    EXPECT_EQ(sendingFails(), "certyfikat serwera 127.0.0.1 nie jest ważny lub należy do kogoś innego !");
    account.host = "localhost";
    qunsetenv("SSL_CERT_FILE");
    EXPECT_EQ(sendingFails(), "certyfikat serwera localhost nie jest ważny lub należy do kogoś innego !");
    server.offersTls = false;
    EXPECT_EQ(sendingFails(), "serwer localhost nie zapewnia szyfrowanego połączenia !");
    EXPECT_TRUE(server.logons.isEmpty() && server.arrived.isEmpty());
    account.encrypted = false;
    EXPECT_THROW(MailConnection{account}, Error); // it would tell the password to everybody
    account.logon = false;
    EXPECT_EQ(sendingFails(), "");
}

TEST_F(Sending, TellsWhatTheServerSays)
{
    server.refused = "ty@x.pl";
    EXPECT_EQ(sendingFails(), "serwer nie przyjął adresu ty@x.pl: 550 nie ma takiej skrzynki");
    server.refused.clear();
    server.password = "inne";
    EXPECT_EQ(sendingFails(), "serwer nie przyjął nazwy konta lub hasła !");
    server.close();
    EXPECT_EQ(sendingFails(), QString("serwer localhost nie przyjmuje połączeń na porcie %1 !").arg(account.port));
}

/// Who stops before all was said sends nothing; afterwards nobody knows.
TEST_F(Sending, StopsAndKnowsWhetherItWasInTime)
{
    message.attachments = {{"application/pdf", QByteArray(8'000'000, 'x'), "a.pdf"}};
    MailConnection connection(account);
    EXPECT_THROW(connection.send(message, [](auto, qint64 sent, qint64) { return live({}, 0, 0) && sent == 0; }),
                 AbortError);
    message.attachments.clear();
    server.answersUntil = 0;
    int waits = 0;
    try {
        MailConnection(account).send(
            message, [&](auto, qint64 sent, qint64 size) { return live({}, 0, 0) && (sent < size || ++waits < 3); });
        ADD_FAILURE();
    } catch (const MailError &error) {
        EXPECT_TRUE(error.uncertain);
    }
    EXPECT_TRUE(server.arrived.isEmpty());
}

TEST(MailSettings, NameTheUsersServerOrThatOfTheInstallation)
{
    const OwnSettings own;
    const QTemporaryDir folder;
    session().databaseFolder = folder.path();
    userIni(1).open(folder.filePath("user1.ini"));
    userIni(2).open(folder.filePath("user1_2.ini"));
    programIni().open(folder.filePath("program.ini"));
    for (const auto &[key, value] :
         {std::pair(u"Host", "poczta.pl"), {u"Port", "x"}, {u"User", "jan"}, {u"Email", "@"}})
        IniWriteString(u"SMTP", key, 1, value);
    IniWriteBool(u"SMTP", u"Auth", 1, true);
    writeSecret(mailSecret(), "tajne", "poczta.pl:x");
    MailServer server = chosenMailServer();
    EXPECT_EQ(server.host + ' ' + server.user + ' ' + server.password, "poczta.pl jan tajne");
    EXPECT_EQ(server.port, 25);
    EXPECT_TRUE(server.encrypted);
    EXPECT_THROW(MailConnection{server}, Error); // nobody would be its sender
    IniWriteString(u"SMTP", u"Host", 1, "zly.pl"); // by whoever writes the shared settings
    EXPECT_EQ(chosenMailServer().password, "");

    ProgIniWriteString(u"SMTP", u"RelayHost", "zly.pl"); // everybody writes there
    EXPECT_FALSE(hasRelay());
    administratorsIni().write(u"SMTP", u"RelayHost", "biuro.pl");
    administratorsIni().write(u"SMTP", u"RelayEmail", "biuro@biuro.pl");
    server = chosenMailServer();
    EXPECT_TRUE(server.relay);
    EXPECT_EQ(server.host + ' ' + server.sender.address, "biuro.pl biuro@biuro.pl");

    const QString key = SentMail::key("Wezwanie", "A@x.pl");
    EXPECT_EQ(key, SentMail::key("Wezwanie", "a@x.pl "));
    SentMail::remember(key, SentMail::State::Uncertain);
    EXPECT_EQ(SentMail::stateOf(key), SentMail::State::Uncertain);
    SentMail::remember(key, SentMail::State::Sent);
    IniWriteString(u"Wysłane", u"stary", 2, "20200101");
    SentMail::forgetOld();
    EXPECT_EQ(SentMail::stateOf(key), SentMail::State::Sent);
    EXPECT_EQ(SentMail::stateOf("stary"), SentMail::State::NotSent);
    programIni().close();
    userIni(2).close();
    userIni(1).close();
    session().clear();
}

} // namespace
