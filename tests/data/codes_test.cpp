/*
 * Checks that sets of entry kinds and ledger columns turn into the right lists for SQL, and that
 * VAT rates are matched to the day on which they hold.
 */
#include "data/vatrates.h"
#include <gmock/gmock.h>

TEST(Codes, AreTheSameInSql)
{
    EXPECT_EQ(saleKinds.sql(), "(1,2,3,4,13,15)");
    EXPECT_EQ(purchaseKinds.sql(), "(5,6,7,8,14)");
    EXPECT_EQ((goodsColumns | LedgerColumns{stocktakingColumn}).sql(), "(9,15,17)");
    for (const int unknown : {-1, 32, 1000}) // as a damaged row may have it
        EXPECT_FALSE(isSale(EntryKind(unknown)) || isPurchase(EntryKind(unknown))) << unknown;
}

TEST(VatRates, OfADay)
{
    using enum VatRate;
    const QDate before(2010, 12, 31), since(2011, 1, 1);
    // The old and the new rate around 1 January 2011. The last three pairs are equal, so they must
    // hold on both days.
    for (const auto &[older, newer] : {std::pair{R3, R5}, {R7, R8}, {R22, R23}, {R0, R0}, {Zw, Zw}, {R6, R6}}) {
        const bool changed = older != newer;
        // Either rate of a pair may be asked about, and the day alone decides which one comes
        // back.
        for (const VatRate rate : {older, newer}) {
            EXPECT_EQ(rateInForce(rate, before), older);
            EXPECT_EQ(rateInForce(rate, since), newer);
            EXPECT_EQ(rateInForce(rate, {}), older) << "without a date";
        }
        EXPECT_TRUE(isSameRate(older, newer));
        EXPECT_NE(isRateInForce(older, since), changed);
        EXPECT_NE(isRateInForce(newer, before), changed);
    }
    EXPECT_FALSE(isSameRate(R3, R4)) << "that of taxis";
    EXPECT_EQ(std::pair(taxiRate(before), taxiRate(since)), std::pair(R3, R4));
    EXPECT_TRUE(!isRateInForce(R4, before) && isRateInForce(R4, since));
    // With the same two dates a taxi receipt goes by the first and an internal invoice by the
    // second.
    EXPECT_EQ(vatRateDay(EntryKind::Taxi, since, before), since);
    EXPECT_EQ(vatRateDay(EntryKind::InternalInvoice, since, before), before);
}
