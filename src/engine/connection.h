#pragma once

#include "engine/knownanswers.h"
#include "engine/wholerow.h"
#include <functional>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

class Store;
struct StoreAnswer;
struct sqlite3;
struct sqlite3_stmt;

/// A table that a statement writes to.
struct WrittenTable {
    QString schema;
    QString table;
    bool onlyUses = false; ///< nothing but "@UC" changes
};

/// What a statement reads of a table; of one whose rows it only counts, no column.
struct ReadColumns {
    QString schema;
    QString table;
    QStringList columns;
};

/// What SQLite knows of a statement before it runs.
struct PreparedStatement {
    /// A column of what it answers, with the table's column that it shows, if it is one.
    struct Result {
        QString name;
        QString table;
        QString column;
        QString declaredType;
    };

    PreparedStatement() = default;
    ~PreparedStatement();
    PreparedStatement(const PreparedStatement &) = delete;
    PreparedStatement &operator=(const PreparedStatement &) = delete;

    QList<Result> results() const;
    QStringList parameters() const; ///< names of `:Name`, in the order of their places
    bool changesTables() const; ///< CREATE, DROP and the like

    QString sql;
    std::vector<WrittenTable> writes;
    bool isAboutTables = false; ///< and not only about those in memory, or SQLite's lists
    QString uncounted; ///< see engine/countedwrites.h
    KnownAnswers known;
    std::optional<WholeRows::Part> row; ///< of which it asks for a part; for a server, once it was asked

    sqlite3_stmt *handle = nullptr;
    bool inUse = false;
    quint64 lastUse = 0;
};

/// SQLite in this program: one connection, to which the tables of each folder are attached under a schema of their own.
/// It prepares every text, and keeps those that were used last.
class Connection {
public:
    explicit Connection(Database &database);
    ~Connection();
    Connection(const Connection &) = delete;
    Connection &operator=(const Connection &) = delete;

    PreparedStatement *prepared(const QString &sql); ///< the kept one; it runs once at a time
    std::unique_ptr<PreparedStatement> prepare(const QString &sql);
    std::vector<ReadColumns> columnsRead(const QString &sql); ///< without SQLite's own tables and those in memory
    void forgetStatements(); ///< those that nobody runs: they would hold on to the tables that they name

    void execute(const char *sql); ///< without values or result
    void execute(const QString &sql) { execute(sql.toUtf8().constData()); }
    bool tryExecute(const QString &sql); ///< false where it fails

    bool inTransaction() const; ///< also one that only reads
    qint64 changedRows() const; ///< since the connection was opened
    qint64 lastKey() const; ///< of the row inserted last

    /// Asked now and then while a statement runs; true ends it with an error. None asks nobody.
    void setInterruption(std::function<bool()> isOver);

    /// Throws the last error: its kind, the words that code and users know, the file's name.
    [[noreturn]] void fail(int code, const QString &sql = {});

    sqlite3 *handle() const { return m_handle; }

    Store *server = nullptr; ///< who answers what is about tables, where they don't lie in files
    /// Its answer, or what it answered before, as long as nobody has changed what was read.
    std::shared_ptr<const StoreAnswer> ask(PreparedStatement &statement, const QVariantList &values);

private:
    StoreAnswer askServer(PreparedStatement &statement, const QVariantList &values);
    static int seeAccess(void *connection, int action, const char *table, const char *column, const char *schema,
                         const char *);

    Database &m_database;
    sqlite3 *m_handle = nullptr;
    std::unordered_map<QString, std::unique_ptr<PreparedStatement>> m_kept;
    quint64 m_clock = 0; ///< for the order of use
    WholeRows m_rows;
    PreparedStatement *m_preparing = nullptr; ///< where is noted what a new statement reads and writes
    std::vector<ReadColumns> *m_columnsRead = nullptr; ///< where its columns are noted, if somebody asks for them
    std::function<bool()> m_isOver;
};

/// Registers the Polish collations and SQL's text functions; `sum` is exact for money.
void registerFunctions(sqlite3 *handle);
