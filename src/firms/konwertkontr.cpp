#include "firms/konwertkontr.h"

#include "base/clock.h"
#include "core/datamodule.h"
#include "core/exceptions.h"
#include "core/fieldlists.h"
#include "core/relations.h"
#include "core/session.h"
#include "core/sharedfiles.h"
#include "core/soleuse.h"
#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "engine/files/repair.h"
#include "engine/query.h"
#include <QScopeGuard>

namespace {

QString inFirm(const QString &table)
{
    return "firm." + quotedName(table);
}

QString inLibrary(const QString &table)
{
    return "bin." + quotedName(table);
}

/// The map of a dictionary's keys, for the time of the conversion:
///
///     was      the key of a row so far
///     becomes  the key that references to it get
///     own      the key that the row itself gets: the same, but for a second row of one identity
///     moves    1 if the firm uses it
///     known    1 if the library has it already
QString keysOf(const QString &table)
{
    return "temp." + quotedName("keys " + table);
}

/// Asked first: a kept "DROP ... IF EXISTS" would mean what it found when it was prepared.
void forgetKeys(const QString &table)
{
    if (!database().value("SELECT 1 FROM temp.sqlite_schema WHERE name=?1", {"keys " + table}).isNull())
        database().exec("DROP TABLE " + keysOf(table));
}

/// The rows that the library gets from the firm, or has there already.
QString deliveredKeys(const Dictionary &kind, const QString &condition)
{
    return QString("SELECT own FROM %1 WHERE moves=1 AND own=becomes AND (%2)").arg(keysOf(kind.table), condition);
}

/// SQL of a text that is equal for rows that are the same. `contractor`: of a row that belongs to one.
QString identityOf(const Dictionary &kind, const QString &contractor)
{
    QStringList parts;
    for (const QString &part : kind.ofContractor ? kind.identity + QStringList(contractor) : kind.identity)
        parts << "coalesce(''||" + part + ",'')";
    return parts.join("||'\x1f'||");
}

QStringList columnsOf(const Dictionary &kind)
{
    QStringList columns;
    for (const ColumnDef &column : Catalogue::instance().find(kind.table)->columns)
        if (column.name != "@I")
            columns << column.name;
    return columns;
}

QString listed(QStringList columns)
{
    std::ranges::transform(columns, columns.begin(), quotedName);
    return columns.join(',');
}

/// The firm's own rows, all of them, under their new keys.
void renumber(const Dictionary &kind)
{
    const QString table = inFirm(kind.table);
    database().exec("CREATE TABLE temp.renumbered AS SELECT * FROM " + table);
    database().exec("DELETE FROM " + table);
    database().exec(QString(R"(INSERT INTO %1("@I",%2) SELECT own,%2 FROM temp.renumbered JOIN %3 ON was="@I")")
                        .arg(table, listed(columnsOf(kind)), keysOf(kind.table)));
    database().exec("DROP TABLE temp.renumbered");
}

/// A reference to a row that is gone is cleared: in the other library its key may be somebody's.
void RemapReferences(const Dictionary &kind)
{
    for (const Reference &reference : Catalogue::instance().referencesTo(kind.table)) {
        const QString column = quotedName(reference.column);
        const QString key = QString("(SELECT becomes FROM %1 WHERE was=%2)").arg(keysOf(kind.table), column);
        database().exec(QString("UPDATE %1 SET %2=%3 WHERE %2>0 AND %4 AND %2 IS NOT %3")
                            .arg(inFirm(reference.table), column, key, reference.when));
    }
}

/// Where the addresses and accounts of two contractors came together, the last address and the default account are
/// again those that his own row shows.
void settleJoinedContractors(const QString &schema)
{
    const QString joined = "(SELECT becomes FROM " + keysOf("KONTRAH") + " WHERE known=1 OR own<>becomes)";
    const QDateTime now = Clock::now();
    database().exec(QString(R"(INSERT INTO %1."KONTRADR"("@I","@IKontr","DataOd","Dane")
            SELECT next_key('%1','KONTRADR'),k."@I",?1,k."Dane" FROM %1."KONTRAH" k
            JOIN %1."KONTRADR" a ON a."@I"=(SELECT max("@I") FROM %1."KONTRADR" WHERE "@IKontr"=k."@I")
            WHERE k."@I" IN %2 AND (a."Dane" IS DISTINCT FROM k."Dane" OR a."DataDo" IS NOT NULL))")
                        .arg(schema, joined),
                    {now});
    database().exec(QString(R"(UPDATE %1."KONTRADR" AS a SET "DataDo"=?1 WHERE "@IKontr" IN %2 AND "DataDo" IS NULL
            AND "@I"<(SELECT max("@I") FROM %1."KONTRADR" WHERE "@IKontr"=a."@IKontr"))")
                        .arg(schema, joined),
                    {now});
    database().exec(QString(R"(UPDATE %1."KONTAB" AS a SET "Domyslny"=CASE WHEN "@I"=(
                SELECT b."@I" FROM %1."KONTAB" b JOIN %1."KONTRAH" k ON k."@I"=b."@IKontr"
                WHERE k."@I"=a."@IKontr" AND b."BankKonto1"=k."BankKonto1" ORDER BY b."Domyslny" DESC,b."@I" LIMIT 1)
                THEN 1 ELSE 0 END
            WHERE "@IKontr" IN %2)")
                        .arg(schema, joined));
}

