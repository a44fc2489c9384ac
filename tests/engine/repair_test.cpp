/*
 * Damages, empties and copies the database file of a firm's folder and checks what the repair
 * functions bring back. The fixture fills KONTRAH with rows whose content follows from their key,
 * and KP with one row as a witness that other tables are kept. Tests that change the bytes of the
 * file close the database first, and reopen it after the change or after Rescue::replace. Rescue
 * works in two steps: constructing it finds out what can be saved, and replace puts that in place
 * of the file. Several tests end with nextKey, because a key once used must not be given out
 * again.
 */
#include "base/files.h"
#include "engine/copies.h"
#include "engine/files/fileconnection.h"
#include "engine/files/repair.h"
#include "engine/files/tablefiles.h"
#include "engine/table.h"
#include "support/database.h"
#include "support/process.h"
#include <QFile>
#include <QFileInfo>
#include <gtest/gtest.h>
#include <sqlite3.h>

namespace {

class RepairTest : public testing::Test {
protected:
    RepairTest()
    {
        Transaction together(db, folder);
        // 200 letters in each of 500 rows are 100000 bytes, at least 25 pages of 4096, so spoiling
        // one page leaves most rows whole.
        for (int i = 1; i <= rows; ++i)
            db->exec("INSERT INTO firm.KONTRAH(\"@I\",Skrot,Dane) VALUES(?1,?2,?3)",
                     {i, "znak " + QString::number(i), QString(200, u'x')});
        db->exec("INSERT INTO firm.KP(\"@I\",\"@Nr\") VALUES(1,5)");
        together.commit();
    }
    QString text(const QString &sql) { return db->value(sql).toString(); }

    /// Overwrites what stands in the file at a place that `find` chooses.
    void damage(const std::function<qsizetype(const QByteArray &)> &find)
    {
        // The file is changed behind SQLite's back, so no connection may be open. The database
        // stays closed afterwards, and the caller has to reopen it.
        db.close();
        QFile data(file);
        ASSERT_TRUE(data.open(QIODevice::ReadWrite));
        const qsizetype place = find(data.readAll());
        ASSERT_GE(place, 0);
        // readAll has moved the position to the end of the file.
        data.seek(place);
        data.write(QByteArray(100, '\xFF'));
    }
    /// The kind of error that opening and reading the contractors ends with.
    ErrorKind errorOfReading()
    {
        // Every row is visited and its Dane read, since damage deep in the table shows only when
        // its page is reached. General is also the answer when nothing fails, so callers should
        // expect a more specific kind.
        try {
            db.reopen();
            Table contractors(db, "KONTRAH");
            for (contractors.open(); !contractors.eof(); contractors.next())
                contractors["Dane"].value();
        } catch (const Error &error) {
            EXPECT_TRUE(error.message.contains(file)) << error.message;
            return error.kind;
        }
        return ErrorKind::General;
    }

