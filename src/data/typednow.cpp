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

const QString isCorrected = R"("@I" IN (SELECT entry FROM %1.lidvar_corrected))";

/// `condition` chooses stored entries.
void addStored(TypedEntries &entries, const QString &schema, const QString &condition, const QVariantList &values,
               bool mayLack)
{
    for (const auto &[id, number, entered] :
         rowsOf<int, QString, QDate>(R"(SELECT "@I","Nr dowodu","Data wpisu" FROM )" + schema + R"(."KSIEGA" WHERE )"
                                         + condition + R"( ORDER BY "@I")",
                                     values))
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

/// New ones ask for their payments already.
void addNewPaid(TypedEntries &entries, std::optional<int> contractor)
{
    const QString sql = R"(SELECT p."@IDoc",min(p."Nr_faktury") FROM firm.lidvar_typed AS t
                           JOIN firm."PLATNOSC" AS p ON p."@IDoc"=t.id
                           WHERE t.master='KSIEGA' AND t.detail='PLATNOSC' AND p."@IDoc" NOT IN
                                 (SELECT k."@I" FROM firm."KSIEGA" AS k)%1 GROUP BY p."@IDoc" ORDER BY p."@IDoc")";
    for (const auto &[id, number] : rowsOf<int, QString>(sql.arg(contractor ? R"( AND p."@IKontrah"=?1)" : ""),
                                                         contractor ? QVariantList{*contractor} : QVariantList()))
        entries.try_emplace(id, ("nowy dokument " + number).trimmed());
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

/// With who types them.
QStringList linesOf(const TypedEntries &entries, const QString &folder)
{
    QList<int> keys;
    for (const auto &[id, entry] : entries)
        keys << id;
    const QHash<int, QString> typists = typistsOf(database(), folder, "KSIEGA", keys);
    QStringList lines;
    for (const auto &[id, entry] : entries)
        if (typists.contains(id) || entry.mayLack)
            lines << entry.name + ": " + typists.value(id, "połączenie przerwane");
    return lines;
}

void ask(QDate from, QDate to, const QString &wanted, bool all)
{
    const QString folder = wanted.isEmpty() ? database().firmFolder() : wanted;
    if (!database().tableExists(folder, "KSIEGA"))
        return;
    const QString schema = database().schema(folder);
    TypedEntries entries;
    if (hasRows(schema + ".lidvar_corrected")) {
        takeBackAbandoned(folder);
        addStored(entries, schema,
                  isCorrected.arg(schema)
                      + R"( AND ("Data wpisu" BETWEEN ?1 AND ?2 OR "Termin rozlicz. vat" BETWEEN ?1 AND ?2))",
                  {from, to}, true);
    }
    if (all) {
        addStored(entries, schema, R"("Data wpisu" BETWEEN ?1 AND ?2)", {from, to}, false);
        addNew(entries, schema, from, to);
    }
    if (const QStringList typed = linesOf(entries, folder); !typed.isEmpty())
        GoOnOnlyIfConfirmed("Dokumenty z tego okresu są właśnie wpisywane lub poprawiane:\r- " + typed.join("\r- ")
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

QStringList PaymentsTypedNow(std::optional<int> contractor)
{
    TypedEntries entries;
    addNewPaid(entries, contractor);
    if (hasRows("firm.lidvar_corrected"))
        addStored(entries, "firm", isCorrected.arg("firm") + (contractor ? R"( AND "@IKontrah"=?1)" : ""),
                  contractor ? QVariantList{*contractor} : QVariantList(), true);
    return linesOf(entries, database().firmFolder());
}
