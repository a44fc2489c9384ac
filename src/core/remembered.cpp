#include "core/remembered.h"

QList<qint64> changesOf(std::initializer_list<const char *> tables, const QString &folder)
{
    QList<qint64> changes;
    for (const QString table : tables)
        changes << database().changeOf(folder.isEmpty() ? database().folderOf(table) : folder, table);
    return changes;
}
