#include "engine/database_p.h"

#include "base/files.h"
#include "base/systemreason.h"
#include "engine/countedwrites.h"
#include "engine/journal.h"
#include "engine/share.h"
#include <QDir>
#include <QFileInfo>
#include <QUrl>
#include <ctime>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr int attachedAtMost = 10; // SQLite's own limit
constexpr int statementsKept = 400;
constexpr int journalKept = 4 << 20; // bytes

/// SQLite calls this while a file is locked, from 0 on for each lock.
int waitForLock(void *connection, int tries)
{
    auto &database = *static_cast<Database::Private *>(connection);
    if (tries == 0)
        database.waiting.emplace(database.patience);
    return database.waiting->wait();
}

bool isIndexed(const QString &table, const QString &column)
{
    const TableDef *definition = Catalogue::instance().find(table);
    return definition && std::ranges::any_of(definition->indexes, [&](const IndexDef &index) {
               return index.fields.contains(column, Qt::CaseInsensitive);
           });
}

/// Notes what a new statement reads and writes.
int seeAccess(void *connection, int action, const char *table, const char *column, const char *schema, const char *)
{
    const auto &database = *static_cast<Database::Private *>(connection);
    PreparedStatement *statement = database.preparing;
    if (!statement)
        return SQLITE_OK;
    if (action == SQLITE_READ)
        statement->known.readsTable(QString::fromUtf8(schema), QString::fromUtf8(table));
    else if (action == SQLITE_FUNCTION)
        statement->known.callsFunction(QString::fromUtf8(column));
    else if (action != SQLITE_SELECT && action != SQLITE_RECURSIVE)
        statement->known.readsElsewhere();
    if (action != SQLITE_INSERT && action != SQLITE_UPDATE && action != SQLITE_DELETE)
        return SQLITE_OK;
    const WrittenTable written{QString::fromUtf8(schema), QString::fromUtf8(table)};
    const QString columnName = QString::fromUtf8(column);
    auto known = std::ranges::find_if(statement->writes, [&](const WrittenTable &one) {
        return one.schema == written.schema && one.table == written.table;
    });
    if (known == statement->writes.end())
        known = statement->writes.insert(known, written);
    known->rearranged = known->rearranged || action != SQLITE_UPDATE || isIndexed(written.table, columnName);
    if (statement->uncounted.isEmpty() && written.schema != QLatin1String("temp"))
        statement->uncounted = uncountedUse(action, written.table, columnName, database.preparedSql);
    return SQLITE_OK;
}

/// next_key('firm','KSIEGA'), for rows that SQL inserts.
void giveKey(sqlite3_context *context, int, sqlite3_value **values)
{
    auto *connection = static_cast<Database::Private *>(sqlite3_user_data(context));
    const auto text = [&](int i) {
        return QString::fromUtf8(reinterpret_cast<const char *>(sqlite3_value_text(values[i])));
    };
    try {
        sqlite3_result_int(context, connection->q.nextKey(connection->bySchema(text(0)).folder, text(1)));
    } catch (const std::exception &error) { // must not pass through SQLite
        sqlite3_result_error(context, error.what(), -1);
    }
}

} // namespace

QString databaseFile(const QString &folder)
{
    return folder + QStringLiteral("/lidvar.db");
}

QString lockFileOf(const QString &folder)
{
    return folder + QStringLiteral("/lidvar.lock");
}

QString keysFileOf(const QString &folder)
{
    return folder + QStringLiteral("/lidvar.keys");
}

QString seatsFileOf(const QString &installationFolder)
{
    return installationFolder + QStringLiteral("/lidvar.seats");
}

void claimDatabaseFile(const QString &file, bool create)
{
    const QFileInfo found(file);
    if (found.isSymLink())
        throw Error(ErrorKind::FileError, QStringLiteral("Plik bazy danych nie może być dowiązaniem: ") + file);
    if (create && !found.exists())
        if (const int made = openOwnFile(file, O_RDWR | O_CREAT); made >= 0)
            ::close(made); // nobody has SQLite's locks on it yet
}

Error tableMissing(const QString &place)
{
    return SystemError(ErrorKind::TableMissing, QStringLiteral("Table does not exist\r\nFile: ") + place);
}

void throwLocked(Database &database, ErrorKind kind, const QString &text, const QString &table, int seat)
{
    const QString user = database.d().seats->name(seat);
    SystemError error(kind, text + QStringLiteral("\r\nTable: ") + table + QStringLiteral("\r\nUser: ") + user);
    error.table = table;
    error.user = user;
    throw error;
}

