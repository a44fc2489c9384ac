#include "settlements/credits.h"

#include "contractors/dtmplatnosc.h"
#include "settlements/receivables.h"
#include "support/booksfixture.h"

namespace {

/// A contractor who paid some of his invoices, and sent money that nobody matched yet.
struct CreditsTest : BooksTest {
    CreditsTest()
    {
        dataModule<TdtmPlatnosc>().tblForma.EnsureOpen();
        add(EntryKind::Sale, {2014, 1, 2}, 1000);
        add(EntryKind::Sale, {2014, 1, 3}, 100);
        add(EntryKind::Sale, {2014, 1, 10}, -200); // a credit note
        transfer(0);
    }
    /// 300 zł that nobody asked for; 0 is received, 1 is sent.
    static void transfer(int side)
    {
        InsertRow("PLATNOSC",
                  {{"@IKontrah", 7},
                   {"@IKP", 900},
                   {"Rodzaj", side},
                   {"@IWalutaToPay", 1},
                   {"Paid", 300},
                   {"PaidWaluta", 300},
                   {"Kurs", 1},
                   {"Data", QDate(2014, 2, 10 + side)},
                   {"Nr_faktury", "przelew"}});
    }
    static std::vector<Letter> demands()
    {
        return composeLetters(settlementsOf({7}), {.kind = LetterKind::Demand, .day = day}, {});
    }
    static Currency balance()
    {
        Currency sum;
        for (const SettlementItem &item : settlementsOf({7}))
            sum += item.balance(day).pln;
        return sum;
    }
    static inline const QDate day{2014, 3, 1};
};

} // namespace

TEST_F(CreditsTest, WhatIsDemandedIsTheBalanceOnceTheyAreSettled)
{
    EXPECT_EQ(balance(), 807);
    const auto all = creditsBeside(demands(), settlementsOf({7}), day);
    ASSERT_EQ(all.size(), 1u);
    EXPECT_EQ(creditsText(all[0]),
              "do zapłaty 1 353,00, na korzyść kontrahenta 546,00 (wpłata z 10-02-2014 300,00, FV 3 246,00)");
    EXPECT_TRUE(settleCredits(all[0], day));
    EXPECT_EQ(demands()[0].amount, 807);
    EXPECT_EQ(balance(), 807);
    EXPECT_TRUE(creditsBeside(demands(), settlementsOf({7}), day).empty());
}

TEST_F(CreditsTest, MoneyThatWasSentBackPaysNothing)
{
    transfer(1);
    const auto all = creditsBeside(demands(), settlementsOf({7}), day);
    ASSERT_EQ(all.size(), 1u);
    EXPECT_EQ(creditsText(all[0]), "do zapłaty 1 353,00, na korzyść kontrahenta 246,00 (FV 3 246,00)");
}

/// What a transfer to a supplier should be lower by. Sales to him are another matter.
TEST_F(CreditsTest, SuppliersOweCreditNotesAndMoneyThatNoInvoiceAskedFor)
{
    const int invoice = add(EntryKind::Purchase, {2014, 1, 20}, 500);
    const QList<int> asked{database().value(R"(SELECT "@I" FROM firm."PLATNOSC" WHERE "@IDoc"=?1)", {invoice}).toInt()};
    EXPECT_EQ(creditsOfSuppliers(asked, day).join('\n'), "");
    add(EntryKind::Purchase, {2014, 1, 25}, -100);
    transfer(1); // the one that came is sent back
    transfer(1);
    EXPECT_EQ(creditsOfSuppliers(asked, day).join('\n'), "JEŻ: wypłata z 11-02-2014 300,00, FV 5 123,00");
}

TEST_F(CreditsTest, TheReportOfReceivablesAddsUpToTheBalance)
{
    Currency sum;
    QStringList documents;
    for (const OpenInstalment &row : OpenInstalments({.sides = ReceivablesOptions::Receivables, .day = day}).all()) {
        sum += row.amount;
        documents << row.document + ' ' + row.amount.toString(0);
    }
    EXPECT_EQ(sum, balance());
    documents.sort();
    EXPECT_EQ(documents.join(", "), "FV 1 1230, FV 2 123, FV 3 -246, przelew -300");
}
