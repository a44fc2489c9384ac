#include "engine/copies.h"

#include "base/files.h"
#include "engine/database_p.h"
#include "engine/fileconnection.h"
#include <QFile>
#include <QFileInfo>

void copyTablesTo(Database &database, const QString &folder, const QString &file)
{
    database.schema(folder); // throws when there is none
    QFile::remove(file);
    ForceFileFolder(file);
    FileConnection source(databaseFile(folder)); // who only reads can't take back what a crash left half written
    FileConnection target(file, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE);
    target.takeContentsOf(source);
}

void startWithTablesOf(Database &database, const QString &model, const QString &folder)
{
    copyTablesTo(database, model, databaseFile(folder));
}

void takeTablesFrom(Database &database, const QString &folder, const QString &file)
{
    const AloneInDatabase alone(database);
    const QString schema = database.schema(folder);
    FileConnection source(file, SQLITE_OPEN_READONLY);
    const int version = source.version();
    if (version == 0)
        throw Error(ErrorKind::FileError, QStringLiteral("To nie jest kopia bazy danych: ") + file);
    checkVersion(version, file);
    FileConnection(databaseFile(folder)).takeContentsOf(source);
    database.d().bySchema(schema).opening = Database::Private::nextOpening(); // its counts of commits begin anew
    // So does the count of changes to its schema, by which SQLite would see that the tables lie elsewhere now.
    database.d().execute("PRAGMA writable_schema=RESET");
    database.d().createOrUpgrade(schema, folder);
}

QByteArray readFileOfFolder(const QString &file)
{
    return file == databaseFile(QFileInfo(file).path()) ? FileConnection(file).bytes() : readOwnFile(file);
}
