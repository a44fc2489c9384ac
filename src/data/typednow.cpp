#include "data/typednow.h"

#include "core/datamodule.h"
#include "core/leftundone.h"
#include "core/requiredvalues.h"
#include "core/typedrows.h"

/// What was paid earlier counts, too: costs and VAT depend on it.
static bool isHalfTyped(const QString &schema, QDate from, QDate to)
{
    return hasRows(schema + R"(."KSIEGA" WHERE "@I" IN (SELECT entry FROM )" + schema + R"(.lidvar_corrected)
                               AND ("Data wpisu" BETWEEN ?1 AND ?2 OR "Termin rozlicz. vat" BETWEEN ?1 AND ?2))",
                   {from, to})
        || (hasRows(schema + ".lidvar_typed WHERE master='KP'")
            && hasRows(schema + R"(.lidvar_typed AS t JOIN )" + schema + R"(."PLATNOSC" AS p ON p."@IKP"=t.id
                               WHERE t.master='KP' AND p."Data"<=?1)",
                       {to}));
}

/// Where somebody still types, it stays.
static void takeBackAbandoned(const QString &folder)
{
    FinishLeftUndone(folder);
    QzTable::ReleaseAbandonedRows();
    if (QzTable *ledger = DataModules::findTable("KSIEGA"))
        ledger->EnsureOpen();
    DataModules::finishPutOff();
}

void AskAboutTyping(QDate from, QDate to, const QString &wanted)
{
    const QString folder = wanted.isEmpty() ? database().firmFolder() : wanted;
    if (!database().tableExists(folder, "KSIEGA"))
        return;
    const QString schema = database().schema(folder);
    if (folder == database().firmFolder() && isHalfTyped(schema, from, to))
        takeBackAbandoned(folder);
    if (isHalfTyped(schema, from, to))
        GoOnOnlyIfConfirmed("W księgach tej firmy ktoś właśnie poprawia dokument albo wpisuje zapłatę. Dopóki tego nie "
                            "zapisze, kwoty mogą być nieprawidłowe. Kontynuować mimo to?");
}
