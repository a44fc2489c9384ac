#pragma once

#include "engine/files/filestore.h"
#include "engine/files/keycounters.h"
#include "engine/files/writingturn.h"

/// One folder's file of tables, attached to our connection.
class FileFolder : public StoredFolder {
public:
    FileFolder(FileStore &store, const QString &folder, const QString &schema, bool create);
    ~FileFolder() override;
    void detach() override;
    QString place() const override; ///< the file
    TablesVersion version() override;
    void setVersion(TablesVersion version) override;

    bool isReplaced() override;
    const QHash<QString, qint64> &commits() override;
    qint64 takeKeys(const QString &table, int count) override;

    void begin(bool beside) override;
    void commit(const QSet<QString> &changedTables) override;
    void rollBack() override;
    bool isLost() override;
    void beginPart(int depth) override;
    void commitPart(int depth) override;
    void rollBackPart(int depth) override;

    void copyTo(const QString &file) override;
    void takeFrom(const QString &file) override;

    const QString &schema() const { return m_schema; }
    QString uri() const; ///< by which SQLite attaches the file
    void applyDurable();
    bool tidyUp();
    bool isMeantBy(const QString &sql) const; ///< or it is the one that we write to
    /// Throws FileLocked with the name of who keeps others from writing here.
    [[noreturn]] void throwWriting(int seat);
    [[noreturn]] void throwWriting() { throwWriting(m_turn.holder()); }

private:
    int sizeInHead(); ///< of `version`
    void open(bool create);
    void beginLog();
    void emptyLog();
    void emptyLogApart(); ///< between transactions
    void unregister();
    qint64 greatestKey(const QString &table);
    QString sql(const QString &text) const { return text.arg(m_schema); } ///< %1 is our schema

    FileStore &m_store;
    Connection &m_connection;
    const QString m_folder;
    const QString m_schema;
    KeyCounters m_keys;
    WritingTurn m_turn;
    bool m_attached = false;
    bool m_writing = false;
    bool m_isLogLong = false;

    const QString m_dataVersionSql =
        sql(QStringLiteral("PRAGMA %1.data_version")); ///< asked before nearly every SELECT
    quint64 m_seenIn = 0; ///< the last transaction that read here: until its end nobody else commits
    qint64 m_dataVersion = -1; ///< SQLite's count of other connections' commits, when `m_commits` was read
    QHash<QString, qint64> m_commits;
    QHash<QString, qint64> m_sequencePlaces; ///< where `greatestKey` found each table
};
