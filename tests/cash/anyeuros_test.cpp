// Invoices in euro are paid at other rates, and all of it may be corrected after its month: by the end every złoty that
// was gained or lost stands in the books once.

#include "cash/months.h"
#include "core/typedrows.h"
#include "internal/generators.h"
#include "internal/ksdm.h"
#include "settlements/operations.h"
#include "support/agreeing_user.h"
#include <random>

using enum EntryKind;

namespace {

// Tells a random story of euro invoices and their payments from January to April, one for each
// seed. The constructor lays down the rates and the two cash reports that work() relies on.
struct AnyEuros : CashTest, testing::WithParamInterface<int> {
    static constexpr int months = 4;

    AnyEuros()
    {
        m_random.seed(unsigned(GetParam()));
        WorkDates dates = session().dates();
        dates.date = QDate(2013, months + 1, 10);
        session().setDates(dates);
        // Each day from 18 January to 30 April gets a rate from 4.00 to 4.39, with the day of the
        // year in its id, as 1018 for 18 January. The rates start two days before the first date()
        // can.
        for (QDate day(2013, 1, 18); day.month() <= months; day = day.addDays(1))
            storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS") VALUES(?1,2,?2,?3))",
                           {1000 + day.dayOfYear(), day, 4 + number(40) / 100.0});
        // The order matters: addItem() takes the report in złoty as m_reports[0] and the one in
        // euro as m_reports[1].
        for (const int currency : {zloty, euro}) {
            const int desk = addDesk("KASA " + QString::number(currency));
            storeUncounted(R"(UPDATE firm."DOCTYPE" SET "@IWaluta"=?1 WHERE "@I"=?2)", {currency, desk});
            cash.tblKasy.refresh();
            m_reports << report(1, 31, desk);
            cash.tblKasa.edit();
            // The report has to reach 30 April, since date() gives days up to 28 April.
            cash.tblKasa["Do"] = QDate(2013, months + 1, 1).addDays(-1).startOfDay();
            cash.tblKasa.post();
        }
        for (QzTable *table : {&entries, &cash.tblKP, &cash.tblKPPoz, &documents.tblDowWew})
            table->BeforePostConfirmation = table->BeforeDeleteConfirmation = false;
        documents.tblDowWew.EnsureOpen();
    }

    // Gives 0 to below-1, so below must be above 0. As a condition, number(3) holds in two cases
    // of three.
    int number(int below) { return int(m_random() % unsigned(below)); }
    QDate date() { return QDate(2013, 1, 20).addDays(number(months * 30 - 21)); }
    int any(const QString &rows)
    {
        // Sorted by id, so that the choice depends on the seed and not on the order in which the
        // database answers; 0 stands for no row.
        const QList<QVariantList> found = database().select(R"(SELECT "@I" FROM firm.)" + rows + R"( ORDER BY "@I")");
        return found.isEmpty() ? 0 : found[number(int(found.size()))][0].toInt();
    }
    bool goToItem()
    {
        const int item = any(R"("KP")");
        cash.tblKasa.refresh();
        // The report of the item has to be current before tblKP is refreshed, or Locate() would
        // search the items of another report.
        cash.tblKasa.Locate("@I", {database().value(R"(SELECT "@IKB" FROM firm."KP" WHERE "@I"=?1)", {item})});
        cash.tblKP.refresh();
        return item != 0 && cash.tblKP.Locate("@I", {item});
    }