static int noteLog(void *connection, sqlite3 *, const char *, int pages)
{
    static_cast<Database::Private *>(connection)->loggedPages = pages;
    return SQLITE_OK;
}

/// SQLite does so only for the last one out, and for nobody when two go at the same moment.
static void emptyLogAtTheEnd(sqlite3 *handle, const Database::Private::Attached &file)
{
    constexpr int briefly = 200; // milliseconds
    try {
        if (file.turn->take(briefly) != 0)
            return;
        sqlite3_wal_checkpoint_v2(handle, file.schema.toUtf8().constData(), SQLITE_CHECKPOINT_PASSIVE, nullptr,
                                  nullptr);
        file.turn->end();
    } catch (const Error &) { // what was stored stands in the log
    }
}

Database::Private::~Private()
{
    cache.clear(); // statements go before their connection
    if (depth == 0)
        for (const auto &file : attached)
            emptyLogAtTheEnd(handle, *file);
    sqlite3_close_v2(handle);
}

void Database::Private::connect()
{
    Journals::use();
    if (sqlite3_open_v2(":memory:", &handle, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_URI, nullptr)
        != SQLITE_OK)
        throw Error(ErrorKind::FileError, QStringLiteral("SQLite: ") + QString::fromUtf8(sqlite3_errmsg(handle)));
    sqlite3_extended_result_codes(handle, 1);
    sqlite3_db_config(handle, SQLITE_DBCONFIG_DQS_DML, 0, nullptr); // a misspelt name is an error, not a text
    sqlite3_db_config(handle, SQLITE_DBCONFIG_DQS_DDL, 0, nullptr);
    sqlite3_db_config(handle, SQLITE_DBCONFIG_DEFENSIVE, 1, nullptr);
    sqlite3_busy_handler(handle, waitForLock, this);
    sqlite3_set_authorizer(handle, seeAccess, this);
    registerFunctions(handle);
    sqlite3_create_function(handle, "next_key", 2, SQLITE_UTF8 | SQLITE_DIRECTONLY, this, giveKey, nullptr, nullptr);
    execute("PRAGMA temp_store=MEMORY");
    sqlite3_wal_hook(handle, noteLog, this); // in place of SQLite's own checkpoints, see `emptyLog`
}

/// The firm's folder may be a mount of its own.
bool Database::Private::isOnNetwork(const QString &folder) const
{
    struct stat own = {};
    struct stat all = {};
    const bool sameDisk = ::stat(QFile::encodeName(folder).constData(), &own) == 0
        && ::stat(QFile::encodeName(root).constData(), &all) == 0 && own.st_dev == all.st_dev;
    return sameDisk ? onNetwork : checkShare(folder);
}

qint64 Database::Private::nextOpening()
{
    static qint64 openings = 0;
    return ++openings << 40;
}

void Database::Private::attach(const QString &folder, const QString &schema, bool create)
{
    const QString file = databaseFile(folder);
    // The row of a firm names its folder, and who sends a database could name one of somebody else's.
    if (create && QFileInfo(folder).path() != root)
        throw Error(ErrorKind::FileError, QStringLiteral("Katalog firmy nie leży w katalogu bazy danych: ") + folder);
    if (QFileInfo(folder).isSymLink()) // whoever may write beside it could lead us to private files
        throw Error(ErrorKind::FileError, QStringLiteral("Katalog bazy danych nie może być dowiązaniem: ") + folder);
    if (create)
        ForceFolders(folder);
    else if (!QFileInfo::exists(file))
        throw tableMissing(file);
    claimDatabaseFile(file, create);
    const QString uri = QStringLiteral("file:") + QString::fromLatin1(QUrl::toPercentEncoding(file, "/"))
        + (create ? QStringLiteral("?mode=rwc") : QStringLiteral("?mode=rw"));
    const bool reachedByOthers = isOnNetwork(folder);
    if (reachedByOthers) {
        Journals::leaveLog(file.toUtf8().constData());
        Journals::makeFor(file.toUtf8().constData());
    }
    const QString sql = QStringLiteral("ATTACH '%1' AS %2").arg(uri, quotedName(schema));
    if (const int result = sqlite3_exec(handle, sql.toUtf8().constData(), nullptr, nullptr, nullptr))
        throwSqlError(result, QString::fromUtf8(sqlite3_errmsg(handle)), file);

    auto added = std::make_unique<Attached>();
    added->folder = folder;
    added->schema = schema;
    added->lastUse = ++clock;
    added->keys = std::make_unique<KeyCounters>(keysFileOf(folder), seats->own());
    added->turn = std::make_unique<WritingTurn>(lockFileOf(folder), seats->own());
    attached.push_back(std::move(added));
    try {
        // Every attached file starts with SQLite's own settings.
        if (reachedByOthers)
            execute(QStringLiteral("PRAGMA %1.journal_mode=PERSIST").arg(schema));
        else
            beginLog(schema);
        applyDurable(schema);
        execute(QStringLiteral("PRAGMA %1.journal_size_limit=%2").arg(schema).arg(journalKept));
        execute(QStringLiteral("PRAGMA %1.cache_size=-65536").arg(schema));
        createOrUpgrade(schema, folder);
    } catch (...) {
        detach(schema);
        throw;
    }
}

