#pragma once

#include "base/errors.h"
#include <QByteArray>
#include <QNetworkReply>

class QNetworkAccessManager;
class QNetworkProxy;

// Questions to servers, only by HTTPS: whoever can't prove to be that host gets nothing, and no redirection to an open
// connection is followed. They go through the proxy of the installation, if there is one. No answer is longer than 8
// MB.

/// Why no answer came.
struct NetworkError : Error {
    NetworkError(QNetworkReply::NetworkError kind, QString text) : Error(std::move(text)), cause(kind) { }
    QNetworkReply::NetworkError cause;
    QByteArray body = {}; ///< what the server said with its refusal
};

QNetworkProxy serviceProxy(); ///< as the installation's settings have it

constexpr int usualPatience = 15'000; ///< milliseconds

/// A GET, or a POST of `body`. The caller deletes the reply.
QNetworkReply *beginHttps(QNetworkAccessManager &network, QNetworkRequest request, const QByteArray &body = {},
                          int patience = usualPatience);
QByteArray answerOf(QNetworkReply &reply); ///< of a finished one; throws `NetworkError`

/// Asks and waits for the answer. Windows are painted meanwhile, and the user may break it in the progress dialog that
/// the caller shows.
QByteArray askByHttps(const QNetworkRequest &request, const QByteArray &body = {}, int patience = usualPatience);
