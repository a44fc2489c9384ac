#include "engine/database_p.h"
#include "engine/files/keycounters.h"
#include "engine/files/locks.h"
#include "engine/files/writingturn.h"
#include "engine/firmfolder.h"
#include "engine/othercomputers.h"
#include "engine/readtogether.h"
#include "engine/table.h"
#include "support/database.h"
#include "support/process.h"
#include "support/rows.h"
#include "support/statements.h"
#include <QDir>
#include <QTemporaryDir>
#include <gmock/gmock.h>
#include <random>
#include <set>
#include <sqlite3.h>
#include <thread>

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

/// It may come back under its key.
TEST(Locks, LetGoOfADeletedRowAlsoWhenOthersGoWithIt)
{
    TestDatabase db;
    db->exec("INSERT INTO firm.\"KSIEGA\"(\"@I\") VALUES(1),(2),(3)");
    Table entries(db, "KSIEGA");
    entries.open();
    entries.on.afterDelete += [&] {
        if (entries.recordCount() == 2)
            entries.remove();
    };
    entries.remove();
    EXPECT_EQ(entries.recordCount(), 1);
    for (const int key : {1, 2})
        EXPECT_FALSE(db->isRowHeld(db.firmFolder(), "KSIEGA", key)) << key;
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

    entries.locateKnown("Lp", {2});
    entries.edit();
    other.kill();
    EXPECT_EQ(db->otherUsers(), QStringList());
}

TEST(Answers, AreRememberedUntilAnybodyChangesWhatTheyWereReadFrom)
{
    TestDatabase db;
    const auto name = [&](int key) { return db->value(R"(SELECT "Nazwa" FROM bin."BANK" WHERE "@I"=?1)", {key}); };
    const auto count = [&] { return db->value(R"(SELECT count(*) FROM bin."BANK")").toInt(); };
    db->exec(R"(INSERT INTO bin."BANK"("@I","Nazwa") VALUES(1,'PKO'),(2,'mBank'))");
    EXPECT_EQ(name(1), "PKO");
    EXPECT_EQ(name(2), "mBank");
    EXPECT_EQ(count(), 2);
    sqlite3_exec(db->d().connection.handle(), R"(UPDATE bin."BANK" SET "Nazwa"='?')", nullptr, nullptr,
                 nullptr); // told to nobody
    EXPECT_EQ(name(1), "PKO") << "isn't read again";

    {
        const Transaction left(db, db->installationFolder());
        db->exec(R"(UPDATE bin."BANK" SET "Nazwa"='Pekao' WHERE "@I"=1)");
        db->exec(R"(INSERT INTO bin."BANK"("@I") VALUES(3))");
        EXPECT_EQ(name(1), "Pekao");
        EXPECT_EQ(count(), 3);
    }
    EXPECT_EQ(name(1), "?") << "what is taken back counts as changed";
    EXPECT_EQ(count(), 2);

    OtherProcess other([&](const OtherProcess::Line &line) {
        Database database(db.root());
        line.await();
        database.exec(R"(UPDATE bin."BANK" SET "Nazwa"='ING' WHERE "@I"=1)");
        line.tell();
        line.await();
    });
    {
        const ReadTogether together(db);
        EXPECT_EQ(name(1), "?");
    }
    other.tell();
    other.await();
    EXPECT_EQ(name(1), "ING");
    const ReadTogether together(db);
    EXPECT_EQ(name(1), "ING");
}

