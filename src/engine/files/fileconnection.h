#pragma once

#include "base/files.h"
#include "engine/store.h"
#include <QStringList>
#include <functional>

struct sqlite3;

/// A connection of its own to one database file, for what an attached one can't do. It knows our collations; its errors
/// are those of every other connection.
class FileConnection {
public:
    enum Way {
        Read,
        ReadUnlocked, ///< what nobody writes meanwhile and no log goes on with: in half the time
        Write,
        Create ///< when there is none
    };
    explicit FileConnection(const QString &file, Way way = Write);
    ~FileConnection();
    FileConnection(const FileConnection &) = delete;
    FileConnection &operator=(const FileConnection &) = delete;

    /// For a file that is worth nothing after a crash: nothing waits for the disk any more.
    void setTemporary();
    void exec(const QString &sql); ///< one statement
    /// One that SQL on this connection can call for a text; null stays null. It must not throw.
    void addFunction(const char *name, std::function<QString(const QString &text)> function);
    void dropIndexes(); ///< those that were declared; the engine makes them anew
    /// The program makes no views, triggers and expressions in tables. Those of a file that somebody sent would run in
    /// our queries, without end perhaps. Throws where a table can't be had without them.
    void dropPrograms();
    void emptyLog(); ///< what was committed stands in the file itself then; nobody else may be at work
    /// The rows of a SELECT, as far as they can be read; `value` is its parameter.
    QList<QStringList> texts(const QString &sql, const QString &value = {});
    TablesVersion version(); ///< its size is 0 when it can't be read
    void setVersion(TablesVersion version);
    bool isWhole() { return texts("PRAGMA integrity_check(1)").value(0).value(0) == "ok"; } ///< every page and index
    /// What SQLite itself doesn't check: a garbled way of writing, or encoding of texts, shows only when it is used.
    bool hasUsualHead();
    bool hasDeclaredColumns(const QString &table); ///< all that the catalogue has for it
    /// The file as it lies on the disk at one moment, however damaged it is.
    QByteArray bytes();
    /// Replaces everything in the file, however damaged it is, by what the other one holds: all or nothing.
    void takeContentsOf(FileConnection &other);

    sqlite3 *handle() const { return m_handle; }
    [[noreturn]] void fail(int code, const QString &sql = {}) const;

private:
    QString m_file;
    HeldFolder m_folder; ///< SQLite opens more than one file there
    sqlite3 *m_handle = nullptr;
};
