#include "cash/oldbooks.h"

#include "cash/balances.h"
#include "cash/dtmkasa.h"
#include "contractors/kdm.h"
#include "core/countedrows.h"
#include "core/progress.h"
#include "core/repair.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include <map>
#include <set>

static const QString ofReportsInZloty = R"(SELECT "@I" FROM firm."KASA" WHERE "@IWaluta"=?1)";

/// Large books take a while: others store in between. Each step leaves what a second start of them goes on with.
static void inSteps(const QString &table, const std::function<void(int from, int to)> &complete)
{
    constexpr int rowsAtOnce = 2'000;
    const QString next = R"(SELECT min("@I") FROM firm.)" + quotedName(table) + R"( WHERE "@I">?1)";
    for (int last = 0, from; (from = database().value(next, {last}).toInt()) > 0;) {
        last = from + std::min(rowsAtOnce, INT_MAX - from);
        Transaction together(database(), database().firmFolder());
        complete(from, last);
        together.commit();
    }
}

static void fillReports()
{
    Transaction together(database(), database().firmFolder());
    for (const char *currency : {R"(SELECT "@IWaluta" FROM bin."BANKACC" a WHERE a."@I"="@IBankAcc")",
                                 R"(SELECT "@IWaluta" FROM firm."DOCTYPE" d WHERE d."@I"="@IKasa")"})
        database().execLater(
            QString(R"(UPDATE firm."KASA" SET "@IWaluta"=(%1) WHERE coalesce("@IWaluta",0)=0)").arg(currency));
    database().execLater(R"(UPDATE firm."KASA" SET "@IWaluta"=?1 WHERE coalesce("@IWaluta",0)=0)", {DM().zlotyId()});
    together.commit();
}

static void fillItems(int from, int to)
{
    const QVariantList keys{from, to};
    for (
        const char *change :
        {R"("Kurs"=1 WHERE "Kurs" IS NULL)", R"("RodzajKonta"="Rodzaj" WHERE "RodzajKonta" IS NULL)",
         R"("KasaRodzaj"=(SELECT r."Rodzaj" FROM firm."KASA" r WHERE r."@I"="@IKB") WHERE "KasaRodzaj" IS NULL)",
         R"("@IWalutaR"=(SELECT r."@IWaluta" FROM firm."KASA" r WHERE r."@I"="@IKB") WHERE coalesce("@IWalutaR",0)=0)"})
        database().execLater(QString(R"(UPDATE firm."KP" SET %1 AND "@I" BETWEEN ?1 AND ?2)").arg(change), keys);
    for (const auto &[id, kind, ofBank, number, pattern, text] : rowsOf<int, int, int, int, QString, QString>(
             R"(SELECT "@I","Rodzaj","KasaRodzaj","@Nr","@Uklad","@NrInny" FROM firm."KP"
                WHERE "NumerKp" IS NULL AND "@I" BETWEEN ?1 AND ?2)",
             keys))
        if (const bool counted = ofBank != 1 && kind != int(CashItemKind::Other); !counted || number > 0)
            updateRow("KP", id, {{"NumerKp", counted ? documentNumber(pattern, number) : text}});
}

static void fillPayments(int from, int to)
{
    database().execLater(
        R"(UPDATE firm."PLATNOSC" SET "Kurs"=coalesce((SELECT i."Kurs" FROM firm."KP" i WHERE i."@I"="@IKP"),1)
           WHERE "@IKP">0 AND "Kurs" IS NULL AND "@I" BETWEEN ?1 AND ?2)",
        {from, to});
    database().execLater(R"(UPDATE firm."PLATNOSC" SET "PaidWaluta"="Paid" WHERE "PaidWaluta" IS NULL
                            AND "@IKP" IN (SELECT "@I" FROM firm."KP" WHERE "@IKB" IN ()"
                             + ofReportsInZloty + R"()) AND "@I" BETWEEN ?2 AND ?3)",
                         {DM().zlotyId(), from, to});
}

