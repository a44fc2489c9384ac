#include "core/countedrows.h"

#include "core/exceptions.h"
#include "core/opendatabase.h"
#include "engine/catalogue.h"

namespace {

/// What waits for the end of a transaction of the caller's: written at once for all its rows, when the last of them has
/// handed over its changes. Rows that were taken back hand over nothing. Until then the new uses stand beside the rows,
/// so that a crash can't leave a counter too low.
struct WaitingCounts {
    WaitingCounts(Database &database, const QString &rowsFolder) : db(database), folder(rowsFolder) { }
    ~WaitingCounts()
    {
        showErrors([this] {
            changes.applyAll(db);
            if (noted.isEmpty())
                return;
            Transaction done(db, folder);
            noted.noteDue(db, folder, -1);
            done.commit();
        });
    }
    WaitingCounts(const WaitingCounts &) = delete;

    Database &db;
    QString folder;
    UseCountChanges changes;
    UseCountChanges noted;
};

} // namespace

void countAfterCommit(Database &db, const QString &folder, const UseCountChanges &changes)
{
    static std::weak_ptr<WaitingCounts> current;
    if (changes.isEmpty())
        return;
    auto waiting = current.lock();
    if (!waiting)
        current = waiting = std::make_shared<WaitingCounts>(db, folder);
    changes.raises().noteDue(db, folder);
    Transaction::afterCommit(db, [waiting, changes] {
        waiting->changes.add(changes);
        waiting->noted.add(changes.raises());
    });
}

/// The counters follow rows that begin (1) or cease (-1) to use others.
static void countUses(const QString &table, const QList<ColumnValues> &rows, int by)
{
    const QString folder = database().folderOf(table);
    UseCountChanges uses;
    for (const Relation &relation : relationsOf(table))
        for (const ColumnValues &row : rows)
            for (const auto &[column, value] : row)
                if (column == relation.field)
                    uses.add(database().folderOf(relation.master), relation.master, value.toInt(), by);
    uses.apply(database(), folder);
    countAfterCommit(database(), folder, uses.outside(folder));
}

int InsertCountedRow(const QString &table, const ColumnValues &values)
{
    const UsesCountedByHand counted(database());
    const int id = InsertRow(table, values);
    countUses(table, {values}, 1);
    return id;
}

void DeleteCountedRows(const QString &table, const QString &condition, const QVariantList &values)
{
    const UsesCountedByHand counted(database());
    const QString rows =
        " FROM " + database().schema(database().folderOf(table)) + '.' + quotedName(table) + " WHERE " + condition;
    QList<ColumnValues> gone;
    for (const Relation &relation : relationsOf(table))
        for (const QVariantList &row : database().select("SELECT " + quotedName(relation.field) + rows, values))
            gone << ColumnValues{{relation.field, row[0]}};
    database().exec("DELETE" + rows, values);
    countUses(table, gone, -1);
}
