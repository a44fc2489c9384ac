#include "data/typednow.h"

#include "base/formats.h"
#include "core/datamodule.h"
#include "core/leftundone.h"
#include "core/requiredvalues.h"
#include "core/typedrows.h"
#include "engine/othercomputers.h"
#include <map>

namespace {

struct TypedEntry {
    QString name; ///< "FZ 2/05 z 05-05-2014"
    bool mayLack = false; ///< positions, as the books show it now
};
using TypedEntries = std::map<int, TypedEntry>; ///< by their keys

/// `condition` chooses stored entries by the days ?1 to ?2.
void addStored(TypedEntries &entries, const QString &schema, const QString &condition, QDate from, QDate to,
               bool mayLack)
{
    for (const auto &[id, number, entered] :
         rowsOf<int, QString, QDate>(R"(SELECT "@I","Nr dowodu","Data wpisu" FROM )" + schema + R"(."KSIEGA" WHERE )"
                                         + condition + R"( ORDER BY "@I")",
                                     {from, to}))
        entries.try_emplace(id, number + " z " + formatDate(entered), mayLack);
}

/// New ones are known by the positions that they have already.
void addNew(TypedEntries &entries, const QString &schema, QDate from, QDate to)
{
    const QString sql = R"(SELECT t.id,min(p."Data wpisu") FROM %1.lidvar_typed AS t
                           JOIN %1."KSIEGPOZ" AS p ON p."@IKsiega"=t.id
                           WHERE t.master='KSIEGA' AND t.detail='KSIEGPOZ' AND p."Data wpisu" BETWEEN ?1 AND ?2
                           GROUP BY t.id ORDER BY t.id)";
    for (const auto &[id, entered] : rowsOf<int, QDate>(sql.arg(schema), {from, to}))
        entries.try_emplace(id, "nowy dokument z " + formatDate(entered));
}

/// Those of programs that ended go back when the ledger is opened or read whole.
void takeBackAbandoned(const QString &folder)
{
    const auto corrected = rowsOf<int>("SELECT entry FROM " + database().schema(folder) + ".lidvar_corrected");
    QList<int> entries;
    for (const auto &[entry] : corrected)
        entries << entry;
    if (folder != database().firmFolder() || typistsOf(database(), folder, "KSIEGA", entries).size() == entries.size())
        return;
    FinishLeftUndone(folder);
    if (QzTable *ledger = DataModules::findTable("KSIEGA"))
        ledger->EnsureOpen();
    DataModules::finishPutOff();
}

void ask(QDate from, QDate to, const QString &wanted, bool all)
{
    const QString folder = wanted.isEmpty() ? database().firmFolder() : wanted;
    if (!database().tableExists(folder, "KSIEGA"))
        return;
    const QString schema = database().schema(folder), corrected = schema + ".lidvar_corrected";
    TypedEntries entries;
    if (hasRows(corrected)) {
        takeBackAbandoned(folder);
        addStored(entries, schema,
                  R"("@I" IN (SELECT entry FROM )" + corrected
                      + R"() AND ("Data wpisu" BETWEEN ?1 AND ?2 OR "Termin rozlicz. vat" BETWEEN ?1 AND ?2))",
                  from, to, true);
    }
    if (all) {
        addStored(entries, schema, R"("Data wpisu" BETWEEN ?1 AND ?2)", from, to, false);
        addNew(entries, schema, from, to);
    }
    QList<int> keys;
    for (const auto &[id, entry] : entries)
        keys << id;
    const QHash<int, QString> typists = typistsOf(database(), folder, "KSIEGA", keys);
    QString typed;
    for (const auto &[id, entry] : entries)
        if (typists.contains(id) || entry.mayLack)
            typed += "\r- " + entry.name + ": " + typists.value(id, "połączenie przerwane");
    if (!typed.isEmpty())
        GoOnOnlyIfConfirmed("Dokumenty z tego okresu są właśnie wpisywane lub poprawiane:" + typed
                            + "\r\rDopóki nie zostaną zapisane, kwoty mogą być nieprawidłowe. Kontynuować mimo to?");
}

} // namespace

void AskAboutCorrections(QDate from, QDate to, const QString &folder)
{
    ask(from, to, folder, false);
}

void AskAboutTyping(QDate from, QDate to, const QString &folder)
{
    ask(from, to, folder, true);
}
