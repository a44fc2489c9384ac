// Whatever was done in books before: many rows that are deleted together leave what they leave one by one.

#include "cash/anymoney.h"
#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "support/agreeing_user.h"

namespace {

/// Books in which anything happened until a report is deleted.
struct BooksWithReport : AnyMoney {
    explicit BooksWithReport(unsigned seed)
    {
        // The seed has to be set before anything is drawn, and the second desk has to exist before
        // the first step, since while m_other is 0 all the items go to one report.
        m_random.seed(seed);
        beginWork();
        m_other = report(1, 31, addDesk("KASA 2"));
        for (int step = 0; step < 80; ++step)
            work(step);
        // Every payment of a cash item whose id is divisible by 3 gets this date, so that the
        // deletions meet payments with and without it.
        database().exec(R"(UPDATE firm."PLATNOSC" SET "Data wyst.noty ods."='2013-02-01' WHERE "@IKP">0 AND "@I"%3=0)");
        cash.tblKasa.BeforeDeleteConfirmation = cash.tblKP.BeforeDeleteConfirmation = false;
        cash.showStored();
        // Both deletions start from the current report, so it is chosen here.
        cash.tblKasa.Locate("@I", {m_report});
    }
    // The class is created directly and not by TEST_F, so it needs a body to be instantiable.
    // GoogleTest does not call SetUp() for such an object, hence the constructor prepares
    // everything.
    void TestBody() override { }

    void deleteTogether() { cash.tblKasa.remove(); }
    void deleteOneByOne()
    {
        while (!cash.tblKP.isEmpty()) { // what came last goes first
            const int item = database().value(R"(SELECT max("@I") FROM firm."KP" WHERE "@IKB"=?1)", {m_report}).toInt();
            // The payments are released one by one before their item is removed.
            for (const int payment : paymentsOf(item))
                releasePayment(payment);
            cash.tblKP.Locate("@I", {item});
            cash.tblKP.remove();
        }
        cash.tblKasa.remove();
    }
    /// All rows of the firm, but for when they were written.
    static QStringList everything()
    {
        QStringList rows;
        for (const TableDef &table : Catalogue::instance().tables()) {
            // The catalogue may describe tables that these books do not have.
            if (!database().tableExists(database().firmFolder(), table.name))
                continue;
            QStringList columns;
            for (const ColumnDef &column : table.columns)
                if (!column.name.endsWith("DataCzas"))
                    columns << quotedName(column.name);
            for (const QVariantList &row : database().select("SELECT " + columns.join(',') + " FROM firm."
                                                             + quotedName(table.name) + " ORDER BY 1,2")) {
                // A row becomes its table and its filled columns as name=value. NULL is left out
                // while an empty text still shows as "name=", so the two remain distinct.
                QStringList values{table.name};
                for (qsizetype i = 0; i < row.size(); ++i)
                    if (!row[i].isNull())
                        values << columns[i] + '=' + row[i].toString();
                rows << values.join(' ');
            }
        }
        return rows;
    }
    static QStringList after(unsigned seed, void (BooksWithReport::*deletion)())
    {
        // Every call builds its own books from the seed, so two results differ only by the way of
        // deletion.
        BooksWithReport books(seed);
        (books.*deletion)();
        EXPECT_EQ(contradictions(), "") << seed;
        return everything();
    }

    // As a member it exists before the body of the constructor runs, and so during all 80 steps.
    const AgreeingUser agreeing;
};

} // namespace

TEST(CashReports, GoWithAllTheirItemsAsOneByOne)
{
    for (const unsigned seed : {1U, 2U, 3U}) {
        const QStringList together = BooksWithReport::after(seed, &BooksWithReport::deleteTogether),
                          oneByOne = BooksWithReport::after(seed, &BooksWithReport::deleteOneByOne);
        // The loop indexes both lists by the size of the first, so unequal sizes must end the test
        // here.
        ASSERT_EQ(together.size(), oneByOne.size()) << seed;
        for (qsizetype i = 0; i < together.size(); ++i)
            EXPECT_EQ(together[i].toStdString(), oneByOne[i].toStdString()) << seed;
    }
}

