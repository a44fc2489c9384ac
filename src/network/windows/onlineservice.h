#pragma once

#include <QHash>
#include <QList>
#include <QString>
#include <functional>

// The online service. Its hosts are chosen by administrators, section "Serwis" of administrator.ini: "Host", "Host2"
// for when that one doesn't answer, "Strona", "Forum" and "Email" for the users. They are empty at first; then every
// call throws that the service is not set up. Everything is fetched by HTTPS from a host that proves its name, and no
// more than 8 MB. Nothing that comes from it is ever run.

enum class ServiceAddress { Soap, Web, Data };
bool isServiceSetUp();
QString serviceHost();
QString ServiceEndpoint(ServiceAddress kind);

bool hasWebPage(const QString &setting);
void openWebPage(const QString &setting); ///< "Strona" or "Forum", in the browser

/// Fetches a file while the program goes on; then `done` gets it, or what went wrong.
void download(const QString &address, const std::function<void(const QByteArray &file, const QString &fault)> &done);

/// Fetches a file and waits for it. A failure is told to the user, and ends the operation with `AbortError`.
QByteArray DownloadFile(const QString &address);
QByteArray fetchOrThrow(const QString &address); ///< the same, but a failure is thrown

struct Recommendation {
    bool promotion = false;
    QString heading;
    QString text;
};
Recommendation GetRecomendation();

struct RecommendationLetter {
    bool promotion = false;
    QString program, friendsEmail, text, name, email, address;
};
bool SendRecomendation(const RecommendationLetter &letter);

// What the service answers, as messages.

QByteArray soapRequest(const QString &operation, const QList<std::pair<QString, QString>> &parameters);
QHash<QString, QString> soapAnswer(const QByteArray &message); ///< "return" is the result; throws a fault's text
