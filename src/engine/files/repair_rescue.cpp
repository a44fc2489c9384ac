#include "base/files.h"
#include "engine/database_p.h"
#include "engine/files/fileconnection.h"
#include "engine/files/filepages.h"
#include "engine/files/repair.h"
#include "engine/files/tablefiles.h"
#include "engine/firmfolder.h"
#include "engine/foldertables.h"
#include "engine/values.h"
#include <QRegularExpression>
#include <deque>
#include <numeric>
#include <sqlite3.h>

// A damaged file is read page by page into a new one, which can then take its place.

namespace {

using Row = FilePages::Row;
using Rows = FilePages::Rows;

/// A table or an index, as the file lists it.
struct Listed {
    QString name;
    qint64 top = 0;
    QString sql;
};

/// What a file says of itself on the pages that begin with its first.
struct Contents {
    QList<Listed> tables;
    QList<Listed> indexes;
    bool whole = true;

    explicit Contents(FilePages &pages)
    {
        whole = pages.readTable(1, [this](const Rows &rows) { take(rows); });
        if (!whole)
            pages.readStrays([this](const Rows &rows) { return take(rows); });
    }

private:
    bool take(const Rows &rows)
    {
        const qsizetype before = tables.size() + indexes.size();
        for (const Row &row : rows) {
            const Listed entry{row.values.value(1).toString(), row.values.value(3).toLongLong(),
                               row.values.value(4).toString()};
            const QString kind = row.values.size() == 5 ? row.values[0].toString() : QString();
            if (kind == "table" && entry.sql.startsWith("CREATE TABLE "))
                tables.append(entry);
            else if (kind == "index" && entry.sql.startsWith("CREATE ") && entry.sql.left(20).contains(" INDEX "))
                indexes.append(entry);
        }
        return tables.size() + indexes.size() > before;
    }
};

/// One table of the new file, which takes rows.
class SavedTable {
public:
    SavedTable(FileConnection &file, const QString &tableName) : name(tableName), m_file(file)
    {
        for (const QStringList &column : file.texts("SELECT name, type, pk FROM pragma_table_info(?1)", name)) {
            if (column[2] != "0")
                m_key = m_types.size();
            m_types.append(column[1]);
        }
        const QString sql = QString("INSERT OR IGNORE INTO %1 VALUES(?%2)")
                                .arg(quotedName(name), QString(",?").repeated(m_types.size() - 1));
        if (const int result = sqlite3_prepare_v2(file.handle(), sql.toUtf8().constData(), -1, &m_insert, nullptr))
            file.fail(result, sql);
    }
    ~SavedTable() { sqlite3_finalize(m_insert); }
    SavedTable(const SavedTable &) = delete;
    SavedTable &operator=(const SavedTable &) = delete;

    /// Rows that are older than some of the columns have fewer values.
    void take(const Rows &rows)
    {
        for (const Row &row : rows) {
            const bool fits = row.values.size() <= m_types.size() && !row.values.value(m_key).isValid();
            const bool taken = fits && insert(row);
            saved += taken;
            whole &= taken;
        }
    }

    /// Whether rows that lost their table look like its own: as many values, and texts where it has them.
    bool couldHold(const Rows &rows) const
    {
        return std::ranges::all_of(rows, [this](const Row &row) {
            if (row.values.size() != m_types.size() || row.values.value(m_key).isValid())
                return false;
            for (qsizetype i = 0; i < m_types.size(); ++i)
                if (row.values[i].isValid() && !m_types[i].isEmpty()
                    && m_types[i].contains("TEXT") != (row.values[i].typeId() == QMetaType::QString))
                    return false;
            return true;
        });
    }

    const QString name;
    qint64 saved = 0;
    bool whole = true;

private:
    bool insert(const Row &row)
    {
        for (int i = 0; i < m_types.size(); ++i)
            bindValue(m_insert, i + 1, i == m_key ? QVariant(row.key) : row.values.value(i));
        const int result = sqlite3_step(m_insert);
        sqlite3_reset(m_insert);
        if (result != SQLITE_DONE)
            m_file.fail(result);
        return sqlite3_changes(m_file.handle()) == 1;
    }

