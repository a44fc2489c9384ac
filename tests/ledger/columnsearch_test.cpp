/*
 * Checks rowsThatMayContain(), which answers the places, counted from 0, of the rows where a text
 * may be shown in a field. It may name rows too many, but must not miss one. The first tests use a
 * few rows with known answers, for texts put together of several columns and for days reckoned
 * from the working date. Then all fields of varied books are searched, and at last fields that are
 * reached over several lookups.
 */
#include "engine/query.h"
#include "ledger/dtmksiega.h"
#include "support/books.h"
#include "support/booksfixture.h"
#include "support/searches.h"

/// "Opis zdarzenia" isn't stored: it is searched by what it is put together of.
TEST_F(BooksTest, EventsAreSearchedAsTheyAreShown)
{
    storeUncounted(R"(INSERT INTO firm."ZDARZEN"("@I","Zdarzenie") VALUES(3,'Zakup paliwa'))");
    // Row 12 has only a text of its own, with a line break that is shown and searched as a space.
    // Rows 13 and 14 have the event and a text, and row 15 has neither.
    storeUncounted(R"(INSERT INTO firm."KSIEGA"("@I","Data wpisu","@IZdarzenie1","Zdarzenie2") VALUES
                      (11,'2014-03-03',3,NULL), (12,'2014-03-01',NULL,?1), (13,'2014-03-02',3,'do auta'),
                      (14,'2014-02-01',3,?2), (15,'2014-02-01',NULL,NULL))",
                   {"naprawa\r\ndachu", QString("do auta ").repeated(20)});
    open();
    ASSERT_EQ(entries.recordCount(), 5);
    const auto found = [&](const char *text) {
        QStringList texts;
        const auto places = rowsThatMayContain(entries, entries["Zdarzenie"], text, TextPart::Fragment);
        for (const int row : places.value()) {
            const RowPeek peek(entries, row);
            // Cut to 20 characters, which is just "Zakup paliwa do auta", so the long text of row
            // 14 reads like that of row 13.
            texts << entries["Zdarzenie"].displayText().left(20);
        }
        texts.sort();
        return texts;
    };
    EXPECT_EQ(found("naprawa dachu"), QStringList("naprawa dachu"));
    EXPECT_EQ(found("DO AUTA"), (QStringList{"Zakup paliwa do auta", "Zakup paliwa do auta"}));
    EXPECT_EQ(found("olej"), QStringList());
}

TEST_F(BooksTest, DaysPastTheDueDateAreSearchedAsOfTheWorkingDate)
{
    // On 31 March the first is 28 days late and the second 10; on 1 April it is 29 and 11. Nothing
    // is to be paid on the third, so it is never named. The fourth, due in 1914, is named each
    // time although its days don't match.
    storeUncounted(R"(INSERT INTO firm."KSIEGA"("@I","Data wpisu","Do zaplaty","Termin") VALUES
                      (11,'2014-03-01',100,'2014-03-03'), (12,'2014-03-01',100,'2014-03-21'),
                      (13,'2014-03-01',0,'2014-03-03'), (14,'2014-03-01',100,'1914-03-03'))");
    open();
    const auto found = [&](QDate today, const char *days) {
        WorkDates dates = session().dates();
        dates.date = today;
        session().setDates(dates);
        return rowsThatMayContain(entries, entries["DniPoTerminie"], days, TextPart::Whole);
    };
    EXPECT_EQ(found({2014, 3, 31}, "28"), (std::vector{0, 3})) << "the last one is reckoned";
    EXPECT_EQ(found({2014, 4, 1}, "28"), std::vector{3});
    EXPECT_EQ(found({2014, 4, 1}, "11"), (std::vector{1, 3}));
}

