#include "vat/unpaidsales.h"

#include "base/formats.h"
#include "core/typedrows.h"
#include "vat/baddebts.h"

std::vector<UnpaidSale> UnpaidSalesOf(const DeclarationPeriod &period, const Firm &firm)
{
    // Full accounting keeps the contractor of the VAT register apart.
    const int books = database().value(R"(SELECT "Ksiegowosc" FROM bin."FIRM" WHERE "@I"=?1)", {firm.number}).toInt();
    const QString ofRegister = books == 4 ? "Vat" : "";
    const auto schemaOf = [&](const char *table) {
        return database().schema(liesInInstallation(table, firm.number) ? database().installationFolder()
                                                                        : firm.folder);
    };
    const QString sql = QString(R"(
        SELECT k."Nr dowodu",k."Data wystawienia",k."Termin",a."Dane",c."Nip",-sum(v."Netto"),-sum(v."Vat")
        FROM %4."KSIEGVAT" AS v JOIN %4."KSIEGA" AS k ON k."@I"=v."@IKsiega"
        LEFT JOIN %1."KONTRAH" AS c ON c."@I"=k."@IKontrah%3"
        LEFT JOIN %2."KONTRADR" AS a ON a."@I"=k."@IKontrAdr%3"
        WHERE v."Debt"<>0 AND v."Rodzaj"=1 AND k."Rodzaj"=1 AND v."Data Vat" BETWEEN ?1 AND ?2
        GROUP BY k."Nr dowodu",k."Data wystawienia",k."Termin",c."Nip",a."@I",a."Dane"
        HAVING sum(v."Netto")<0 OR (sum(v."Vat")<0 AND sum(v."Netto")<=0)
        ORDER BY k."Data wystawienia",k."Nr dowodu")")
                            .arg(schemaOf("KONTRAH"), schemaOf("KONTRADR"), ofRegister, database().schema(firm.folder));
    std::vector<UnpaidSale> sales;
    for (const auto &[number, issued, due, buyer, nip, net, vat] :
         rowsOf<QString, QDate, QDate, QString, QString, Currency, Currency>(sql, {period.from(), period.to()}))
        sales.push_back({number, issued, due, buyer, nip, net, vat});
    return sales;
}

ReliefsAndPayments reliefsAgainstPayments(const DeclarationPeriod &period)
{
    ReliefsAndPayments found;
    for (const auto &[entry, number, buyer, gross, vat, addedGross, addedVat, relieved] :
         rowsOf<int, QString, QString, Currency, Currency, Currency, Currency, QDate>(
             R"(SELECT k."@I",k."Nr dowodu",c."Skrot",-sum(v."Netto"+v."Vat"),-sum(v."Vat"),
                  sum(CASE WHEN v."Vat">0 THEN v."Netto"+v."Vat" ELSE 0 END),
                  sum(CASE WHEN v."Vat">0 THEN v."Vat" ELSE 0 END),max(CASE WHEN v."Vat"<0 THEN v."Data Vat" END)
                FROM firm."KSIEGVAT" AS v JOIN firm."KSIEGA" AS k ON k."@I"=v."@IKsiega"
                LEFT JOIN )"
                 + sqlNameOf("KONTRAH") + R"( AS c ON c."@I"=k."@IKontrah"
                WHERE v."Debt"=1 AND v."Data Vat"<=?1 AND v."Rodzaj"=1 AND k."Rodzaj"=1
                GROUP BY k."@I",k."Nr dowodu",c."Skrot" HAVING min(v."Vat")<0 ORDER BY k."@I")",
             {period.to()})) {
        Currency unpaid; // of what was due then: no relief is for the rest
        for (const auto &[toPay, foreign, paid] : rowsOf<Currency, Currency, Currency>(
                 R"(SELECT "ToPay","ToPayWaluta",CASE WHEN "Data"<=?2 THEN "PaidWaluta" END FROM firm."PLATNOSC"
                    WHERE "@IDoc"=?1 AND "ToPay"<>0 AND ("Termin" IS NULL OR "Termin"<=?3))",
                 {entry, period.to(), relieved}))
            unpaid += foreign.isZero() ? toPay : toPay.share(foreign - std::min(paid, foreign), foreign, 2);
        const QString name = number + (buyer.isEmpty() ? QString() : " (" + buyer + ')') + ": ";
        if (unpaid < gross && vat > 0)
            found.paid << name + formatAmount(vat.share(gross - unpaid, gross, 2)) + " zł";
        else if (unpaid > gross && addedVat > 0)
            found.unpaidAgain << name
                    + formatAmount(addedVat.share(std::min(unpaid - gross, addedGross), addedGross, 2)) + " zł";
    }
    return found;
}

QStringList reliefsWithoutRight(const DeclarationPeriod &period)
{
    static const QDate anyBuyer(2021, 10, 1); // since then it doesn't matter whether he pays VAT
    QStringList sales;
    for (const auto &[number, buyer, paysVat, due] : rowsOf<QString, QString, std::optional<bool>, QDate>(
             R"(SELECT k."Nr dowodu",c."Skrot",c."PlatnikVat",coalesce((SELECT min(p."Termin") FROM firm."PLATNOSC" AS p
                                                                        WHERE p."@IDoc"=k."@I" AND p."Rodzaj"=0),k."Termin")
                FROM firm."KSIEGA" AS k LEFT JOIN )"
                 + sqlNameOf("KONTRAH") + R"( AS c ON c."@I"=k."@IKontrah"
                WHERE k."Rodzaj"=1 AND k."@I" IN (SELECT "@IKsiega" FROM firm."KSIEGVAT" WHERE "Debt"=1 AND "Rodzaj"=1
                                                    AND "Vat"<0 AND "Data Vat" BETWEEN ?1 AND ?2)
                ORDER BY k."@I")",
             {period.from(), period.to()})) {
        const QString name = number + (buyer.isEmpty() ? QString() : " (" + buyer + ')') + ": ";
        if (paysVat == false && period.from() < anyBuyer)
            sales << name + "nabywca nie jest płatnikiem VAT";
        else if (due.isValid() && graceEnd(due) > period.to())
            sales << name + "dopiero od " + formatDate(graceEnd(due));
    }
    return sales;
}
