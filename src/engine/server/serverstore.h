#pragma once

#include "engine/server/dialect.h"
#include "engine/server/serverconnection.h"
#include "engine/server/servertables.h"
#include <QElapsedTimer>

class ServerFolder;
class ServerLocks;

/// The tables on a PostgreSQL server. SQLite keeps the same ones here, empty and in memory: so every statement is
/// prepared and judged there first, and the server only gets what is ours.
class ServerStore : public Store {
public:
    ServerStore(Connection &connection, const QString &root);
    ~ServerStore() override;
    static void start(const QString &root); ///< see `startStore`
    static bool isAt(const QString &root); ///< see `isStore`

    QStringList firmFolders() override;
    bool exists(const QString &folder) override { return hasTables(folder); }
    bool hasTables(const QString &folder) override;
    void rename(const QString &folder, const QString &to) override;
    void remove(const QString &folder) override;
    std::unique_ptr<StoredFolder> attach(const QString &folder, const QString &schema, bool create) override;

    bool isServer() const override { return true; }
    StoreAnswer run(const PreparedStatement &statement, const QVariantList &values) override;
    void runLater(const PreparedStatement &statement, const QVariantList &values) override;
    [[noreturn]] void fail(int code, const QString &sql) override;
    void readTogether(bool on) override;
    bool isReadingTogether() const { return m_reading; }
    void limitTime(std::chrono::milliseconds time) override;
    void setDurable(bool durable) override;

    int enter(Locks::Mode mode) override;
    void leave() override;
    std::unique_ptr<Locks> locks(const QString &folder) override;
    QString nameOf(int holder) override;
    QStringList otherUsers() override;
    void setUserName(const QString &name) override;
    bool wasAbandoned() override;
    QStringList settleAbandoned() override;
    QStringList awaited() override;
    void awaitNoLonger() override { m_awaitsNobody = true; }
    bool tidyUp() override;
    void leaveWord(const QString &word) override { m_word = word; }
    int station() const override { return m_station.toInt(); }

    ServerConnection &line() { return m_line; } ///< for what isn't about tables

private:
    friend class ServerFolder;
    friend class ServerLocks;
    void introduce(); ///< ourselves, on a line that was just opened
    [[noreturn]] void throwBusy(int holder);
    void hearOthers(); ///< never waits
    /// At once, or after the transaction that an error has ended is taken back: until then the server does nothing.
    void runOutsideOfFailure(const QString &sql, const QVariantList &values);
    const QString &textOf(const PreparedStatement &statement);
    bool changeTables(const PreparedStatement &statement, const QString &text, const QVariantList &values);
    void endReading();
    void endTransaction(const QString &sql);
    /// Notes which rows we are typing in: others leave them alone when the connection breaks. In a transaction also its
    /// number, and what others have to do if we don't come back.
    void noteTyped(const QVariant &commit = {}, const QVariant &word = {});

    Connection &m_connection;
    const QString m_root;
    ServerConnection m_line;
    ServerSchemas m_schemas;
    QHash<QString, QString> m_texts; ///< in the server's words, by our own
    OlderFirms m_older; ///< while their tables are brought up to date
    std::vector<ServerFolder *> m_folders; ///< those that are attached
    std::vector<ServerLocks *> m_locks;
    std::unique_ptr<ServerLocks> m_use; ///< shared by all who work here
    QString m_userName;
    QVariant m_station; ///< see `station`
    QString m_word; ///< see `leaveWord`
    bool m_awaitsNobody = false; ///< see `awaitNoLonger`
    int m_commits = 0; ///< of ours, also written there: so we learn what became of one when the line breaks
    bool m_hasLetGo = false; ///< a row that our last commit still had among the typed ones
    bool m_durable = true;
    std::chrono::milliseconds m_timeLimit{};
    bool m_reading = false; ///< one view of all rows
    QElapsedTimer m_readingSince;
    std::vector<std::pair<QString, QVariantList>> m_afterFailure;
};
