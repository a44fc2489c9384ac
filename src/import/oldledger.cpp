/*
 * Fills columns that are empty in an older ledger, by SQL steps that run in the order in which
 * they stand. The steps are templates into which run() puts the schema, keys and kinds of entries.
 * Currencies and rates come first, amounts in foreign currency are worked out from them, then what
 * is left to pay, and last the columns that follow from the details. General data has a function
 * of its own, and correctOldSaleDates() overwrites sale dates depending on the firm's settings.
 */
#include "import/oldledger.h"

#include "base/inifile.h"
#include "core/session.h"
#include "currencies/currencylist.h"
#include "data/codes.h"
#include <span>

namespace {

/// %1 is the firm's schema; %2 the zloty and %3 its rate, "NULL" where there is none.
constexpr const char *currencySteps[]{
    // Before there were currencies all was in zł.
    R"(UPDATE %1."KSIEGA" SET "@IWaluta"=%2,"@IKurs"=%3,"@IKursV"=%3,"Kurs"=1,"KursV"=1 WHERE coalesce("@IWaluta",0)=0)",
    R"(UPDATE %1."PLATNOSC" SET "ToPayKurs"=k."Kurs" FROM %1."KSIEGA" k
       WHERE k."@I"="@IDoc" AND coalesce("ToPayKurs",0)=0)",
    R"(UPDATE %1."PLATNOSC" SET "@IWalutaToPay"=k."@IWaluta" FROM %1."KSIEGA" k
       WHERE k."@I"="@IDoc" AND coalesce("@IWalutaToPay",0)=0)",
    // Where the buyer settles the VAT, the sum to compare with once had it inside, and the seller isn't paid it.
    R"(UPDATE %1."KSIEGA" SET "Kwota brutto"=round(coalesce("@U",0)+coalesce("@PB",0)+coalesce("@RB",0),2)
       WHERE "Rodzaj" IN (6,7,14) AND "@IWaluta"=%2 AND "Kwota brutto"<>0 AND coalesce("@PB","@RB") IS NOT NULL)",
    // Payments that together say that the other one pays: some versions knew their sides only by the kind of entry.
    R"(UPDATE %1."PLATNOSC" SET "Rodzaj"=CASE WHEN "ToPay"<0 OR "Rodzaj">1 THEN "Rodzaj" ELSE 1-coalesce("Rodzaj",0) END,
         "ToPay"=abs("ToPay"),"ToPayWaluta"=abs("ToPayWaluta"),"Paid"=abs("Paid"),"PaidWaluta"=abs("PaidWaluta"),
         "@Paid"=abs("Paid"),"@Data"="Data","@@IForma"="@IForma"
       WHERE "@IDoc" IN (SELECT k."@I" FROM %1."KSIEGA" k JOIN %1."PLATNOSC" p ON p."@IDoc"=k."@I"
         WHERE k."Rodzaj" IN %4 OR k."Rodzaj" IN %5 GROUP BY k."@I"
         HAVING abs(coalesce(k."@PB",0)-coalesce(k."@RB",0))>=0.005
            AND abs(coalesce(k."@PB",0)-coalesce(k."@RB",0)
                    +sum(CASE WHEN p."Rodzaj"=1 THEN -p."ToPay" ELSE p."ToPay" END))<0.005))",
};

/// For each currency: %2 is its key, %3 for how much of it the rates are. What has no rate stays empty.
constexpr const char *amountSteps[]{
    R"(UPDATE %1."PLATNOSC" SET "ToPayWaluta"=round("ToPay"*%3/"ToPayKurs",2)
       WHERE "@IWalutaToPay"=%2 AND "ToPayWaluta" IS NULL AND "ToPayKurs">0)",
    R"(UPDATE %1."PLATNOSC" SET "PaidWaluta"=round("Paid"*%3/"ToPayKurs",2),"Kurs"="ToPayKurs"
       WHERE "@IWalutaToPay"=%2 AND "PaidWaluta" IS NULL AND "Paid"<>0 AND "ToPayKurs">0)",
    R"(UPDATE %1."KSIEGPOZ" SET "NettoWaluta"=round("Netto"*%3/k."Kurs",2),"BruttoWaluta"=round("Brutto"*%3/k."Kurs",2)
       FROM %1."KSIEGA" k WHERE k."@I"="@IKsiega" AND k."@IWaluta"=%2 AND k."Kurs">0
         AND "NettoWaluta" IS NULL AND "BruttoWaluta" IS NULL)",
    R"(UPDATE %1."KSIEGA" SET "@PBWal"=round("@PB"*%3/"Kurs",2),"@RBWal"=round("@RB"*%3/"Kurs",2)
       WHERE "@IWaluta"=%2 AND "Kurs">0 AND "@PBWal" IS NULL AND "@RBWal" IS NULL)",
};

