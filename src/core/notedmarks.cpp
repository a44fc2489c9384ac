#include "core/notedmarks.h"

#include "core/progress.h"
#include "core/session.h"
#include "core/sharedfiles.h"
#include "core/typedrows.h"

static constexpr int keysInBlock = 30; // a server's numbers have 31 bits

static QString notesOf(const QString &folder)
{
    return database().schema(folder) + ".lidvar_marks";
}

NotedMarks::NotedMarks() : DataModule("NotedMarks")
{
}

QHash<QString, NotedMarks::Blocks> &NotedMarks::notesIn(const QString &folder)
{
    if (std::exchange(m_user, CurrentUserNumber()) != CurrentUserNumber())
        m_notes.clear();
    if (const auto known = m_notes.find(folder); known != m_notes.end())
        return *known;
    QHash<QString, Blocks> &notes = m_notes[folder];
    if (!folder.isEmpty())
        for (const auto &[table, block, known, marked] : rowsOf<QString, int, int, int>(
                 "SELECT master,block,known,marked FROM " + notesOf(folder) + " WHERE owner=?1", {m_user}))
            notes[table][block] = {known, marked};
    return notes;
}

bool NotedMarks::areIn(const QString &folder)
{
    return !notesIn(folder).isEmpty();
}

std::optional<bool> NotedMarks::markIn(const Blocks &blocks, int id)
{
    const Block block = blocks.value(id / keysInBlock);
    const int bit = 1 << id % keysInBlock;
    return block.known & bit ? std::optional((block.marked & bit) != 0) : std::nullopt;
}

std::optional<bool> NotedMarks::markOf(const QzTable &table, int id)
{
    const auto &notes = notesIn(table.databaseName());
    const auto blocks = notes.constFind(table.tableName());
    return blocks == notes.constEnd() ? std::nullopt : markIn(*blocks, id);
}

/// Where all of them are noted, the table needn't be asked.
QList<int> NotedMarks::highlightedIn(const QzTable &table)
{
    if (!table.findField("@P"))
        return {};
    const auto keyAt = [&table](int row) {
        const RowPeek peek(table, row);
        return table.bookmark().key.value(0).toInt(); // without reading the row
    };
    const Blocks blocks = notesIn(table.databaseName()).value(table.tableName());
    bool areNoted = blocks.size() * keysInBlock >= table.recordCount();
    QList<int> keys;
    for (int row = 0; areNoted && row < table.recordCount(); ++row) {
        const int key = keyAt(row);
        const auto mark = markIn(blocks, key);
        areNoted = mark.has_value();
        if (mark.value_or(false))
            keys << key;
    }
    if (areNoted)
        return keys;
    keys.clear();
    for (const int row : table.rowsWhere(table.HighlightedSql(), {}))
        keys << keyAt(row);
    return keys;
}

void NotedMarks::add(const QzTable &table, const QList<int> &ids, bool on)
{
    const QString folder = table.databaseName();
    Blocks blocks = notesIn(folder).value(table.tableName());
    QList<int> order; // as they lie there
    Block *block = nullptr;
    for (const int id : ids) {
        if (!block || id / keysInBlock != order.last()) { // mostly neighbours come together
            order << id / keysInBlock;
            block = &blocks[order.last()];
        }
        const int bit = 1 << id % keysInBlock;
        block->known |= bit;
        block->marked = on ? block->marked | bit : block->marked & ~bit;
    }
    std::ranges::sort(order);
    order.erase(std::unique(order.begin(), order.end()), order.end());

    constexpr qsizetype atOnce = 500;
    const QString row = QString("('%1',%2,?,?,?)").arg(table.tableName()).arg(m_user);
    Transaction together(database(), folder);
    for (qsizetype first = 0; first < order.size(); first += atOnce) {
        QVariantList values;
        for (const int block : order.mid(first, atOnce))
            values << block << blocks[block].known << blocks[block].marked;
        database().execLater(
            "INSERT INTO " + notesOf(folder) + "(master,owner,block,known,marked) VALUES " + row
                + (',' + row).repeated(values.size() / 3 - 1)
                + " ON CONFLICT(master,owner,block) DO UPDATE SET known=excluded.known,marked=excluded.marked",
            values);
    }
    together.commit();
    m_notes[folder][table.tableName()] = blocks;
}

/// In a file the key is "rowid" here: where a condition names a key, its index is thought to lead to few rows.
QString NotedMarks::sqlFor(const QzTable &table) const
{
    return QString(R"((SELECT (marked>>(%1%%2))&1 FROM %3
                       WHERE master='%4' AND owner=%5 AND block=%1/%2 AND ((known>>(%1%%2))&1)=1))")
        .arg(isDatabaseOnServer() ? R"("@I")" : "rowid", QString::number(keysInBlock), notesOf(table.databaseName()),
             table.tableName(), QString::number(CurrentUserNumber()));
}

/// Some rows of one table. Answers whether there were any.
bool NotedMarks::writeNext(const QString &folder)
{
    const int blocksAtOnce = isDatabaseOnServer() ? 5 : 100; // others store documents at the same time
    Transaction together(database(), folder);
    const QString notes = notesOf(folder) + " WHERE owner=?1 AND master=";
    const auto next =
        rowsOf<QString, int, int, int>("SELECT master,block,known,marked FROM " + notes + "(SELECT min(master) FROM "
                                           + notesOf(folder) + " WHERE owner=?1) ORDER BY block LIMIT ?2",
                                       {m_user, blocksAtOnce});
    if (next.empty())
        return false;
    const QString table = std::get<QString>(next.front());
    QList<int> on, off;
    for (const auto &[master, block, known, marked] : next)
        for (int key = 0; key < keysInBlock; ++key)
            if (known >> key & 1)
                (marked >> key & 1 ? on : off) << block * keysInBlock + key;
    const TableDef *definition = Catalogue::instance().find(table);
    if (database().tableExists(folder, table))
        for (const auto &[ids, isOn] : {std::pair(on, true), {off, false}})
            writeMarks(database().schema(folder) + '.' + quotedName(table), definition && definition->column("@PS"),
                       m_user, ids, isOn);
    database().exec("DELETE FROM " + notes + "?2 AND block<=?3", {m_user, table, std::get<1>(next.back())});
    together.commit();
    return true;
}

/// What is shown was read before.
void NotedMarks::finish(const QString &folder)
{
    m_notes[folder].clear();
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
        if (!writeNext(folder))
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
    m_notes.clear();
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
