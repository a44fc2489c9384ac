/*
 * Checks the columns that columnsBehind() names for a field: rows that store the same in them must
 * show the same text in that field. The books are varied by SQL first, then each field of both
 * ledger tables is compared with what saidIn() reads from the database. Fields without an answer
 * are skipped.
 */
#include "core/typedrows.h"
#include "engine/columnsearch.h"
#include "ledger/dtmksiega.h"
#include "support/books.h"
#include "support/open_database.h"
#include <gtest/gtest.h>

/// What each row says in these columns, by its key.
static QHash<int, QString> saidIn(const QString &table, const QStringList &columns)
{
    QStringList texts;
    // Without coalesce a single NULL would turn the whole joined text into NULL.
    for (const QString &column : columns)
        texts << "coalesce(" + column + "||'','-')";
    QHash<int, QString> said;
    for (const auto &[key, text] :
         rowsOf<int, QString>(R"(SELECT "@I",)" + texts.join("||'/'||") + " FROM firm.\"" + table + '"'))
        said[key] = text;
    return said;
}

/// Sums of rows that show the same are reckoned by these columns.
TEST(ColumnsBehind, DifferWhereverTheLedgerShowsSomethingElse)
{
    const OpenDatabase open;
    makeBooks(database(), {.documents = 400});
    database().exec(R"(UPDATE firm."KSIEGPOZ" SET "Cel"="@I"%5, "Kolumna"="Kolumna"+"@I"%2)");
    database().exec(R"(UPDATE firm."KSIEGA" SET "Zdarzenie2"='opis '||"@I"%4, "Terminowy"="@I"%2,
                                            "Nr dowodu"="@I"%5, "@KorektaDoI"=1+"@I"%3)");
    TdtmKsiega &ledger = dataModule<TdtmKsiega>();
    ledger.tblKsiega.EnsureOpen();
    ledger.UnbindPositions();
    ledger.tblKsgPoz.EnsureOpen();
    for (const QzTable *rows : {&ledger.tblKsiega, &ledger.tblKsgPoz}) {
        int told = 0;
        for (const auto &field : rows->fields()) {
            const auto columns = columnsBehind(*rows, *field);
            if (!columns)
                continue;
            ++told;
            const QHash<int, QString> said = saidIn(rows->tableName(), *columns);
            std::map<QString, QString> shown;
            for (int row = 0; row < rows->recordCount(); ++row) {
                const RowPeek peek(*rows, row);
                const QString text = field->displayText();
                // The first row with these stored values sets the text, and later rows with the
                // same values are held against it.
                const auto [first, isNew] = shown.try_emplace(said[(*rows)["@I"].asInteger()], text);
                EXPECT_EQ(first->second, text) << field->label();
            }
        }
        // Guards against passing because hardly any field had an answer.
        EXPECT_GT(told, 30) << rows->tableName();
    }
}
