#include "network/https.h"

#include "core/administratorsini.h"
#include "core/progress.h"
#include "core/secrets.h"
#include <QEventLoop>
#include <QNetworkAccessManager>
#include <QNetworkProxy>
#include <QTimer>

namespace {

constexpr qint64 largestAnswer = 8 << 20; // bytes
constexpr const char *tooLong = "tooLong"; // a property of the answer

} // namespace

QNetworkProxy serviceProxy()
{
    const IniFile &settings = proxyIni().read();
    if (!settings.readBool(u"HProxy", u"Use"))
        return QNetworkProxy::NoProxy;
    const QString host = settings.readString(u"HProxy", u"Host");
    const int port = settings.readInteger(u"HProxy", u"Port", 8080);
    return {QNetworkProxy::HttpProxy, host, quint16(port), settings.readString(u"HProxy", u"Account"),
            readSecret("proxy", host + ':' + QString::number(port))};
}

QNetworkReply *beginHttps(QNetworkAccessManager &network, QNetworkRequest request, const QByteArray &body, int patience)
{
    if (request.url().scheme() != "https")
        throw Error("Adres " + request.url().toString() + " nie zapewnia bezpiecznego połączenia (https).");
    network.setProxy(serviceProxy());
    request.setTransferTimeout(patience);
    QNetworkReply *reply = body.isEmpty() ? network.get(request) : network.post(request, body);
    QObject::connect(reply, &QNetworkReply::readyRead, reply, [reply] {
        if (reply->bytesAvailable() > largestAnswer) {
            reply->setProperty(tooLong, true);
            reply->abort();
        }
    });
    return reply;
}

QByteArray answerOf(QNetworkReply &reply)
{
    if (reply.property(tooLong).toBool())
        throw NetworkError(reply.error(), "Odpowiedź serwera jest zbyt długa.");
    if (reply.error() == QNetworkReply::NoError)
        return reply.readAll();
    NetworkError error(reply.error(), reply.errorString());
    if (reply.isReadable()) // not after a break
        error.body = reply.readAll();
    throw error;
}

QByteArray askByHttps(const QNetworkRequest &request, const QByteArray &body, int patience)
{
    QNetworkAccessManager network;
    const std::unique_ptr<QNetworkReply> reply(beginHttps(network, request, body, patience));
    QEventLoop wait;
    QObject::connect(reply.get(), &QNetworkReply::finished, &wait, &QEventLoop::quit);
    QTimer listening;
    QObject::connect(&listening, &QTimer::timeout, reply.get(), [&] {
        progressBreathe();
        if (ProgressBreakRequested())
            reply->abort();
    });
    listening.start(100);
    wait.exec(QEventLoop::ExcludeUserInputEvents);
    return answerOf(*reply);
}
