#include "engine/files/fileconnection.h"

#include "engine/database_p.h"
#include "engine/files/sqlitefiles.h"
#include "engine/files/tablefiles.h"
#include "engine/foldertables.h"
#include <QFileInfo>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QUrl>
#include <memory>
#include <sqlite3.h>

FileConnection::FileConnection(const QString &file, Way way) : m_file(file), m_folder(HeldFolder::around(file))
{
    const QString held = m_folder.entry(QFileInfo(file).fileName());
    claimDatabaseFile(held, file, way == Create);
    SqliteFiles::use();
    const int flags = way == Read ? SQLITE_OPEN_READONLY
        : way == ReadUnlocked     ? SQLITE_OPEN_READONLY | SQLITE_OPEN_URI
        : way == Write            ? SQLITE_OPEN_READWRITE
                                  : SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE;
    const QString name = way == ReadUnlocked ? "file:" + QUrl::toPercentEncoding(held, "/") + "?immutable=1" : held;
    const int result = sqlite3_open_v2(name.toUtf8().constData(), &m_handle, flags, nullptr);
    if (result != SQLITE_OK) {
        const QString detail = QString::fromUtf8(sqlite3_errmsg(m_handle));
        sqlite3_close_v2(m_handle);
        throwSqlError(result, detail, file);
    }
    sqlite3_extended_result_codes(m_handle, 1);
    sqlite3_busy_timeout(m_handle, 5'000);
    sqlite3_wal_autocheckpoint(m_handle, 0); // others may be writing, see `FileFolder::emptyLog`
    registerFunctions(m_handle);
}

FileConnection::~FileConnection()
{
    sqlite3_close_v2(m_handle);
}

void FileConnection::setTemporary()
{
    exec("PRAGMA journal_mode=DELETE"); // everything would be written twice
    exec("PRAGMA synchronous=OFF");
}

void FileConnection::exec(const QString &sql)
{
    sqlite3_stmt *statement = nullptr;
    int result = sqlite3_prepare_v2(m_handle, sql.toUtf8().constData(), -1, &statement, nullptr);
    while (result == SQLITE_OK || result == SQLITE_ROW)
        result = sqlite3_step(statement);
    sqlite3_finalize(statement);
    if (result != SQLITE_DONE)
        fail(result, sql);
}

void FileConnection::addFunction(const char *name, std::function<QString(const QString &)> function)
{
    using Function = decltype(function);
    const auto call = [](sqlite3_context *context, int, sqlite3_value **values) {
        const auto *text = reinterpret_cast<const char *>(sqlite3_value_text(values[0]));
        if (!text)
            return sqlite3_result_null(context);
        const QByteArray result =
            (*static_cast<Function *>(sqlite3_user_data(context)))(QString::fromUtf8(text)).toUtf8();
        sqlite3_result_text(context, result.constData(), int(result.size()), SQLITE_TRANSIENT);
    };
    sqlite3_create_function_v2(m_handle, name, 1, SQLITE_UTF8, new Function(std::move(function)), call, nullptr,
                               nullptr, [](void *kept) { delete static_cast<Function *>(kept); });
}

bool FileConnection::hasUsualHead()
{
    const QByteArray head = bytes().left(100);
    const QByteArray journalled("\1\1", 2); // written and read with a rollback journal
    const QByteArray logged("\2\2", 2);
    const QByteArray utf8("\0\0\0\1", 4);
    return (head.mid(18, 2) == journalled || head.mid(18, 2) == logged) && head.mid(56, 4) == utf8;
}

bool FileConnection::hasDeclaredColumns(const QString &table)
{
    QSet<QString> present;
    for (const QStringList &column : texts("SELECT name FROM pragma_table_info(?1)", table))
        present.insert(foldedName(column[0]));
    return std::ranges::all_of(Catalogue::instance().find(table)->columns,
                               [&](const ColumnDef &column) { return present.contains(foldedName(column.name)); });
}

void FileConnection::emptyLog()
{
    texts("PRAGMA user_version"); // only then it knows of the log, even if it can't read the file
    sqlite3_wal_checkpoint_v2(m_handle, nullptr, SQLITE_CHECKPOINT_TRUNCATE, nullptr, nullptr);
}

QByteArray FileConnection::bytes()
{
    // Reading keeps writers out and takes back what a crash left half written. Into a file that can't be read at all
    // nobody writes.
    const int reading = sqlite3_exec(m_handle, "BEGIN; PRAGMA user_version", nullptr, nullptr, nullptr) & 0xFF;
    const auto done = qScopeGuard([this] { sqlite3_exec(m_handle, "ROLLBACK", nullptr, nullptr, nullptr); });
    if (reading != SQLITE_OK && reading != SQLITE_CORRUPT && reading != SQLITE_NOTADB)
        fail(reading);
    if (QFileInfo(m_file + "-wal").size() > 0) {
        sqlite3_int64 size = 0; // as SQLite sees it: what was committed last stands in the log only
        const std::unique_ptr<unsigned char, void (*)(void *)> whole(sqlite3_serialize(m_handle, "main", &size, 0),
                                                                     sqlite3_free);
        if (whole)
            return QByteArray(reinterpret_cast<const char *>(whole.get()), size);
        emptyLog(); // nobody can work with the file
    }

    sqlite3_file *file = nullptr;
    sqlite3_file_control(m_handle, "main", SQLITE_FCNTL_FILE_POINTER, &file);
    sqlite3_int64 size = 0;
    int result = file && file->pMethods ? file->pMethods->xFileSize(file, &size) : SQLITE_CANTOPEN;
    QByteArray contents(size, '\0');
    constexpr sqlite3_int64 atOnce = 65536; // the largest page: SQLite reads no more
    for (sqlite3_int64 place = 0; place < size && result == SQLITE_OK; place += atOnce)
        result = file->pMethods->xRead(file, contents.data() + place, int(std::min(atOnce, size - place)), place);
    if (result != SQLITE_OK)
        throwSqlError(SQLITE_IOERR, QString::fromUtf8(sqlite3_errstr(result)), m_file);
    return contents;
}

void FileConnection::takeContentsOf(FileConnection &other)
{
    const bool isNew = QFileInfo(m_file).size() == 0;
    const bool hasLog = QFileInfo::exists(m_file + "-wal"); // somebody has it open
    if (hasLog)
        texts("PRAGMA user_version"); // else SQLite would take an empty one for none
    sqlite3_db_config(m_handle, SQLITE_DBCONFIG_RESET_DATABASE, 1, nullptr);
    sqlite3_backup *copy = sqlite3_backup_init(m_handle, "main", other.m_handle, "main");
    if (!copy)
        fail(sqlite3_errcode(m_handle));
    const int result = sqlite3_backup_step(copy, -1);
    sqlite3_backup_finish(copy);
    sqlite3_db_config(m_handle, SQLITE_DBCONFIG_RESET_DATABASE, 0, nullptr);
    if (result != SQLITE_DONE)
        fail(result);
    if (hasLog)
        emptyLog();
    else if (!isNew) // the other one may have a log, and who only reads this one could make none
        exec("PRAGMA journal_mode=DELETE");
}

/// Whether a declaration is made of columns, and for an index of a simple condition on its rows: nothing is reckoned.
static bool isPlain(QString declaration)
{
    static const QRegularExpression quoted(R"("(?:[^"]|"")*+"|'(?:[^']|'')*+')");
    static const QRegularExpression plain(
        R"(\ACREATE (?:TABLE \w+\s*\((?:[\w\s,]++|\(\d+\)|(?<=KEY|UNIQUE)\([\w\s,]++\))*+\)(?: WITHOUT ROWID)?)"
        R"(|(?:UNIQUE )?INDEX \w+ ON \w+\s*\([\w\s,]++\)(?: WHERE (?:[\w\s<>=]++|(?<=coalesce)\(\w+,\d+\))*+)?)\z)",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    return plain.match(declaration.replace(quoted, "x")).hasMatch();
}

void FileConnection::dropPrograms()
{
    for (const QStringList &row :
         texts("SELECT type,name,sql FROM sqlite_schema WHERE sql IS NOT NULL ORDER BY type")) {
        if ((row[0] == "table" || row[0] == "index") && isPlain(row[2]))
            continue;
        if (row[0] == "table")
            throw Error(ErrorKind::Corrupt, "Uszkodzony zbiór " + m_file);
        exec("DROP " + row[0] + " IF EXISTS " + quotedName(row[1]));
    }
}

void FileConnection::dropIndexes()
{
    for (const QStringList &row : texts("SELECT name FROM sqlite_schema WHERE type='index' AND sql IS NOT NULL"))
        exec("DROP INDEX " + quotedName(row.first()));
}

QList<QStringList> FileConnection::texts(const QString &sql, const QString &value)
{
    QList<QStringList> rows;
    sqlite3_stmt *statement = nullptr;
    sqlite3_prepare_v2(m_handle, sql.toUtf8().constData(), -1, &statement, nullptr);
    if (!value.isEmpty())
        sqlite3_bind_text(statement, 1, value.toUtf8().constData(), -1, SQLITE_TRANSIENT);
    while (statement && sqlite3_step(statement) == SQLITE_ROW) {
        QStringList row;
        for (int i = 0; i < sqlite3_column_count(statement); ++i)
            row.append(QString::fromUtf8(reinterpret_cast<const char *>(sqlite3_column_text(statement, i))));
        rows.append(row);
    }
    sqlite3_finalize(statement);
    return rows;
}

TablesVersion FileConnection::version()
{
    const auto number = [this](const char *sql) { return texts(sql).value(0).value(0).toInt(); };
    return {number("PRAGMA user_version"), number("SELECT checksum FROM lidvar_version")};
}

void FileConnection::setVersion(TablesVersion version)
{
    for (const QString &command : versionSql("main", version))
        exec(command);
}

void FileConnection::fail(int code, const QString &sql) const
{
    throwSqlError(code, QString::fromUtf8(sqlite3_errmsg(m_handle)), m_file, sql);
}
