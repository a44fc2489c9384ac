/*
 * Stores, fetches and removes files in one folder of an HTTPS server, and makes each transfer look
 * synchronous to its caller. The constructor settles the folder's address, request() prepares each
 * call, and finish() runs a local event loop until the reply ends. While it waits, m_running holds
 * the reply that abort() can stop. Failures leave as exceptions, except for status 404, which the
 * calling method judges.
 */
#include "network/windows/servicefolder.h"

#include "base/errors.h"
#include "base/files.h"
#include "core/secrets.h"
#include "core/settings.h"
#include "network/https.h"
#include <QEventLoop>
#include <QNetworkProxy>
#include <QNetworkReply>
#include <QUrl>
#include <memory>

ServiceFolder::ServiceFolder(const QString &folder)
{
    const QString address = computerIni().read().readString(u"Serwis", u"Wymiana");
    if (address.isEmpty())
        throw Error("Adres serwera do wymiany danych z serwisem nie jest ustawiony.\r\n\r\nPodaj go w menu "
                    "Ustawienia - Środowisko - Internet.");
    if (QUrl(address).scheme() != "https")
        throw Error("Adres " + address + " nie zapewnia bezpiecznego połączenia (https).");
    m_folder = address + (address.endsWith(u'/') ? "" : "/") + folder + '/';
    m_network.setProxy(serviceProxy());
}

QString ServiceFolder::server(const QString &address)
{
    const QUrl url(address);
    return url.host() + ':' + QString::number(url.port(443));
}

QNetworkRequest ServiceFolder::request(const QString &name) const
{
    QNetworkRequest request(QUrl(m_folder + name));
    // A redirect is followed only to the same scheme, host and port.
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::SameOriginRedirectPolicy);
    const QString account = computerIni().read().readString(u"Serwis", u"WymianaKonto");
    // The password is looked up by host and port, so after a change of server the one kept for the
    // old server isn't sent to the new. Without an account the request goes out with no
    // Authorization header.
    if (!account.isEmpty())
        request.setRawHeader("Authorization",
                             "Basic " + (account + ':' + readSecret("service", server(m_folder))).toUtf8().toBase64());
    constexpr int patienceMs = 60'000; // without a byte
    request.setTransferTimeout(patienceMs);
    return request;
}

int ServiceFolder::finish(QNetworkReply *reply, const std::function<void()> &received)
{
    // Takes over the reply and deletes it on each way out, exceptions included. Callers must not
    // touch it after finish().
    const std::unique_ptr<QNetworkReply> owned(reply);
    const auto progress = [this](qint64 done, qint64 all) { onProgress(done, all); };
    QObject::connect(reply, &QNetworkReply::uploadProgress, reply, progress);
    QObject::connect(reply, &QNetworkReply::downloadProgress, reply, progress);
    std::exception_ptr failure; // not through the event loop
    const auto take = [&] {
        try {
            // After a first failure nothing more is handed over, and the first exception is the
            // one kept.
            if (received && !failure)
                received();
        } catch (...) {
            failure = std::current_exception();
            reply->abort();
        }
    };
    QObject::connect(reply, &QNetworkReply::readyRead, reply, take);
    QEventLoop wait;
    QObject::connect(reply, &QNetworkReply::finished, &wait, &QEventLoop::quit);
    m_running = reply;
    m_aborted = false;
    // A reply that has already finished won't emit the signal again, so waiting for it would never
    // end.
    if (!reply->isFinished())
        wait.exec();
    m_running = nullptr;
    if (m_aborted)
        throw AbortError();
    // Rethrown before the reply's own error is looked at, because the abort() in take would show
    // there as a mere cancellation and hide the cause.
    if (failure)
        std::rethrow_exception(failure);
    const int status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    constexpr int notThere = 404;
    // Qt reports a 404 as an error too; it is let through as a status. With no answer at all the
    // status is 0 and the error is thrown.
    if (reply->error() != QNetworkReply::NoError && status != notThere)
        throw Error(reply->errorString());
    return status;
}

void ServiceFolder::store(const QString &name, const QString &file)
{
    QFile contents(file);
    openOwnFile(contents, QIODevice::ReadOnly);
    // The file is read while it is being sent, so it has to stay open until finish() returns. The
    // division accepts 200 to 299, for example 201 / 100 == 2.
    if (finish(m_network.put(request(name), &contents)) / 100 != 2)
        throw Error("Serwer nie przyjął pliku " + name);
}

bool ServiceFolder::fetch(const QString &name, const QString &file)
{
    NewFile contents(file, FileAccess::OnlyOwner);
    QNetworkReply *reply = m_network.get(request(name));
    const int status = finish(reply, [&] {
        // The body of another answer, such as the page that comes with a 404, must not get into
        // the file.
        if (reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt() / 100 == 2)
            contents.put(reply->readAll());
    });
    if (status / 100 != 2)
        return false;
    // Reached only after a successful answer; a false return or an exception leaves before this
    // step.
    contents.takePlace();
    return true;
}

void ServiceFolder::remove(const QString &name)
{
    // The status is ignored, so removing a file that isn't there (404) counts as done.
    finish(m_network.deleteResource(request(name)));
}

void ServiceFolder::abort()
{
    m_aborted = true;
    if (m_running)
        m_running->abort();
}