/// A file of an older program changes over. Where that can't be now, because somebody reads it or this user can't
/// write, it keeps its journal until the next time.
void Database::Private::beginLog(const QString &schema)
{
    if (durable) // the last journal mustn't come back after a power cut
        execute(QStringLiteral("PRAGMA %1.synchronous=EXTRA").arg(schema));
    const QByteArray change = QStringLiteral("PRAGMA %1.journal_mode=WAL").arg(schema).toUtf8();
    sqlite3_exec(handle, change.constData(), nullptr, nullptr, nullptr);
}

void Database::Private::applyDurable(const QString &schema)
{
    execute(QStringLiteral("PRAGMA %1.synchronous=%2").arg(schema, durable ? "FULL" : "OFF"));
    Journals::setDurable(handle, schema.toUtf8().constData(), durable);
}

QString Database::Private::attachOther(const QString &folder, bool create)
{
    makeRoom();
    const QString schema = u'f' + QString::number(++clock);
    attach(folder, schema, create);
    return schema;
}

void Database::Private::detach(const QString &schema)
{
    std::erase_if(attached, [&](const auto &one) { return one->schema == schema; });
    std::erase_if(cache, [](const auto &one) { return !one.second->inUse; });
    execute(QStringLiteral("DETACH ") + quotedName(schema));
}

void Database::Private::makeRoom()
{
    if (int(attached.size()) < attachedAtMost)
        return;
    Attached *oldest = nullptr;
    for (const auto &one : attached)
        if (one->tables == 0 && one->schema != QLatin1String("bin") && one->schema != QLatin1String("firm")
            && (!oldest || one->lastUse < oldest->lastUse))
            oldest = one.get();
    if (!oldest)
        throw Error(ErrorKind::TableBusy, QStringLiteral("Otwarto tabele zbyt wielu firm jednocześnie."));
    detach(QString(oldest->schema)); // a copy: its own goes with it
}

Database::Private::Attached *Database::Private::find(const QString &folder)
{
    for (const auto &one : attached) {
        if (one->folder == folder) {
            one->lastUse = ++clock;
            return one.get();
        }
    }
    return nullptr;
}

/// A firm that is not the current one may have been deleted by another computer, and a new one made under its number.
/// The old file can still be read then, and written to.
Database::Private::Attached *Database::Private::findPresent(const QString &folder)
{
    Attached *file = find(folder);
    if (!file || file->tables > 0 || file->schema == QLatin1String("bin") || file->schema == QLatin1String("firm"))
        return file;
    int replaced = 0;
    sqlite3_file_control(handle, file->schema.toUtf8().constData(), SQLITE_FCNTL_HAS_MOVED, &replaced);
    if (replaced)
        detach(QString(file->schema)); // a copy: its own goes with it
    return replaced ? nullptr : file;
}

Database::Private::Attached &Database::Private::bySchema(const QString &schema)
{
    for (const auto &one : attached)
        if (one->schema == schema)
            return *one;
    throw tableMissing(schema);
}

PreparedStatement *Database::Private::prepared(const QString &sql)
{
    auto &entry = cache[sql];
    if (!entry) {
        try {
            entry = prepare(sql);
        } catch (...) {
            cache.erase(sql);
            throw;
        }
    }
    PreparedStatement *found = entry.get();
    found->lastUse = ++clock;
    if (int(cache.size()) > statementsKept) {
        const quint64 limit = clock - statementsKept / 2;
        std::erase_if(cache, [&](const auto &one) { return !one.second->inUse && one.second->lastUse < limit; });
    }
    return found;
}

