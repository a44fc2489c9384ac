#include "engine/copies.h"

#include "base/files.h"
#include "engine/database_p.h"
#include "engine/files/fileconnection.h"
#include "engine/files/tablefiles.h"
#include <QFile>
#include <QFileInfo>

void copyTablesTo(Database &database, const QString &folder, const QString &file)
{
    const QString schema = database.schema(folder); // throws when there is none
    QFile::remove(file);
    ForceFileFolder(file);
    database.d().bySchema(schema).stored->copyTo(file);
}

void startWithTablesOf(Database &database, const QString &model, const QString &folder)
{
    copyTablesTo(database, model, databaseFile(folder));
}

void takeTablesFrom(Database &database, const QString &folder, const QString &file)
{
    const AloneInDatabase alone(database);
    const QString schema = database.schema(folder);
    Database::Private::Attached &own = database.d().bySchema(schema);
    own.stored->takeFrom(file);
    own.opening = Database::Private::nextOpening(); // its counts of commits begin anew
    database.d().createOrUpgrade(schema, folder);
}

QByteArray readFileOfFolder(const QString &file)
{
    return file == databaseFile(QFileInfo(file).path()) ? FileConnection(file).bytes() : readOwnFile(file);
}
