/*
 * Finds invoices of private vehicles that also stand as costs in the ledger, and warns of them.
 * One query pairs the two by date; their amounts and numbers are then compared here. The listing
 * by period and the warning after a stored row differ in the condition they hand to it.
 */
#include "vehicles/countedtwice.h"

#include "base/formats.h"
#include "core/messages.h"
#include "core/typedrows.h"
#include "ledger/samedocument.h"

/// `condition` tells which invoices "f" or entries "k".
static QStringList countedTwice(const QString &folder, const QString &condition, const QVariantList &values)
{
    QStringList found;
    if (!database().tableExists(folder, "FAKTSAM"))
        return found;
    const QString firm = database().schema(folder);
    for (const auto &[number, day, amount, vehicle, entryNumber, cost, net, gross] :
         rowsOf<QString, QDate, Currency, QString, QString, Currency, Currency, Currency>(
             R"(SELECT f."Dowod",f."Data",f."Kwota",s."Nr rej",k."Nr dowodu",k."Rozchod",k."PozSumaNetto",
                       coalesce(k."@PB",0)+coalesce(k."@RB",0)
                FROM )"
                 + firm + R"(."FAKTSAM" AS f JOIN )" + firm + R"(."SAM" AS s ON s."@I"=f."@ISamochodu" JOIN )" + firm
                 + R"(."KSIEGA" AS k ON k."Data wystawienia"=f."Data"
                WHERE s."Prywatny"=1 AND f."Dowod" IS NOT NULL AND k."Typ"=1 AND k."Rozchod"<>0 AND )"
                 + condition + R"( ORDER BY f."Data",f."@I",k."@I")",
             values)) {
        // Who deducts its VAT lists the rest, or all the same the whole invoice.
        const bool isWholeCost = cost.abs() >= net.abs();
        // Half-deducted VAT on net 100 and gross 123 gives a cost of 111.50. An invoice of 123
        // lies between cost and gross, so it matches; a cost of 80 already fails the test before.
        const bool isAsMuch = amount.abs() >= cost.abs() && amount.abs() <= gross.abs();
        if (isWholeCost && isAsMuch && numberInAnyWriting(number) == numberInAnyWriting(entryNumber))
            found << number + " z " + formatDate(day) + ", " + formatMoney(amount) + " (" + vehicle + ')';
    }
    return found;
}

QStringList InvoicesCountedTwice(const QString &folder, QDate from, QDate to, int vehicle)
{
    // A vehicle of 0 is in the list for each row; another value lets through its own invoices
    // alone.
    return countedTwice(folder, R"(f."Data" BETWEEN ?1 AND ?2 AND ?3 IN (0,f."@ISamochodu"))", {from, to, vehicle});
}

void WarnOfInvoiceCountedTwice(const QzTable &stored)
{
    // A table other than "FAKTSAM" is taken for the ledger.
    const QString table = stored.SqlName().contains("FAKTSAM") ? "f" : "k";
    const QStringList found = countedTwice(database().firmFolder(), table + R"(."@I"=?1)", {stored["@I"].value()});
    if (!found.isEmpty())
        WarningMsg(invoicesCountTwice + ("\r- " + found.join("\r- ")) + "\r\r" + eitherTripsOrLedger);
}
