#include "maintenance/descriptions.h"

#include "core/opendatabase.h"
#include "core/sharedfiles.h"
#include "engine/files/fileconnection.h"
#include "engine/firmfolder.h"
#include "firms/firmfiles.h"
#include <QFileInfo>
#include <QHash>

/// As the columns beside the memos have them: on one line, and short.
static QString shortText(const QVariant &memo, int length)
{
    return memo.toString().replace("\r\n", " ").replace(u'\n', u' ').left(length);
}

/// What the entries of a copy say, by their keys.
static QHash<int, QVariantList> entriesOfCopy(const QString &copy, const QString &folder)
{
    const auto clean = [](const QString &file) {
        if (QFileInfo(file).isFile()) // somebody may have sent it
            FileConnection(file).dropPrograms();
    };
    clean(folder + "/lidvar.db");
    std::optional<Database> beside; // a server reaches no files of this computer
    if (isDatabaseOnServer()) {
        clean(copy + "/BIN/lidvar.db");
        beside.emplace(copy);
    }
    Database &opened = beside ? *beside : database();
    QHash<int, QVariantList> entries;
    if (!opened.tableExists(folder, "KSIEGA"))
        return entries;
    for (const QVariantList &row : opened.select(R"(SELECT "@I","Nr dowodu","Zdarzenie2","Uwagi","Notatki" FROM )"
                                                 + opened.schema(folder) + R"(."KSIEGA")"))
        entries.insert(row[0].toInt(), row);
    releaseFirmFolder(opened, folder);
    return entries;
}

QStringList restoreDescriptions(int firm, const QString &copy)
{
    const QString own = folderOfFirm(firm);
    if (!database().tableExists(own, "KSIEGA"))
        return {};
    const QHash<int, QVariantList> others = entriesOfCopy(copy, copy + "/DANE." + QString::number(firm));
    QStringList refused;
    QList<QVariantList> rows;
    for (const QVariantList &entry : database().select(
             QString(R"(SELECT "@I","Nr dowodu","Zdarzenie2","Uwagi","Notatki" FROM %1."KSIEGA" ORDER BY "@I")")
                 .arg(database().schema(own)))) {
        const auto other = others.constFind(entry[0].toInt());
        if (other == others.constEnd())
            continue;
        const auto text = [&](int place) { return (*other)[place].isNull() ? entry[place] : (*other)[place]; };
        rows.append({entry[0], entry[1], (*other)[1], entry[2], (*other)[2], text(2), text(3), text(4)});
    }

    Transaction transaction(database(), own);
    const QString update = QString(R"(UPDATE %1."KSIEGA" SET "Zdarzenie2"=?2,"@Zdarzenie2"=?3,"Uwagi"=?4,"Notatki"=?5,
                                      "Notatki20znakow"=?6 WHERE "@I"=?1)")
                               .arg(database().schema(own));
    for (const QVariantList &row : rows) {
        const QString entry = QString("Firma nr %1 @i=%2: Niezgodne pola ").arg(firm).arg(row[0].toInt());
        const auto differ = [&](const char *field, int place) {
            refused << entry + field + " (" + row[place + 1].toString() + ") i (" + row[place].toString() + ')';
        };
        if (row[1] != row[2])
            differ("Nr dowodu", 1);
        else if (!row[3].isNull() && row[3] != row[4])
            differ("Opis zdarzenia", 3);
        else
            database().exec(update, {row[0], row[5], shortText(row[5], 100), row[6], row[7], shortText(row[7], 20)});
    }
    transaction.commit();
    return refused;
}
