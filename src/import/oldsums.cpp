#include "import/oldsums.h"

#include "data/codes.h"
#include "engine/catalogue.h"
#include "engine/database.h"
#include <QFileInfo>

namespace {

/// `rows` names documents that are wrong.
struct SumCheck {
    const char *what;
    QString rows;
};

QList<SumCheck> ledgerChecks()
{
    // Only what the entry says itself: earlier versions kept no totals. Transfers of the result (17) have none.
    const QString totals = R"(SELECT k."@I",k."Nr dowodu",k."Data wpisu" FROM %1."KSIEGA" k
                                LEFT JOIN %1."%2" d ON d."@IKsiega"=k."@I"%4
                              WHERE k."%3" IS NOT NULL AND coalesce(k."Rodzaj",0)<>17 GROUP BY k."@I"
                              HAVING abs(k."%3"-coalesce(sum(d."Netto"),0))>=0.005)";
    // Who buys within the EU owes the VAT himself: there the gross amount is the net one.
    const QString gross = R"(SELECT k."@I",k."Nr dowodu",k."Data wpisu" FROM %1."%2" d
                               JOIN %1."KSIEGA" k ON k."@I"=d."@IKsiega"
                             WHERE abs(d."Netto"+d."Vat"-d."Brutto")>=0.005 AND abs(d."Netto"-d."Brutto")>=0.005)";
    return {
        {"kwota netto nie jest sumą pozycji",
         QString(totals).replace("%2", "KSIEGPOZ").replace("%3", "PozSumaNetto").replace("%4", "")},
        // Some kinds of entries never have any; earlier versions kept no total that would tell.
        {"dokument nie ma żadnej pozycji", R"(SELECT k."@I",k."Nr dowodu",k."Data wpisu" FROM %1."KSIEGA" k
             WHERE k."PozSumaNetto" IS NULL AND (k."@PB"<>0 OR k."@RB"<>0)
               AND NOT EXISTS(SELECT 1 FROM %1."KSIEGPOZ" p WHERE p."@IKsiega"=k."@I")
               AND (k."Rodzaj" IN (SELECT o."Rodzaj" FROM %1."KSIEGA" o JOIN %1."KSIEGPOZ" p ON p."@IKsiega"=o."@I")
                    OR (k."Rodzaj"<>17 AND NOT EXISTS(SELECT 1 FROM %1."KSIEGPOZ"))))"},
        {"kwota netto nie jest sumą stawek VAT",
         QString(totals)
             .replace("%2", "KSIEGVAT")
             .replace("%3", "VatSumaNetto")
             .replace("%4", R"( AND d."Debt" IS NULL)")},
        {"kwota do zapłaty nie jest sumą płatności",
         R"(SELECT k."@I",k."Nr dowodu",k."Data wpisu" FROM %1."KSIEGA" k
             JOIN %1."PLATNOSC" p ON p."@IDoc"=k."@I"
             WHERE k."Rodzaj" IN )"
             + (saleKinds | purchaseKinds).sql() + R"( AND coalesce(k."Kurs",1)=1
                   AND (k."@PB" IS NOT NULL OR k."@RB" IS NOT NULL) GROUP BY k."@I"
             HAVING abs(abs(coalesce(k."@PB",0)-coalesce(k."@RB",0))
                        -abs(sum(CASE WHEN p."Rodzaj"=1 THEN -p."ToPay" ELSE p."ToPay" END)))>=0.005)"},
        {"nieznany rodzaj płatności", R"(SELECT k."@I",k."Nr dowodu",k."Data wpisu" FROM %1."PLATNOSC" p
             JOIN %1."KSIEGA" k ON k."@I"=p."@IDoc" WHERE p."Rodzaj" NOT IN (0,1))"},
        {"nieznany rodzaj stawki VAT", R"(SELECT k."@I",k."Nr dowodu",k."Data wpisu" FROM %1."KSIEGVAT" d
             JOIN %1."KSIEGA" k ON k."@I"=d."@IKsiega" WHERE d."Rodzaj" NOT IN (0,1,2))"},
        {"netto i VAT nie dają brutto w pozycji", QString(gross).replace("%2", "KSIEGPOZ")},
        {"netto i VAT nie dają brutto w stawkach VAT", QString(gross).replace("%2", "KSIEGVAT")},
    };
}

