#pragma once

#include <QNetworkAccessManager>
#include <QNetworkRequest>
#include <QString>
#include <functional>

class QNetworkReply;

/// This installation's folder on the server of whoever services the program, where data go to and answers come from.
/// Address and account are settings of this computer's user, section "Serwis": "Wymiana" (https://…) and
/// "WymianaKonto"; they are empty at first. Files are sent by PUT, fetched by GET and removed by DELETE, only to a
/// server that proves its name.
class ServiceFolder {
public:
    explicit ServiceFolder(const QString &folder); ///< throws when the settings are missing

    /// Of the file on its way; `all` is -1 when it can't be told.
    std::function<void(qint64 done, qint64 all)> onProgress = [](qint64, qint64) {};

    void store(const QString &name, const QString &file);
    bool fetch(const QString &name, const QString &file); ///< false when there is none
    void remove(const QString &name);
    void abort(); ///< what runs throws `AbortError`

    static QString server(const QString &address); ///< "host:port" to which the account's password belongs

private:
    QNetworkRequest request(const QString &name) const;
    /// Waits for the end; answers the HTTP status.
    int finish(QNetworkReply *reply, const std::function<void()> &received = {});

    QString m_folder;
    QNetworkAccessManager m_network;
    QNetworkReply *m_running = nullptr;
    bool m_aborted = false;
};
