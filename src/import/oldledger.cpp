#include "import/oldledger.h"

namespace {

/// %1 is the firm's schema; %2 the zloty, %3 its rate and %4 payment by compensation, "NULL" where there is none.
constexpr const char *steps[]{
    // Before there were currencies all was in zł.
    R"(UPDATE %1."KSIEGA" SET "@IWaluta"=%2,"@IKurs"=%3,"@IKursV"=%3,"Kurs"=1,"KursV"=1 WHERE coalesce("@IWaluta",0)=0)",
    R"(UPDATE %1."PLATNOSC" SET "ToPayKurs"=k."Kurs" FROM %1."KSIEGA" k
       WHERE k."@I"="@IDoc" AND coalesce("ToPayKurs",0)=0)",
    R"(UPDATE %1."PLATNOSC" SET "@IWalutaToPay"=k."@IWaluta" FROM %1."KSIEGA" k
       WHERE k."@I"="@IDoc" AND coalesce("@IWalutaToPay",0)=0)",
    R"(UPDATE %1."PLATNOSC" SET "ToPayWaluta"="ToPay" WHERE "@IWalutaToPay"=%2 AND "ToPayWaluta" IS NULL)",
    R"(UPDATE %1."PLATNOSC" SET "PaidWaluta"="Paid","Kurs"=1
       WHERE "@IWalutaToPay"=%2 AND "PaidWaluta" IS NULL AND "Paid"<>0)",
    R"(UPDATE %1."PLATNOSC" SET "Data"=k."Data wystawienia","@Data"=k."Data wystawienia" FROM %1."KSIEGA" k
       WHERE k."@I"="@IDoc" AND "Data" IS NULL AND "Paid"<>0)",
    R"(UPDATE %1."PLATNOSC" SET "Kompensata"=coalesce("@IForma"=%4,FALSE) WHERE "Kompensata" IS NULL)",
    R"(UPDATE %1."KSIEGPOZ" SET "NettoWaluta"="Netto","BruttoWaluta"="Brutto" FROM %1."KSIEGA" k
       WHERE k."@I"="@IKsiega" AND k."@IWaluta"=%2 AND "NettoWaluta" IS NULL AND "BruttoWaluta" IS NULL)",
    R"(UPDATE %1."KSIEGA" SET "@PBWal"="@PB","@RBWal"="@RB" WHERE "@IWaluta"=%2 AND "@PBWal" IS NULL AND "@RBWal" IS NULL)",

    // What follows from the details.
    R"(UPDATE %1."KSIEGPOZ" SET "Data wpisu"=k."Data wpisu" FROM %1."KSIEGA" k
       WHERE k."@I"="@IKsiega" AND %1."KSIEGPOZ"."Data wpisu" IS NULL)",
    R"(UPDATE %1."KSIEGPOZ" SET "UE"=iif(k."Rodzaj"=6,0,1) FROM %1."KSIEGA" k
       WHERE k."@I"="@IKsiega" AND "UE" IS NULL)",
    // Some VAT rows never have the mark, so only a register without any is from before it.
    R"(UPDATE %1."KSIEGVAT" SET "UE"=0
       WHERE "@IKsiega" IN (SELECT "@I" FROM %1."KSIEGA" WHERE "Rodzaj" IN (2,6))
         AND NOT EXISTS(SELECT 1 FROM %1."KSIEGVAT" WHERE "UE" IS NOT NULL))",
    R"(UPDATE %1."KSIEGA" SET "PozSumaNetto"=p.net FROM
         (SELECT "@IKsiega" AS id, round(sum("Netto"),2) AS net FROM %1."KSIEGPOZ" GROUP BY "@IKsiega") p
       WHERE p.id="@I" AND "PozSumaNetto" IS NULL AND p.net<>0)",
    R"(UPDATE %1."KSIEGA" SET "VatSumaNetto"=v.net FROM
         (SELECT "@IKsiega" AS id, round(sum("Netto"),2) AS net FROM %1."KSIEGVAT" WHERE "Debt" IS NULL
          GROUP BY "@IKsiega") v
       WHERE v.id="@I" AND "VatSumaNetto" IS NULL AND v.net<>0)",
    R"(UPDATE %1."KSIEGA" SET "VatToPay"=v.vat FROM
         (SELECT "@IKsiega" AS id, round(sum("Vat"),2) AS vat FROM %1."KSIEGVAT" GROUP BY "@IKsiega") v
       WHERE v.id="@I" AND "IsVat" IS NULL AND v.vat<>0)",
    R"(UPDATE %1."KSIEGA" SET "IsVat"="@I" IN (SELECT "@IKsiega" FROM %1."KSIEGVAT") WHERE "IsVat" IS NULL)",
    R"(UPDATE %1."KSIEGA" SET "Terminowy"=EXISTS(SELECT 1 FROM %1."PLATNOSC" p WHERE p."@IDoc"=%1."KSIEGA"."@I"
         AND p."Data" IS NOT %1."KSIEGA"."Data wystawienia") WHERE "Terminowy" IS NULL)",
    R"(UPDATE %1."KSIEGA" SET "Notatki20znakow"=substr("Notatki",1,20)
       WHERE "Notatki20znakow" IS NULL AND "Notatki" IS NOT NULL)",
    R"(UPDATE %1."KSIEGA" SET "KorektaVat"=0 WHERE "KorektaVat" IS NULL)",
    R"(UPDATE %1."KSIEGA" SET "Powiazanie_ST"=NULL
       WHERE "Powiazanie_ST" IS NOT NULL AND "@I" NOT IN (SELECT "@I_KSIEGI" FROM %1."DOKST" WHERE "@I_KSIEGI">0))",

    // One column had both dates.
    R"(UPDATE %1."KSIEGA" SET "Data otrzymania"="Data otrzym./sprzed."
       WHERE "Data otrzymania" IS NULL AND "Data wpisu"<='2013-12-31' AND "Rodzaj" IN (5,6,7,8,14))",
    R"(UPDATE %1."KSIEGA" SET "Data sprzedazy"="Data otrzym./sprzed."
       WHERE "Data sprzedazy" IS NULL AND "Data wpisu"<='2013-12-31' AND "Rodzaj" IN (1,2,3,4,13,15))",
};

} // namespace

void CompleteOldLedger(Database &books, const QString &folder, Database &general)
{
    const auto keyOf = [&](const QString &select) {
        const QVariant key = general.value(select);
        return key.isNull() ? QString("NULL") : QString::number(key.toInt());
    };
    const QString zloty = keyOf(R"(SELECT "@I" FROM bin."WALUTY" WHERE "NAZWA_NUM"=0)");
    const QString rate = keyOf(R"(SELECT min("@I") FROM bin."WALPOZ" WHERE "@I_WALUTY"=)" + zloty);
    const QString compensation = keyOf(R"(SELECT "@I" FROM bin."FORMA" WHERE lower("Forma")='kompensata')");
    const UsesCountedByHand later(books);
    Transaction together(books, folder);
    for (const char *step : steps)
        books.exec(QString(step)
                       .replace("%1", books.schema(folder))
                       .replace("%2", zloty)
                       .replace("%3", rate)
                       .replace("%4", compensation));
    together.commit();
}
