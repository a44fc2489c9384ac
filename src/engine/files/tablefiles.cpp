/*
 * Builds the paths of a folder's own files, and handles the database file where a plain opening
 * would do harm: before SQLite opens it, and when its bytes are read.
 */
#include "engine/files/tablefiles.h"

#include "base/errors.h"
#include "base/files.h"
#include "engine/files/fileconnection.h"
#include <QFileInfo>
#include <fcntl.h>
#include <unistd.h>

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

void claimDatabaseFile(const QString &file, const QString &name, bool create)
{
    const QFileInfo found(file);
    if (found.isSymLink())
        throw Error(ErrorKind::FileError, QStringLiteral("Plik bazy danych nie może być dowiązaniem: ") + name);
    if (create && !found.exists())
        if (const int made = openOwnFile(file, O_RDWR | O_CREAT); made >= 0)
            ::close(made); // nobody has SQLite's locks on it yet
}

QByteArray readFileOfFolder(const QString &file)
{
    // The path is compared as text: "/x/DANE.3/lidvar.db" goes through FileConnection, while any
    // other name, such as the lidvar.keys beside it, is read directly.
    return file == databaseFile(QFileInfo(file).path()) ? FileConnection(file).bytes() : readOwnFile(file);
}
