#include "ledger/unpaidsales.h"

#include "core/opendatabase.h"
#include "data/dm.h"

std::vector<UnpaidSale> UnpaidSalesOf(const DeclarationPeriod &period)
{
    // Full accounting keeps the contractor of the VAT register apart.
    const QString ofRegister = DM().IsFullAccounting() ? "Vat" : "";
    const QString sql =
        QString(R"(
        SELECT k."Nr dowodu",k."Data wystawienia",k."Termin",a."Dane",c."Nip",-sum(v."Netto"),-sum(v."Vat")
        FROM firm."KSIEGVAT" AS v JOIN firm."KSIEGA" AS k ON k."@I"=v."@IKsiega"
        LEFT JOIN %1."KONTRAH" AS c ON c."@I"=k."@IKontrah%3"
        LEFT JOIN %2."KONTRADR" AS a ON a."@I"=k."@IKontrAdr%3"
        WHERE v."Debt" AND v."Rodzaj"=1 AND k."Rodzaj"=1 AND v."Data Vat" BETWEEN ?1 AND ?2
        GROUP BY k."Nr dowodu",k."Data wystawienia",k."Termin",c."Nip",a."@I",a."Dane"
        HAVING sum(v."Netto")<0 OR (sum(v."Vat")<0 AND sum(v."Netto")<=0)
        ORDER BY k."Data wystawienia",k."Nr dowodu")")
            .arg(database().schema(folderOf("KONTRAH")), database().schema(folderOf("KONTRADR")), ofRegister);
    std::vector<UnpaidSale> sales;
    for (const QVariantList &row : database().select(sql, {period.from(), period.to()}))
        sales.push_back({.number = row[0].toString(),
                         .issued = row[1].toDate(),
                         .due = row[2].toDate(),
                         .buyer = row[3].toString(),
                         .nip = row[4].toString(),
                         .net = Currency::fromDouble(row[5].toDouble()),
                         .vat = Currency::fromDouble(row[6].toDouble())});
    return sales;
}
