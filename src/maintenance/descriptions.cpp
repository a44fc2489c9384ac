#include "maintenance/descriptions.h"

#include "core/opendatabase.h"
#include "engine/files/fileconnection.h"
#include "engine/firmfolder.h"
#include "firms/firmfiles.h"
#include <QDir>
#include <QFileInfo>

/// As the columns beside the memos have them: on one line, and short.
static QString shortText(const QVariant &memo, int length)
{
    return memo.toString().replace("\r\n", " ").replace(u'\n', u' ').left(length);
}

QStringList TakeDescriptions(int firm, const QString &copy)
{
    const QString own = folderOfFirm(firm), other = copy + '/' + QDir(own).dirName();
    if (QFileInfo(other + "/lidvar.db").isFile()) // somebody may have sent it
        FileConnection(other + "/lidvar.db").dropPrograms();
    if (!database().tableExists(own, "KSIEGA") || !database().tableExists(other, "KSIEGA"))
        return {};
    QStringList refused;
    const QList<QVariantList> rows =
        database().select(QString(R"(SELECT a."@I",a."Nr dowodu",b."Nr dowodu",a."Zdarzenie2",b."Zdarzenie2",
                          coalesce(b."Zdarzenie2",a."Zdarzenie2"),coalesce(b."Uwagi",a."Uwagi"),
                          coalesce(b."Notatki",a."Notatki")
                   FROM %1."KSIEGA" a JOIN %2."KSIEGA" b ON b."@I"=a."@I" ORDER BY a."@I")")
                              .arg(database().schema(own), database().schema(other)));
    releaseFirmFolder(database(), other);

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
