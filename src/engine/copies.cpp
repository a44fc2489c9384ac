#include "engine/copies.h"

#include "base/files.h"
#include "engine/database_p.h"
#include "engine/files/tablefiles.h"
#include "engine/foldertables.h"
#include <QFile>
#include <QTemporaryDir>

void copyTablesTo(Database &database, const QString &folder, const QString &file)
{
    const QString schema = database.schema(folder); // throws when there is none
    QFile::remove(file);
    ForceFileFolder(file);
    database.d().bySchema(schema).stored->copyTo(file);
}

void startWithTablesOf(Database &database, const QString &model, const QString &folder)
{
    if (!isServerPlace(folder)) {
        copyTablesTo(database, model, databaseFile(folder));
        return;
    }
    const QTemporaryDir between;
    const QString file = between.filePath(QStringLiteral("lidvar.db"));
    copyTablesTo(database, model, file);
    database.d().bySchema(database.d().attachOther(folder, true)).stored->takeFrom(file);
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

int markOf(Database &database)
{
    return database.value(QStringLiteral("PRAGMA bin.application_id")).toInt();
}

void setMark(Database &database, int mark)
{
    database.exec(QStringLiteral("PRAGMA bin.application_id=") + QString::number(mark));
}
