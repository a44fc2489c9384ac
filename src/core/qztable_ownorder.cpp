// The user's own order of the rows of a table with the column "@J".

#include "core/qztable_p.h"
#include "core/typedrows.h"
#include "engine/server/serverupkeep.h"

/// Gives a place to rows that have none, behind the others and by name, and makes the own order the table's first
/// choice.
void QzTable::Private::prepareOwnOrder()
{
    if (!t.findField("@J"))
        return;
    Database &db = t.database();
    const QString table = t.sqlName();
    if (mayWrite(db, t.databaseName()) && hasRows(db, table + R"( WHERE coalesce("@J",0)=0)")) {
        Transaction transaction(db, t.databaseName());
        db.exec(QString(R"(WITH places AS (
                SELECT "@I" AS id, row_number() OVER (ORDER BY %2,"@I") + (SELECT coalesce(max("@J"),0) FROM %1) AS place
                FROM %1 WHERE coalesce("@J",0)=0)
            UPDATE %1 SET "@J"=(SELECT place FROM places WHERE id="@I") WHERE coalesce("@J",0)=0)")
                    .arg(table, t.findField("Nazwa") ? R"("Nazwa")" : R"("@I")"));
        transaction.commit();
        t.refresh();
    }
    if (!t.indexFieldNames().isEmpty())
        return;
    const QString ownOrder = "Własne ułożenie";
    if (t.definition() && t.definition()->index(ownOrder))
        t.setIndexName(ownOrder);
    else
        t.setIndexFieldNames("@J");
}

/// A new row goes behind the row where the insert started, a moved one before the row that has its place now.
void QzTable::Private::shiftOwnOrder()
{
    Field *place = t.findField("@J");
    if (!place)
        return;
    if (t.state() == DatasetState::Insert)
        *place = orderBefore + 1;
    else if (place->asInteger() == orderBefore)
        return;
    t.database().exec("UPDATE " + t.sqlName() + R"( SET "@J"="@J"+1 WHERE "@J">=?1 AND "@I"<>?2)",
                      {place->asInteger(), t["@I"].asInteger()});
    orderShifted = true;
}
