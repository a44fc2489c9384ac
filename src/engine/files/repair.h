#pragma once

#include "engine/database.h"
#include "engine/files/locks.h"
#include <QTemporaryDir>

// The care for the file in which a folder keeps its tables. Nobody else may be at work in the database meanwhile:
// TableBusy names who is.

/// Gives the room of deleted rows back to the disk. Needs free room of the file's size for a while. On a server others
/// go on working.
void packFolder(Database &database, const QString &folder);

/// Makes the declared tables that a folder lacks, empty; answers their names.
QStringList addMissingTables(Database &database, const QString &folder);

/// Reads a table and its indexes; throws Corrupt when they are damaged. Others may be at work.
void checkTable(Database &database, const QString &folder, const QString &table);

/// No key up to `last` is given by the table any more, whether a row had it or not.
void passKeys(Database &database, const QString &folder, const QString &table, qint64 last);

/// Makes a table's indexes anew, reads every row, and lifts the key counter above the greatest key. Throws Corrupt when
/// the file is damaged there; a `Rescue` then saves the rest.
void verifyTable(Database &database, const QString &folder, const QString &table);

// What follows needs no open database: it also helps where none can be opened any more.

/// As `AloneInDatabase`, for a database that is not open. This process can't open it meanwhile either.
class AloneInClosedDatabase {
public:
    explicit AloneInClosedDatabase(const QString &root);

private:
    Seats m_seats;
    LockFile m_use;
};
QStringList usersOfDatabase(const QString &root); ///< names of those who have it open

bool isInstallationFolder(const QString &folder); ///< BIN, not a firm's
/// Those that the catalogue declares for BIN or for a firm's folder.
QStringList tablesOfFolder(const QString &folder);

/// Whether the folder has a file of tables with anything in it.
bool hasTablesFile(const QString &folder);
/// Throws TableMissing or Corrupt when the folder's file is missing or can't be opened at all, and NewerSchema.
void checkTablesFile(const QString &folder);
/// Reads the whole file and changes nothing: whether every table is there, and every page and index as it should be.
/// Throws for the file of a newer program.
bool isFolderSound(const QString &folder);

/// What can be saved of a folder's file, whatever happened to it. It stands in a temporary database of its own, with
/// every declared table, until `replace` puts it into the place of that file.
class Rescue {
public:
    explicit Rescue(const QString &folder);

    struct Loss {
        QString table;
        qint64 saved = 0; ///< rows that are left
    };
    bool fileMissing = false; ///< or empty: all of its tables are missing
    QStringList missing; ///< tables that the file did not have; they are empty
    QList<Loss> damaged; ///< tables of which a part could not be read

    QString root() const { return m_root.path(); } ///< can be opened, to look at what was saved and to add to it
    /// All or nothing. Nobody may have either of the two open.
    void replace() const;

private:
    QString m_folder;
    QTemporaryDir m_root;
    QString m_saved; ///< the folder's twin in `m_root`
};
