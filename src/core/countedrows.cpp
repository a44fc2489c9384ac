#include "core/countedrows.h"

#include "core/exceptions.h"
#include "core/typedrows.h"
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

static UseCountChanges usesOf(const QString &table, const QList<ColumnValues> &rows)
{
    UseCountChanges uses;
    for (const Relation &relation : relationsOf(table))
        for (const ColumnValues &row : rows)
            for (const auto &[column, value] : row)
                if (column == relation.field)
                    uses.add(database().folderOf(relation.master), relation.master, value.toInt(), 1);
    return uses;
}

/// Those of stored rows: " FROM … WHERE …".
static UseCountChanges usesOf(const QString &table, const QString &rows, const QVariantList &values)
{
    UseCountChanges uses;
    for (const Relation &relation : relationsOf(table)) {
        const QString field = quotedName(relation.field);
        for (const auto &[id, times] : rowsOf<int, int>("SELECT " + field + ",count(*)" + rows + " GROUP BY 1", values))
            uses.add(database().folderOf(relation.master), relation.master, id, times);
    }
    return uses;
}

static void count(const QString &table, const UseCountChanges &uses)
{
    const QString folder = database().folderOf(table);
    uses.apply(database(), folder);
    countAfterCommit(database(), folder, uses.outside(folder));
}

int insertCountedRow(const QString &table, const ColumnValues &values)
{
    const UsesCountedByHand counted(database());
    const int id = insertRow(table, values);
    count(table, usesOf(table, {values}));
    return id;
}

void updateCountedRows(const QString &table, const ColumnValues &changes, const QString &condition,
                       const QVariantList &values)
{
    const UsesCountedByHand counted(database());
    const QString where = " WHERE " + condition, rows = " FROM " + sqlNameOf(table) + where;
    UseCountChanges uses;
    uses.add(usesOf(table, rows, values), -1);
    QStringList columns;
    QVariantList all = values;
    for (const auto &[column, value] : changes) {
        all << value;
        columns << quotedName(column) + "=?" + QString::number(all.size());
    }
    database().exec("UPDATE " + sqlNameOf(table) + " SET " + columns.join(',') + where, all);
    uses.add(usesOf(table, rows, values));
    count(table, uses);
}

void deleteCountedRows(const QString &table, const QString &condition, const QVariantList &values)
{
    const UsesCountedByHand counted(database());
    const QString rows = " FROM " + sqlNameOf(table) + " WHERE " + condition;
    UseCountChanges uses;
    uses.add(usesOf(table, rows, values), -1);
    database().exec("DELETE" + rows, values);
    count(table, uses);
}
