#pragma once

#include "engine/database.h"
#include "engine/keycounters.h"
#include "engine/locks.h"
#include "engine/statement.h"
#include "engine/writingturn.h"
#include <QSet>
#include <optional>
#include <unordered_map>

/// The inside of a database: its connection, prepared statements, attached folders, and what was changed.
struct Database::Private {
    explicit Private(Database &owner) : q(owner) { }
    ~Private();

    /// Keys that the running transaction has for its next rows; what it leaves is not given again.
    struct KeyBlock {
        qint64 next = 0;
        int left = 0;
        int given = 0;
    };

    /// A folder whose file is attached. One that open tables use is never let go.
    struct Attached {
        QString folder;
        QString schema;
        int tables = 0;
        quint64 lastUse = 0;

        qint64 opening = nextOpening(); ///< so that `changeOf` never repeats itself, whatever is attached
        quint64 seenIn = 0; ///< the last transaction that read here: until its end nobody else commits
        qint64 dataVersion = -1; ///< SQLite's count of other connections' commits, when `stamps` was read
        QHash<QString, qint64> stamps; ///< commits per table, as the file counts them
        QHash<QString, qint64> ownCommits; ///< those of them that were ours
        QHash<QString, qint64> ownWrites; ///< statements of ours that wrote to the table
        std::unique_ptr<KeyCounters> keys;
        std::unique_ptr<WritingTurn> turn;
        QHash<QString, KeyBlock> keyBlocks;
        QHash<QString, qint64> sequencePlaces; ///< where `greatestKey` found each table
    };

    static qint64 nextOpening();
    void connect();
    void attach(const QString &folder, const QString &schema, bool create = false);
    QString attachOther(const QString &folder, bool create = false); ///< under a name of its own, which it answers
    void detach(const QString &schema);
    bool isOnNetwork(const QString &folder) const;
    void beginLog(const QString &schema);
    void emptyLog(const QString &schema); ///< into the file, once it is long; only in the turn to write
    void applyDurable(const QString &schema);
    void makeRoom(); ///< lets go the folder that was used least lately
    void createOrUpgrade(const QString &schema, const QString &folder);
    QStringList addTables(const QString &schema); ///< those that it lacks, with their indexes
    void dropChangedIndex(const QString &schema, const QString &table, const IndexDef &index);
    void addColumns(const QString &schema, const QString &folder);
    Attached *find(const QString &folder);
    Attached *findPresent(const QString &folder); ///< lets go a file that was replaced
    Attached &bySchema(const QString &schema);
    void pin(const QString &schema, int by) { bySchema(schema).tables += by; }

    PreparedStatement *prepared(const QString &sql); ///< from the cache
    std::unique_ptr<PreparedStatement> prepare(const QString &sql);
    /// A writing one, inside a transaction; answers the rows changed. `isNewRow`: it only adds one, with a new key.
    int run(Statement &statement, bool isNewRow = false);
    void execute(const char *sql); ///< without values or result
    void execute(const QString &sql) { execute(sql.toUtf8().constData()); }

    qint64 changeOf(const QString &schema, const QString &table); ///< see `Database::changeOf`
    qint64 changeOf(const std::vector<std::pair<QString, QString>> &tables); ///< of several, by schema and name
    Attached &withOthersCommits(const QString &schema); ///< its `stamps` are those of this moment
    void noteWrite(const WrittenTable &written);
    /// Changes of a table that did more than add rows are counted apart, under this name.
    static QString arrangementOf(const QString &table) { return table + u'*'; }
    qint64 takeKeys(const QString &schema, const QString &table, int count); ///< answers the first
    void takeKeysAhead(Attached &file);
    qint64 greatestKey(const QString &schema, const QString &table);

    /// Throws FileLocked with the name of who keeps others from writing there.
    [[noreturn]] void throwWriting(const Attached &file, int seat);

    // --- The transaction that runs
    void begin(const QString &schema);
    void commit();
    void rollBack();
    bool lost() const; ///< SQLite took the transaction back on its own, after a full disk for example

