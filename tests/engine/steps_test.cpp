#include "engine/steps.h"

#include "support/database.h"
#include <gtest/gtest.h>

static int groupsIn(Database &db)
{
    return db.value(R"(SELECT count(*) FROM firm."GRUPY")").toInt();
}

TEST(Steps, StayWhenALaterOneFails)
{
    const TestDatabase db;
    int step = 0;
    const auto add = [&] {
        EXPECT_TRUE(db->inTransaction());
        Transaction whole(db, db.firmFolder());
        for (int row = 0; row < 2; ++row) {
            db->exec(R"(INSERT INTO firm."GRUPY"("@I") VALUES(?1))", {++step});
            if (step == 6)
                throw Error("refused");
        }
        whole.commit();
        return true;
    };
    EXPECT_THROW(runInSteps(db, db.firmFolder(), add), Error);
    EXPECT_FALSE(db->inTransaction());
    EXPECT_EQ(groupsIn(db), 4);
}

TEST(Steps, LetOthersWriteWhenAsked)
{
    const TestDatabase db;
    int step = 0, told = 0;
    runInSteps(db, db.firmFolder(), [&] {
        db->exec(R"(INSERT INTO firm."GRUPY"("@I") VALUES(?1))", {++step});
        Transaction::afterCommit(db, [&told] { ++told; });
        if (step == 1) { // in another file
            db->exec(R"(INSERT INTO bin."USERS"("@I") VALUES(99))");
            EXPECT_EQ(told, 1);
        }
        if (step == 3) {
            Transaction inner(db, db.firmFolder());
            endSteps(db);
            EXPECT_TRUE(db->inTransaction()) << "not in the midst of one";
            inner.commit();
            endSteps(db);
            EXPECT_FALSE(db->inTransaction());
            EXPECT_EQ(told, 3);
        }
        return step < 4;
    });
    EXPECT_EQ(told, 4);
    EXPECT_EQ(groupsIn(db), 4);
}

TEST(Steps, BelongToALongerTransaction)
{
    const TestDatabase db;
    {
        Transaction together(db, db.firmFolder());
        runInSteps(db, db.firmFolder(), [&] {
            db->exec(R"(INSERT INTO firm."GRUPY"("@I") VALUES(1))");
            endSteps(db);
            return false;
        });
        EXPECT_TRUE(db->inTransaction());
    }
    EXPECT_EQ(groupsIn(db), 0);
}