// --- Use counters

void countUses(const Relation &relation, const QString &details, const QString &masters, int times)
{
    database().exec(QString(R"(UPDATE %1 SET "@UC"=coalesce("@UC",0)+?1*uses
            FROM (SELECT %2 AS used,count(*) AS uses FROM %3 WHERE %2<>0 GROUP BY 1) AS counted WHERE "@I"=used)")
                        .arg(masters, quotedName(relation.field), details),
                    {times});
}

/// Adds all uses of the installation's rows that a conversion may change; -1 takes them away.
void countUsesInLibrary(const Libraries &libraries, int times)
{
    for (const Relation &relation : tableRelations()) {
        const Dictionary *detail = findDictionary(relation.detail);
        const Dictionary *master = findDictionary(relation.master);
        if (detail)
            countUses(relation, inLibrary(relation.detail), inLibrary(relation.master), times);
        const bool ofFirm = detail ? !(libraries.*detail->shared) : master != nullptr;
        if (ofFirm && (!master || libraries.*master->shared))
            countUses(relation, inFirm(relation.detail), inLibrary(relation.master), times);
    }
}

void recountUsesInFirm()
{
    for (const Dictionary &kind : dictionaries())
        if (columnsOf(kind).contains("@UC"))
            database().exec("UPDATE " + inFirm(kind.table) + R"( SET "@UC"=0 WHERE "@UC" IS NOT 0)");
    for (const Relation &relation : tableRelations())
        if (findDictionary(relation.master))
            countUses(relation, inFirm(relation.detail), inFirm(relation.master), 1);
}

/// The firm's own tables of what it shares.
void emptyUnusedTables(const Libraries &libraries)
{
    for (const Dictionary &kind : dictionaries())
        if (libraries.*kind.shared)
            database().exec("DELETE FROM " + inFirm(kind.table));
}

/// While it lives, the tables of the firm and of its dictionaries are closed; they open again where they lie then.
class FirmTablesClosed {
public:
    FirmTablesClosed()
    {
        DataModules::forEachTable([this](QzTable &table) {
            if (table.active() && table.definition() && table.definition()->folder != Folder::Installation)
                m_tables << &table;
        });
        for (QzTable *table : m_tables)
            table->close();
    }
    ~FirmTablesClosed()
    {
        showErrors([this] {
            openFirm(database().firmFolder());
            for (QzTable *table : m_tables)
                table->EnsureOpen();
        });
    }
    FirmTablesClosed(const FirmTablesClosed &) = delete;
    FirmTablesClosed &operator=(const FirmTablesClosed &) = delete;

private:
    QList<QzTable *> m_tables;
};

} // namespace

TKonwertKontr::TKonwertKontr(const Libraries &wanted) : m_after(wanted)
{
    for (const Dictionary &kind : dictionaries()) {
        m_before.*kind.shared = liesInInstallation(kind.table, session().firm().number);
        if (direction(kind) != Unchanged)
            m_kinds << kind;
    }
}