/// What belongs to no document is in the currency that its item settles, unless it has the same amount in zł.
static void fillPaymentCurrencies()
{
    inSteps("PLATNOSC", [](int from, int to) {
        database().execLater(R"(UPDATE firm."PLATNOSC" SET "@IWalutaToPay"=coalesce(CASE WHEN "PaidWaluta"<>"Paid" THEN
                                  (SELECT nullif(i."@IWalutaR",0) FROM firm."KP" i WHERE i."@I"="@IKP") END,?1)
                                WHERE coalesce("@IWalutaToPay",0)=0 AND coalesce("@IDoc",0)=0
                                AND "@I" BETWEEN ?2 AND ?3)",
                             {DM().zlotyId(), from, to});
    });
}

/// An item whose payments were lost has its turnover as one. In a foreign currency the zł don't tell what it was.
static void addLostPayments(int from, int to)
{
    for (const auto &[id, number, date, contractor, received, paid] :
         rowsOf<int, QString, QDate, int, Currency, Currency>(
             R"(SELECT i."@I",i."NumerKp",i."Data",i."@IKontrah",i."Obrot_WN",i."Obrot_MA" FROM firm."KP" i
                WHERE (coalesce(i."Obrot_WN",0)<>0 OR coalesce(i."Obrot_MA",0)<>0) AND i."@IKB" IN ()"
                 + ofReportsInZloty + R"() AND NOT EXISTS (SELECT 1 FROM firm."PLATNOSC" p WHERE p."@IKP"=i."@I")
                AND i."@I" BETWEEN ?2 AND ?3)",
             {DM().zlotyId(), from, to}))
        for (const auto &[side, amount] : {std::pair{0, received}, {1, paid}})
            if (!amount.isZero())
                insertRow("PLATNOSC",
                          {{"@IKP", id},
                           {"KP", number.left(25)},
                           {"Data", date},
                           {"@IKontrah", contractor == 0 ? QVariant() : contractor},
                           {"Rodzaj", side},
                           {"@IWalutaToPay", DM().zlotyId()},
                           {"Paid", QVariant::fromValue(amount)},
                           {"PaidWaluta", QVariant::fromValue(amount)},
                           {"Kurs", 1}});
}

static const QString lacksAmount = R"("Paid"<>0 AND "PaidWaluta" IS NULL)";

/// Payments of a report in another currency may have zł alone: they share what its item had in that currency.
static void completeForeignPayments(int from, int to)
{
    for (const auto &[id] : rowsOf<int>(R"(SELECT "@I" FROM firm."PLATNOSC" WHERE "@IKP" IN (
                SELECT i."@I" FROM firm."KP" i JOIN firm."KASA" r ON r."@I"=i."@IKB" AND r."@IWaluta"=i."@IWalutaR")
              AND "@I" BETWEEN ?1 AND ?2 AND )"
                                            + lacksAmount + R"( ORDER BY "@I")",
                                        {from, to})) {
        const auto [paid, zloty, foreign] = rowsOf<Currency, Currency, Currency>(
            R"(SELECT p."Paid",sum(CASE WHEN o."PaidWaluta" IS NULL THEN o."Paid" END),
                      coalesce(max(CASE WHEN p."Rodzaj"=1 THEN i."Obrot_MA_waluta" ELSE i."Obrot_WN_waluta" END),0)
                      -coalesce(sum(o."PaidWaluta"),0)
               FROM firm."PLATNOSC" p JOIN firm."KP" i ON i."@I"=p."@IKP"
               JOIN firm."PLATNOSC" o ON o."@IKP"=i."@I" AND coalesce(o."Rodzaj",0)=coalesce(p."Rodzaj",0)
               WHERE p."@I"=?1 GROUP BY p."@I",p."Paid")",
            {id})[0];
        if (!zloty.isZero() && foreign.sign() == zloty.sign()) // cancelled ones are below zero
            updateRow("PLATNOSC", id, {{"PaidWaluta", QVariant::fromValue(foreign.share(paid, zloty, 2))}});
    }
}

