#include "engine/files/fileconnection.h"
#include "engine/readtogether.h"
#include "engine/table.h"
#include "support/database.h"
#include "support/process.h"
#include <QFile>
#include <QThread>
#include <atomic>
#include <gtest/gtest.h>
#include <random>
#include <sys/mman.h>

namespace {

/// What several processes see.
struct Shared {
    std::atomic<int> stored = 0; ///< documents of which a writer was told that they are
    std::atomic<bool> over = false;
};

class SharedMemory {
public:
    SharedMemory()
        : m_place(new (::mmap(nullptr, sizeof(Shared), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0))
                      Shared)
    {
    }
    ~SharedMemory() { ::munmap(m_place, sizeof(Shared)); }
    SharedMemory(const SharedMemory &) = delete;
    Shared *operator->() const { return m_place; }

private:
    Shared *m_place;
};

/// Documents of an entry, two positions and a payment, each counted at its contractor, until the end comes.
void writeDocuments(const QString &root, const SharedMemory &shared)
{
    Database db(root);
    db.setFirmFolder(root + "/DANE.1");
    db.setDurable(false); // what the system was given outlives the process
    Table entries(db, "KSIEGA");
    Table positions(db, "KSIEGPOZ");
    Table payments(db, "PLATNOSC");
    entries.open();
    positions.setMaster(&entries, "@I", "@IKsiega");
    payments.setMaster(&entries, "@I", "@IDoc");
    positions.open();
    payments.open();
    for (;;) {
        Transaction document(db, db.firmFolder());
        entries.append();
        entries["@IKontrah"] = 1;
        for (Table *detail : {&positions, &positions, &payments}) {
            detail->append();
            detail->findField("Netto") ? (*detail)["Netto"] = 5 : (*detail)["ToPay"] = 10;
            detail->post();
        }
        entries["Przychod"] = 10;
        entries.post();
        db.exec("UPDATE firm.KONTRAH SET \"@UC\"=\"@UC\"+1 WHERE \"@I\"=1");
        document.commit();
        ++shared->stored;
    }
}

/// Throws when a document is seen in part, or one is missing that was stored before.
void readDocuments(const QString &root, const SharedMemory &shared)
{
    Database db(root);
    db.setFirmFolder(root + "/DANE.1");
    while (!shared->over) {
        const int stored = shared->stored;
        const ReadTogether together(db);
        const int documents = db.value("SELECT count(*) FROM firm.KSIEGA").toInt();
        if (documents < stored || db.value("SELECT count(*) FROM firm.KSIEGPOZ") != 2 * documents
            || db.value("SELECT \"@UC\" FROM firm.KONTRAH") != documents)
            throw Error("Half a document");
    }
}

/// The files as a version of the program left them that had no log.
void giveJournals(const TestDatabase &db)
{
    for (const QString &folder : {db.root() + "/BIN", db.firmFolder()})
        FileConnection(folder + "/lidvar.db").exec("PRAGMA journal_mode=DELETE");
}

} // namespace

