#include "engine/store.h"

#include "engine/catalogue.h"
#include "engine/files/filestore.h"

/// 23 bits of the name, 32 of the row's key (the table as a whole has 0, which no row has).
qint64 Locks::table(const QString &name)
{
    quint32 hash = 2166136261U;
    for (const char c : tableNameOf(name).toUtf8())
        hash = (hash ^ quint8(c)) * 16777619U;
    return qint64((hash ^ hash >> 23) & 0x7FFFFF) << 40;
}

std::unique_ptr<Store> openStore(Connection &connection, const QString &root)
{
    return std::make_unique<FileStore>(connection, root);
}

void startStore(const QString &root)
{
    FileStore::start(root);
}

bool isStore(const QString &root)
{
    return FileStore::isAt(root);
}
