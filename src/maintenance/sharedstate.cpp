/*
 * Finds out which tables of a folder differ from what they were at the last archive that both the
 * folder and an archive file know. signArchive puts a random sign into the folder's table of
 * signs, and noteState stores a text with the tables' digests in that row, which must exist by
 * then. Later lastCommonSign looks for the newest sign with a state that the archive file has too,
 * and readShared compares that state with the present one. Where the signs can't be read, the two
 * functions at the end give an empty result.
 */
#include "maintenance/sharedstate.h"

#include "base/clock.h"
#include "base/errors.h"
#include "core/opendatabase.h"
#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "engine/copies.h"
#include "engine/files/fileconnection.h"
#include <QFile>
#include <QSet>
#include <QUuid>

/// Marks and counters that change while nobody types, and what restoring keeps.
static const QStringList passing{
    "@P",     "@PS",           "@UC", "@F6", "@F7", "@F6DataCzas", "@F7DataCzas", "LastArchiveDate", "LastArchiveTime",
    "@InUse", "Wyeksportowany"};
/// What the program fills in by itself or restoring treats apart, and what users only look at things with.
static const QStringList ownTables{"ARCHKS", "ARCHOG", "QUERY", "DEFPODSW", "USERS", "PARAM", "ODSETKI",
                                   "WALUTY", "WALPOZ", "KOD",   "MSC",      "GMN",   "POW",   "WOJ",
                                   "KRAJ",   "GKST",   "PGKST", "RKST",     "KST",   "BANK"};

/// Declarations are reckoned when their windows open: only what users typed or closed is a change of theirs.
static QString typedRows(const QString &table)
{
    if (QStringList{"VAT7", "VAT12", "PIT5", "PIT28"}.contains(table))
        return R"( WHERE "@F6DataCzas" IS NOT NULL OR "Closed"=1)";
    if (table.startsWith("POZPIT"))
        return R"( WHERE coalesce("@F6DataCzas","@F7DataCzas") IS NOT NULL)";
    return {};
}

// The order of the characters counts, and the product wraps at 64 bits. Empty text gives the start
// value, not 0, so a row with nothing but NULLs still adds to a table's sum.
quint64 digestOf(const QString &text)
{
    quint64 hash = 14695981039346656037u;
    for (const QChar sign : text)
        hash = (hash ^ sign.unicode()) * 1099511628211u;
    return hash;
}

QStringList typedColumns(FileConnection &file, const QString &table)
{
    QStringList columns;
    for (const QStringList &column : file.texts("SELECT name FROM pragma_table_info(?1)", table))
        if (!passing.contains(column[0]) && (table != "UDZIAL" || column[0] != "@I")) // they come back under new keys
            columns << column[0];
    return columns;
}

// A NULL makes its whole piece NULL, which coalesce turns into nothing: A=5 with B NULL gives
// "|A=5", just as if there were no B. The names keep a value that moves to another column from
// giving the same text.
QString textOfColumns(const QStringList &columns)
{
    QStringList values;
    for (const QString &column : columns)
        values << QString("coalesce('|%1='||%2,'')").arg(QString(column).replace("'", "''"), quotedName(column));
    return values.isEmpty() ? "''" : values.join("||");
}

static QString signsOf(const QString &folder)
{
    return folder == database().installationFolder() ? "ARCHOG" : "ARCHKS";
}

static QString placeOfSigns(const QString &folder)
{
    return database().schema(folder) + '.' + quotedName(signsOf(folder));
}

ArchiveSign signArchive(const QString &folder)
{
    constexpr int comparable = 200;
    const ArchiveSign sign{database().nextKey(folder, signsOf(folder)),
                           QUuid::createUuid().toString(QUuid::WithoutBraces)};
    Transaction together(database(), folder);
    database().exec("INSERT INTO " + placeOfSigns(folder) + R"(("@I","Znak","Czas") VALUES(?1,?2,?3))",
                    {sign.key, sign.text, Clock::now()});
    // With key 250, the states of signs up to 50 are cleared and 51 to 250 stay comparable. The
    // rows themselves remain, so knowsSign still finds the old signs.
    database().exec("UPDATE " + placeOfSigns(folder) + R"( SET "Stan"=NULL WHERE "@I"<=?1 AND "Stan" IS NOT NULL)",
                    {sign.key - comparable});
    together.commit();
    return sign;
}

bool knowsSign(const QString &folder, const QString &sign)
{
    return database().tableExists(folder, signsOf(folder))
        && hasRows(placeOfSigns(folder) + R"( WHERE "Znak"=?1)", {sign});
}

