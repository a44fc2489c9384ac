#include "data/firstrows.h"

#include "core/typedrows.h"
#include "database/databasefolder.h"
#include "engine/catalogue.h"
#include "engine/database.h"
#include <QTemporaryDir>

void addFirstRows(Database &database, const QStringList &tables)
{
    static const QStringList access{"USERS", "RIGHTS", "TBRIGHTS"};
    const QTemporaryDir folder;
    createDatabase(folder.filePath("new"));
    Database fresh(folder.filePath("new"));
    Transaction together(database, database.installationFolder());
    for (const QString &name : tables) {
        const QString table = "bin." + quotedName(name);
        if (access.contains(name) || !Catalogue::instance().find(name) || hasRows(database, table))
            continue;
        const QStringList columns =
            mapped(listOf<QString>(fresh, "SELECT name FROM pragma_table_info(?1)", {name}), quotedName);
        for (const QVariantList &row : fresh.select("SELECT * FROM " + table))
            database.exec(QString("INSERT INTO %1(%2) VALUES(?%3)")
                              .arg(table, columns.join(','), QString(",?").repeated(row.size() - 1)),
                          row);
    }
    together.commit();
}
