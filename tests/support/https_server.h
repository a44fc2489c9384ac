#pragma once

#include <QSslConfiguration>
#include <QSslKey>
#include <QSslServer>
#include <QSslSocket>
#include <optional>

/// A web server of this test: answers every request with `answer`, or as its class says. Only who `trusts` it believes
/// that it is "localhost".
class HttpsServer : public QSslServer {
public:
    HttpsServer()
    {
        QSslConfiguration own;
        own.setLocalCertificate(certificate());
        own.setPrivateKey(privateKey());
        setSslConfiguration(own);
        listen(QHostAddress::LocalHost);
        connect(this, &QTcpServer::pendingConnectionAvailable, this, [this] {
            QTcpSocket *caller = nextPendingConnection();
            connect(caller, &QTcpSocket::readyRead, this, [this, caller] {
                const QByteArray request = caller->property("request").toByteArray() + caller->readAll();
                caller->setProperty("request", request);
                if (!isWhole(request))
                    return;
                requests += request;
                if (silent)
                    return;
                if (const auto body = answerTo(request))
                    caller->write("HTTP/1.0 " + status + "\r\n\r\n" + *body);
                caller->disconnectFromHost();
            });
        });
    }
    static QSslCertificate certificate()
    {
        return QSslCertificate(R"(-----BEGIN CERTIFICATE-----
MIIBYTCCAQegAwIBAgIBATAKBggqhkjOPQQDAjAUMRIwEAYDVQQDDAlsb2NhbGhv
c3QwIBcNMjAwMTAxMDAwMDAwWhgPMjEyMDAxMDEwMDAwMDBaMBQxEjAQBgNVBAMM
CWxvY2FsaG9zdDBZMBMGByqGSM49AgEGCCqGSM49AwEHA0IABJ05M4ptaQL2sYFR
fbu6kfIzzVsTR/NMfIj11DKehFbFC/KZ7xQP4rVv38P+u3Tt7DjrtjVPaoqs5cWy
lY0NkuijSDBGMBQGA1UdEQQNMAuCCWxvY2FsaG9zdDAPBgNVHRMBAf8EBTADAQH/
MB0GA1UdDgQWBBRrUcf6ARXOOC/2ohKDvE7+027G9DAKBggqhkjOPQQDAgNIADBF
AiEAwGOlIfIpCnZE9xU0BvjS5qcxktgssV3Jn1HVhEMJLSQCIGrchJukb+SFn7js
v30eCGwJTotQEGd77wzv28+hgCf+
-----END CERTIFICATE-----)");
    }
    static QSslKey privateKey() { return QSslKey(key, QSsl::Ec); }
    QString host() const { return "localhost:" + QString::number(serverPort()); }

    QByteArray answer;
    QByteArray status = "200 OK"; ///< and headers
    QByteArray requests;
    bool silent = false; ///< hears everybody out and lets him wait

    /// While it lives, this program believes the server.
    class Trusted {
    public:
        Trusted()
        {
            QSslConfiguration trusting = m_before;
            trusting.addCaCertificate(certificate());
            QSslConfiguration::setDefaultConfiguration(trusting);
        }
        ~Trusted() { QSslConfiguration::setDefaultConfiguration(m_before); }
        Trusted(const Trusted &) = delete;

    private:
        QSslConfiguration m_before = QSslConfiguration::defaultConfiguration();
    };

protected:
    /// Nothing: hangs up without a word.
    virtual std::optional<QByteArray> answerTo(const QByteArray &) { return answer; }

private:
    static bool isWhole(const QByteArray &request)
    {
        const auto head = request.indexOf("\r\n\r\n");
        const auto length = request.toLower().indexOf("content-length:");
        const int body = length < 0 ? 0 : request.mid(length + 15, 12).split('\r').first().trimmed().toInt();
        return head >= 0 && request.size() >= head + 4 + body;
    }
    // It guards nothing: it was made for this file.
    static constexpr const char *key = R"(-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgsFWycDmtaLcvo+Ri
FsFnA3x0D+pHsFCQsMhwMaeBxN2hRANCAASdOTOKbWkC9rGBUX27upHyM81bE0fz
THyI9dQynoRWxQvyme8UD+K1b9/D/rt07ew467Y1T2qKrOXFspWNDZLo
-----END PRIVATE KEY-----)";
};
