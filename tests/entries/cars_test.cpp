/*
 * Checks how entries of a period are mapped to their purpose other than 4, and that an entry with
 * conflicting purposes is refused.
 */
#include "entries/cars.h"

#include "support/open_database.h"
#include <gmock/gmock.h>

TEST(PurposesBesideCars, AreOneForEachEntry)
{
    OpenDatabase db;
    const UsesCountedByHand loose(database());
    database().exec(R"(INSERT INTO firm."KSIEGA"("@I","Lp","Nr dowodu") VALUES(1,1,'F/1'),(2,2,'F/2'),(3,3,'F/3'))");
    database().exec(R"(INSERT INTO firm."KSIEGVAT"("@I","@IKsiega","Cel","Data Vat")
                       VALUES(1,1,4,'2013-05-02'),(2,2,4,'2013-05-02'),(3,3,4,'2013-06-02'))");
    // Entry 1 holds 4, 2, 3, 2 and yields 2; entry 2, with 4 and 3, is left out; entry 3 mixes 1
    // and 2, which throws.
    database().exec(R"(INSERT INTO firm."KSIEGPOZ"("@I","@IKsiega","Cel")
                       VALUES(1,1,4),(2,1,2),(3,1,3),(4,1,2),(5,2,4),(6,2,3),(7,3,1),(8,3,2))");
    EXPECT_EQ(purposesBesideCars(QDate(2013, 5, 1), QDate(2013, 5, 31)), (QHash<int, int>{{1, 2}}));
    EXPECT_THROW(purposesBesideCars(QDate(2013, 6, 1), QDate(2013, 6, 30)), Error) << "taxed and mixed sales in one";
}
