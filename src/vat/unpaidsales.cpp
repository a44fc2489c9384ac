#include "vat/unpaidsales.h"

#include "core/typedrows.h"

std::vector<UnpaidSale> unpaidSalesOf(const DeclarationPeriod &period, const Firm &firm)
{
    // Full accounting keeps the contractor of the VAT register apart.
    const int books = database().value(R"(SELECT "Ksiegowosc" FROM bin."FIRM" WHERE "@I"=?1)", {firm.number}).toInt();
    const QString ofRegister = books == 4 ? "Vat" : "";
    const auto schemaOf = [&](const char *table) {
        return database().schema(liesInInstallation(table, firm.number) ? database().installationFolder()
                                                                        : firm.folder);
    };
    const QString sql = QString(R"(
        SELECT k."Nr dowodu",k."Data wystawienia",k."Termin",
               coalesce(nullif(a."Dane",''),c."Dane"),c."Nip",-sum(v."Netto"),-sum(v."Vat")
        FROM %4."KSIEGVAT" AS v JOIN %4."KSIEGA" AS k ON k."@I"=v."@IKsiega"
        LEFT JOIN %1."KONTRAH" AS c ON c."@I"=k."@IKontrah%3"
        LEFT JOIN %2."KONTRADR" AS a ON a."@I"=k."@IKontrAdr%3"
        WHERE v."Debt"<>0 AND v."Rodzaj"=1 AND k."Rodzaj"=1 AND v."Data Vat" BETWEEN ?1 AND ?2
        GROUP BY k."Nr dowodu",k."Data wystawienia",k."Termin",c."Nip",a."@I",a."Dane",c."Dane"
        HAVING sum(v."Netto")<0 OR (sum(v."Vat")<0 AND sum(v."Netto")<=0)
        ORDER BY k."Data wystawienia",k."Nr dowodu")")
                            .arg(schemaOf("KONTRAH"), schemaOf("KONTRADR"), ofRegister, database().schema(firm.folder));
    std::vector<UnpaidSale> sales;
    for (const auto &[number, issued, due, buyer, nip, net, vat] :
         rowsOf<QString, QDate, QDate, QString, QString, Currency, Currency>(sql, {period.from(), period.to()}))
        sales.push_back({number, issued, due, buyer, nip, net, vat});
    return sales;
}
