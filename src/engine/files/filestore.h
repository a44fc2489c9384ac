#pragma once

#include "engine/files/locks.h"
#include "engine/store.h"
#include <optional>

class FileFolder;

/// The tables as files of this computer: each folder has one, which SQLite itself has open. Small files beside it keep
/// those who work there out of each other's way.
class FileStore : public Store {
public:
    FileStore(Connection &connection, const QString &root);
    ~FileStore() override;
    static void start(const QString &root); ///< see `startStore`
    static bool isAt(const QString &root); ///< see `isStore`

    QStringList firmFolders() override;
    bool exists(const QString &folder) override;
    bool hasTables(const QString &folder) override;
    void rename(const QString &folder, const QString &to) override;
    void remove(const QString &folder) override;
    std::unique_ptr<StoredFolder> attach(const QString &folder, const QString &schema, bool create) override;

    bool isServer() const override { return false; }
    StoreAnswer run(const PreparedStatement &, const QVariantList &) override { return {}; }
    void runLater(const PreparedStatement &, const QVariantList &) override { }
    [[noreturn]] void fail(int code, const QString &sql) override;
    void readTogether(bool on) override;
    void setDurable(bool durable) override;
    bool tidyUp() override;

    int enter(Locks::Mode mode) override;
    void leave() override;
    std::unique_ptr<Locks> locks(const QString &folder) override;
    QString nameOf(int holder) override;
    QStringList otherUsers() override;
    void setUserName(const QString &name) override;
    bool wasAbandoned() override;
    QStringList settleAbandoned() override;

private:
    friend class FileFolder;

    Connection &m_connection;
    QString m_root;
    bool m_durable = true;
    std::unique_ptr<Seats> m_seats;
    std::unique_ptr<LockFile> m_use; ///< shared by all who work here
    std::vector<FileFolder *> m_folders; ///< those that are attached
    std::optional<Patience> m_waiting; ///< for SQLite's lock
    quint64 m_view = 0; ///< counts the transactions, in which nothing changes but by us
    int m_loggedPages = 0; ///< in the log after the last commit
};
