#pragma once

#include "engine/database.h"
#include <QMap>

/// New tables for whole folders of a database on a server, all or nothing. Firms are filled beside the present ones,
/// under numbers that nobody has; one transaction then gives them their names, however large they are. The program must
/// have the database alone, and no other firm's tables in use.
class ServerReplacement {
public:
    explicit ServerReplacement(Database &database);
    ~ServerReplacement(); ///< what has not taken its place is deleted
    ServerReplacement(const ServerReplacement &) = delete;
    ServerReplacement &operator=(const ServerReplacement &) = delete;

    // `file` holds tables of SQLite's, of this version.
    /// Makes the firm, or takes the place of its tables. Keys that were given there are not given again.
    void takeFirm(const QString &folder, const QString &file);
    void removeFirm(const QString &folder); ///< where there is one
    void takeInstallation(const QString &file) { m_installation = file; }
    /// One of the small files that all computers share (server/serverfiles.h); none: it goes.
    void setFile(const QString &name, const std::optional<QByteArray> &contents) { m_files[name] = contents; }

    /// `inside` writes into the installation's tables, the new ones where they are replaced. When this throws, the
    /// database is as it was.
    void putInPlace(const std::function<void()> &inside);

private:
    void changePlaces();

    Database &m_database;
    QString m_installation;
    QMap<QString, QString> m_taken; ///< where they are until then, by the names that they get
    QStringList m_removed;
    QMap<QString, std::optional<QByteArray>> m_files;
};

/// Deletes what such a replacement left beside the firms, because it was done or had ended early.
void clearReplacedFirms(Database &database);
