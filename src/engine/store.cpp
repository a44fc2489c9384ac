#include "engine/store.h"

#include "engine/catalogue.h"
#include "engine/files/filestore.h"
#include "engine/foldertables.h"
#include "engine/server/serverstore.h"

/// 23 bits of the name, 32 of the row's key (the table as a whole has 0, which no row has).
qint64 Locks::table(const QString &name)
{
    quint32 hash = 2166136261U;
    for (const char c : tableNameOf(name).toUtf8())
        hash = (hash ^ quint8(c)) * 16777619U;
    return qint64((hash ^ hash >> 23) & 0x7FFFFF) << 40;
}

void StoredFolder::failIfLost()
{
    if (isLost())
        failAsLost();
}

void StoredFolder::failAsLost()
{
    throw Error(ErrorKind::General, QStringLiteral("Transakcja została wycofana."));
}

bool isServerPlace(const QString &path)
{
    return path.startsWith(QLatin1String("server:"));
}

std::unique_ptr<Store> openStore(Connection &connection, const QString &root)
{
    if (isServerPlace(root))
        return std::make_unique<ServerStore>(connection, root);
    return std::make_unique<FileStore>(connection, root);
}

void startStore(const QString &root)
{
    isServerPlace(root) ? ServerStore::start(root) : FileStore::start(root);
}

bool isStore(const QString &root)
{
    return isServerPlace(root) ? ServerStore::isAt(root) : FileStore::isAt(root);
}
