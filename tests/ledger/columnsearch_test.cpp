#include "engine/columnsearch.h"

#include "base/polish.h"
#include "engine/query.h"
#include "engine/values.h"
#include "ledger/dtmksiega.h"
#include "support/books.h"
#include "support/booksfixture.h"
#include "support/open_database.h"
#include <random>

/// "Opis zdarzenia" isn't stored: it is searched by what it is put together of.
TEST_F(BooksTest, EventsAreSearchedAsTheyAreShown)
{
    storeUncounted(R"(INSERT INTO firm."ZDARZEN"("@I","Zdarzenie") VALUES(3,'Zakup paliwa'))");
    storeUncounted(R"(INSERT INTO firm."KSIEGA"("@I","Data wpisu","@IZdarzenie1","Zdarzenie2") VALUES
                      (11,'2014-03-03',3,NULL), (12,'2014-03-01',NULL,?1), (13,'2014-03-02',3,'do auta'),
                      (14,'2014-02-01',3,?2), (15,'2014-02-01',NULL,NULL))",
                   {"naprawa\r\ndachu", QString("do auta ").repeated(20)});
    open();
    ASSERT_EQ(entries.recordCount(), 5);
    const auto found = [&](const char *text) {
        QStringList texts;
        const auto places = rowsThatMayContain(entries, entries["Zdarzenie"], text, false);
        for (const int row : places.value()) {
            const RowPeek peek(entries, row);
            texts << entries["Zdarzenie"].displayText().left(20);
        }
        texts.sort();
        return texts;
    };
    EXPECT_EQ(found("naprawa dachu"), QStringList("naprawa dachu"));
    EXPECT_EQ(found("DO AUTA"), (QStringList{"Zakup paliwa do auta", "Zakup paliwa do auta"}));
    EXPECT_EQ(found("olej"), QStringList());
}

namespace {

/// As a search compares it: numbers and dates plain, but for what has a text of its own.
QString searchedText(const Field &field)
{
    const bool hasText = field.kind() == Field::Kind::Lookup || !field.codedValues.isEmpty()
        || (field.kind() == Field::Kind::Calculated && field.onGetText);
    return PolishUpperCase((hasText ? field.displayText() : plainText(field.value())).replace('\r', ' ').remove('\n'));
}

/// Searches every field for pieces of what some of its rows show. Answers how many fields the engine could search.
int searchAllFields(const Dataset &rows)
{
    std::minstd_rand random;
    const auto upTo = [&](qsizetype most) { return qsizetype(random() % unsigned(most + 1)); };
    int searched = 0;
    for (const auto &field : rows.fields()) {
        QStringList texts;
        for (int row = 0; row < rows.recordCount(); ++row) {
            const RowPeek peek(rows, row);
            texts << searchedText(*field);
        }
        bool isSearched = false;
        for (int i = 0; i < 12; ++i) {
            const QString &text = texts[upTo(texts.size() - 1)];
            const qsizetype first = i % 3 == 0 ? 0 : upTo(text.size());
            const QString piece = i == 11 ? "QX" : text.mid(first, 1 + upTo(7));
            const bool atStart = i % 3 == 0;
            const auto places = rowsThatMayContain(rows, *field, piece, atStart);
            if (!places)
                continue;
            isSearched = true;
            for (int row = 0; row < texts.size(); ++row) {
                const bool isThere = atStart ? texts[row].startsWith(piece) : texts[row].contains(piece);
                EXPECT_TRUE(!isThere || std::ranges::binary_search(*places, row))
                    << field->name() << " '" << piece << "' in '" << texts[row] << '\'';
            }
            EXPECT_TRUE(piece != "QX" || places->empty()) << field->name();
        }
        searched += isSearched;
    }
    return searched;
}

} // namespace

/// A search looks only at the rows that the engine names: whoever shows the text has to be among them.
TEST(ColumnSearch, NamesAllRowsThatShowTheText)
{
    const OpenDatabase open;
    makeBooks(database(), {.documents = 250});
    database().exec(R"(UPDATE firm."KSIEGPOZ" SET "Cel"="@I"%5, "Kolumna"="Kolumna"+"@I"%2, "UE"="@I"%3)");
    database().exec(R"(UPDATE firm."KSIEGA" SET "Kwota brutto"="@I"*7919%100003/10000.0-1, "Rodzaj"="@I"%21,
        "Kurs"=CASE "@I"%3 WHEN 0 THEN "@I"/4.0 WHEN 1 THEN -0.07*("@I"%4) END, "Sposob rozlicz. vat"="@I"%19,
        "Data wyst.przypomn."=CASE "@I"%7 WHEN 0 THEN '2024-02-29' END, "@KorektaDoI"=CASE "@I"%9 WHEN 0 THEN 1 END,
        "Zdarzenie2"='100% _ ~opis '||"@I"%4, "Nr dowodu"='żółw '||"@I"%50, "@F6DataCzas"='2024-12-01 07:08:09')");
    TdtmKsiega &ledger = dataModule<TdtmKsiega>();
    ledger.tblKsiega.EnsureOpen();
    ledger.UnbindPositions();
    ledger.tblKsgPoz.EnsureOpen();
    EXPECT_GT(searchAllFields(ledger.tblKsiega), 100);
    EXPECT_GT(searchAllFields(ledger.tblKsgPoz), 30);
    Query query(database());
    query.sql = {R"(SELECT * FROM firm."KSIEGA")"};
    query.rowKey = "@I";
    query.open();
    EXPECT_GT(searchAllFields(query), 80);
}
