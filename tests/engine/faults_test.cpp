#include "engine/copies.h"
#include "engine/othercomputers.h"
#include "engine/table.h"
#include "support/database.h"
#include "support/process.h"
#include <QDir>
#include <QFile>
#include <cerrno>
#include <filesystem>
#include <gtest/gtest.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <unistd.h>

// What goes wrong around the files: the error says what and where, the typed row stays, nothing is half written.

namespace {

/// While it lives, files of SQLite's can grow only so many times; then the disk is full.
class FullDisk {
public:
    explicit FullDisk(int growths)
    {
        left = growths;
        replace(reinterpret_cast<sqlite3_syscall_ptr>(writeAt), reinterpret_cast<sqlite3_syscall_ptr>(writeOn));
    }
    ~FullDisk() { replace(nullptr, nullptr); } // SQLite's own ones again

private:
    static void replace(sqlite3_syscall_ptr at, sqlite3_syscall_ptr on)
    {
        sqlite3_vfs *vfs = sqlite3_vfs_find(nullptr);
        for (const char *name : {"pwrite", "pwrite64"})
            if (vfs->xGetSystemCall(vfs, name))
                vfs->xSetSystemCall(vfs, name, at);
        vfs->xSetSystemCall(vfs, "write", on);
    }
    static bool isFull(int file, off_t end)
    {
        struct stat status = {};
        ::fstat(file, &status);
        if (end <= status.st_size || left-- > 0)
            return false;
        errno = ENOSPC;
        return true;
    }
    static ssize_t writeAt(int file, const void *bytes, size_t count, off_t place)
    {
        return isFull(file, place + off_t(count)) ? -1 : ::pwrite(file, bytes, count, place);
    }
    static ssize_t writeOn(int file, const void *bytes, size_t count)
    {
        return isFull(file, ::lseek(file, 0, SEEK_CUR) + off_t(count)) ? -1 : ::write(file, bytes, count);
    }
    inline static int left = 0;
};

class FaultsTest : public testing::Test {
protected:
    /// Starts a new entry that takes more than a page.
    void type()
    {
        entries.open();
        entries.append();
        entries["Nr dowodu"] = "FV 1";
        entries["Zdarzenie2"] = QString(250, u'z');
    }
    /// The kind of error that storing it ends with; the row must stay as typed. General: it was stored.
    ErrorKind errorOfPost()
    {
        try {
            entries.post();
            return ErrorKind::General;
        } catch (const Error &error) {
            EXPECT_TRUE(error.message.contains(db.firmFolder())) << error.message;
            EXPECT_EQ(entries.state(), DatasetState::Insert);
            EXPECT_EQ(entries["Nr dowodu"].asString(), "FV 1");
            return error.kind;
        }
    }

