#include "firms/firmfiles.h"

#include "base/files.h"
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

void CopyModelFirm(const QString &folder)
{
    const QString model = folderOfFirm(0);
    if (!pathExists(model))
        return;
    const HeldFolder held(database().root(), QFileInfo(model).fileName()); // a link could lead to private files
    if (hasTablesFile(model))
        startWithTablesOf(database(), model, folder);
    for (const QString &file : QDir(held.entry({})).entryList(QDir::Files))
        if (!file.startsWith("lidvar.")) // the engine's own
            CopyFile(held.entry(file), folder + '/' + file);
}

void MakeFirmFiles(int firm)
{
    const QString folder = folderOfFirm(firm);
    CopyModelFirm(folder);
    prepareFirmFolder(database(), folder);
    UsesOfShared(firm).applyAll(database());
}
