/*
 * Finds numbers that a detail table refers to and its master table lacks, and appends a master row
 * under each. links() picks the relations whose two tables both lie in the folder, add() mends one
 * relation, and nextFiller() supplies unused names for required fields that aren't numeric.
 */
#include "import/missingrows.h"

#include "core/opendatabase.h"
#include "core/relations.h"
#include "core/typedrows.h"
#include "engine/table.h"

QList<MissingRows::Link> MissingRows::links(const QString &folder)
{
    const bool isBin = folder == database().installationFolder();
    const auto liesHere = [&](const QString &table) {
        return liesInInstallation(table, firmOfFolder(folder)) == isBin;
    };
    QList<Link> found;
    for (const auto &[detail, field, master] : tableRelations())
        if (master != "RIGHTS" && liesHere(detail) && liesHere(master))
            found.append({detail, field, master});
    return found;
}

void MissingRows::add(const QString &folder, const Link &link)
{
    const auto inSql = [&](const QString &table) { return database().schema(folder) + '.' + quotedName(table); };
    // Zero and NULL fail the >0 and count as no reference, so the zeros that go into required
    // numbers below open no new gaps.
    const QList<QVariantList> keys =
        database().select(QString(R"(SELECT DISTINCT %1 FROM %2 WHERE %1>0 AND %1 NOT IN (SELECT "@I" FROM %3))")
                              .arg(quotedName(link.field), inSql(link.detail), inSql(link.master)));
    if (keys.isEmpty())
        return;
    Table table(database(), link.master);
    table.setDatabaseName(folder);
    table.open();
    Transaction together(database(), folder);
    for (const QVariantList &key : keys) {
        // The key has to be set before append(), so that the new row takes the number that the
        // details already hold.
        table.setNextKey(key.first().toInt());
        table.append();
        for (const auto &field : table.fields())
            if (field->required)
                field->setValue(field->isNumeric()
                                    ? QVariant(0)
                                    : QVariant(nextFiller(database(), folder, link.master, field->name())));
        table.post();
    }
    together.commit();
}

QString MissingRows::nextFiller(Database &database, const QString &folder, const QString &table, const QString &column)
{
    const QString taken =
        QString("%1.%2 WHERE trim(%3)=?1").arg(database.schema(folder), quotedName(table), quotedName(column));
    QString filler = nextFiller();
    // The counter isn't set back between tables: with NN0 and NN1 taken the result is NN2, and the
    // next call starts at NN3.
    while (hasRows(database, taken, {filler}))
        filler = nextFiller();
    return filler;
}

void MissingRows::addAll(const QString &folder)
{
    for (const Link &link : links(folder))
        add(folder, link);
}
