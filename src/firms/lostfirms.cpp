#include "firms/lostfirms.h"

#include "core/relations.h"
#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "engine/files/repair.h"
#include "engine/foldertables.h"
#include "engine/table.h"
#include "firms/currentfirm.h"
#include <QFileInfo>

/// A firm shared a dictionary when its documents name rows of it and its own is empty.
static bool shares(Database &saved, const QString &folder, const QString &dictionary)
{
    const QString schema = saved.schema(folder) + '.';
    return !hasRows(saved, schema + quotedName(dictionary))
        && std::ranges::any_of(tableRelations(), [&](const Relation &relation) {
               return relation.master == dictionary
                   && hasRows(saved,
                              schema + quotedName(relation.detail) + " WHERE " + quotedName(relation.field) + ">0");
           });
}

QStringList restoreFirms(Database &saved, const QStringList &firmFolders)
{
    Table firm(saved, "FIRM");
    firm.open();
    QStringList names;
    for (const QString &folder : firmFolders) {
        const int number = firmOfFolder(folder);
        if (firm.locateKnown("@I", {number}))
            continue;
        const bool readable = isServerPlace(saved.root()) || isFolderSound(folder);
        firm.setNextKey(number);
        firm.append();
        setFirmDefaults(firm);
        firm["@I"] = number;
        firm["Nazwa"] = names.emplace_back("ODZYSKANA FIRMA " + QString::number(number));
        firm["Katalog"] = QFileInfo(folder).fileName();
        firm["KontrGlobal"] = readable && shares(saved, folder, "KONTRAH");
        firm["ZdarzGlobal"] = readable && shares(saved, folder, "ZDARZEN");
        firm["KontraktGlobal"] = readable && shares(saved, folder, "KNTRKTKS");
        firm.post();
    }
    if (names.isEmpty())
        return {};
    return {"Firmy, których nazwę, dane i ustawienia trzeba wpisać na nowo: " + names.join(", ") + '.'};
}
