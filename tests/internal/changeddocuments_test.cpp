// What becomes of a summary whose entries are corrected, moved or deleted after it was made and booked.

#include "internal/changeddocuments.h"

#include "contractors/dtmplatnosc.h"
#include "data/vatmodes.h"
#include "internal/internalfixture.h"
#include "ledger/columns.h"

using testing::HasSubstr;

struct ChangedSales : InternalTest {
    int sell(QDate day, Currency net)
    {
        begin(EntryKind::Sale, day);
        entries["Tylko rejestr VAT"] = true;
        entries["Sprzedaz_okresowa"] = true;
        positions.append();
        positions["Kolumna"] = salesRegisterColumn;
        positions["Netto"] = net;
        positions.post();
        entries.post();
        return entries["@I"].asInteger();
    }
    static std::string revenue()
    {
        return stored(R"(SELECT "Nr dowodu","Data wpisu","Przychod" FROM firm."KSIEGA" WHERE "Przychod"<>0
                         ORDER BY "@I")");
    }
};

TEST_F(ChangedSales, BringTheirSummaryInLine)
{
    const int corrected = sell({2014, 3, 5}, 1000), moved = sell({2014, 3, 6}, 600), free = sell({2014, 3, 7}, 300),
              deleted = sell({2014, 3, 8}, 50);
    const int summary = MakeSalesSummary(month(2014, 3)).id;
    BookInternalDocument(summary);
    EXPECT_EQ(revenue(), "1/2014 2014-03-31 1950");
    const auto change = [&](int sale, const std::function<void()> &type, const char *told) {
        ASSERT_TRUE(entries.Locate("@I", {sale}));
        user.take();
        for (int questions = 0; questions < 2; ++questions) // before and after
            user.answer(Answer::Yes);
        type();
        EXPECT_THAT(user.take().toStdString(),
                    HasSubstr("nr 1/2014 z dnia 31-03-2014 jest teraz o " + std::string(told)));
    };
    const auto edit = [&](const std::function<void()> &type) {
        return [this, type] {
            entries.edit();
            type();
            entries.post();
        };
    };
    change(corrected, edit([this] {
               positions.edit();
               positions["Netto"] = 1500;
               positions.post();
           }),
           "500,00 zł za mało");
    EXPECT_EQ(revenue(), "1/2014 2014-03-31 2450");
    EXPECT_EQ(document({summary}), "1/2014 2014-03-31 3 2450 7 - sprzedaż tow. / 6 2450");
    EXPECT_THAT(content({summary}).toStdString(), HasSubstr("1 500,00|\n"));
    change(moved, edit([this] { entries["Data wpisu"] = QDate(2014, 4, 2); }), "600,00 zł za dużo");
    change(free, edit([this] { entries["Sprzedaz_okresowa"] = false; }), "300,00 zł za dużo");
    entries.BeforeDeleteConfirmation = false;
    change(
        deleted, [this] { entries.remove(); }, "50,00 zł za dużo");
    EXPECT_EQ(changedSalesSummaries(database().firmFolder(), {2014, 1, 1}, {2014, 3, 31}), QStringList());
    EXPECT_EQ(revenue(), "1/2014 2014-03-31 1500");
    EXPECT_EQ(stored(R"(SELECT "@I" FROM firm."KSIEGA" WHERE "@IDowod">0)"), std::to_string(corrected));
    EXPECT_EQ(document(MakeSalesSummary(month(2014, 4))), "2/2014 2014-04-30 3 600 7 - sprzedaż tow. / 6 600");
}

/// Who divided the amount, or books it himself, makes the document anew.
TEST_F(ChangedSales, LeaveWhatItsUserTyped)
{
    const int sale = sell({2014, 3, 5}, 1000);
    const int summary = MakeSalesSummary(month(2014, 3)).id;
    insert("DWPOZ", {{"@IDW", summary}, {"@IKolumna", 7}, {"Kwota", 5}});
    ASSERT_TRUE(entries.Locate("@I", {sale}));
    user.take();
    user.answer(Answer::Yes);
    entries.edit();
    positions.edit();
    positions["Netto"] = 1500;
    positions.post();
    entries.post();
    EXPECT_THAT(user.take().toStdString(), HasSubstr("o 500,00 zł za mało. Żeby to poprawić, usuń ten dowód"));
    EXPECT_EQ(stored(R"(SELECT "Kwota" FROM firm."DWPOZ")"), "1000\n5");
    EXPECT_EQ(changedSalesSummaries(database().firmFolder(), {2014, 1, 1}, {2014, 3, 31}),
              QStringList("nr 1/2014 o 500,00 zł za mało"));
}

// --- VAT of farmers' invoices

struct ChangedFarmers : InternalTest {
    ChangedFarmers()
    {
        database().exec(R"(UPDATE firm."KONTRAH" SET "Kiedy vat"=?1)", {farmerInvoiceMode});
        payments.tblForma.EnsureOpen();
    }
    int buy(QDate day, Currency net)
    {
        begin(EntryKind::Purchase, day);
        positions.append();
        positions["Vat%"] = int(VatRate::R7);
        positions["Netto"] = net;
        positions.post();
        entries.post();
        return entries["@I"].asInteger();
    }
    void pay(int entry, QDate day)
    {
        entries.Locate("@I", {entry});
        entries.edit();
        QzTable &payment = payments.tblPlatnosc;
        payment.first();
        payment.edit();
        payment["Paid"] = payment["ToPay"].asCurrency();
        payment["Data"] = day;
        payment["@IForma"] = payments.TransferFormId();
        payment.post();
        entries.post();
    }
    static std::string costs()
    {
        return stored(R"(SELECT "Data wpisu","Rozchod" FROM firm."KSIEGA" WHERE "Rodzaj"=11 ORDER BY "Data wpisu")");
    }

    TdtmPlatnosc &payments = dataModule<TdtmPlatnosc>();
};

TEST_F(ChangedFarmers, BringTheirDocumentInLine)
{
    const int late = buy({2014, 2, 3}, 1000), corrected = buy({2014, 2, 4}, 3000);
    pay(late, {2014, 2, 25}); // was due on the 17th
    BookInternalDocument(MakeFarmPurchases(month(2014, 2)).id);
    EXPECT_EQ(costs(), "2014-02-28 280");
    user.take();
    const auto correct = [&](const std::function<void()> &type, const char *told) {
        user.answer(Answer::Yes);
        user.answer(Answer::Yes);
        type();
        EXPECT_THAT(user.take().toStdString(),
                    HasSubstr("nr 1/2014 z dnia 28-02-2014 jest teraz o " + std::string(told)));
    };
    correct([&] { pay(corrected, {2014, 2, 10}); }, "210,00 zł za dużo");
    EXPECT_EQ(costs(), "2014-02-28 70");
}

TEST_F(ChangedFarmers, AreCaughtUpInTheMonthBefore)
{
    pay(buy({2014, 2, 3}, 1000), {2014, 2, 25});
    EXPECT_EQ(firstFarmVatWithoutDocument({2014, 1, 1}, {2014, 2, 28}), QDate(2014, 2, 18)) << "once it was due";
    MakeFarmPurchases({{2014, 3, 31}, {2014, 2, 1}, {2014, 3, 31}});
    EXPECT_EQ(firstFarmVatWithoutDocument({2014, 1, 1}, {2014, 2, 28}), QDate());
}