TKonwertKontr::Direction TKonwertKontr::direction(const Dictionary &kind) const
{
    return m_before.*kind.shared == m_after.*kind.shared ? Unchanged : m_after.*kind.shared ? ToGlobal : ToLocal;
}

QString TKonwertKontr::logFile()
{
    return (isDatabaseOnServer() ? folderForFiles() : database().firmFolder()) + "/Log.txt";
}

void TKonwertKontr::Convert(bool updateLibrary)
{
    const SoleUse alone;
    const UsesCountedByHand counted(database());
    checkTables();
    const FirmTablesClosed closed;
    m_log.emplace(logFile());
    const auto forget = qScopeGuard([this] {
        m_log->CloseLog();
        for (const Dictionary &kind : m_kinds)
            showErrors([&] { forgetKeys(kind.table); });
    });
    try {
        for (auto kind = m_kinds.crbegin(); kind != m_kinds.crend(); ++kind) // contractors before what is theirs
            makeKeys(*kind);
        prepareFirm();
        switchOver(updateLibrary);
    } catch (const Error &error) {
        showErrors([&] { m_log->WriteLine(error.message); });
        throw;
    }
    showErrors([this] { tidyFirm(); }); // converted all the same: nobody reads what is left
}

/// Contractors or events that are lost must not be taken for an empty dictionary; lesser tables are made anew.
void TKonwertKontr::checkTables() const
{
    const QStringList folders{database().installationFolder(), database().firmFolder()};
    for (const QString &folder : folders)
        for (const QString table : {"ZDARZEN", "KONTRAH"})
            if (!database().tableExists(folder, table))
                throw Error("Brak tabeli " + table + " - konwersji nie można wykonać!");
    for (const QString &folder : folders)
        addMissingTables(database(), folder);
}

bool TKonwertKontr::wasShared(const QString &table) const
{
    const Dictionary *kind = findDictionary(table);
    return kind && m_before.*kind->shared;
}

void TKonwertKontr::announce(Stage stage, const Dictionary &kind) const
{
    if (onProgress)
        onProgress(stage, kind);
}

/// What goes from one library into the other. A row of the library can only name rows of the library: the default
/// contract of a shared contractor stays behind while the firm has its own contracts.
QStringList TKonwertKontr::copiedColumns(const Dictionary &kind) const
{
    static const QStringList reserved{"@P", "@PS", "@InUse", "@F6", "@F7", "@UC", "@F6DataCzas", "@F7DataCzas"};
    QStringList columns = columnsOf(kind);
    columns.removeIf([](const QString &column) { return reserved.contains(column); });
    const Libraries &whileShared = direction(kind) == ToGlobal ? m_after : m_before;
    for (const ColumnDef &column : Catalogue::instance().find(kind.table)->columns)
        if (const Dictionary *named = findDictionary(column.refersTo); named && !(whileShared.*named->shared))
            columns.removeOne(column.name);
    return columns;
}

// --- Which rows move, and under which keys

/// SQL of the keys that the firm's documents and its other dictionaries name.
QString TKonwertKontr::usedRows(const Dictionary &kind) const
{
    QStringList uses;
    for (const Reference &reference : Catalogue::instance().referencesTo(kind.table)) {
        const QString &table = reference.table;
        if (wasShared(table) && !wasShared(kind.table)) // those mean the library's
            continue;
        const Dictionary *user = findDictionary(table);
        const QString rows = user && user->ofContractor ? R"("@I" IN ()" + usedRows(*user) + ")" : reference.when;
        uses << QString("SELECT %1 FROM %2 WHERE %1>0 AND %3")
                    .arg(quotedName(reference.column), wasShared(table) ? inLibrary(table) : inFirm(table), rows);
    }
    return uses.join(" UNION ALL ");
}

