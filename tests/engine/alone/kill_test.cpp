#include "engine/table.h"
#include "support/database.h"
#include "support/process.h"
#include <QThread>
#include <gtest/gtest.h>
#include <random>

/// Documents of an entry, two positions and a payment, each counted at its contractor, until the end comes.
static void writeDocuments(const QString &root)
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
    }
}

TEST(Kill, LeavesNoHalfDocument)
{
    constexpr int kills = 100;
    TestDatabase db;
    db->exec("INSERT INTO firm.KONTRAH(\"@I\",\"@UC\") VALUES(1,0)");
    db.close();
    std::mt19937 random(7);
    {
        std::vector<std::unique_ptr<OtherProcess>> writers(4);
        for (int i = 0; i < kills; ++i) {
            auto &writer = writers[random() % writers.size()];
            writer.reset(); // kills it
            writer = std::make_unique<OtherProcess>([&](const OtherProcess::Line &) { writeDocuments(db.root()); });
            QThread::msleep(random() % 60);
        }
    }
    db.reopen();
    const int documents = db->value("SELECT count(*) FROM firm.KSIEGA").toInt();
    EXPECT_GT(documents, kills);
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
