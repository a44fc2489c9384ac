/*
 * Stores five entries with and without an event and a text of their own, then searches for each
 * shown text. What displayText() gives for a row must find that row's key alone, line breaks and
 * long texts included.
 */
#include "engine/columnsearch.h"
#include "support/booksfixture.h"

/// "Opis zdarzenia" isn't stored: a search puts its texts together from the whole column at once.
TEST_F(BooksTest, EventsAreSearchedAsTheyAreShown)
{
    storeUncounted(R"(INSERT INTO firm."ZDARZEN"("@I","Zdarzenie") VALUES(3,'Zakup paliwa'))");
    storeUncounted(R"(INSERT INTO firm."KSIEGA"("@I","Data wpisu","@IZdarzenie1","Zdarzenie2") VALUES
                      (11,'2014-03-03',3,NULL), (12,'2014-03-01',NULL,?1), (13,'2014-03-02',3,'do auta'),
                      (14,'2014-02-01',3,?2), (15,'2014-02-01',NULL,NULL))",
                   {"naprawa\r\ndachu", QString("do auta ").repeated(20)});
    open();
    ASSERT_EQ(entries.recordCount(), 5);
    QStringList texts;
    for (int row = 0; row < entries.recordCount(); ++row) {
        // The peek has to last through the search and the key's check, as both read the current
        // row.
        const RowPeek peek(entries, row);
        texts << entries["Zdarzenie"].displayText();
        const auto found = keysWhere(entries, entries["Zdarzenie"],
                                     [&](const QVariant &text) { return text.toString() == texts.last(); });
        ASSERT_TRUE(found);
        // All five texts differ, the empty one of entry 15 included, so one key is right.
        EXPECT_EQ(*found, QSet<int>{entries["@I"].asInteger()}) << texts.last();
    }
    EXPECT_TRUE(texts.contains("naprawa dachu"));
    EXPECT_TRUE(texts.contains("Zakup paliwa do auta"));
}
