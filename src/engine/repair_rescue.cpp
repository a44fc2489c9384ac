#include "base/errors.h"
#include "engine/database_p.h"
#include "engine/fileconnection.h"
#include "engine/repair.h"
#include <QFile>
#include <QScopeGuard>

// A damaged file is read table by table and row by row into a new one, which then takes its place.

namespace {

/// The rows of one table, from the damaged file into the new one. Each has a connection of its own: one that met a
/// damaged page writes no more.
class RowRescue {
public:
    RowRescue(FileConnection &from, FileConnection &into, const QString &table, const QStringList &columns)
        : m_into(into)
    {
        QStringList names;
        for (const QString &column : columns)
            names.append(quotedName(column));
        const QString list = names.join(u',');
        const QString name = quotedName(table);
        m_read =
            prepare(from, QStringLiteral("SELECT rowid,%1 FROM %2 WHERE rowid>=?1 ORDER BY rowid").arg(list, name));
        m_last = prepare(from, QStringLiteral("SELECT rowid FROM %1 ORDER BY rowid DESC LIMIT 1").arg(name));
        m_write = prepare(into,
                          QStringLiteral("INSERT INTO %1(rowid,%2) VALUES(?%3)")
                              .arg(name, list, QStringLiteral(",?").repeated(columns.size())));
    }
    ~RowRescue()
    {
        for (sqlite3_stmt *statement : {m_read, m_last, m_write})
            sqlite3_finalize(statement);
    }
    RowRescue(const RowRescue &) = delete;
    RowRescue &operator=(const RowRescue &) = delete;

    /// Answers whether every row could be read.
    bool run()
    {
        if (copyFrom(INT64_MIN))
            return true;
        const qint64 last = greatestKey();
        // Behind a damaged place the next rows are looked for in ever longer steps, then the first of them.
        for (qint64 step = 1; m_copied < last && step <= last - m_copied;) {
            const qint64 before = m_copied;
            if (!canRead(before + step)) {
                step *= 2;
                continue;
            }
            qint64 bad = before + step / 2;
            qint64 good = before + step;
            while (good - bad > 1) {
                const qint64 middle = bad + (good - bad) / 2;
                (canRead(middle) ? good : bad) = middle;
            }
            if (copyFrom(good))
                break;
            m_copied = std::max(m_copied, good);
            step = 1;
        }
        return false;
    }

private:
    static sqlite3_stmt *prepare(FileConnection &file, const QString &sql)
    {
        sqlite3_stmt *statement = nullptr;
        if (const int result = sqlite3_prepare_v2(file.handle(), sql.toUtf8().constData(), -1, &statement, nullptr))
            file.fail(result, sql);
        return statement;
    }

    bool canRead(qint64 key)
    {
        sqlite3_bind_int64(m_read, 1, key);
        const int result = sqlite3_step(m_read);
        sqlite3_reset(m_read);
        return result == SQLITE_ROW || result == SQLITE_DONE;
    }

    qint64 greatestKey()
    {
        const qint64 key = sqlite3_step(m_last) == SQLITE_ROW ? sqlite3_column_int64(m_last, 0) : INT_MAX;
        sqlite3_reset(m_last);
        return key;
    }

    /// Copies rows up to the end, or to the first that can't be read: false.
    bool copyFrom(qint64 key)
    {
        sqlite3_bind_int64(m_read, 1, key);
        int result = SQLITE_ROW;
        while ((result = sqlite3_step(m_read)) == SQLITE_ROW) {
            for (int i = 0; i < sqlite3_column_count(m_read); ++i)
                sqlite3_bind_value(m_write, i + 1, sqlite3_column_value(m_read, i));
            const int written = sqlite3_step(m_write);
            sqlite3_reset(m_write);
            if (written != SQLITE_DONE && (written & 0xFF) != SQLITE_CONSTRAINT)
                m_into.fail(written);
            m_copied = sqlite3_column_int64(m_read, 0);
        }
        sqlite3_reset(m_read);
        return result == SQLITE_DONE;
    }

    FileConnection &m_into;
    sqlite3_stmt *m_read = nullptr;
    sqlite3_stmt *m_last = nullptr;
    sqlite3_stmt *m_write = nullptr;
    qint64 m_copied = 0;
};

/// Copies all tables with their indexes; answers those that lost rows.
QStringList copyTables(FileConnection &from, FileConnection &into)
{
    QStringList damaged;
    for (const QStringList &table :
         from.texts("SELECT name, sql FROM sqlite_schema WHERE type='table' AND name NOT LIKE 'sqlite%'")) {
        into.exec(table[1]);
        if (table[0].startsWith(QLatin1String("lidvar_"))) // what only the engine notes begins anew
            continue;
        QStringList columns;
        for (const QStringList &column : from.texts("SELECT name FROM pragma_table_info(?1) WHERE NOT pk", table[0]))
            columns.append(column);
        if (!RowRescue(from, into, table[0], columns).run())
            damaged.append(table[0]);
    }
    for (const QStringList &index : from.texts("SELECT sql FROM sqlite_schema WHERE type='index' AND sql<>''")) {
        try {
            into.exec(index[0]);
        } catch (const Error &error) {
            if (error.kind != ErrorKind::KeyViolation) // a damaged index let a value in twice
                throw;
        }
    }
    into.exec("PRAGMA user_version=" + from.texts("PRAGMA user_version").value(0).value(0));
    return damaged;
}

} // namespace

Rescue rescueFolder(const QString &folder)
{
    const QString file = databaseFile(folder);
    const QString draft = file + QStringLiteral(".rescue");
    const auto removeDraft = [&] {
        for (const char *ending : {"", "-journal"})
            QFile::remove(draft + QLatin1String(ending));
    };
    removeDraft();
    const auto done = qScopeGuard(removeDraft);
    FileConnection into(draft, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE);
    into.exec("PRAGMA synchronous=OFF"); // until it is whole it is worth nothing

    Rescue rescue;
    {
        FileConnection from(file);
        rescue.readable = !from.texts("SELECT name FROM sqlite_schema").isEmpty();
        if (rescue.readable) {
            into.exec("BEGIN");
            rescue.damaged = copyTables(from, into);
            into.exec("COMMIT");
        }
    }
    rescue.kept = folder + QStringLiteral("/lidvar.damaged.db");
    QFile::remove(rescue.kept);
    if (!QFile::copy(file, rescue.kept))
        throw Error(ErrorKind::FileError, QStringLiteral("Nie można zapisać pliku ") + rescue.kept);
    FileConnection(file).takeContentsOf(into);
    return rescue;
}
