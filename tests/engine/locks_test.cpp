#include "engine/firmfolder.h"
#include "engine/locks.h"
#include "engine/table.h"
#include "support/database.h"
#include "support/process.h"
#include <QDir>
#include <gmock/gmock.h>
#include <set>

namespace {

/// The error that an action ends with.
Error errorOf(const std::function<void()> &action)
{
    try {
        action();
    } catch (const Error &error) {
        return error;
    }
    return Error("nothing was thrown");
}

TEST(Locks, SetEveryRowApart)
{
    std::set<qint64> places;
    for (const TableDef &table : Catalogue::instance().tables())
        for (const int key : {0, 1, INT_MAX})
            EXPECT_TRUE(places.insert(LockFile::row(table.name, key)).second) << table.name.toStdString();
}

TEST(Locks, TellWhoEditsARow)
{
    TestDatabase db;
    db->exec("INSERT INTO firm.\"KSIEGA\"(\"@I\",\"Lp\") VALUES(1,1),(2,2)");
    OtherProcess other([&](const OtherProcess::Line &line) {
        Database database(db.root());
        database.setFirmFolder(db.firmFolder());
        database.setUserName("Anna Żak");
        Table entries(database, "KSIEGA");
        entries.open();
        entries.edit();
        line.tell();
        line.await();
        entries["Lp"] = 5;
        entries.post();
        line.tell();
        line.await();
    });
    other.await();
    Table entries(db, "KSIEGA");
    entries.open();
    EXPECT_EQ(db->otherUsers(), QStringList{"Anna Żak"});
    const Error error = errorOf([&] { entries.edit(); });
    EXPECT_EQ(error.kind, ErrorKind::RecordLocked);
    EXPECT_EQ(error.user, "Anna Żak");
    EXPECT_EQ(error.message,
              "Record locked by another user.\r\nTable: " + db.firmFolder() + "/KSIEGA\r\nUser: Anna Żak");
    EXPECT_EQ(errorOf([&] { entries.remove(); }).kind, ErrorKind::RecordLocked);
    entries.next();
    entries.edit(); // the other row is free
    entries.cancel();

    other.tell();
    other.await();
    entries.first();
    entries.edit();
    EXPECT_EQ(entries["Lp"].asInteger(), 5) << "an edit begins with what the other one wrote";
    entries.cancel();
    Table again(db, "KSIEGA");
    again.open();
    again.edit();
    EXPECT_EQ(errorOf([&] { entries.edit(); }).kind, ErrorKind::RecordLocked) << "also within one program";

    entries.locate("Lp", {2});
    entries.edit();
    other.kill();
    EXPECT_EQ(db->otherUsers(), QStringList());
}

TEST(Locks, VanishWithTheirHolder)
{
    TestDatabase db;
    db->exec("INSERT INTO firm.\"KSIEGA\"(\"@I\") VALUES(1)");
    OtherProcess other([&](const OtherProcess::Line &line) {
        Database database(db.root());
        database.setFirmFolder(db.firmFolder());
        Table entries(database, "KSIEGA");
        entries.open();
        entries.edit();
        line.tell();
        line.await();
    });
    other.await();
    other.kill();
    Table entries(db, "KSIEGA");
    entries.open();
    entries.edit();
    entries.cancel();
    const AloneInDatabase alone(db);
}

TEST(Locks, GiveATableOrADatabaseToOneAlone)
{
    TestDatabase db;
    Table entries(db, "KSIEGA");
    Table others(db, "KSIEGA");
    others.open();
    entries.setExclusive(true);
    const Error busy = errorOf([&] { entries.open(); });
    EXPECT_EQ(busy.kind, ErrorKind::TableBusy);
    EXPECT_TRUE(busy.message.startsWith("Table is busy.\r\nTable: ")) << busy.what();
    others.close();
    entries.open();
    EXPECT_EQ(errorOf([&] { others.open(); }).kind, ErrorKind::TableBusy);
    entries.close();
    others.open();

    db->setUserName("Jan");
    {
        const AloneInDatabase alone(db);
        const AloneInDatabase nested(db);
        const Error locked = errorOf([&] { Database second(db.root()); });
        EXPECT_THAT(locked.message.toStdString(), testing::StartsWith("File is locked."));
        EXPECT_EQ(locked.user, "Jan");
    }
    Database second(db.root());
    EXPECT_EQ(errorOf([&] { AloneInDatabase alone(db); }).kind, ErrorKind::TableBusy);
}

TEST(Locks, HoldAlsoForEditsBegunInATransaction)
{
    TestDatabase db;
    db->exec("INSERT INTO firm.\"KSIEGA\"(\"@I\") VALUES(1),(2)");
    Table entries(db, "KSIEGA");
    Table others(db, "KSIEGA");
    entries.open();
    others.open();
    others.edit();
    {
        Transaction together(db, db.firmFolder());
        EXPECT_EQ(errorOf([&] { entries.edit(); }).kind, ErrorKind::RecordLocked);
        entries.next();
        entries.edit();
        together.commit();
    }
    EXPECT_EQ(errorOf([&] {
                  others.next();
                  others.edit();
              }).kind,
              ErrorKind::RecordLocked)
        << "it goes on";
    entries.cancel();
    others.edit();
}

/// Marks and counters are changed relatively, and keys are given once, however many work at the same time.
TEST(Locks, LetManyWriteAtOnce)
{
    constexpr int rows = 60;
    TestDatabase db;
    db->exec("INSERT INTO bin.\"BANK\"(\"@I\",\"@UC\") VALUES(1,0)");
    const auto work = [&](const OtherProcess::Line &) {
        Database database(db.root());
        database.setFirmFolder(db.firmFolder());
        database.setDurable(false);
        Table entries(database, "KSIEGA");
        entries.open();
        for (int i = 0; i < rows; ++i) {
            entries.append();
            entries["Lp"] = i;
            entries.post();
            database.exec("UPDATE bin.\"BANK\" SET \"@UC\"=\"@UC\"+1");
        }
    };
    OtherProcess first(work);
    OtherProcess second(work);
    OtherProcess third(work);
    EXPECT_TRUE(first.finished() && second.finished() && third.finished());
    Table entries(db, "KSIEGA");
    entries.open();
    EXPECT_EQ(entries.recordCount(), 3 * rows);
    EXPECT_EQ(db->value("SELECT \"@UC\" FROM bin.\"BANK\""), 3 * rows);
}

TEST(Locks, AFileThatAnotherComputerReplacedIsNotReadAnyMore)
{
    const QTemporaryDir root;
    makeDatabase(root.path());
    const QString firm = root.path() + "/DANE.2";
    OtherProcess other([&](const OtherProcess::Line &line) {
        line.await();
        Database database(root.path());
        releaseFirmFolder(database, firm);
        QDir(firm).removeRecursively();
        prepareFirmFolder(database, firm);
        database.exec("INSERT INTO " + database.schema(firm) + ".\"KP\"(\"@I\") VALUES(7)");
        line.tell();
    });
    Database database(root.path());
    prepareFirmFolder(database, firm);
    database.exec("INSERT INTO " + database.schema(firm) + ".\"KP\"(\"@I\") VALUES(1),(2)");
    other.tell();
    other.await();
    EXPECT_EQ(database.value("SELECT group_concat(\"@I\") FROM " + database.schema(firm) + ".\"KP\"").toString(), "7");
}

TEST(Locks, RefreshSeesWhatOtherProcessesChange)
{
    TestDatabase db;
    OtherProcess other([&](const OtherProcess::Line &line) {
        Database database(db.root());
        database.setFirmFolder(db.firmFolder());
        line.await();
        database.exec("INSERT INTO firm.\"KSIEGA\"(\"Lp\") VALUES(1)");
        line.tell();
        line.await();
        Transaction taken(database, database.firmFolder());
        database.exec("INSERT INTO firm.\"KSIEGA\"(\"Lp\") VALUES(2)");
    });
    Table entries(db, "KSIEGA");
    entries.open();
    other.tell();
    other.await();
    entries.refresh();
    EXPECT_EQ(entries.recordCount(), 1);
    entries.edit();
    entries["Lp"] = 3;
    entries.post();
    other.tell();
    EXPECT_TRUE(other.finished());
    entries.refresh();
    EXPECT_EQ(entries.recordCount(), 1) << "what was taken back is not seen";
    EXPECT_EQ(entries["Lp"].asInteger(), 3);
}

} // namespace