/// What not every version or firm kept in this way: only where most documents agree, the others are wrong. The last
/// column tells which.
struct UsualSum {
    const char *table;
    QStringList columns; ///< that `rows` begins with
    const char *what;
    QString rows;
};

constexpr EntryKinds buyerSettlesVat{EntryKind::EuAcquisition, EntryKind::ServiceImport, EntryKind::BuyerIsTaxpayer,
                                     EntryKind::GoodsImport};

/// Sales without VAT, or costs whose VAT isn't deducted, leave a declaration without any tax.
QString amountsOfVat7()
{
    QStringList amounts;
    for (const ColumnDef &column : Catalogue::instance().find("VAT7")->columns)
        if (column.type == FieldType::Currency)
            amounts << QString(R"(v."%1")").arg(column.name);
    return amounts.join(u',');
}

QList<UsualSum> usualSums()
{
    // What an advance paid already isn't asked for again. VAT that isn't deducted stands twice, as the tax of its
    // position and as a cost of its own; and who settles it himself doesn't pay it to the seller.
    const QString asked = R"(sum(CASE WHEN coalesce(p."R",0)=0 THEN coalesce(p."Brutto",0)%1 ELSE 0 END))";
    const QString taxApart = R"(-CASE WHEN k."Rodzaj" IN )" + buyerSettlesVat.sql()
        + R"( OR coalesce(p."Cel",0) NOT IN )" + deductedPurposes.sql() + R"( THEN coalesce(p."Vat",0) ELSE 0 END)";
    // VAT that nobody booked can stand in positions beside such costs.
    constexpr CodeSet<Purpose> alwaysApart{Purpose::Bp, Purpose::Bl};
    const QString fuelApart =
        R"(-CASE WHEN p."Cel" IN )" + alwaysApart.sql() + R"( THEN coalesce(p."Vat",0) ELSE 0 END)";
    // Versions without such a total lack it in all entries.
    const auto lacks = [](const char *total, const char *details, const QString &sum) {
        return QString(R"(SELECT k."@I",k."Nr dowodu",k."Data wpisu",%2 FROM %1."KSIEGA" k
                            JOIN %1."%3" p ON p."@IKsiega"=k."@I"
                          WHERE k."Rodzaj" IS NULL OR k."Rodzaj" IN )"
                       + (saleKinds | purchaseKinds).sql() + R"( GROUP BY k."@I" HAVING abs(%4)>=0.005)")
            .replace("%2", total)
            .replace("%3", details)
            .replace("%4", sum);
    };
    const QString differs = R"(abs(abs(coalesce(k."@PB",0)-coalesce(k."@RB",0))-abs(%1))>=0.005)";
    return {
        {"KSIEGA",
         {"@I", "Nr dowodu", "Data wpisu"},
         "dokument ma pozycje, a nie ma ich sumy netto",
         lacks(R"(k."PozSumaNetto" IS NULL)", "KSIEGPOZ", R"(sum(p."Netto"))")},
        {"KSIEGA",
         {"@I", "Nr dowodu", "Data wpisu"},
         "dokument ma pozycje, a nie ma kwoty brutto",
         lacks(R"(k."@PB" IS NULL AND k."@RB" IS NULL)", "KSIEGPOZ", asked.arg(QString()))},
        {"KSIEGA",
         {"@I", "Nr dowodu", "Data wpisu"},
         "dokument ma stawki VAT, a nie ma ich sumy netto",
         lacks(R"(k."VatSumaNetto" IS NULL)", "KSIEGVAT", R"(sum(CASE WHEN p."Debt" IS NULL THEN p."Netto" END))")},
        {"VAT7",
         {"@I", "Okres"},
         "deklaracja nie ma kwot, choć są w rejestrze VAT",
         R"(SELECT v."@I",v."Rok"||'-'||substr('0'||(v."Miesiac"+1),-2),coalesce()" + amountsOfVat7() + R"() IS NULL
            FROM %1."VAT7" v WHERE EXISTS(SELECT 1 FROM %1."KSIEGVAT" d WHERE abs(d."Vat")>=1
              AND substr(d."Data Vat",1,7)=v."Rok"||'-'||substr('0'||(v."Miesiac"+1),-2)))"},
        {"KSIEGA",
         {"@I", "Nr dowodu", "Data wpisu"},
         "kwota brutto nie jest sumą pozycji",
         R"(SELECT k."@I",k."Nr dowodu",k."Data wpisu",)" + differs.arg(asked.arg(QString())) + " AND "
             + differs.arg(asked.arg(taxApart)) + " AND " + differs.arg(asked.arg(fuelApart)) + R"(
            FROM %1."KSIEGA" k JOIN %1."KSIEGPOZ" p ON p."@IKsiega"=k."@I"
            WHERE k."PozSumaNetto" IS NULL AND (k."@PB"<>0 OR k."@RB"<>0) AND coalesce(k."Kurs",1)=1 AND k."Rodzaj" IN )"
             + (saleKinds | purchaseKinds).sql() + R"( GROUP BY k."@I")"},
        {"KSIEGA",
         {"@I", "Nr dowodu", "Data wpisu"},
         "dokument nie ma płatności",
         R"(SELECT k."@I",k."Nr dowodu",k."Data wpisu",
                   NOT EXISTS(SELECT 1 FROM %1."PLATNOSC" p WHERE p."@IDoc"=k."@I") FROM %1."KSIEGA" k
            WHERE (k."@PB"<>0 OR k."@RB"<>0) AND k."Rodzaj" IN )"
             + (saleKinds | purchaseKinds).sql()},
        {"KSIEGA",
         {"@I", "Nr dowodu", "Data wpisu"},
         "VAT pozycji nie jest sumą stawek VAT",
         R"(SELECT k."@I",k."Nr dowodu",k."Data wpisu",
                   abs(sum(p."Vat")-coalesce((SELECT sum(v."Vat") FROM %1."KSIEGVAT" v
                                              WHERE v."@IKsiega"=k."@I" AND v."Debt" IS NULL),0))>=0.005
            FROM %1."KSIEGA" k JOIN %1."KSIEGPOZ" p ON p."@IKsiega"=k."@I"
            WHERE k."VatSumaNetto" IS NULL AND p."Vat"<>0 GROUP BY k."@I")"},
        {"KASA",
         {"@I", "Od"},
         "obroty raportu nie są sumą jego pozycji",
         R"(SELECT k."@I",k."Od",abs(coalesce(k."Obrot_WN",0)-coalesce(sum(p."Obrot_WN"),0))>=0.005
                   OR abs(coalesce(k."Obrot_MA",0)-coalesce(sum(p."Obrot_MA"),0))>=0.005
            FROM %1."KASA" k LEFT JOIN %1."KP" p ON p."@IKB"=k."@I" GROUP BY k."@I")"},
        {"DOWWEW",
         {"@I", "Nr dowodu", "Data"},
         "kwota dokumentu nie jest sumą pozycji",
         R"(SELECT k."@I",k."Nr dowodu",k."Data",abs(abs(coalesce(k."Kwota",0))
                   -abs(coalesce(sum(CASE WHEN p."@IKolumna" BETWEEN 9 AND 18 OR p."@IKolumna" IN (20,23)
                                          THEN -p."Kwota" ELSE p."Kwota" END),0)))>=0.005
            FROM %1."DOWWEW" k LEFT JOIN %1."DWPOZ" p ON p."@IDW"=k."@I" GROUP BY k."@I")"},
    };
}

} // namespace

void tellWrongSums(Database &books, const QString &folder, FaultList &faults)
{
    const QString place = QFileInfo(folder).fileName() + '/';
    const auto rowsOf = [&](const QString &sql) {
        return books.select(QString(sql).replace("%1", books.schema(folder)));
    };
    for (const auto &[what, rows] : ledgerChecks())
        for (const QVariantList &entry : rowsOf(rows))
            faults.add(place + "KSIEGA", QString(what) + ": " + rowInWords({"@I", "Nr dowodu", "Data wpisu"}, entry));
    const QString kept = "KASA"; // by every version; many reports can be wrong, as each has many items
    for (const auto &[table, columns, what, sums] : usualSums()) {
        const QList<QVariantList> all = rowsOf(sums);
        QList<QVariantList> wrong;
        std::ranges::copy_if(all, std::back_inserter(wrong),
                             [](const QVariantList &row) { return row.last().toBool(); });
        if (2 * wrong.size() <= all.size() || (table == kept && wrong.size() < all.size()))
            for (const QVariantList &row : wrong)
                faults.add(place + table, QString(what) + ": " + rowInWords(columns, row));
    }
}