    void addItem(bool ofDocument)
    {
        const int asked =
            ofDocument ? any(R"("PLATNOSC" WHERE "@IDoc">0 AND coalesce("Paid",0)=0 AND "@IWalutaToPay"=2)") : 0;
        if (ofDocument && asked == 0)
            return;
        const int side = database().value(R"(SELECT "Rodzaj" FROM firm."PLATNOSC" WHERE "@I"=?1)", {asked}).toInt();
        cash.tblKasa.refresh();
        // A document may be paid at either desk, but money without one is typed at the euro desk
        // only.
        cash.tblKasa.Locate("@I", {m_reports[ofDocument ? number(2) : 1]});
        cash.NewKind = ofDocument ? CashItemKind(side) : number(3) ? CashItemKind::Receipt : CashItemKind::Payment;
        cash.tblKP.append();
        cash.tblKP["Data"] = date().startOfDay();
        if (ofDocument) {
            cash.tblKP["@IKontrah"] = contractor("HANS");
            if (cash.tblKP["@IWalutaR"].asInteger() != euro)
                cash.tblKP["@IWalutaR"] = euro;
            cash.pay({asked});
        } else {
            if (number(2))
                cash.tblKP["@IKontrah"] = contractor("HANS");
            cash.tblKPPoz.append();
            cash.tblKPPoz["PaidWaluta"] = 10 * (1 + number(50));
            cash.tblKPPoz.post();
        }
        cash.tblKP.post();
    }
    void changeItem()
    {
        if (!goToItem())
            return;
        if (number(4) == 0)
            return cash.tblKP.remove();
        cash.tblKP.edit();
        if (number(2))
            cash.tblKP["Kurs"] = Currency::fromRaw(40'000 + number(4000));
        else
            cash.tblKP["Data"] = date().startOfDay();
        cash.tblKP.post();
    }
    /// Money that was typed without its document.
    void settle()
    {
        const int side = number(2);
        const QString ofSide =
            QString(R"( AND "Rodzaj"=%1 AND "@IWalutaToPay"=2 AND "@IKontrah"=%2)").arg(side).arg(contractor("HANS"));
        // All three are of one side and one contractor, so that a free payment fits an open
        // instalment; each is 0 when there is none.
        const int free = any(R"("PLATNOSC" WHERE coalesce("@IDoc",0)=0)" + ofSide),
                  open = any(R"("PLATNOSC" WHERE "@IDoc">0 AND coalesce("Paid",0)=0)" + ofSide),
                  joined = any(R"("PLATNOSC" WHERE "@IDoc">0 AND "@IKP">0)" + ofSide);
        if (number(3) == 0 && joined != 0)
            dissociateItems({joined});
        else if (free != 0 && open != 0)
            associateItems({free, open}, date());
    }
    void work()
    {
        const int what = number(10);
        try {
            if (what < 2)
                invoice(number(2) ? Sale : Purchase, "F " + QString::number(++m_documents), "HANS",
                        10 * (1 + number(50)), euro, Currency::fromRaw(40'000 + number(4000)), date());
            else if (what < 6)
                addItem(what < 4);
            else if (what < 8)
                changeItem();
            else
                settle();
        } catch (const Error &) { // what the rules refuse changes nothing
            // Lines are cancelled before the item or entry that owns them, so that the next step
            // finds no edit left open.
            for (QzTable *table : {&cash.tblKPPoz, &cash.tblKP, &positions, &entries})
                table->cancel();
        }
    }

    // --- The documents of exchange differences
    static void book(int month)
    {
        const QDate from(2013, month, 1), to = from.addMonths(1).addDays(-1);
        try {
            makeExchangeDifferences({to, from, to});
        } catch (const Error &) { // there are none
        }
    }
    /// Documents whose payments were corrected since are made anew.
    void putRight()
    {
        // All the documents go, not only the outdated ones, and the loop below then builds them
        // from the payments as they now stand.
        for (documents.tblDowWew.refresh(); !documents.tblDowWew.isEmpty(); documents.tblDowWew.refresh())
            documents.tblDowWew.remove();
        const QDate first(2013, 1, 1), last(2013, 12, 31);
        for (QDate missing = missingExchangeDifference(first, last); missing.isValid();
             missing = missingExchangeDifference(first, last))
            book(missing.month());
    }

    /// What they should add up to.
    static Currency gained()
    {
        // With "Rodzaj" 0, an instalment that asks for 410.00 and is paid with 420.00 gives 10.00;
        // on the other side the same amounts give -10.00.
        return std::get<0>(*rowOf<Currency>(
            R"(SELECT sum(CASE "Rodzaj" WHEN 0 THEN "Paid"-"ToPay" ELSE "ToPay"-"Paid" END) FROM firm."PLATNOSC"
               WHERE "@IDoc">0 AND "@IWalutaToPay"=2 AND "Paid">0)"));
    }

    TKsDM &documents = dataModule<TKsDM>();
    std::mt19937 m_random;
    QList<int> m_reports; ///< in złoty and in euro
    int m_documents = 0;
};

} // namespace

TEST_P(AnyEuros, GainAndLoseOnce)
{
    const AgreeingUser agreed;
    for (int step = 0; step < 20 * months; ++step) {
        work();
        // Months 1 to 4 are booked after steps 15, 35, 55 and 75, while the work goes on with
        // dates from any month. What is booked may thus be changed later, which putRight() has to
        // make good.
        if (step % 20 == 15)
            book(step / 20 + 1);
    }
    putRight();
    const Currency booked = std::get<0>(*rowOf<Currency>(R"(SELECT sum("Kwota") FROM firm."DOWWEW")"));
    // A difference that is booked twice or left out shows only when it exceeds half a złoty.
    constexpr double roundings = 0.5;
    EXPECT_NEAR(booked.toDouble(), gained().toDouble(), roundings);
}

INSTANTIATE_TEST_SUITE_P(Seeds, AnyEuros, testing::Range(1, 1 + stories()));