void noteState(const QString &folder, int sign, const QString &state)
{
    database().exec("UPDATE " + placeOfSigns(folder) + R"( SET "Stan"=?1 WHERE "@I"=?2)", {state, sign});
}

/// A line for each table that has rows: "KSIEGA 17293822569102704640". A later version's new columns don't change it.
QString stateOfTables(const QString &file)
{
    FileConnection tables(file, FileConnection::Read);
    quint64 sum = 0; // in whatever order the rows come
    // The query is run for this side effect: count() makes SQLite call the function for each row,
    // and the sum grows meanwhile. Adding, unlike XOR, doesn't let two equal rows cancel out.
    tables.addFunction("digest", [&sum](const QString &row) {
        sum += digestOf(row);
        return QString();
    });
    QStringList lines;
    for (const TableDef &table : Catalogue::instance().tables()) {
        if (ownTables.contains(table.name))
            continue;
        const QStringList columns = typedColumns(tables, table.name);
        if (columns.isEmpty())
            continue;
        sum = 0;
        tables.texts("SELECT count(digest(" + textOfColumns(columns) + ")) FROM " + quotedName(table.name)
                     + typedRows(table.name));
        if (sum != 0)
            lines << table.name + ' ' + QString::number(sum);
    }
    return lines.join(u'\n');
}

void noteStateOfArrived(const QString &folder, const QString &copy, const QStringList &card)
{
    const int newest = database().value(R"(SELECT max("@I") FROM )" + placeOfSigns(folder)).toInt();
    // Without any sign max() is NULL, which becomes 0: there is no row to keep a state in.
    if (newest == 0)
        return;
    // `copy` is a scratch file here: it is filled, read by stateOfTables and then removed.
    copyTablesTo(database(), folder, copy);
    noteState(folder, newest, (stateOfTables(copy).split(u'\n') + card).join(u'\n'));
    QFile::remove(copy);
}

/// The last archive that both know.
struct CommonSign {
    QDateTime made;
    NotedStates noted;
};
static std::optional<CommonSign> lastCommonSign(const QString &archived, const QString &folder)
{
    FileConnection file(archived, FileConnection::Read);
    QHash<QString, QString> signs;
    if (!file.texts("SELECT 1 FROM pragma_table_info(?1)", signsOf(folder)).isEmpty())
        for (const QStringList &sign : file.texts(R"(SELECT "Znak","Stan" FROM )" + signsOf(folder)))
            signs[sign[0]] = sign[1];
    // If the folder has states for signs 5 and 3 but none for 4, and the archive knows 3 and 4,
    // the result is 3.
    for (const auto &[sign, made, state] :
         rowsOf<QString, QDateTime, QString>(R"(SELECT "Znak","Czas","Stan" FROM )" + placeOfSigns(folder)
                                             + R"( WHERE "Stan" IS NOT NULL ORDER BY "@I" DESC)"))
        if (signs.contains(sign))
            return CommonSign{made, {state, signs[sign]}};
    return {};
}

// `copy` must already hold the folder's present tables; nothing fills or removes it here.
static SharedState readShared(const QString &archived, const QString &folder, const QString &copy)
{
    const auto common = lastCommonSign(archived, folder);
    if (!common)
        return {};
    SharedState shared{common->made, {}};
    const QStringList then = common->noted.here.split(u'\n'), now = stateOfTables(copy).split(u'\n');
    // "KSIEGA 17" then and "KSIEGA 18" now each stand in one list, so KSIEGA is noted twice. A
    // table emptied since stands only in `then`, one filled since only in `now`.
    for (const QString &table : then + now)
        if (then.contains(table) != now.contains(table))
            shared.changed << table.section(u' ', 0, 0);
    // This drops what isn't a table's name, such as the empty line that splitting an empty state
    // gives, or the first word of a card's line from noteStateOfArrived.
    shared.changed.removeIf([](const QString &name) { return !Catalogue::instance().find(name); });
    shared.changed.removeDuplicates();
    return shared;
}

/// Nobody knows of damaged books: restoring is also the cure for these.
template <typename Read> static auto unlessDamaged(const QString &folder, Read read) -> decltype(read())
{
    // `read` comes as a function so that its errors arise inside this try; exceptions other than
    // Error still pass.
    try {
        return database().tableExists(folder, signsOf(folder)) ? read() : decltype(read())();
    } catch (const Error &) {
        return {};
    }
}

NotedStates lastNotedStates(const QString &archived, const QString &folder)
{
    return unlessDamaged(folder, [&] { return lastCommonSign(archived, folder).value_or(CommonSign()).noted; });
}

SharedState lastSharedState(const QString &archived, const QString &folder, const QString &copy)
{
    return unlessDamaged(folder, [&] { return readShared(archived, folder, copy); });
}