    FileConnection &m_file;
    QStringList m_types;
    qsizetype m_key = -1;
    sqlite3_stmt *m_insert = nullptr;
};

/// A few characters that changed in a table's SQL would cost a whole column, or shift all values: SQL that is the
/// declared one but for them is taken as that.
Listed ungarbled(Listed table, const QStringList &declared)
{
    constexpr int few = 8;
    if (!declared.contains(table.name))
        return table;
    const QString sql = createTableSql("main", *Catalogue::instance().find(table.name)).remove("main."); // as stored
    if (sql.size() == table.sql.size()
        && std::inner_product(sql.begin(), sql.end(), table.sql.cbegin(), 0, std::plus(), std::not_equal_to()) <= few)
        table.sql = sql;
    return table;
}

/// False when what the damaged file calls SQL is none.
bool create(FileConnection &file, const Listed &entry)
{
    static const QRegularExpression query("\\bselect\\b", QRegularExpression::CaseInsensitiveOption);
    if (entry.sql.contains(query)) // SQLite stores none, but who sends a file can: it would fill the disk
        return false;
    try {
        file.exec(entry.sql);
        return true;
    } catch (const Error &error) {
        if (error.kind != ErrorKind::InvalidSql && error.kind != ErrorKind::TableMissing
            && error.kind != ErrorKind::KeyViolation) // a damaged index let a value in twice
            throw;
        return false;
    }
}

/// Rows below a page that is gone are given to the damaged table that could hold them, when there is only one.
void adoptStrays(FilePages &pages, std::deque<SavedTable> &tables)
{
    pages.readStrays([&](const Rows &rows) {
        const auto claims = [&](const SavedTable &table) { return !table.whole && table.couldHold(rows); };
        if (std::ranges::count_if(tables, claims) != 1)
            return false;
        std::ranges::find_if(tables, claims)->take(rows);
        return true;
    });
}

/// The keys of rows that were lost or deleted are not given again.
void keepGreatestKeys(FilePages &pages, qint64 top, FileConnection &into)
{
    pages.readTable(top, [&](const Rows &rows) {
        for (const Row &row : rows) {
            const TableDef *table = Catalogue::instance().find(row.values[0].toString());
            const qint64 key = row.values.value(1).toLongLong();
            if (!table || key > INT_MAX)
                continue;
            into.exec(QString("DELETE FROM sqlite_sequence WHERE name='%1' AND seq<%2").arg(table->name).arg(key));
            into.exec(QString("INSERT INTO sqlite_sequence SELECT '%1',%2"
                              " WHERE '%1' NOT IN (SELECT name FROM sqlite_sequence)")
                          .arg(table->name)
                          .arg(key));
        }
    });
}

void copyTables(FilePages &pages, const QStringList &declared, FileConnection &into, Rescue &rescue)
{
    const Contents contents(pages);
    const bool older = pages.userVersion() > 0 && pages.userVersion() < declaredVersion().size;
    std::deque<SavedTable> tables;
    for (const Listed &listed : contents.tables) {
        // The count of changes begins anew. A garbled name is none of a table that the SQL makes.
        if (listed.name == "lidvar_changes" || !create(into, older ? listed : ungarbled(listed, declared))
            || into.texts("SELECT 1 FROM pragma_table_info(?1)", listed.name).isEmpty())
            continue;
        SavedTable &table = tables.emplace_back(into, listed.name);
        if (!pages.readTable(listed.top, [&](const Rows &rows) { table.take(rows); }))
            table.whole = false;
        if (!older && declared.contains(table.name) && !into.hasDeclaredColumns(table.name))
            table.whole = false;
    }
    QStringList unlisted; // never there, or their entry is garbled: only rows without a table can tell
    for (const QString &name : declared) {
        if (std::ranges::count(tables, name, &SavedTable::name) > 0)
            continue;
        into.exec("DROP TABLE IF EXISTS " + quotedName(name));
        into.exec(createTableSql("main", *Catalogue::instance().find(name)));
        tables.emplace_back(into, name).whole = false;
        if (contents.whole && std::ranges::count(contents.tables, name, &Listed::name) == 0)
            unlisted << name;
    }
    for (const Listed &listed : contents.tables)
        if (listed.name == "sqlite_sequence")
            keepGreatestKeys(pages, listed.top, into);
    adoptStrays(pages, tables);
    for (const Listed &index : contents.indexes)
        create(into, index);
    for (const SavedTable &table : tables) {
        const bool absent = unlisted.contains(table.name) && table.saved == 0;
        if (absent && !older)
            rescue.missing.append(table.name);
        if (!absent && !table.whole && !table.name.startsWith("lidvar_")) // only the engine's own notes
            rescue.damaged.append(Rescue::Loss{table.name, table.saved});
    }
}

} // namespace

Rescue::Rescue(const QString &folder) : m_folder(cleanFolder(folder))
{
    if (!m_root.isValid())
        throw Error(ErrorKind::FileError, "Błąd utworzenia katalogu (" + m_root.path() + ")");
    const bool installation = isInstallationFolder(m_folder);
    m_saved = root() + (installation ? "/BIN" : "/DANE");
    ForceFolders(m_saved);
    try {
        replaceFile(keysFileOf(m_saved), readOwnFile(keysFileOf(m_folder)));
    } catch (const Error &) { // the rows tell the last keys, too
    }

    fileMissing = !hasTablesFile(m_folder);
    {
        FileConnection into(databaseFile(m_saved), FileConnection::Create);
        into.setTemporary();
        if (fileMissing) {
            missing = tablesOfFolder(m_folder);
        } else {
            FilePages pages(FileConnection(databaseFile(m_folder)).bytes());
            checkVersion(pages.userVersion(), databaseFile(m_folder));
            into.exec("BEGIN");
            copyTables(pages, tablesOfFolder(m_folder), into, *this);
            into.exec("COMMIT");
        }
    }
    // The new file has no version yet: its first opening adds what it lacks.
    if (!installation)
        Database::create(root());
    Database saved(root());
    prepareFirmFolder(saved, m_saved);
}

void Rescue::replace() const
{
    FileConnection saved(databaseFile(m_saved));
    FileConnection(databaseFile(m_folder), FileConnection::Create).takeContentsOf(saved);
}
