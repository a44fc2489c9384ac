#include "ledger/dtmksiega.h"
#include "support/open_database.h"
#include <gtest/gtest.h>

TEST(Ledger, OpensWithItsDetailsAndOffersWhatTheEntryMayBe)
{
    const OpenDatabase db;
    database().exec(
        R"(INSERT INTO firm."KSIEGA"("@I","Rodzaj","Data wpisu") VALUES(1,1,'2014-03-05'),(2,5,'2014-03-06'))");
    database().exec(R"(INSERT INTO firm."KSIEGPOZ"("@I","@IKsiega","Data wpisu") VALUES(1,1,'2014-03-05'),
                                                                                      (2,2,'2014-03-06'))");
    auto &ledger = dataModule<TdtmKsiega>();
    ledger.tblKsiega.EnsureOpen();
    EXPECT_EQ(ledger.tblKsgPoz.recordCount(), 1);
    EXPECT_EQ(ledger.Kind(), EntryKind::Sale);
    EXPECT_TRUE(isOffered(ledger.Columns(), 6));
    EXPECT_FALSE(isOffered(ledger.Columns(), 9));

    ledger.UnbindPositions();
    EXPECT_EQ(ledger.tblKsgPoz.recordCount(), 2);
    ledger.BindPositionsToLedger();
    EXPECT_EQ(ledger.tblKsgPoz.recordCount(), 1);
    ledger.tblKsiegaL.EnsureOpen();
    EXPECT_EQ(ledger.tblKsiegaL.recordCount(), 1);
}
