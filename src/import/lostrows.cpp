#include "import/lostrows.h"

#include "core/relations.h"
#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "engine/database.h"
#include "engine/files/repair.h"
#include "firms/libraries.h"
#include <QFileInfo>

namespace {

/// Rows of `table` belong to a row of `master`.
struct Owned {
    const char *master, *table, *link;
    const char *lost; ///< what such a row is told to belong to
    bool isNeeded = false; ///< there is no master without any
};
constexpr const char *document = "dokumentu o numerze %1, którego nie ma";
constexpr const char *asset = "środka trwałego o numerze %1, którego nie ma";
constexpr const char *vehicle = "pojazdu o numerze %1, którego nie ma";
constexpr const char *owner = "właściciela o numerze %1, którego nie ma";
constexpr Owned ownedTables[]{
    {"KSIEGA", "KSIEGPOZ", "@IKsiega", document, true},
    {"KSIEGA", "KSIEGVAT", "@IKsiega", document, true},
    {"KSIEGA", "PLATNOSC", "@IDoc", document, true},
    {"KASA", "KP", "@IKB", "raportu o numerze %1, którego nie ma", true},
    {"DOWWEW", "DWPOZ", "@IDW", document, true},
    {"ST", "AMORTST", "@I_ST", asset, true},
    {"ST", "CZESCIST", "@I_ST", asset},
    {"ST", "OPERACST", "@I_ST", asset},
    {"ST", "DOKST", "@I_ST", asset},
    {"ST", "RODZKOST", "@I_ST", asset},
    {"SAM", "PRZEJ", "@ISamochodu", vehicle},
    {"SAM", "FAKTSAM", "@ISamochodu", vehicle},
    {"SAM", "KOSPRZEB", "@ISamochodu", vehicle},
    {"OWNERS", "PRZYCH", "@IOwner", owner},
    {"OWNERS", "ZUSOWNER", "@IOwner", owner},
    {"OWNERS", "PIT5", "@IOwner", owner},
    {"OWNERS", "PIT28", "@IOwner", owner},
};

QString inSql(Database &draft, const QString &folder, const QString &table)
{
    return draft.schema(folder) + '.' + quotedName(table);
}

int countRows(Database &draft, const QString &folder, const QString &table)
{
    return draft.value("SELECT count(*) FROM " + inSql(draft, folder, table)).toInt();
}

/// Whose rows `rows` of another table belong to, or need.
QString missingTable(const char *other, int rows)
{
    return QString("brak zbioru, choć są pozycje w %1 (%2)").arg(other).arg(rows);
}

/// By the numbers that one table names: the greatest of each master.
QMap<QString, int> namedIn(Database &draft, const QString &folder, const TableDef &table)
{
    const QStringList columns =
        mapped(listOf<QString>(draft, "SELECT name FROM pragma_table_info(?1,?2)", {table.name, draft.schema(folder)}),
               foldedName);
    QStringList greatest, masters;
    for (const Reference &reference : Catalogue::instance().references())
        if (reference.table == table.name && columns.contains(foldedName(reference.column))) {
            greatest << QString("max(CASE WHEN %1 BETWEEN 1 AND %2 THEN %1 END)")
                            .arg(quotedName(reference.column))
                            .arg(greatestOldKey);
            masters << reference.master;
        }
    QMap<QString, int> found;
    if (masters.isEmpty())
        return found;
    const QVariantList row =
        draft.select("SELECT " + greatest.join(',') + " FROM " + inSql(draft, folder, table.name)).first();
    for (qsizetype i = 0; i < masters.size(); ++i)
        found[masters[i]] = std::max(found.value(masters[i]), row[i].toInt());
    return found;
}

} // namespace

void passNamedKeys(Database &draft, const QString &folder)
{
    QMap<QString, int> named;
    for (const TableDef &table : Catalogue::instance().tables())
        if (draft.tableExists(folder, table.name))
            for (const auto &[master, greatest] : namedIn(draft, folder, table).asKeyValueRange())
                named[master] = std::max(named.value(master), greatest);
    for (const auto &[master, greatest] : named.asKeyValueRange())
        for (const QString &place : QSet<QString>{folder, draft.installationFolder()}) // firms can share dictionaries
            if (draft.tableExists(place, master))
                passKeys(draft, place, master, greatest);
}

void tellLostRows(Database &draft, const QString &folder, const QStringList &files, FaultList &faults)
{
    const QString name = QFileInfo(folder).fileName() + '/';
    for (const Owned &owned : ownedTables) {
        if (!draft.tableExists(folder, owned.master))
            continue;
        const int masters = countRows(draft, folder, owned.master);
        const int details = countRows(draft, folder, owned.table);
        if (masters > 0 && details == 0 && owned.isNeeded && !files.contains(owned.table))
            faults.add(name + owned.table, missingTable(owned.master, masters));
        if (masters == 0 && details > 0) {
            faults.add(name + owned.master,
                       files.contains(owned.master)
                           ? QString("nie ma żadnej pozycji, choć są w %1 (%2)").arg(owned.table).arg(details)
                           : missingTable(owned.table, details));
            continue;
        }
        for (const QVariantList &row : draft.select(
                 QString(R"(SELECT "@I",%1 FROM %2 WHERE %1>0 AND %1 NOT IN (SELECT "@I" FROM %3) ORDER BY "@I")")
                     .arg(quotedName(owned.link), inSql(draft, folder, owned.table),
                          inSql(draft, folder, owned.master))))
            faults.add(name + owned.table,
                       QString("pozycja %1 należy do ").arg(row[0].toInt()) + QString(owned.lost).arg(row[1].toInt()));
    }
}

void tellMissingDetails(Database &draft, const QString &folder, const QStringList &missing, FaultList &faults)
{
    for (const Owned &owned : ownedTables)
        if (owned.isNeeded && missing.contains(owned.table))
            if (const int masters = countRows(draft, folder, owned.master); masters > 0)
                faults.add(QFileInfo(folder).fileName() + '/' + owned.table, missingTable(owned.master, masters));
}

void tellMissingRows(Database &draft, const QString &folder, FaultList &faults)
{
    const Libraries shared = Libraries::of(draft, firmOfFolder(folder));
    for (const auto &[detail, field, master] : tableRelations()) {
        if (master == "RIGHTS" || !draft.tableExists(folder, detail))
            continue;
        const Dictionary *kind = findDictionary(master);
        const bool isOwn = draft.tableExists(folder, master) && !(kind && shared.*kind->shared);
        const QStringList numbers =
            listOf<QString>(draft,
                            QString(R"(SELECT DISTINCT %1 FROM %2 WHERE %1>0 AND %1 NOT IN (SELECT "@I" FROM %3))")
                                .arg(quotedName(field), inSql(draft, folder, detail),
                                     inSql(draft, isOwn ? folder : draft.installationFolder(), master)));
        constexpr int most = 20; // a whole dictionary can be missing
        const QString more = numbers.size() > most ? QString(" i inne (razem %1)").arg(numbers.size()) : QString();
        if (!numbers.isEmpty())
            faults.add(QFileInfo(folder).fileName() + '/' + master,
                       "brak pozycji, do których odwołuje się " + detail + ": " + numbers.mid(0, most).join(", ")
                           + more);
    }
}