/// CREATE, DROP and the like write to SQLite's own tables.
static bool changesSchema(const std::vector<WrittenTable> &writes)
{
    return std::ranges::any_of(
        writes, [](const WrittenTable &written) { return written.table.startsWith(QLatin1String("sqlite_")); });
}

std::unique_ptr<PreparedStatement> Database::Private::prepare(const QString &sql)
{
    auto statement = std::make_unique<PreparedStatement>();
    const QByteArray utf8 = sql.toUtf8();
    const char *rest = nullptr;
    preparing = statement.get();
    preparedSql = sql;
    const int result = sqlite3_prepare_v3(handle, utf8.constData(), int(utf8.size()) + 1, SQLITE_PREPARE_PERSISTENT,
                                          &statement->handle, &rest);
    preparing = nullptr;
    if (changesSchema(statement->writes)) // a table that is dropped goes with its counters
        statement->uncounted.clear();
    if (result != SQLITE_OK)
        throwSqlError(q, result, sql);
    if (!statement->handle || !QByteArray(rest).trimmed().isEmpty())
        throw Error(ErrorKind::InvalidSql, QStringLiteral("Jedno polecenie SQL na raz: ") + sql);
    return statement;
}

void Database::Private::execute(const char *sql)
{
    const int result = sqlite3_exec(handle, sql, nullptr, nullptr, nullptr);
    if (result != SQLITE_OK)
        throwSqlError(q, result, QString::fromUtf8(sql));
}

int Database::Private::run(Statement &statement, bool isNewRow)
{
    const auto target = std::find_if(statement.writes().begin(), statement.writes().end(),
                                     [](const WrittenTable &table) { return table.schema != QLatin1String("temp"); });
    if (target != statement.writes().end()) {
        if (depth == 0) {
            Transaction own(q, bySchema(target->schema).folder);
            const int changed = run(statement, isNewRow);
            own.commit();
            return changed;
        }
        if (target->schema != writingTo || lost())
            begin(target->schema); // throws
    }
    const qint64 changesBefore = sqlite3_total_changes64(handle);
    while (statement.step()) { }
    const bool changedRows = sqlite3_total_changes64(handle) != changesBefore;
    for (WrittenTable written : statement.writes()) {
        written.rearranged = written.rearranged && !isNewRow;
        if (changedRows || changesSchema(statement.writes())) // SQLite counts rows only
            noteWrite(written);
    }
    return int(sqlite3_changes64(handle));
}

void Database::Private::noteWrite(const WrittenTable &table)
{
    if (table.schema == QLatin1String("temp") || table.table.startsWith(QLatin1String("lidvar_")))
        return;
    const auto note = [&](const QString &what) {
        ++bySchema(table.schema).ownWrites[what];
        written.insert(what);
    };
    note(table.table);
    if (table.rearranged)
        note(arrangementOf(table.table));
}

void Database::Private::beginReading()
{
    execute("BEGIN");
    ++reading;
}

Database::Private::Attached &Database::Private::withOthersCommits(const QString &schema)
{
    Attached &file = bySchema(schema);
    const quint64 now = sqlite3_get_autocommit(handle) ? 0 : reading;
    if (now != 0 && file.seenIn == now)
        return file;
    Statement version(q, QStringLiteral("PRAGMA %1.data_version").arg(schema));
    version.step();
    if (version.integer(0) != file.dataVersion) {
        file.dataVersion = version.integer(0);
        file.stamps.clear();
        Statement stamps(q, QStringLiteral("SELECT name, commits FROM %1.lidvar_changes").arg(schema));
        while (stamps.step())
            file.stamps.insert(stamps.value(0).toString(), stamps.integer(1));
    }
    file.seenIn = now;
    return file;
}

qint64 Database::Private::changeOf(const QString &schema, const QString &table)
{
    const Attached &file = withOthersCommits(schema);
    // Our own commits are in both counts; what remains are others' commits and our writes, each counted once.
    return file.opening + file.stamps.value(table) - file.ownCommits.value(table) + file.ownWrites.value(table);
}

qint64 Database::Private::changeOf(const std::vector<std::pair<QString, QString>> &tables)
{
    qint64 sum = 0; // each of them only grows
    for (const auto &[schema, table] : tables)
        sum += changeOf(schema, table);
    return sum;
}

