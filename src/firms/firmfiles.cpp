#include "firms/firmfiles.h"

#include "core/copyfiles.h"
#include "core/opendatabase.h"
#include "core/relations.h"
#include "engine/copies.h"
#include "engine/firmfolder.h"
#include "engine/repair.h"
#include <QDir>

QString folderOfFirm(int firm)
{
    return database().root() + "/DANE." + QString::number(firm);
}

void MakeFirmFiles(int firm)
{
    const QString model = folderOfFirm(0);
    const QString folder = folderOfFirm(firm);
    if (hasTablesFile(model))
        startWithTablesOf(database(), model, folder);
    for (const QString &file : QDir(model).entryList(QDir::Files))
        if (!file.startsWith("lidvar.")) // the engine's own
            CopyFile(model + '/' + file, folder + '/' + file);
    prepareFirmFolder(database(), folder);
    UsesOfShared(firm).applyAll(database());
}