namespace {

/// Such books whose entries lie on many days and name each other, and some of which are highlighted.
struct BooksToThin : BooksWithReport {
    explicit BooksToThin(unsigned seed) : BooksWithReport(seed)
    {
        for (const auto &[entry] : rowsOf<int>(R"(SELECT "@I" FROM firm."KSIEGA" ORDER BY "@I")")) {
            // The days run from 5 January to 13 February.
            const QDate day = QDate(2013, 1, 5).addDays(number(40));
            database().exec(R"(UPDATE firm."KSIEGA" SET "Data wpisu"=?2 WHERE "@I"=?1)", {entry, day});
            // Drawn and not read from the entry: it only decides which of the two columns names
            // the other entry.
            const bool isSale = number(2);
            if (number(4) == 0)
                database().exec(R"(INSERT INTO firm."DOWWEW"("@I","Nr dowodu","Data","@I_KSIEGI") VALUES(?1,?2,?3,?1))",
                                {entry, "DW " + QString::number(entry), day});
            const int other = anyOf("KSIEGA", R"("@I"<>)" + QString::number(entry));
            if (number(9) == 0)
                storeUncounted(isSale ? R"(UPDATE firm."KSIEGA" SET "@IZalKoncowa"=?2 WHERE "@I"=?1)"
                                      : R"(UPDATE firm."KSIEGA" SET "@KorektaDoI"=?2 WHERE "@I"=?1)",
                               {entry, other});
            // An entry with settled payments is marked in 2/3 of 1/9 of the cases, about 7 in 100,
            // the others in two of three.
            if (number(3) && (number(9) == 0 || !isBooked(entry)))
                m_marked << entry;
        }
        database().exec(R"(INSERT INTO firm."VAT7"("@I","@Data","Rok","Miesiac","Closed")
                           VALUES(1,'2013-01-01',2013,1,1))");
        // The days were changed by SQL, past the tables, so the entries are numbered anew and then
        // read again.
        ledger.RenumberEntries({2013, 1, 1}, {2013, 12, 31});
        entries.refresh();
    }
    static bool isBooked(int entry)
    {
        return hasRows(R"(firm."PLATNOSC" WHERE "@IDoc"=?1 AND ("@IKP">0 OR "@IKomp">0))", {entry});
    }
    void highlight(const QList<int> &marked)
    {
        entries.UnhighlightAll();
        entries.highlightRows(marked, true);
    }

    void deleteTogether()
    {
        highlight(m_marked);
        entries.DeleteHighlighted();
    }
    void deleteOneByOne()
    {
        highlight(m_marked);
        entries.SetHighlightedOnly(true);
        QList<int> shown;
        // The ids are collected before anything is deleted, and prepending makes the last entry
        // shown the first to go.
        for (entries.first(); !entries.eof(); entries.next())
            shown.prepend(entries["@I"].asInteger());
        entries.SetHighlightedOnly(false);
        // A refusal ends the loop with the earlier entries already gone, and deleting them
        // together has to leave the same.
        for (const int entry : shown) {
            highlight({entry});
            entries.DeleteHighlighted();
        }
    }
    static QStringList after(unsigned seed, void (BooksToThin::*deletion)())
    {
        BooksToThin books(seed);
        QString refusal;
        try {
            (books.*deletion)();
        } catch (const Error &error) {
            refusal = error.message;
        }
        books.entries.UnhighlightAll();
        // The refusal is the last line, empty when there was none, so its text is compared like a
        // row.
        return everything() << refusal;
    }

    QList<int> m_marked;
};

} // namespace

TEST(Ledger, HighlightedEntriesGoTogetherAsOneByOne)
{
    const bool isOnServer = qEnvironmentVariableIsSet("LIDVAR_ON_SERVER"); // where each of them takes long
    int refused = 0;
    for (unsigned seed = 12; seed < (isOnServer ? 13 : 20); ++seed) {
        const QStringList together = BooksToThin::after(seed, &BooksToThin::deleteTogether),
                          oneByOne = BooksToThin::after(seed, &BooksToThin::deleteOneByOne);
        ASSERT_EQ(together.size(), oneByOne.size()) << seed;
        for (qsizetype i = 0; i < together.size(); ++i)
            EXPECT_EQ(together[i].toStdString(), oneByOne[i].toStdString()) << seed;
        refused += !together.last().isEmpty();
    }
    // Of the eight seeds some must be refused and some must go through, or one of the two outcomes
    // would not be compared at all. A single seed on the server cannot show both.
    EXPECT_TRUE(isOnServer || (refused > 0 && refused < 8)) << refused;
}