/// %2 is the zloty. VAT that is paid in zł is no part of what is left in the entry's currency.
constexpr const char *restSteps[]{
    R"(UPDATE %1."KSIEGA" SET "DoZaplatyWaluta"=CASE WHEN "@IWaluta"=%2 THEN "Do zaplaty"
         ELSE nullif(coalesce("@PBWal",0)-coalesce("@RBWal",0),0) END WHERE "Do zaplaty"<>0)",
    R"(UPDATE %1."KSIEGA" SET "DoZaplatyWaluta"=nullif(p.rest,0) FROM
         (SELECT "@IDoc" AS id, round(sum((coalesce("ToPayWaluta",0)-coalesce("PaidWaluta",0))
                                          *CASE WHEN "Rodzaj"=1 THEN -1 ELSE 1 END),2) AS rest
          FROM %1."PLATNOSC" WHERE "@IWalutaToPay"<>%2 GROUP BY "@IDoc") p
       WHERE p.id="@I" AND "@IWaluta"<>%2 AND "Do zaplaty"<>0)",
};

/// %2 is payment by compensation, %4 and %5 the kinds of sales and purchases.
constexpr const char *otherSteps[]{
    R"(UPDATE %1."PLATNOSC" SET "Data"=k."Data wystawienia","@Data"=k."Data wystawienia" FROM %1."KSIEGA" k
       WHERE k."@I"="@IDoc" AND "Data" IS NULL AND "Paid"<>0)",
    R"(UPDATE %1."PLATNOSC" SET "Kompensata"=CASE WHEN "@IForma"=%2 THEN 1 ELSE 0 END WHERE "Kompensata" IS NULL)",

    R"(UPDATE %1."KSIEGA" SET "Typ"=CASE WHEN "Rodzaj" IN %4 THEN 0 WHEN "Rodzaj" IN %5 THEN 1
                                           ELSE 2 END WHERE "Typ" IS NULL)",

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
       WHERE "Data otrzymania" IS NULL AND "Data wpisu"<='2013-12-31' AND "Rodzaj" IN %5)",
    R"(UPDATE %1."KSIEGA" SET "Data sprzedazy"="Data otrzym./sprzed."
       WHERE "Data sprzedazy" IS NULL AND "Data wpisu"<='2013-12-31' AND "Rodzaj" IN %4)",
};

} // namespace