    TestDatabase db;
    Table entries{db, "KSIEGA"};
};

TEST_F(FaultsTest, FullDisk)
{
    type();
    int refused = 0;
    for (;; ++refused) { // full at every single moment
        ASSERT_LT(refused, 100);
        const FullDisk disk(refused);
        const ErrorKind kind = errorOfPost();
        if (kind == ErrorKind::General)
            break;
        EXPECT_EQ(kind, ErrorKind::DiskFull);
        Database other(db.root());
        EXPECT_EQ(other.value("SELECT count(*) FROM " + other.schema(db.firmFolder()) + ".KSIEGA"), 0);
    }
    EXPECT_GT(refused, 0);
    EXPECT_EQ(db->value("PRAGMA firm.integrity_check"), "ok");
    EXPECT_EQ(entries.recordCount(), 1);

    entries.close();
    db.close();
    const FullDisk disk(0);
    try {
        db.reopen();
        ADD_FAILURE() << "the log needs some room";
    } catch (const Error &error) {
        EXPECT_EQ(error.kind, ErrorKind::DiskFull) << error.message;
    }
}

TEST_F(FaultsTest, FolderThatVanishes)
{
    type();
    const QString gone = db.root() + "/gone";
    QDir().rename(db.firmFolder(), gone);
    EXPECT_EQ(errorOfPost(), ErrorKind::FileError);
    QDir().rename(gone, db.firmFolder());
    entries.post();
    EXPECT_EQ(db->value("SELECT count(*) FROM firm.KSIEGA"), 1);

    try {
        Table(db, "KSIEGA").setDatabaseName(db.root() + "/DANE.9");
        db->schema(db.root() + "/DANE.9");
        FAIL();
    } catch (const Error &error) {
        EXPECT_EQ(error.kind, ErrorKind::TableMissing);
        EXPECT_TRUE(error.message.contains("\r\nFile: " + db.root() + "/DANE.9")) << error.message;
    }
}

TEST_F(FaultsTest, BusyDatabase)
{
    db.close();
    OtherProcess other([&](const OtherProcess::Line &line) {
        Database database(db.root());
        database.setUserName("EWA");
        database.setFirmFolder(db.firmFolder());
        Transaction long_(database, db.firmFolder());
        database.exec("INSERT INTO firm.KSIEGA(\"@I\",Lp) VALUES(next_key('firm','KSIEGA'),1)");
        line.tell();
        line.await();
        long_.commit();
        line.tell();
        line.await();
    });
    other.await();
    db.reopen();
    setPatience(db, 20);
    Table busy(db, "KSIEGA");
    busy.open();
    EXPECT_EQ(busy.recordCount(), 0) << "reading goes on";
    busy.append();
    busy["Lp"] = 2;
    try {
        busy.post();
        FAIL();
    } catch (const Error &error) {
        EXPECT_EQ(error.kind, ErrorKind::FileLocked);
        EXPECT_EQ(error.message, "File is locked\r\nFile: " + db.firmFolder() + "/lidvar.db\r\nUser: EWA");
    }
    other.tell();
    other.await();
    busy.post();
    busy.refresh();
    EXPECT_EQ(busy.recordCount(), 2);
}

TEST_F(FaultsTest, AProgramThatANewerOneOvertookWritesNoMore)
{
    type();
    Database newer(db.root());
    newer.exec("PRAGMA " + newer.schema(db.firmFolder()) + ".user_version=9999");
    EXPECT_EQ(errorOfPost(), ErrorKind::NewerSchema);
}

TEST_F(FaultsTest, AGarbledKeyFileEndsNothing)
{
    entries.open();
    const auto nextKey = [this] {
        entries.append();
        const int key = entries["@I"].asInteger();
        entries.post();
        return key;
    };
    nextKey();
    QFile keys(db.firmFolder() + "/lidvar.keys");
    ASSERT_TRUE(keys.open(QIODevice::ReadWrite | QIODevice::Unbuffered));
    int last = 1;
    for (int place = 0; place < 32; place += 3) {
        const qint64 inLastRecord = keys.size() - 32 + place;
        keys.seek(inLastRecord);
        const char before = keys.read(1)[0];
        keys.seek(inLastRecord);
        keys.write(QByteArray(1, char(before ^ 0x55)));
        Database other(db.root()); // one that reads the file for the first time
        const int first = other.nextKey(db.firmFolder(), "KSIEGA");
        const int second = nextKey();
        EXPECT_GT(std::min(first, second), last) << place;
        EXPECT_NE(first, second) << place;
        last = std::max(first, second);
    }
    EXPECT_LT(last, 100'000);
}

/// Rights don't hold for root: the work is done by a process of somebody else.
TEST_F(FaultsTest, ReadOnlyFolder)
{
    db->exec("INSERT INTO firm.KSIEGA(Lp) VALUES(1)");
    db.close();
    const auto setRights = [&](int folders, int files) {
        ::chmod(db.root().toUtf8().constData(), mode_t(folders));
        for (const auto &entry : std::filesystem::recursive_directory_iterator(db.root().toStdString()))
            ::chmod(entry.path().c_str(), mode_t(entry.is_directory() ? folders : files));
    };
    setRights(0555, 0444);
    OtherProcess reader([&](const OtherProcess::Line &) {
        if (::geteuid() == 0 && ::seteuid(65534) != 0)
            throw Error("seteuid");
        Database database(db.root());
        database.setFirmFolder(db.firmFolder());
        Table table(database, "KSIEGA");
        table.open();
        table.edit();
        table["Lp"] = 2;
        for (const auto &write : {std::function<void()>([&] { table.post(); }), {[&] {
                                      table.cancel();
                                      table.append();
                                  }}}) {
            try {
                write();
            } catch (const Error &error) {
                if (error.kind == ErrorKind::ReadOnlyFile && error.message.contains(db.firmFolder())
                    && table["Lp"].asInteger() == (table.isEditing() ? 2 : 1))
                    continue;
                throw;
            }
            throw Error("was written");
        }
    });
    EXPECT_TRUE(reader.finished());
    setRights(0755, 0644);
}

} // namespace

/// A writer that is killed leaves the file half written until somebody takes that back.
TEST(Faults, AnAbandonedWriteHindersNobody)
{
    TestDatabase db;
    const auto abandonWrite = [&](const QString &schema, const QString &table, const QString &field) {
        OtherProcess writer([&](const OtherProcess::Line &line) {
            Database database(db.root());
            database.setFirmFolder(db.firmFolder());
            database.exec(QStringLiteral("PRAGMA %1.cache_size=5").arg(schema));
            const Transaction never(database, schema == "bin" ? database.installationFolder() : db.firmFolder());
            database.exec(QStringLiteral("WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<500)"
                                         " INSERT INTO %1.%2(%3) SELECT i||hex(zeroblob(10)) FROM n")
                              .arg(schema, table, field));
            line.tell();
            line.await();
        });
        writer.await();
        writer.kill();
    };
    const QString copy = db.root() + "/copy.db";
    const auto rows = db->value("SELECT count(*) FROM firm.KONTRAH");
    abandonWrite("firm", "KONTRAH", "Skrot");
    copyTablesTo(db, db.firmFolder(), copy);
    EXPECT_EQ(db->value("SELECT count(*) FROM firm.KONTRAH"), rows);
    db.close();
    abandonWrite("bin", "FIRM", "Nazwa");
    EXPECT_TRUE(Database::isValid(db.root()));
}