TEST(Kill, LeavesNoHalfDocument)
{
    constexpr int kills = 100;
    TestDatabase db;
    db->exec("INSERT INTO firm.KONTRAH(\"@I\",\"@UC\") VALUES(1,0)");
    db.close();
    std::mt19937 random(7);
    const SharedMemory shared;
    {
        OtherProcess reader([&](const OtherProcess::Line &) { readDocuments(db.root(), shared); });
        std::vector<std::unique_ptr<OtherProcess>> writers(4);
        for (int i = 0; i < kills; ++i) {
            auto &writer = writers[random() % writers.size()];
            writer.reset(); // kills it
            writer =
                std::make_unique<OtherProcess>([&](const OtherProcess::Line &) { writeDocuments(db.root(), shared); });
            QThread::msleep(random() % 60);
        }
        shared->over = true;
        EXPECT_TRUE(reader.finished());
    }
    db.reopen();
    const int documents = db->value("SELECT count(*) FROM firm.KSIEGA").toInt();
    EXPECT_GT(documents, kills);
    EXPECT_GE(documents, shared->stored);
    EXPECT_LE(documents, shared->stored + kills);
    for (const char *folder : {"bin", "firm"})
        EXPECT_EQ(db->value(QString("PRAGMA %1.integrity_check").arg(folder)), "ok");
    const std::pair<const char *, int> expected[] = {
        {"SELECT count(*) FROM firm.KSIEGPOZ", 2 * documents},
        {"SELECT count(*) FROM firm.PLATNOSC", documents},
        {"SELECT count(*) FROM (SELECT \"@IKsiega\" k FROM firm.KSIEGPOZ GROUP BY k HAVING count(*)=2)"
         " JOIN firm.KSIEGA e ON e.\"@I\"=k JOIN firm.PLATNOSC p ON p.\"@IDoc\"=k",
         documents},
        {"SELECT \"@UC\" FROM firm.KONTRAH", documents},
    };
    for (const auto &[sql, count] : expected)
        EXPECT_EQ(db->value(sql), count) << sql;

    EXPECT_EQ(db->otherUsers(), QStringList());
    const AloneInDatabase alone(db);
    Table entries(db, "KSIEGA");
    entries.setExclusive(true);
    for (entries.open(); !entries.eof(); entries.next()) {
        entries.edit(); // throws where a lock was left
        entries.cancel();
    }
    entries.append();
    EXPECT_GT(entries["@I"].asInteger(), db->value("SELECT max(\"@I\") FROM firm.KSIEGA").toInt());
}

/// Two programs begin at once, the first of them is killed soon after.
TEST(Kill, WhileFilesOfAnOlderVersionChangeOverLosesNothing)
{
    TestDatabase db;
    db->exec("INSERT INTO firm.KONTRAH(\"@I\",\"@UC\") VALUES(1,0)");
    db.close();
    std::mt19937 random(5);
    const SharedMemory shared;
    for (int i = 0; i < 30; ++i) {
        giveJournals(db);
        const int before = shared->stored;
        const auto write = [&](const OtherProcess::Line &) { writeDocuments(db.root(), shared); };
        OtherProcess killed(write);
        OtherProcess other(write);
        QThread::usleep(random() % 20'000);
        killed.kill();
        for (int waited = 0; shared->stored == before && waited < 10'000; ++waited)
            QThread::msleep(1);
        ASSERT_GT(shared->stored, before) << "the other one can't write";
        other.kill();

        db.reopen();
        const int documents = db->value("SELECT count(*) FROM firm.KSIEGA").toInt();
        ASSERT_GE(documents, shared->stored);
        ASSERT_EQ(db->value("PRAGMA firm.journal_mode"), "wal");
        ASSERT_EQ(db->value("SELECT count(*) FROM firm.KSIEGPOZ"), 2 * documents);
        ASSERT_EQ(db->value("PRAGMA firm.integrity_check"), "ok");
        db.close();
    }
}

/// Who ends as the last one deletes the log, while others are about to begin.
TEST(Kill, OfProgramsThatComeAndGoLosesNothing)
{
    TestDatabase db;
    db.close();
    const SharedMemory shared;
    const auto work = [&](const OtherProcess::Line &) {
        while (!shared->over) {
            Database own(db.root());
            own.setDurable(false);
            own.setFirmFolder(db.firmFolder());
            for (int i = 0; i < 5; ++i) {
                const int stored = shared->stored;
                if (own.value("SELECT count(*) FROM firm.KSIEGA").toInt() < stored)
                    throw Error("An entry is lost");
                own.exec("INSERT INTO firm.KSIEGA(Lp) VALUES(1)");
                ++shared->stored;
            }
        }
    };
    constexpr int kills = 60;
    {
        std::vector<std::unique_ptr<OtherProcess>> programs(4);
        for (int i = 0; i < kills; ++i) {
            auto &program = programs[size_t(i) % programs.size()];
            program.reset(); // kills it
            program = std::make_unique<OtherProcess>(work);
            QThread::msleep(30);
        }
        shared->over = true;
        for (const auto &program : programs)
            EXPECT_TRUE(program->finished());
    }
    db.reopen();
    const int entries = db->value("SELECT count(*) FROM firm.KSIEGA").toInt();
    EXPECT_GT(entries, kills);
    EXPECT_GE(entries, shared->stored);
    EXPECT_LE(entries, shared->stored + kills);
    EXPECT_EQ(db->value("PRAGMA firm.integrity_check"), "ok");
}