    static constexpr int rows = 500;
    TestDatabase db;
    // folder is made from db and file from folder, so the order of these members matters.
    const QString folder = db.firmFolder();
    const QString file = folder + "/lidvar.db";
};

TEST_F(RepairTest, PackingGivesRoomBack)
{
    Table contractors(db, "KONTRAH");
    contractors.open();
    contractors.last();
    const UsesCountedByHand uncounted(db);
    db->exec("DELETE FROM firm.KONTRAH WHERE \"@I\"<?1", {rows});
    // Changes may still be in the -wal file and not in the database itself, so both sizes count. A
    // missing file counts as 0.
    const auto size = [&] { return QFileInfo(file).size() + QFileInfo(file + "-wal").size(); };
    const qint64 before = size();
    packFolder(db, folder);
    // The 499 deleted rows had 200 letters of Dane each, 99800 bytes, and their other content
    // takes the loss past the 100000 asked for here.
    EXPECT_LT(size(), before - rows * 200);
    contractors.refresh();
    EXPECT_EQ(contractors["Skrot"].asString(), "znak 500");
    EXPECT_EQ(db->nextKey(folder, "KONTRAH"), rows + 1);

    const Database second(db.root());
    EXPECT_THROW(packFolder(db, folder), Error) << "somebody works there";
}

TEST_F(RepairTest, VerifyingMendsIndexesTablesAndCounters)
{
    db->exec("DROP TABLE firm.KP");
    db->exec("DROP INDEX firm.\"KONTRAH.NIP\"");
    db->exec("UPDATE firm.sqlite_sequence SET seq=3 WHERE name='KONTRAH'");
    db.close();
    sqlite3 *raw = nullptr; // takes an index away while a row changes: it goes on saying what was
    sqlite3_open(file.toUtf8().constData(), &raw);
    sqlite3_create_collation(raw, "polish", SQLITE_UTF8, nullptr,
                             [](void *, int, const void *, int, const void *) { return 0; });
    // The index entry is set aside and deleted from the schema, and RESET makes the connection
    // load the schema again without it. The UPDATE then leaves the index alone. Once the entry is
    // back, the index still has the old name for row 9. The order of these statements is what
    // makes the mismatch.
    for (const char *sql : {"CREATE TEMP TABLE kept AS SELECT * FROM sqlite_schema WHERE name='KONTRAH.Skrót nazwy'",
                            "PRAGMA writable_schema=ON", "DELETE FROM sqlite_schema WHERE name='KONTRAH.Skrót nazwy'",
                            "PRAGMA writable_schema=RESET", "UPDATE KONTRAH SET Skrot='nowy' WHERE \"@I\"=9",
                            "PRAGMA writable_schema=ON", "INSERT INTO sqlite_schema SELECT * FROM kept"})
        ASSERT_EQ(sqlite3_exec(raw, sql, nullptr, nullptr, nullptr), SQLITE_OK) << sqlite3_errmsg(raw);
    sqlite3_close(raw);
    QFile::remove(folder + "/lidvar.keys");
    db.reopen();
    Table contractors(db, "KONTRAH");
    contractors.open();
    // The search goes by the index, which doesn't have the new name yet. Changing the row is
    // refused for the same reason, while finding it by its key works.
    EXPECT_FALSE(contractors.locateKnown("Skrot", {"nowy"}));
    contractors.locateKnown("@I", {9});
    contractors.edit();
    contractors["Skrot"] = "nowszy";
    try {
        contractors.post();
        FAIL();
    } catch (const Error &error) {
        EXPECT_EQ(error.kind, ErrorKind::IndexOutOfDate);
        EXPECT_EQ(error.message, "Index is out of date\r\nFile: " + file);
    }
    contractors.cancel();

    // The missing table comes first, as verifyTable is then called for it too. Table names are
    // taken with or without .DB.
    EXPECT_EQ(addMissingTables(db, folder), QStringList{"KP"});
    verifyTable(db, folder, "KP.DB");
    verifyTable(db, folder, "KONTRAH");
    EXPECT_TRUE(contractors.locateKnown("Skrot", {"nowy"}));
    // The sequence was set back to 3 and the keys file removed, yet the next key has to be above
    // the 500 in use.
    EXPECT_EQ(db->nextKey(folder, "KONTRAH"), rows + 1);
    EXPECT_EQ(text("SELECT count(*) FROM firm.sqlite_schema WHERE name='KONTRAH.NIP'"), "1");
}

TEST_F(RepairTest, RescueSavesWhatADamagedTableStillHolds)
{
    // Dividing and multiplying by 4096 rounds down to the start of a page: 60000 becomes 57344.
    // The page's header is there, so the whole page becomes unreadable and not just one row.
    damage([](const QByteArray &data) { return data.indexOf("znak 250") / 4096 * 4096; });
    EXPECT_EQ(errorOfReading(), ErrorKind::Corrupt);
    try {
        verifyTable(db, folder, "KONTRAH");
        FAIL();
    } catch (const Error &error) {
        EXPECT_EQ(error.kind, ErrorKind::Corrupt);
        EXPECT_EQ(error.table, "KONTRAH");
    }
    db.close();
    const Rescue rescue(folder);
    ASSERT_EQ(rescue.damaged.size(), 1);
    EXPECT_EQ(rescue.damaged[0].table, "KONTRAH");
    EXPECT_FALSE(isFolderSound(folder)) << "nothing is replaced yet";
    rescue.replace();
    db.reopen();
    verifyTable(db, folder, "KONTRAH");
    const int left = text("SELECT count(*) FROM firm.KONTRAH").toInt();
    EXPECT_EQ(left, rescue.damaged[0].saved);
    EXPECT_LT(left, rows);
    // Twenty rows would need 20*208=4160 bytes for Skrot and Dane alone, more than the 4096 of a
    // page.
    EXPECT_GT(left, rows - 20) << "one page holds no more";
    EXPECT_EQ(text("SELECT count(*) FROM firm.KONTRAH WHERE Skrot='znak '||\"@I\""), QString::number(left));
    EXPECT_EQ(text("SELECT max(\"@I\") FROM firm.KONTRAH"), "500");
    EXPECT_EQ(text("SELECT \"@Nr\" FROM firm.KP"), "5");
}

TEST_F(RepairTest, RescueFindsRowsWhereSqliteGivesUp)
{
    // Row 7 covers the harder forms of storage: 40000 bytes of UTF-8 that run on over several
    // overflow pages, a negative integer of three bytes and a floating point number.
    db->exec("UPDATE firm.KONTRAH SET Dane=?1, \"@UC\"=-70000, \"@P\"=1e300 WHERE \"@I\"=7", {QString(20'000, u'ż')});
    {
        const UsesCountedByHand uncounted(db);
        // This takes 100 rows from the middle and the last one, leaving 399. Their bytes may still
        // lie in the file, and rescue must not bring them back as rows.
        db->exec("DELETE FROM firm.KONTRAH WHERE \"@I\" BETWEEN 100 AND 199 OR \"@I\"=?1", {rows});
    }
    const auto contractors = [this] { return db->select("SELECT * FROM firm.KONTRAH"); };
    const QList<QVariantList> all = contractors();
    // SQLite counts pages from 1, so page 5 begins at 4*4096=16384. The number has to be asked for
    // while the database is still open.
    const int top = (text("SELECT rootpage FROM firm.sqlite_schema WHERE name='KONTRAH'").toInt() - 1) * 4096;
    db.close();
    const QByteArray sound = readFile(file);
    const auto filled = [&](qsizetype from, qsizetype size, char with) {
        return QByteArray(sound).replace(from, size, QByteArray(size, with));
    };
    const qsizetype listed = sound.indexOf("CREATE TABLE \"KONTRAH\"") / 4096 * 4096;
    // The place of the opening quote in the table's definition. Below, column+2 is the "a" of Dane
    // and column-1 the comma before it.
    const qsizetype column = sound.indexOf("\"Dane\"", sound.indexOf("CREATE TABLE \"KONTRAH\""));
    // In a row of the table the letters of Dane come straight after Skrot, so the x at the end
    // finds the row and not an index entry with the same name.
    const qsizetype leaf = sound.indexOf("znak 350x") / 4096 * 4096;

    struct Case {
        const char *what;
        QByteArray bytes;
        int least; // of the 399 rows
        // Whether the rescue has to name KONTRAH as damaged; some damage costs no rows and is not
        // reported.
        bool told;
    };
    // Replacements have the length of what they replace, so nothing else shifts. Byte 16 begins
    // the page size, and 0x20 makes 8192 of 4096. The two bytes at leaf+3 count the rows of a
    // page, and their length is given because the zero would end the string. When the file is cut
    // off, 249 rows have keys below 350, of which 200 must survive.
    for (const auto &[what, bytes, least, told] : {
             Case{"head", filled(0, 100, 0), 399, false},
             Case{"format and version", filled(44, 20, '\x7F'), 399, false},
             Case{"first page", filled(0, 4096, 0), 399, false},
             Case{"size of a page", filled(16, 1, '\x20'), 399, false},
             Case{"name of the table", QByteArray(sound).replace("tableKONTRAH", "tableKXNTRAH"), 399, true},
             Case{"name of a column", QByteArray(sound).replace(column + 2, 1, "x"), 399, false},
             Case{"comma before it", QByteArray(sound).replace(column - 1, 1, " "), 399, false},
             Case{"top of the table", filled(top, 4096, '\xFF'), 399, true},
             Case{"its entry in the list of tables", filled(listed, 4096, 0), 399, true},
             Case{"count of a page's rows", QByteArray(sound).replace(leaf + 3, 2, QByteArray("\0\1", 2)), 385, true},
             Case{"cut off", sound.left(leaf + 1000), 200, true},
             Case{"everything", filled(0, sound.size(), 'x'), 0, true},
         }) {
        SCOPED_TRACE(what);
        // Each case starts from the sound bytes with its own damage, so nothing carries over from
        // the case before.
        replaceFile(file, bytes);
        QFile::remove(folder + "/lidvar.keys");
        EXPECT_FALSE(isFolderSound(folder));
        EXPECT_EQ(readFileOfFolder(file), bytes);
        const Rescue rescue(folder);
        // told is compared as a number: KONTRAH must be listed exactly once or not at all. The
        // next line makes sure that no other table is named when it isn't.
        EXPECT_EQ(std::ranges::count(rescue.damaged, QString("KONTRAH"), &Rescue::Loss::table), told);
        EXPECT_EQ(rescue.damaged.isEmpty(), !told);
        rescue.replace();
        EXPECT_TRUE(isFolderSound(folder));
        db.reopen();
        const QList<QVariantList> saved = contractors();
        EXPECT_GE(saved.size(), least);
        // Saved rows must match the old ones in every column, so neither deleted nor half-read
        // rows may turn up.
        EXPECT_TRUE(std::ranges::all_of(saved, [&](const QVariantList &row) { return all.contains(row); }));
        EXPECT_TRUE(least == 0 || db->nextKey(folder, "KONTRAH") > rows) << "the key of a deleted row";
        db.close();
    }
}

TEST_F(RepairTest, RescueTellsMissingTablesAndLeavesANewerFileAlone)
{
    EXPECT_TRUE(isFolderSound(folder));
    db->exec("DROP TABLE firm.KP");
    db->exec("ALTER TABLE firm.KONTRAH DROP COLUMN Dane");
    EXPECT_FALSE(isFolderSound(folder));
    const Rescue rescue(folder);
    EXPECT_EQ(rescue.missing, QStringList{"KP"});
    // value(0) gives an empty entry if the list is empty, so the check fails without a crash.
    EXPECT_EQ(rescue.damaged.value(0).table, "KONTRAH");

    db->exec("PRAGMA firm.user_version=9999");
    EXPECT_THROW(isFolderSound(folder), Error);
    // The braces matter: Rescue(folder) as a statement would declare a variable called folder.
    EXPECT_THROW(Rescue{folder}, Error);
}

TEST_F(RepairTest, CopiesWhoseTablesLieDifferentlyFollowEachOther)
{
    const QString first = db.root() + "/1.db";
    const QString second = db.root() + "/2.db";
    copyTablesTo(db, folder, first);
    // The renamed table keeps its pages, so the new KONTRAH begins elsewhere in the file than in
    // the first copy. Taking tables from either copy must not depend on where they lie.
    db->exec("ALTER TABLE firm.KONTRAH RENAME TO STARA");
    db->exec("CREATE TABLE firm.KONTRAH AS SELECT * FROM firm.STARA LIMIT 1");
    copyTablesTo(db, folder, second);
    takeTablesFrom(db, folder, first);
    EXPECT_EQ(text("SELECT count(*) FROM firm.KONTRAH"), QString::number(rows));
    takeTablesFrom(db, folder, second);
    EXPECT_EQ(text("SELECT count(*) FROM firm.KONTRAH"), "1");
}

TEST_F(RepairTest, CopiesGoOutAndComeBack)
{
    const QString copy = db.root() + "/archiwum/firma.db";
    copyTablesTo(db, folder, copy);
    Table contractors(db, "KONTRAH");
    contractors.open();
    const UsesCountedByHand uncounted(db);
    db->exec("DELETE FROM firm.KONTRAH WHERE \"@I\"<>3");
    // This uses up key 501, for a row that the copy doesn't have.
    db->exec("INSERT INTO firm.KONTRAH(\"@I\") VALUES(next_key('firm','KONTRAH'))");
    contractors.refresh();
    EXPECT_EQ(contractors.recordCount(), 2);
    takeTablesFrom(db, folder, copy);
    contractors.refresh();
    EXPECT_EQ(contractors.recordCount(), rows);
    // The row with 501 went when the copy was taken, but its key stays used: the next one is 502.
    EXPECT_EQ(db->nextKey(folder, "KONTRAH"), rows + 2);

    // Neither a missing file nor one that is no database may cost anything: the 500 rows are
    // counted again after both failures.
    EXPECT_THROW(takeTablesFrom(db, folder, db.root() + "/nie ma.db"), Error);
    replaceFile(copy, "something else, longer than the head of a database file, which has a hundred characters ....");
    EXPECT_THROW(takeTablesFrom(db, folder, copy), Error);
    EXPECT_EQ(text("SELECT count(*) FROM firm.KONTRAH"), QString::number(rows));
}

TEST_F(RepairTest, CopiesFromElsewhereBringTheirKeys)
{
    const auto keyInTransaction = [&] {
        Transaction together(db, folder);
        const int key = db->nextKey(folder, "KONTRAH");
        together.commit();
        return key;
    };
    const QString copy = db.root() + "/archiwum/firma.db";
    copyTablesTo(db, folder, copy);
    // The connection is a temporary and ends with this statement, before the copy is read.
    FileConnection(copy).exec("INSERT INTO KONTRAH(\"@I\") VALUES(9000)");
    // Asking before the copy is taken makes sure that a count already in use at 501 is raised by
    // the 9000 that comes in.
    EXPECT_EQ(keyInTransaction(), rows + 1);
    takeTablesFrom(db, folder, copy);
    EXPECT_EQ(keyInTransaction(), 9001);
}

} // namespace