/// What its payments say holds. Where they are lost, or one doesn't say how much it was, the item keeps its sums.
static void settleItems(int report)
{
    const QString items = R"("@IKP" IN (SELECT i."@I" FROM firm."KP" i WHERE i."@IKB"=?1))";
    std::map<int, QList<Row>> payments;
    for (const Row &payment : storedRows("PLATNOSC", items, {report}))
        payments[payment["@IKP"].asInteger()] << payment;
    std::erase_if(payments, [](const auto &ofItem) {
        return std::ranges::any_of(ofItem.second, [](const Row &payment) {
            return !payment["Paid"].asCurrency().isZero() && payment["PaidWaluta"].isNull();
        });
    });
    if (payments.empty())
        return;
    const CashReport itsReport = cashReport(report);
    for (const Row &item : storedRows("KP", R"("@IKB"=?1)", {report}))
        if (const auto its = payments.find(item["@I"].asInteger()); its != payments.end())
            updateChanged(
                "KP", item,
                turnoverColumns(cashCurrencies(itsReport, item["@IWalutaR"].asInteger(), item["Kurs"].asCurrency()),
                                its->second));
}

/// Items from before addresses had versions get the first one of their contractor.
static void addContractorAddresses()
{
    const QString addresses = dataModule<TKDM>().AdresKontrT.sqlName();
    const QString here = database().firmFolder();
    const UsesCountedByHand counted(database());
    Transaction together(database(), here);
    UseCountChanges uses;
    for (const auto &[address, items] :
         rowsOf<int, int>(R"(SELECT "First",count(*) FROM (SELECT (SELECT min(a."@I") FROM )" + addresses
                          + R"( a WHERE a."@IKontr"="@IKontrah") AS "First" FROM firm."KP"
                                              WHERE "@IKontrah">0 AND coalesce("@IKontrAdr",0)=0) i
                WHERE "First" IS NOT NULL GROUP BY "First" ORDER BY 1)"))
        uses.add(database().folderOf("KONTRADR"), "KONTRADR", address, items);
    database().exec(R"(UPDATE firm."KP" SET "@IKontrAdr"=(SELECT min(a."@I") FROM )" + addresses
                    + R"( a WHERE a."@IKontr"="@IKontrah") WHERE "@IKontrah">0 AND coalesce("@IKontrAdr",0)=0)");
    uses.apply(database(), here);
    countAfterCommit(database(), here, uses.outside(here)); // several firms may share them
    together.commit();
}

static void settleReports()
{
    const auto reports = rowsOf<int>(R"(SELECT "@I" FROM firm."KASA" ORDER BY "Od","@I")");
    if (reports.empty())
        return;
    Progress progress(100, int(reports.size()), "Aktualizowanie danych", "KASA - obroty i salda", Progress::NoBreak);
    fillReports();
    inSteps("KP", fillItems);
    inSteps("PLATNOSC", fillPayments);
    inSteps("KP", addLostPayments);
    inSteps("PLATNOSC", completeForeignPayments);
    std::set<ReportSeries> settled;
    for (const auto &[report] : reports) {
        Transaction together(database(), database().firmFolder());
        settleItems(report);
        if (const auto series = settleTurnover(report))
            settled.insert(*series);
        together.commit();
        progress.step();
    }
    Transaction together(database(), database().firmFolder());
    for (const auto &[desk, account] : settled) // each reads all its reports
        settleBalances(desk, account);
    together.commit();
}

void settleOldCashBooks()
{
    const QString books = database().firmFolder();
    onceInBooks(books, "CheckKOW", settleReports);
    onceInBooks(books, "ChkKontrAdres", addContractorAddresses);
    onceInBooks(books, "WalutyWplat", fillPaymentCurrencies);
}
