#pragma once

#include "support/https_server.h"
#include <QFile>
#include <QMap>
#include <QRegularExpression>
#include <QTcpServer>
#include <QTemporaryDir>
#include <functional>
#include <gtest/gtest.h>

/// What arrived: whom it came from, whom it was for, and its bytes.
struct ArrivedMail {
    QString from;
    QStringList to;
    QByteArray data;
    bool encrypted = false;

    /// A header's text with its coded words read; its lines are one.
    QString header(const QByteArray &name) const
    {
        QByteArray value;
        bool inside = false;
        for (const QByteArray &line : data.left(data.indexOf("\r\n\r\n")).split('\n')) {
            if (!line.startsWith(' '))
                inside = line.startsWith(name + ": ");
            if (inside)
                value += line.startsWith(' ') ? line.trimmed().prepend(' ') : line.mid(name.size() + 2).trimmed();
        }
        QString text;
        static const QRegularExpression word(R"(=\?UTF-8\?B\?([^?]*)\?=( (?==\?))?)");
        qsizetype at = 0;
        const QString coded = QString::fromLatin1(value);
        QByteArray pieces;
        for (const auto &match : word.globalMatch(coded)) {
            pieces += coded.mid(at, match.capturedStart() - at).toLatin1()
                + QByteArray::fromBase64(match.captured(1).toLatin1());
            at = match.capturedEnd();
        }
        return QString::fromUtf8(pieces + coded.mid(at).toLatin1());
    }
    /// The texts and files in it, by file name; the body's is "".
    QMap<QString, QByteArray> parts() const
    {
        QMap<QString, QByteArray> parts;
        const bool many = data.contains("multipart/mixed");
        for (const QByteArray &part : many ? split(data, "\r\n--=_lidvar") : QByteArrayList{data}) {
            const auto head = part.indexOf("\r\n\r\n");
            static const QRegularExpression name(R"(filename\*=UTF-8''([^;\r]*))");
            const QString file = name.match(QString::fromLatin1(part.left(head))).captured(1);
            if (part.contains("base64"))
                parts[QString::fromUtf8(QByteArray::fromPercentEncoding(file.toLatin1()))] =
                    QByteArray::fromBase64(part.mid(head + 4));
        }
        return parts;
    }

private:
    static QByteArrayList split(QByteArray text, const QByteArray &by)
    {
        QByteArrayList pieces;
        for (auto at = text.indexOf(by); at >= 0; at = text.indexOf(by)) {
            pieces << text.left(at);
            text.remove(0, at + by.size());
        }
        return pieces << text;
    }
};

/// A mail server of this test: keeps what it gets. It is "localhost", and who `trusts` it believes that.
class TestMailServer : public QTcpServer {
public:
    TestMailServer() { listen(QHostAddress::LocalHost); }

    QList<ArrivedMail> arrived;
    QStringList logons; ///< "name password"
    QString password = "tajne";
    QString refused; ///< it takes nothing for this address
    bool offersTls = true;
    int answersUntil = 1000; ///< after so many messages it hears the next one out and says nothing more
    bool hangsUp = false; ///< in place of that silence
    std::function<void()> onMail; ///< when one has arrived
    std::function<void()> onSilence; ///< when it has heard one out and doesn't answer

    /// While it lives, programs that this one starts and itself believe the server.
    class Trusted {
    public:
        Trusted()
        {
            QFile file(m_folder.filePath("ca.pem"));
            EXPECT_TRUE(file.open(QIODevice::WriteOnly));
            file.write(HttpsServer::certificate().toPem());
            qputenv("SSL_CERT_FILE", file.fileName().toUtf8());
        }
        ~Trusted() { qunsetenv("SSL_CERT_FILE"); }
        Trusted(const Trusted &) = delete;

    private:
        QTemporaryDir m_folder;
    };

protected:
    void incomingConnection(qintptr descriptor) override
    {
        auto *caller = new QSslSocket(this);
        caller->setSocketDescriptor(descriptor);
        caller->setLocalCertificate(HttpsServer::certificate());
        caller->setPrivateKey(HttpsServer::privateKey());
        auto talk = std::make_shared<Talk>();
        connect(caller, &QSslSocket::readyRead, this, [this, caller, talk] {
            talk->heard += caller->readAll();
            hear(*caller, *talk);
        });
        connect(caller, &QSslSocket::disconnected, caller, &QObject::deleteLater);
        caller->write("220 poczta\r\n");
    }

private:
    struct Talk {
        QByteArray heard;
        ArrivedMail mail;
        bool data = false;
        bool logon = false; ///< the next line tells name and password
    };

    void hear(QSslSocket &caller, Talk &talk)
    {
        for (;;) {
            const QByteArray end = talk.data ? "\r\n.\r\n" : "\r\n";
            // After a message everybody waits: it isn't searched, which would take long for a large one.
            const auto length = !talk.data ? talk.heard.indexOf(end)
                : talk.heard.endsWith(end) ? talk.heard.size() - end.size()
                                           : -1;
            if (length < 0)
                return;
            const QByteArray said = talk.heard.left(length);
            talk.heard.remove(0, length + end.size());
            if (!talk.data)
                answer(caller, talk, said);
            else if (arrived.size() < answersUntil) {
                talk.data = false;
                talk.mail.data = said + "\r\n";
                arrived << std::exchange(talk.mail, {});
                caller.write("250 mam\r\n");
                if (onMail)
                    onMail();
            } else {
                if (hangsUp)
                    caller.abort();
                else if (onSilence)
                    onSilence();
                return;
            }
        }
    }

    void answer(QSslSocket &caller, Talk &talk, const QByteArray &said)
    {
        if (std::exchange(talk.logon, false)) {
            const QByteArrayList told = QByteArray::fromBase64(said).split('\0');
            logons << QString::fromUtf8(told.value(1) + ' ' + told.value(2));
            caller.write(told.value(2) == password.toUtf8() ? "235 ok\r\n" : "535 nie\r\n");
            return;
        }
        const QByteArray verb = said.left(4).toUpper();
        const QString address = QString::fromLatin1(said).section(u'<', 1).section(u'>', 0, 0);
        if (verb == "EHLO")
            caller.write(QByteArray("250-poczta\r\n") + (offersTls && !caller.isEncrypted() ? "250-STARTTLS\r\n" : "")
                         + "250 AUTH PLAIN\r\n");
        else if (verb == "STAR") {
            caller.write("220 ok\r\n");
            caller.startServerEncryption();
        } else if (verb == "AUTH") {
            talk.logon = true;
            caller.write("334 \r\n");
        } else if (verb == "MAIL") {
            talk.mail = {.from = address, .encrypted = caller.isEncrypted()};
            caller.write("250 ok\r\n");
        } else if (verb == "RCPT") {
            talk.mail.to << address;
            caller.write(address == refused ? "550 nie ma takiej skrzynki\r\n" : "250 ok\r\n");
        } else if (verb == "DATA") {
            talk.data = true;
            caller.write("354 slucham\r\n");
        } else
            caller.write("250 ok\r\n");
    }
};