void Database::Private::throwWriting(const Attached &file, int seat)
{
    QString user = seat ? seats->name(seat) : QString();
    if (const QStringList others = seat ? QStringList() : seats->others(); others.size() == 1)
        user = others.first(); // nobody says that he is writing, but who else could it be
    SystemError error(ErrorKind::FileLocked,
                      QStringLiteral("File is locked\r\nFile: ") + databaseFile(file.folder)
                          + (user.isEmpty() ? QString() : QStringLiteral("\r\nUser: ") + user));
    error.user = user;
    throw error;
}

/// The server was out of reach, for so long that our locks may be gone.
[[noreturn]] static void throwCutOff(const Database::Private &d)
{
    throw Error(
        ErrorKind::FileError,
        QStringLiteral("Błąd dostępu do bazy danych (%1)\r\n\r\nPołączenie z serwerem było zapewne przerwane, a "
                       "ostatnia zmiana nie została zapisana. Sprawdź ją i wprowadź ponownie.")
            .arg(systemReason(QString::fromUtf8(sqlite3_errmsg(d.handle)))));
}

void throwSqlError(Database &database, int code, const QString &sql)
{
    auto &d = database.d();
    // Verification is told of true damage, however long it reads.
    const bool isBroken =
        (code & 0xFF) == SQLITE_CORRUPT && !d.alone && std::ranges::any_of(d.attached, [&](auto &one) {
            return Journals::mayReadHaveBroken(d.handle, one->schema.toUtf8().constData());
        });
    if (d.onNetwork && (isBroken || (code & 0xFF) == SQLITE_IOERR))
        throwCutOff(d);
    QString file = d.root;
    for (const auto &one : d.attached) {
        if (one->schema != d.writingTo && !sql.contains(one->schema + u'.'))
            continue;
        file = databaseFile(one->folder);
        if ((code & 0xFF) == SQLITE_BUSY)
            d.throwWriting(*one, one->turn->holder());
    }
    throwSqlError(code, QString::fromUtf8(sqlite3_errmsg(d.handle)), file, sql);
}

void throwSqlError(int code, const QString &detail, const QString &file, const QString &sql)
{
    if (code == SQLITE_CORRUPT_INDEX)
        throw SystemError(ErrorKind::IndexOutOfDate, QStringLiteral("Index is out of date\r\nFile: ") + file);
    if (code == SQLITE_READONLY_DBMOVED)
        throw Error(ErrorKind::FileError, QStringLiteral("Zbiór zastąpiono w trakcie pracy: ") + file);
    // SQLite has no code for these two faults in the head of a file.
    const bool badHead = detail == QLatin1String("unsupported file format")
        || detail.startsWith(QLatin1String("attached databases must use the same text encoding"));
    const bool noRoomForLog = code == SQLITE_IOERR_SHMSIZE;
    switch (badHead ? SQLITE_NOTADB : noRoomForLog ? SQLITE_FULL : code & 0xFF) {
    case SQLITE_CONSTRAINT: {
        SystemError error(ErrorKind::KeyViolation, QStringLiteral("Key violation"));
        const QString columns = detail.section(QLatin1String(": "), 1); // "KSIEGA.Lp, KSIEGA.Rok"
        error.table = columns.section(u'.', 0, 0);
        error.field = columns.section(u',', 0, 0).section(u'.', 1);
        throw error;
    }
    case SQLITE_BUSY:
    case SQLITE_LOCKED:
        throw SystemError(ErrorKind::FileLocked, QStringLiteral("File is locked\r\nFile: ") + file);
    case SQLITE_FULL:
        throw SystemError(ErrorKind::DiskFull, QStringLiteral("Brak miejsca na dysku: ") + file);
    case SQLITE_READONLY:
        throw SystemError(ErrorKind::ReadOnlyFile, QStringLiteral("Zbiór jest tylko do odczytu: ") + file);
    case SQLITE_CORRUPT:
    case SQLITE_NOTADB:
        throw SystemError(ErrorKind::Corrupt, QStringLiteral("Corrupt table/index header\r\nFile: ") + file);
    case SQLITE_CANTOPEN:
    case SQLITE_IOERR:
    case SQLITE_PERM:
        throw Error(ErrorKind::FileError,
                    QStringLiteral("Błąd dostępu do pliku %1 (%2)").arg(file, systemReason(detail)));
    default:
        if (detail.startsWith(QLatin1String("no such table")))
            throw tableMissing(detail.section(u' ', -1));
        throw SystemError(ErrorKind::InvalidSql, detail + QStringLiteral("\r\n") + sql);
    }
}
