#pragma once

#include "base/iniplace.h"
#include "engine/server/serverconnection.h"
#include <QMap>

/// The small files that an office's computers share: rows of bin.lidvar_files, called by their names in any case, with
/// or without the folder. They have a line of their own, so that a setting is kept and an error logged whatever becomes
/// of a transaction. What was read is remembered until the server tells of a change; when it can't be reached, that has
/// to do for a while.
class ServerFiles : public IniPlace, public std::enable_shared_from_this<ServerFiles> {
public:
    explicit ServerFiles(const QString &root);

    QStringList names();
    bool has(const QString &name);
    QByteArray stamp(const QString &name) override;
    QByteArray contents(const QString &name) override;
    void update(const QString &name, const Change &change) override;
    void append(const QString &name, QByteArrayView contents);
    void remove(const QString &name);

    std::shared_ptr<void> tryLock(const QString &name); ///< nothing when somebody holds it
    bool isLocked(const QString &name);
    /// Never waits. A line that broke is sought meanwhile: who calls this now and then has his locks again soon.
    void hearOthers();

private:
    struct File {
        QByteArray contents;
        int stamp;
    };
    void introduce();
    const File &known(const QString &key);
    void unlock(const QString &key);

    ServerConnection m_line;
    QMap<QString, QString> m_names; ///< by key; empty while they aren't known
    QHash<QString, File> m_files; ///< those that were read
    QStringList m_locks;
    int m_stamps = 0;
};

/// Writes one of these files in a transaction of `line`. Without contents the file goes.
void writeServerFile(ServerConnection &line, const QString &name, const std::optional<QByteArray> &contents);
/// Of an earlier program, which kept the settings of all firms in one row: each gets its own.
void partServerSettings(ServerConnection &line);
