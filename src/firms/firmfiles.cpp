#include "firms/firmfiles.h"

#include "base/files.h"
#include "core/copyfiles.h"
#include "core/opendatabase.h"
#include "core/relations.h"
#include "engine/copies.h"
#include "engine/firmfolder.h"
#include "engine/foldertables.h"
#include <QDir>

QString folderOfFirm(int firm)
{
    return database().root() + "/DANE." + QString::number(firm);
}

void copyModelFirm(const QString &folder)
{
    const QString model = folderOfFirm(0);
    if (!firmFolderExists(database(), model))
        return;
    if (isServerPlace(model)) { // tables are all it has
        startWithTablesOf(database(), model, folder);
        return;
    }
    const HeldFolder held(database().root(), QFileInfo(model).fileName()); // a link could lead to private files
    if (hasTables(database(), model))
        startWithTablesOf(database(), model, folder);
    ForceFolders(folder);
    const HeldFolder target = HeldFolder::around(folder + "/lidvar.db");
    for (const QString &file : QDir(held.entry({})).entryList(QDir::Files))
        if (!file.startsWith("lidvar.")) // the engine's own
            copyFile(held.entry(file), target.entry(file));
}

void makeFirmFiles(int firm)
{
    const QString folder = folderOfFirm(firm);
    copyModelFirm(folder);
    prepareFirmFolder(database(), folder);
    usesOfShared(firm).applyAll(database());
}

int freeFirmNumber(int first)
{
    return database()
        .value(R"(WITH used(k) AS (SELECT "@I" FROM bin."FIRM" UNION SELECT "@IFirma" FROM bin."POZPIT5"
                      UNION SELECT "@IFirma" FROM bin."POZPIT5A" UNION SELECT "@IFirma" FROM bin."POZPIT28"
                      UNION SELECT "@IFirma" FROM bin."PRZYCH" UNION SELECT "@IFirma" FROM bin."BANKACC"
                      UNION SELECT "@IFirma" FROM bin."VATTYPE" UNION SELECT "@IFirma" FROM bin."ADRMPD")
                  SELECT min(k) FROM (SELECT ?1 AS k UNION SELECT k+1 FROM used WHERE k>=?1 AND k<99999999
                                      EXCEPT SELECT k FROM used) AS free)",
               {first})
        .toInt();
}
