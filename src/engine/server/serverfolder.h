#pragma once

#include "engine/server/serverstore.h"

/// One folder's tables: a schema on the server. Who writes there has a lock for it until his transaction ends; each
/// commit counts the tables that it changed, and tells the others.
class ServerFolder : public StoredFolder {
public:
    ServerFolder(ServerStore &store, const QString &schema, const QString &serverSchema);
    ~ServerFolder() override;
    void detach() override;
    QString place() const override; ///< "biuro/lidvar/firm_3"

    bool mayWrite(); ///< this user, its rows
    TablesVersion version() override;
    void setVersion(TablesVersion version) override;

    bool isReplaced() override;
    const QHash<QString, qint64> &commits() override;
    qint64 takeKeys(const QString &table, int count) override;

    void begin(bool beside) override;
    void becomeAlone() override;
    void commit(const QSet<QString> &changedTables) override;
    void rollBack() override;
    bool isLost() override;
    void beginPart(int depth) override;
    void commitPart(int depth) override;
    void rollBackPart(int depth) override;

    void copyTo(const QString &file) override;
    void takeFrom(const QString &file) override;

    /// Others' commits were announced: there are `total` by now; 0: the firm may have been replaced. As anybody can
    /// send that, it only leads to a look at the table that counts them.
    void hear(qint64 total);
    void forgetCommits() { m_total = -1; } ///< we may have missed some
    const QString &serverSchema() const { return m_serverSchema; }

private:
    int readRights();
    void failAsLost() override;
    bool isCutOff() const; ///< since the transaction began
    void noteCommits(const QVariant &counts); ///< {"KSIEGA":12,"KONTRAH+":3}
    struct Beginning;
    Beginning beginning(bool beside) const;
    bool tryBegin(const Beginning &wanted);
    void hearBeginning(const Beginning &wanted, const StoreAnswer &now);
    bool wasCommitted(const QVariant &station, int commit);

    ServerStore &m_store;
    ServerConnection &m_line;
    const QString m_schema;
    const QString m_serverSchema;
    int m_number = 0; ///< another firm that takes its name has another one
    bool m_mayWrite = true;
    int m_rightsSeen = 0; ///< when that was asked
    bool m_isPresent = true; ///< as far as we heard
    int m_opening = 0; ///< of the line on which the transaction began
    bool m_isBeginning = false; ///< it goes with the next message
    bool m_countsCome = false; ///< of others' commits

    QHash<QString, qint64> m_commits;
    qint64 m_total = -1; ///< their sum; -1 before they are read
    bool m_isStale = false; ///< somebody says that there are more
};
