#include "data/typednow.h"

#include "base/formats.h"
#include "core/datamodule.h"
#include "core/leftundone.h"
#include "core/requiredvalues.h"
#include "core/typedrows.h"
#include "data/vatmodes.h"
#include "engine/othercomputers.h"
#include <functional>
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

/// Items of cash and bank reports whose payments are there already.
const QString typedItems = R"(%1.lidvar_typed AS t WHERE t.master='KP')";

struct TypedKinds {
    int corrections, items;
};
TypedKinds typedKinds(const QString &schema)
{
    const auto [corrections, items] =
        *rowOf<int, int>("SELECT (SELECT count(*) FROM " + schema + ".lidvar_corrected),(SELECT count(*) FROM "
                         + typedItems.arg(schema) + ')');
    return {corrections, items};
}

/// What programs that ended have left goes back when the ledger is opened or read whole.
void takeBackAbandoned(const QString &folder)
{
    const QString schema = database().schema(folder);
    const auto isAbandoned = [&](const QString &table, const QString &typed) {
        QList<int> keys;
        for (const auto &[key] : rowsOf<int>("SELECT DISTINCT " + typed.arg(schema)))
            keys << key;
        return typistsOf(database(), folder, table, keys).size() < keys.size();
    };
    if (folder != database().firmFolder()
        || !(isAbandoned("KSIEGA", "entry FROM %1.lidvar_corrected") || isAbandoned("KP", "t.id FROM " + typedItems)))
        return;
    FinishLeftUndone(folder);
    QzTable::ReleaseAbandonedRows();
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

/// What somebody is only typing pays documents already. `condition` chooses payments "p".
QStringList paidNow(const QString &folder, const QString &condition, const QVariantList &values,
                    const std::function<bool(int vatMode)> &counts)
{
    QMap<QString, int> items; ///< by the names of what they pay
    const QString sql = R"(SELECT p."@IKP",k."Nr dowodu",k."Data wpisu",k."Sposob rozlicz. vat" FROM %1."PLATNOSC" AS p
                           JOIN %1."KSIEGA" AS k ON k."@I"=p."@IDoc" WHERE p."@IKP" IN (SELECT t.id FROM )"
        + typedItems + ") AND " + condition;
    for (const auto &[item, number, entered, mode] :
         rowsOf<int, QString, QDate, int>(sql.arg(database().schema(folder)), values))
        if (counts(mode))
            items.insert("zapłata " + number + " z " + formatDate(entered), item);
    const QHash<int, QString> typists = typistsOf(database(), folder, "KP", items.values());
    QStringList lines;
    for (const auto &[name, item] : items.asKeyValueRange())
        lines << name + ": " + typists.value(item, "połączenie przerwane");
    return lines;
}

enum class Asked { Corrections, Typing, TypingAndPayments };

void ask(QDate from, QDate to, const QString &wanted, Asked what)
{
    const QString folder = wanted.isEmpty() ? database().firmFolder() : wanted;
    if (!database().tableExists(folder, "KSIEGA"))
        return;
    const QString schema = database().schema(folder);
    TypedEntries entries;
    const auto [corrections, items] = typedKinds(schema);
    if (corrections + items > 0)
        takeBackAbandoned(folder);
    if (corrections > 0)
        addStored(entries, schema,
                  isCorrected.arg(schema)
                      + R"( AND ("Data wpisu" BETWEEN ?1 AND ?2 OR "Termin rozlicz. vat" BETWEEN ?1 AND ?2))",
                  {from, to}, true);
    if (what != Asked::Corrections) {
        addStored(entries, schema, R"("Data wpisu" BETWEEN ?1 AND ?2)", {from, to}, false);
        addNew(entries, schema, from, to);
    }
    QStringList typed = linesOf(entries, folder);
    const bool paysAny = what == Asked::TypingAndPayments;
    if (items > 0)
        typed << paidNow(folder, R"(p."Data" BETWEEN ?1 AND ?2)", {paysAny ? QDate(1900, 1, 1) : from, to},
                         [paysAny](int mode) { return paysAny || vatMode(mode).by == VatMode::By::Payments; });
    if (!typed.isEmpty())
        GoOnOnlyIfConfirmed(
            "Te dokumenty są właśnie wpisywane lub poprawiane:\r- " + typed.join("\r- ")
            + "\r\rDopóki nie zostaną zapisane, kwoty ich okresu mogą być nieprawidłowe. Kontynuować mimo to?");
}

} // namespace

void AskAboutCorrections(QDate from, QDate to, const QString &folder)
{
    ask(from, to, folder, Asked::Corrections);
}

void AskAboutTyping(QDate from, QDate to, const QString &folder)
{
    ask(from, to, folder, Asked::Typing);
}

void AskAboutTypingAndPayments(QDate from, QDate to)
{
    ask(from, to, {}, Asked::TypingAndPayments);
}

QStringList PaymentsTypedNow(std::optional<int> contractor)
{
    TypedEntries entries;
    addNewPaid(entries, contractor);
    const auto [corrections, items] = typedKinds("firm");
    if (corrections > 0)
        addStored(entries, "firm", isCorrected.arg("firm") + (contractor ? R"( AND "@IKontrah"=?1)" : ""),
                  contractor ? QVariantList{*contractor} : QVariantList(), true);
    QStringList typed = linesOf(entries, database().firmFolder());
    if (items == 0)
        return typed;
    const QzTable *own = DataModules::findTable("KP"); // whoever chooses what it pays knows it
    const int item = own && own->isEditing() ? (*own)["@I"].asInteger() : 0;
    return typed << paidNow(
               database().firmFolder(), contractor ? R"(p."@IKP"<>?1 AND p."@IKontrah"=?2)" : R"(p."@IKP"<>?1)",
               contractor ? QVariantList{item, *contractor} : QVariantList{item}, [](int) { return true; });
}