// Writes to `books` and only reads currencies, rates and forms of payment from `general`. Many
// steps are limited to NULL or 0, so that values which came with the books stay; the sides of
// payments, some gross sums and the rests are written over. With hasForeignRests the stored rests
// are kept, too.
void completeOldLedger(Database &books, const QString &folder, Database &general, bool hasForeignRests)
{
    // The text NULL goes into the SQL as it is: set as a value it leaves the column empty, and a
    // comparison with it by = is never true. Without a zloty the search for its rate thus finds
    // nothing and gives NULL again.
    const auto keyOf = [&](const QString &select) {
        const QVariant key = general.value(select);
        return key.isNull() ? QString("NULL") : QString::number(key.toInt());
    };
    // Plain replacement lets a step leave out a marker. QString::arg() fills the lowest one that
    // is left, so in a step without %3 the third value would land in %4.
    const auto run = [&](std::span<const char *const> steps, const QString &second, const QString &third = {}) {
        for (const char *step : steps)
            books.exec(QString(step)
                           .replace("%1", books.schema(folder))
                           .replace("%2", second)
                           .replace("%3", third)
                           .replace("%4", saleKinds.sql())
                           .replace("%5", purchaseKinds.sql()));
    };
    const QString zloty = keyOf(R"(SELECT "@I" FROM bin."WALUTY" WHERE "NAZWA_NUM"=0)");
    const UsesCountedByHand later(books);
    Transaction together(books, folder);
    // Entries get their currency first, as the next two steps copy it and the rate to the
    // payments. The last step turns sides: with "@PB" of 100 and one payment of 100 whose "Rodzaj"
    // is 1, 100 - 100 gives 0, and the payment gets "Rodzaj" 0. A negative amount loses its sign
    // instead and keeps its "Rodzaj". Either way the sum is 200 afterwards, so the step wouldn't
    // turn it back.
    run(currencySteps, zloty, keyOf(R"(SELECT min("@I") FROM bin."WALPOZ" WHERE "@I_WALUTY"=)" + zloty));
    for (const QVariantList &currency : general.select(R"(SELECT "@I","NAZWA_NUM" FROM bin."WALUTY")")) {
        const QString unit = QString::number(CurrencyUnit(currency[1].toInt()));
        // With a unit of 100 and a rate of 2.50, 500.00 zł becomes 500 * 100 / 2.50 = 20000.00.
        // This needs the rates that currencySteps filled in; rows with a rate of 0 or none are
        // passed over.
        run(amountSteps, currency[0].toString(), unit);
    }
    // The first step takes the rest from the entry's own sums; the second replaces it for foreign
    // entries with payments in foreign currency, where 200 to pay and 50 paid leave 150. Both read
    // amounts that the loop above has filled, so they can't run before it.
    if (!hasForeignRests)
        run(restSteps, zloty);
    // Two orders among these steps count. Payment dates are filled before "Terminowy" compares
    // them with the entry's date, and "VatToPay" is set while a NULL in "IsVat" still marks the
    // entries to do, before the next step fills that. Without a form called kompensata the key is
    // NULL, and an empty "Kompensata" becomes 0.
    run(otherSteps, keyOf(R"(SELECT "@I" FROM bin."FORMA" WHERE lower("Forma")='kompensata')"));
    together.commit();
}

// Each step fills only what is NULL, or a currency of 0, so values that are there stay and a
// second run changes nothing.
void completeOldGeneralData(Database &general)
{
    const UsesCountedByHand later(general);
    Transaction together(general, general.installationFolder());
    for (const char *step : {
             R"(UPDATE bin."USERS" SET "Symbol"=CAST("@I" AS TEXT) WHERE "Symbol" IS NULL)",
             R"(UPDATE bin."BANKACC" SET "@IWaluta"=(SELECT "@I" FROM bin."WALUTY" WHERE "NAZWA_NUM"=0)
                WHERE coalesce("@IWaluta",0)=0)",
             R"(UPDATE bin."FIRM" SET "EMailInfoPodat"="Email" WHERE "EMailInfoPodat" IS NULL)",
             R"(UPDATE bin."FIRM" SET "MetodaKasowaNew"=CASE WHEN "Metoda kasowa"=1 THEN 1 ELSE 0 END
                WHERE "MetodaKasowaNew" IS NULL AND "Metoda kasowa" IS NOT NULL)",
         })
        general.exec(step);
    together.commit();
}

void correctOldSaleDates(Database &books, const QString &folder, const IniFile &settings, int firm)
{
    const QString section = Firm{firm, {}, {}}.section();
    // A firm without a section of its own is left alone, and so is one whose ChkKsgDataSprz2 is
    // set.
    if (!settings.hasSection(section) || settings.readBool(section, u"ChkKsgDataSprz2"))
        return;
    // A comparison by <> is never true for NULL, so an empty sale date isn't filled here, and an
    // empty common date can't erase one.
    books.exec(QString(R"(UPDATE %1."KSIEGA" SET "Data sprzedazy"="Data otrzym./sprzed."
                          WHERE "Data sprzedazy"<>"Data otrzym./sprzed." AND "Data wpisu"<='2013-12-31'
                            AND "Rodzaj" IN %2)")
                   .arg(books.schema(folder), saleKinds.sql()));
}