void TKonwertKontr::makeKeys(const Dictionary &kind) const
{
    const QString keys = keysOf(kind.table);
    forgetKeys(kind.table);
    database().exec("CREATE TABLE " + keys
                    + "(was INTEGER PRIMARY KEY,becomes INTEGER,own INTEGER,moves INTEGER,known INTEGER)");
    QString moves = R"("@I" IN ()" + usedRows(kind) + ")";
    if (kind.ofContractor)
        moves += R"( OR "@IKontr" IN (SELECT was FROM )" + keysOf("KONTRAH") + " WHERE moves=1)";
    if (direction(kind) == ToLocal) {
        database().exec(QString(R"(INSERT INTO %1 SELECT "@I","@I","@I",1,0 FROM %2 WHERE %3)")
                            .arg(keys, inLibrary(kind.table), moves));
        return;
    }

    // Keys that the library never gave, in the old order: the last address of a contractor stays the last one. The
    // firm keeps its own where it can, for the users' saved highlights name them.
    const auto [count, lowest] = rowsOf<int, int>(R"(SELECT count(*),min("@I") FROM )" + inFirm(kind.table))[0];
    const int first = database().nextKey(database().installationFolder(), kind.table, std::max(1, count));
    const QString contractor = "(SELECT becomes FROM " + keysOf("KONTRAH") + R"( WHERE was="@IKontr"))";
    // Only rows that move have a name to be matched by. Of several with one name, the eldest stands for all.
    const QString pairing = R"(WITH
        ours AS MATERIALIZED (
            SELECT "@I" AS was,CASE WHEN ?2=1 THEN "@I" ELSE ?1-1+row_number() OVER (ORDER BY "@I") END AS fresh,
                   CASE WHEN %1 THEN %2 END AS name FROM %3),
        theirs AS MATERIALIZED (SELECT %4 AS name,min("@I") AS id FROM %5 GROUP BY 1),
        paired AS (
            SELECT *,CASE WHEN name IS NULL THEN fresh ELSE min(fresh) OVER (PARTITION BY name) END AS eldest
            FROM ours LEFT JOIN theirs USING(name))
        INSERT INTO %6(was,becomes,own,moves,known)
        SELECT was,coalesce(id,eldest),CASE WHEN fresh=eldest THEN coalesce(id,eldest) ELSE fresh END,
               CASE WHEN name IS NULL THEN 0 ELSE 1 END,CASE WHEN id IS NULL THEN 0 ELSE 1 END FROM paired)";
    database().exec(pairing.arg(moves, identityOf(kind, contractor), inFirm(kind.table),
                                identityOf(kind, R"("@IKontr")"), inLibrary(kind.table), keys),
                    {first, lowest >= first});
}

// --- The three steps

void TKonwertKontr::prepareFirm() const
{
    Transaction transaction(database(), database().firmFolder());
    emptyUnusedTables(m_before);
    for (const Dictionary &kind : m_kinds) {
        announce(Stage::Preparing, kind);
        if (direction(kind) == ToLocal)
            fetch(kind);
        else
            renumber(kind);
        RemapReferences(kind);
    }
    if (m_after.contractors && !m_before.contractors)
        settleJoinedContractors("firm");
    recountUsesInFirm();
    transaction.commit();
}

void TKonwertKontr::fetch(const Dictionary &kind) const
{
    database().exec(
        QString(R"(INSERT INTO %1("@I",%2) SELECT "@I",%2 FROM %3 WHERE "@I" IN (SELECT was FROM %4))")
            .arg(inFirm(kind.table), listed(copiedColumns(kind)), inLibrary(kind.table), keysOf(kind.table)));
}

void TKonwertKontr::switchOver(bool updateLibrary)
{
    Transaction transaction(database(), database().installationFolder());
    countUsesInLibrary(m_before, -1);
    for (const Dictionary &kind : m_kinds) {
        announce(Stage::Converting, kind);
        const bool toLibrary = direction(kind) == ToGlobal;
        m_log->WriteLine(QString("=== %1/%2 ===")
                             .arg(toLibrary ? database().installationFolder() : database().firmFolder(), kind.table));
        if (toLibrary)
            deliver(kind, updateLibrary);
    }
    if (m_after.contractors && !m_before.contractors)
        settleJoinedContractors("bin");
    countUsesInLibrary(m_after, 1);
    database().exec(R"(UPDATE bin."FIRM" SET "KontrGlobal"=?2,"ZdarzGlobal"=?3,"KontraktGlobal"=?4 WHERE "@I"=?1)",
                    {session().firm().number, m_after.contractors, m_after.events, m_after.contracts});
    transaction.commit();
}