    Database &q;
    sqlite3 *handle = nullptr;
    QString root;
    QString firmFolder;
    QSet<QString> inInstallation; ///< tables of either folder that lie there now
    bool durable = true;

    bool onNetwork = false; ///< other computers reach the files too
    std::unique_ptr<Seats> seats;
    std::unique_ptr<LockFile> use; ///< shared by all who work here, exclusive for `AloneInDatabase`
    std::unique_ptr<LockFile> firmUse; ///< the current firm is in use
    bool alone = false;
    int usesByHand = 0; ///< guards in force
    int patience = Patience::usual; ///< milliseconds that we wait for others
    std::optional<Patience> waiting; ///< for SQLite's lock, see `waitForLock`

    std::vector<std::unique_ptr<Attached>> attached;
    std::unordered_map<QString, std::unique_ptr<PreparedStatement>> cache;
    PreparedStatement *preparing = nullptr; ///< where the authorizer notes what a new statement writes to
    QString preparedSql;
    quint64 clock = 0; ///< for the order of use

    void beginReading(); ///< what is read from now on stays as it is until COMMIT
    quint64 reading = 0; ///< counts these
    int loggedPages = 0; ///< in the log after the last commit
    int depth = 0;
    QString writingTo; ///< schema of the transaction
    QSet<QString> written; ///< its tables
    std::vector<std::function<void()>> beforeCommit, afterCommit;
    /// How many of both there were when each nested transaction began.
    std::vector<std::pair<size_t, size_t>> actionsBefore;

    /// Cursors that are told when a transaction ends, and which tables were taken back to what they held.
    std::vector<std::pair<const void *, std::function<void(const QSet<QString> &takenBack)>>> watchers;
};

/// The folder as the disk spells it, without "/" at its end.
QString cleanFolder(const QString &folder);

/// The record and table locks of a folder.
QString lockFileOf(const QString &folder);
QString keysFileOf(const QString &folder);
QString seatsFileOf(const QString &installationFolder);

/// "Table does not exist" with the place where it was looked for.
Error tableMissing(const QString &place);

/// "Table is busy.", the table and who holds it: the words that code and users know.
[[noreturn]] void throwLocked(Database &database, ErrorKind kind, const QString &text, const QString &table, int seat);

/// Being open in a table (`Shared`) keeps others from having it alone, and the other way round: TableBusy names who has
/// it. The lock lasts as long as what is answered.
std::unique_ptr<LockFile> lockTable(Database &database, const QString &folder, const QString &table,
                                    LockFile::Mode mode);

/// Registers the Polish collations and SQL's text functions; `sum` is exact for money.
void registerFunctions(sqlite3 *handle);

/// The name of the one file in a folder that holds its tables.
QString databaseFile(const QString &folder);
/// Before SQLite opens the file: it would follow a link, and make a new one with the system's rights in place of the
/// folder's.
void claimDatabaseFile(const QString &file, bool create);

/// The declaration of a column in CREATE TABLE: `"Nazwa" TEXT(40) COLLATE polish`. The declared type names the field's.
QString columnSql(const ColumnDef &column, bool isKey);
/// Whether a program could have written that; any other number is damage.
bool isVersion(qint64 number);
/// Throws for a file that a newer program made, or whose version is damaged.
void checkVersion(int version, const QString &file);
QString createTableSql(const QString &schema, const TableDef &table);
/// The fields of an index, each as SQL sorts by it: `"Data" DESC`.
QStringList sortTerms(const IndexDef &index);
QString createIndexSql(const QString &schema, const QString &table, const IndexDef &index);
/// For work that makes an index: one that would hold a value twice can't be made, and the table works without it.
void ignoringDoubles(const std::function<void()> &work);
/// The field type and size that a declared type stands for.
ColumnDef columnFromSql(const QString &name, const QString &declaredType);
/// A table's columns as the file declares them; none when it has no such table.
QList<ColumnDef> columnsInFile(Database &database, const QString &schema, const QString &table);
