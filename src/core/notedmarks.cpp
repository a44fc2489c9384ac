#include "core/notedmarks.h"

#include "core/progress.h"
#include "core/session.h"
#include "core/sharedfiles.h"
#include "core/typedrows.h"

/// Neighbouring keys are noted together, each as a bit.
static constexpr int keysInBlock = 32;

static QString notesIn(const QString &folder)
{
    return database().schema(folder) + ".lidvar_marks";
}

static bool hasNotes(const QString &folder)
{
    return hasRows(database().schema(folder) + ".sqlite_schema WHERE name='lidvar_marks'") && hasRows(notesIn(folder));
}

NotedMarks::NotedMarks() : DataModule("NotedMarks")
{
}

bool NotedMarks::areIn(const QString &folder)
{
    if (folder.isEmpty() || isDatabaseOnServer())
        return false;
    const auto known = m_areIn.constFind(folder);
    return known != m_areIn.constEnd() ? *known : *m_areIn.insert(folder, hasNotes(folder));
}

void NotedMarks::add(const QzTable &table, const QList<int> &ids, bool on)
{
    QHash<int, qint64> blocks;
    for (const int id : ids)
        blocks[id / keysInBlock] |= qint64(1) << id % keysInBlock;
    QStringList json;
    for (const auto &[block, keys] : blocks.asKeyValueRange())
        json << QString(R"("%1":%2)").arg(block).arg(keys);

    const QString folder = table.databaseName(), notes = notesIn(folder);
    Transaction together(database(), folder);
    database().exec("CREATE TABLE IF NOT EXISTS " + notes
                    + "(master TEXT, owner INTEGER, block INTEGER, known INTEGER, marked INTEGER,"
                      " PRIMARY KEY(master, owner, block)) WITHOUT ROWID");
    database().exec("INSERT INTO " + notes
                        + " SELECT ?1,?2,key,value,value*?3 FROM json_each(?4) WHERE TRUE"
                          " ON CONFLICT(master,owner,block) DO UPDATE"
                          " SET known=known|excluded.known,marked=(marked&~excluded.known)|excluded.marked",
                    {table.tableName(), CurrentUserNumber(), on, '{' + json.join(',') + '}'});
    Transaction::afterCommit(database(), [this, folder] { m_areIn[folder] = true; });
    together.commit();
}

/// The key is "rowid" here: where a condition names a key, its index is thought to lead to few rows.
QString NotedMarks::markOf(const QzTable &table) const
{
    return QString(R"((SELECT CASE WHEN known>>rowid%%1&1 THEN marked>>rowid%%1&1 END FROM %2
                       WHERE master='%3' AND owner=%4 AND block=rowid/%1))")
        .arg(QString::number(keysInBlock), notesIn(table.databaseName()), table.tableName(),
             QString::number(CurrentUserNumber()));
}

/// Some rows of one table, for one user.
void NotedMarks::writeNext(const QString &folder)
{
    constexpr int blocksAtOnce = 100;
    Transaction together(database(), folder);
    const QString notes = notesIn(folder);
    if (const auto first = rowOf<QString, int>("SELECT master,owner FROM " + notes + " LIMIT 1")) {
        const auto &[table, user] = *first;
        const QString alike = " FROM " + notes + " WHERE master=?1 AND owner=?2 AND block";
        QList<int> on, off;
        int last = 0;
        for (const auto &[block, known, marked] : rowsOf<int, quint32, quint32>(
                 "SELECT block,known,marked" + alike + ">=0 ORDER BY block LIMIT ?3", {table, user, blocksAtOnce})) {
            for (int key = 0; key < keysInBlock; ++key)
                if (known >> key & 1)
                    (marked >> key & 1 ? on : off) << block * keysInBlock + key;
            last = block;
        }
        const TableDef *known = Catalogue::instance().find(table);
        if (database().tableExists(folder, table))
            for (const auto &[ids, isOn] : {std::pair(on, true), {off, false}})
                writeMarks(database().schema(folder) + '.' + quotedName(table), known && known->column("@PS"), user,
                           ids, isOn);
        database().exec("DELETE" + alike + "<=?3", {table, user, last});
    }
    together.commit();
}

/// What is shown was read before.
void NotedMarks::finish(const QString &folder)
{
    m_areIn[folder] = false;
    DataModules::forEachTable([&](QzTable &table) {
        if (!table.active() || table.isEditing() || table.databaseName() != folder)
            return;
        if (table.HighlightedOnly()) { // its condition asks for the notes
            table.PushFilter("*");
            table.PopFilter();
        }
        table.refresh();
    });
}

bool NotedMarks::writeSome()
{
    for (const QString &folder : {database().firmFolder(), database().installationFolder()}) {
        if (!areIn(folder))
            continue;
        if (hasNotes(folder))
            writeNext(folder);
        else
            finish(folder);
        return true;
    }
    return false;
}

void NotedMarks::writeOut()
{
    if (!areIn(database().firmFolder()) && !areIn(database().installationFolder()))
        return;
    const Progress waitingCursor(1, 0, "Podświetlanie", {}, Progress::NoBreak);
    while (writeSome())
        ;
}

void NotedMarks::firmChanged()
{
    m_areIn.clear();
}

void writeMarks(const QString &sqlTable, bool withText, int user, QList<int> ids, bool on)
{
    std::ranges::sort(ids); // as they lie in the file: neighbours are written together
    const int bit = int(1u << (user - 1));
    QString sql = "UPDATE " + sqlTable + R"( SET "@P"=)"
        + (on ? R"(coalesce("@P",0)|?1)" : R"(coalesce("@P",0)-(coalesce("@P",0)&?1))");
    QVariantList values{bit};
    if (withText) {
        const QString padded = R"((coalesce("@PS",'')||substr(?2,length(coalesce("@PS",''))+1)))";
        sql += QString(R"(,"@PS"=substr(%1,1,?3-1)||'%2'||substr(%1,?3+1))").arg(padded, on ? "1" : "0");
        values << QString(marksLength, u'0') << user;
    }
    const QString others = R"( AND (coalesce("@P",0)&?1))" + QString(on ? "=0" : "<>0"); // that aren't so already

    constexpr int atOnce = 500;
    for (int i = 0; i < ids.size(); i += atOnce) {
        QStringList keys;
        for (const int id : ids.mid(i, atOnce))
            keys << QString::number(id);
        database().exec(sql + R"( WHERE "@I" IN ()" + keys.join(u',') + ")" + others, values);
    }
}