void TKonwertKontr::deliver(const Dictionary &kind, bool updateLibrary)
{
    const QString columns = listed(copiedColumns(kind));
    database().exec(QString(R"(INSERT INTO %1("@I",%2) SELECT "@I",%2 FROM %3 WHERE "@I" IN (%4))")
                        .arg(inLibrary(kind.table), columns, inFirm(kind.table), deliveredKeys(kind, "known=0")));
    if (kind.ofContractor)
        return;
    logDifferences(kind);
    if (updateLibrary)
        database().exec(
            QString(R"(UPDATE %1 AS theirs SET (%2)=(SELECT %2 FROM %3 WHERE "@I"=theirs."@I") WHERE "@I" IN (%4))")
                .arg(inLibrary(kind.table), columns, inFirm(kind.table), deliveredKeys(kind, "known=1")));
    if (kind.table == "KONTRAH")
        keepShortNamesUnique(updateLibrary);
}

void TKonwertKontr::logDifferences(const Dictionary &kind)
{
    const QStringList columns = copiedColumns(kind);
    const QString our = JoinFieldList(columns, "ours");
    const QString their = JoinFieldList(columns, "theirs");
    const QString differing = QString(R"(FROM %1 JOIN %2 ours ON ours."@I"=own JOIN %3 theirs ON theirs."@I"=becomes
                   WHERE (known=1 OR own<>becomes) AND (%4) IS NOT (%5) ORDER BY was)")
                                  .arg(keysOf(kind.table), inFirm(kind.table), inLibrary(kind.table), our, their);
    Query ours(database());
    Query theirs(database());
    ours.sql = {R"(SELECT was AS "@I",)" + our, differing};
    theirs.sql = {R"(SELECT becomes AS "@I",)" + their, differing};
    for (ours.open(), theirs.open(); !ours.eof(); ours.next(), theirs.next()) {
        if (const QString text = DescribeRecordDifferences(ours, theirs, kind.logged); !text.isEmpty()) {
            m_log->WriteLine(text);
            ++m_differences;
        }
    }
}

/// A short name that the library has for another tax number gets a number: with two alike, neither could be edited.
void TKonwertKontr::keepShortNamesUnique(bool updated)
{
    const Dictionary &kind = *findDictionary("KONTRAH");
    const int width = Catalogue::instance().find(kind.table)->column("Skrot")->size;
    const QString other = R"(SELECT 1 FROM bin."KONTRAH" WHERE "Skrot"=%1 AND "@I"<>%2)";
    const auto doubles = rowsOf<int, QString, QString>(
        QString(R"(SELECT "@I","Skrot","Nip" FROM bin."KONTRAH" k WHERE "@I" IN (%1) AND EXISTS(%2) ORDER BY 1 DESC)")
            .arg(deliveredKeys(kind, "?1=1 OR known=0"), other.arg(R"(k."Skrot")", R"(k."@I")")),
        {updated});
    for (const auto &[id, taken, nip] : doubles) {
        QString name = taken;
        for (int number = 2; !database().value(other.arg("?1", "?2"), {name, id}).isNull(); ++number) {
            const QString ending = QString(" (%1)").arg(number);
            name = taken.left(width - ending.size()) + ending;
        }
        if (name == taken) // the other one got a number
            continue;
        database().exec(R"(UPDATE bin."KONTRAH" SET "Skrot"=?2 WHERE "@I"=?1)", {id, name});
        m_log->WriteLine(QString("Skrót \"%1\" ma już inny kontrahent. Kontrahent o numerze NIP \"%2\" otrzymał skrót "
                                 "\"%3\".")
                             .arg(taken, nip, name));
        ++m_differences;
    }
}

void TKonwertKontr::tidyFirm() const
{
    Transaction transaction(database(), database().firmFolder());
    emptyUnusedTables(m_after);
    recountUsesInFirm();
    transaction.commit();
}