/// For an UPDATE: all amounts, dates and marks, others in each row and column.
static QString variedValues(const TableDef &table)
{
    QStringList values;
    for (const ColumnDef &column : table.columns) {
        // In row 3, for example, with the factor 7, %1 is 21: an amount is (21-500)/80, a mark is
        // 1, and a date is 2024-04-15, because 21/7%3 is 0 and 1+21%9 is 4. About two thirds of
        // the dates become NULL.
        const char *value = column.type == FieldType::Currency ? "(%1%2000-500)/80.0"
            : column.type == FieldType::Boolean                ? "%1%2"
            : column.type == FieldType::Date && column.name != "Data wpisu"
            ? "CASE %1/7%3 WHEN 0 THEN '2024-0'||(1+%1%9)||'-15' END"
            : nullptr;
        if (value)
            values << quotedName(column.name) + '='
                    + QString(value).replace("%1", R"("@I"*)" + QString::number(2 * values.size() + 7));
    }
    return values.join(',');
}

/// A search looks only at the rows that the engine names: whoever shows the text has to be among them.
TEST(ColumnSearch, NamesAllRowsThatShowTheText)
{
    const OpenDatabase open;
    makeBooks(database(), {.documents = 250});
    database().exec(R"(UPDATE firm."KSIEGPOZ" SET "Cel"="@I"%5, "Kolumna"="Kolumna"+"@I"%2, "UE"="@I"%3)");
    // The texts hold %, _ and ~, of which the first two are wildcards in LIKE, and letters beyond
    // ASCII. The list ends with a comma, so variedValues() must add at least one column.
    storeUncounted(R"(UPDATE firm."KSIEGA" SET "Rodzaj"="@I"%21, "Sposob rozlicz. vat"="@I"%19,
        "@IWaluta"=1+"@I"%3/2, "@NrFWew"="@I"%3, "@UkladFWew"='n/FW', "@KorektaDoI"=CASE "@I"%9 WHEN 0 THEN 1 END,
        "Zdarzenie2"='100% _ ~opis '||"@I"%4, "Nr dowodu"='żół ß µ'||"@I"%50, "@F6DataCzas"='2024-12-01 07:08:09',)"
                   + variedValues(*Catalogue::instance().find("KSIEGA")));
    TdtmKsiega &ledger = dataModule<TdtmKsiega>();
    ledger.tblKsiega.EnsureOpen();
    ledger.UnbindPositions();
    ledger.tblKsgPoz.EnsureOpen();
    EXPECT_GT(searchAllFields(ledger.tblKsiega), 100);
    EXPECT_GT(searchAllFields(ledger.tblKsgPoz), 30);
    // A plain SELECT is searched like the tables; rowKey names the column that identifies its
    // rows.
    Query query(database());
    query.sql = {R"(SELECT * FROM firm."KSIEGA")"};
    query.rowKey = "@I";
    query.open();
    EXPECT_GT(searchAllFields(query), 80);
}

/// The district of a place is known by its commune, and the province by the district.
TEST(ColumnSearch, FollowsWhatIsLookedUpByALookup)
{
    const OpenDatabase open;
    database().exec(R"(INSERT INTO bin."WOJ"("IWOJ","NWOJ") VALUES(1,'ŚLĄSKIE'),(2,'OPOLSKIE'))");
    database().exec(R"(INSERT INTO bin."POW"("IPOW","IWOJ","NPOW") VALUES(10,1,'Żywiecki'),(20,2,'Nyski'))");
    database().exec(R"(INSERT INTO bin."GMN"("IGMN","IPOW","NGMN") VALUES(100,10,'Lipowa'),(200,20,'Nysa'))");
    database().exec(R"(INSERT INTO bin."MSC"("@I","IGMN","NMSC") VALUES(1,100,'Słotwina'),(2,200,'Biała'))");
    QzTable places("MSC");
    places.open();
    const auto found = [&](const char *field, const char *text) {
        return rowsThatMayContain(places, places[field], text, TextPart::Fragment);
    };
    // The place stores only the key of its commune. "śląsk" finds row 0 by way of commune 100,
    // district 10 and province 1, and in spite of the capitals in ŚLĄSKIE.
    EXPECT_EQ(found("Gmina", "lip"), std::vector{0});
    EXPECT_EQ(found("Powiat", "nys"), std::vector{1});
    EXPECT_EQ(found("Województwo", "śląsk"), std::vector{0});
}