/// Everybody who stores an entry counts the use of its contractor: what was read of him holds all the same.
TEST(Answers, HoldWhileOthersOnlyCountUses)
{
    TestDatabase db;
    Database other(db.root());
    other.setFirmFolder(db.firmFolder());
    const auto count = [&] { other.exec(R"(UPDATE firm."KONTRAH" SET "@UC"=coalesce("@UC",0)+1)"); };
    const auto name = [&] { return db->value(R"(SELECT "Skrot" FROM firm."KONTRAH")"); };
    const auto uses = [&] { return db->value(R"(SELECT "@UC" FROM firm."KONTRAH")"); };
    other.exec(R"(INSERT INTO firm."KONTRAH"("@I","Skrot") VALUES(1,'ŻUK'))");
    Table names(db, "KONTRAH"), counters(db, "KONTRAH");
    for (Table *table : {&names, &counters})
        table->open();
    EXPECT_EQ(names["Skrot"].asString(), "ŻUK");
    EXPECT_EQ(counters["@UC"].asInteger(), 0);
    EXPECT_EQ(name(), "ŻUK");
    EXPECT_TRUE(uses().isNull());

    count();
    const qint64 before = db->changeOf(db.firmFolder(), "KONTRAH");
    count();
    EXPECT_NE(db->changeOf(db.firmFolder(), "KONTRAH"), before);
    {
        const StatementsRun run(db);
        EXPECT_EQ(name(), "ŻUK");
        names.refresh();
        EXPECT_EQ(names["Skrot"].asString(), "ŻUK");
        EXPECT_TRUE(run.texts.filter("Skrot").isEmpty());
    }
    EXPECT_EQ(uses(), 2);
    counters.refresh();
    EXPECT_EQ(counters["@UC"].asInteger(), 2);
    {
        const Transaction left(db, db.firmFolder());
        db->exec(R"(UPDATE firm."KONTRAH" SET "@UC"=7)");
        EXPECT_EQ(uses(), 7);
    }
    EXPECT_EQ(uses(), 2) << "what is taken back counts as changed";
    other.exec(R"(UPDATE firm."KONTRAH" SET "@UC"=0,"Skrot"='BĄK')");
    EXPECT_EQ(name(), "BĄK");
    EXPECT_EQ(uses(), 0);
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

TEST(Locks, TellWhenAProcessWasKilled)
{
    TestDatabase db;
    db.close();
    const auto startAndEnd = [&](bool regularly) {
        OtherProcess other([&](const OtherProcess::Line &line) {
            Database database(db.root());
            line.tell();
            if (!regularly)
                line.await();
        });
        other.await();
        EXPECT_TRUE(!regularly || other.finished());
    };
    startAndEnd(true);
    db.reopen();
    EXPECT_FALSE(wasAbandoned(db));
    db.close();
    startAndEnd(false);
    db.reopen(); // at the same place
    EXPECT_TRUE(wasAbandoned(db));
    {
        Database another(db.root());
        EXPECT_TRUE(wasAbandoned(another)) << "until it is settled";
    }
    settleAbandoned(db);
    EXPECT_FALSE(wasAbandoned(db));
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

TEST(Locks, GiveTheTurnToWriteInTheOrderOfComing)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath("lidvar.lock");
    WritingTurn first(file, 1), second(file, 2), third(file, 3);
    EXPECT_EQ(first.take(0), 0);
    EXPECT_EQ(second.take(20), 1) << "who gives up learns who was in the way, and stands in nobody's";
    std::vector<int> order;
    std::vector<std::thread> waiting;
    for (int place = 2; WritingTurn * turn : {&second, &third}) {
        waiting.emplace_back([&order, turn, place] {
            EXPECT_EQ(turn->take(Patience::usual), 0);
            order.push_back(place);
            turn->end();
        });
        const qint64 inLine = LockFile::row(LockFile::writing(), place);
        while (LockFile(file, 9).holder(inLine) != place)
            std::this_thread::yield();
        ++place;
    }
    first.end();
    EXPECT_EQ(first.take(Patience::usual), 0) << "again at once";
    order.push_back(1);
    first.end();
    for (std::thread &one : waiting)
        one.join();
    EXPECT_EQ(order, (std::vector{2, 3, 1}));
    EXPECT_EQ(third.take(0), 0);
}

TEST(Transaction, KeepsItsFolderWhenThereIsNoRoomForAnother)
{
    const QTemporaryDir root;
    makeDatabase(root.path());
    const auto folderOf = [&](int firm) { return root.path() + "/DANE." + QString::number(firm); };
    Database database(root.path());
    for (int firm = 2; firm <= 11; ++firm)
        prepareFirmFolder(database, folderOf(firm));
    const QString table = database.schema(folderOf(3)) + ".\"KP\"";
    {
        Transaction together(database, folderOf(3));
        database.exec("INSERT INTO " + table + "(\"@I\") VALUES(1)");
        for (int firm = 4; firm <= 11; ++firm)
            database.schema(folderOf(firm)); // used later than the one that is written to
        EXPECT_THROW(database.schema(folderOf(2)), Error);
        database.exec("INSERT INTO " + table + "(\"@I\") VALUES(2)");
        together.commit();
    }
    EXPECT_EQ(database.value("SELECT count(*) FROM " + table), 2);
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

/// Where others only added rows a cursor reads no others. It must show what one shows that is opened now.
TEST(Refresh, ShowsWhatAFreshCursorShows)
{
    TestDatabase db;
    Database other(db.root());
    other.setFirmFolder(db.firmFolder());
    other.setDurable(false);
    Table theirs(other, "KP");
    theirs.open();
    Table slow(other, "KP"); // types for long: the key is older than others' when the row comes
    slow.open();
    std::vector<std::unique_ptr<Table>> cursors;
    const auto open = [&](size_t kind) {
        auto cursor = std::make_unique<Table>(db, "KP");
        if (kind % 2)
            cursor->setIndexName("@numer");
        cursor->setFilter(kind / 2 == 1 ? "([@Nr]>=3)AND([@Nr]<8)" : kind / 2 == 2 ? "([Osoba]='a')" : "");
        cursor->setFiltered(true);
        cursor->open();
        return cursor;
    };
    for (size_t kind = 0; kind < 6; ++kind)
        cursors.push_back(open(kind));
    std::mt19937 random(5);
    const auto one = [&](int of) { return int(random() % unsigned(of)); };
    const auto compare = [&](int step) {
        for (size_t kind = 0; kind < 6; ++kind) {
            cursors[kind]->refresh();
            ASSERT_EQ(column(*cursors[kind], "@I"), column(*open(kind), "@I")) << step << " " << kind;
        }
    };
    for (int step = 0; step < 250; ++step) {
        Table &table = one(3) ? theirs : *cursors[size_t(one(6))];
        table.refresh();
        if (table.recordCount() > 0)
            table.setRecNo(1 + one(table.recordCount()));
        const int what = table.recordCount() > 0 ? one(8) : 7;
        if (what == 0) {
            table.remove();
        } else {
            if (what < 3)
                table.edit();
            else
                table.append();
            if (what != 2)
                table["@Nr"] = one(10);
            table["Osoba"] = one(2) ? "a" : "b";
            table.post();
        }
        if (!one(5)) {
            if (slow.isEditing()) {
                slow["@Nr"] = one(10);
                slow.post();
            } else {
                slow.append();
            }
        }
        if (one(2))
            compare(step);
    }
    slow.finishEdit();
    slow.append();
    for (int others : {99, 1, 60}) { // meanwhile
        for (int i = 0; i < others; ++i) {
            theirs.append();
            theirs.post();
        }
        compare(others);
    }
    slow["@Nr"] = 5;
    slow.post();
    compare(0);
}

} // namespace
