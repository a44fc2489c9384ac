#include "engine/sqlerrors.h"

#include "base/systemreason.h"
#include <sqlite3.h>

Error tableMissing(const QString &place)
{
    return SystemError(ErrorKind::TableMissing, QStringLiteral("Table does not exist\r\nFile: ") + place);
}

Error fieldMissing(const QString &table, const QString &field)
{
    SystemError error(ErrorKind::General, QStringLiteral("%1: Field '%2' not found").arg(table, field));
    error.field = field;
    return error;
}

Error tablesDamaged(const QString &place)
{
    return SystemError(ErrorKind::Corrupt, QStringLiteral("Corrupt table/index header\r\nFile: ") + place);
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
        throw tablesDamaged(file);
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

void throwFileLocked(const QString &place, const QString &user)
{
    SystemError error(ErrorKind::FileLocked,
                      QStringLiteral("File is locked\r\nFile: ") + place
                          + (user.isEmpty() ? QString() : QStringLiteral("\r\nUser: ") + user));
    error.user = user;
    throw error;
}
