#include "entries/carpurpose.h"
#include "base/errors.h"
#include "base/formats.h"
#include "core/opendatabase.h"
#include "data/codes.h"
#include "engine/statement.h"

QHash<int, int> purposesBesideCars(QDate from, QDate to)
{
    Statement rows(database(),
                   R"(
        SELECT p."@IKsiega", min(p."Cel"), max(p."Cel"), k."Lp", k."Data wpisu", k."Nr dowodu"
        FROM firm."KSIEGPOZ" p JOIN firm."KSIEGA" k ON k."@I"=p."@IKsiega"
        WHERE p."Cel" IN )"
                       + deductedPurposes.sql() + R"(
          AND p."@IKsiega" IN (SELECT "@IKsiega" FROM firm."KSIEGVAT" WHERE "Cel"=4 AND "Data Vat" BETWEEN ? AND ?)
        GROUP BY p."@IKsiega", k."Lp", k."Data wpisu", k."Nr dowodu")");
    rows.bindAll({from, to});
    QHash<int, int> purposes;
    while (rows.step()) {
        if (rows.integer(1) != rows.integer(2))
            throw Error("Wpis:\r- lp.: " + rows.value(3).toString()
                        + "\r- data wpisu: " + formatDate(rows.value(4, FieldType::Date).toDate())
                        + "\r- nr dowodu: " + rows.value(5).toString()
                        + "\rma pozycje z różnymi celami zakup SO/SM.\r\r"
                          "Przy aktualnym ustawieniu sposobu obliczania podstawy netto (menu "
                          "\"Ustawienia-Konfiguracja-Księga-Całe netto od ...\") takie wpisy nie są dozwolone.");
        purposes[int(rows.integer(0))] = int(rows.integer(1));
    }
    return purposes;
}
