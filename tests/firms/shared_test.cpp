/*
 * Two processes share one database folder, as two computers would: ewa is the other one, and the
 * test itself is the first. Each tell() releases the await() of the opposite side, which fixes the
 * order of steps. One case tries to remove a firm while ewa has its folder set; the other opens a
 * VAT table while her transaction is still uncommitted.
 */
#include "base/files.h"
#include "core/session.h"
#include "firms/dtmfirms.h"
#include "support/database.h"
#include "support/process.h"
#include "support/scripted_messages.h"
#include <gmock/gmock.h>
#include <unistd.h>

TEST(FirmOnTwoComputers, StaysWhileSomebodyWorksOnIt)
{
    const QTemporaryDir folder;
    makeDatabase(folder.path());
    const QString firmFolder = folder.path() + "/DANE.2";
    OtherProcess ewa([&](const OtherProcess::Line &line) {
        line.await();
        Database database(folder.path());
        database.setUserName("EWA");
        database.setFirmFolder(firmFolder);
        line.tell();
        // Her Database lives until this await() returns, so the firm stays in use during the first
        // remove().
        line.await();
    });

    openDatabase(folder.path());
    User admin;
    admin.administrator = true;
    session().setUser(admin);
    session().databaseFolder = folder.path();
    dataModule<TdtmFirms>();
    QzTable &firms = DM().FirmT;
    database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Katalog") VALUES(1,'A','DANE.1'),(2,'B','DANE.2'))");
    firms.open();
    firms.Locate("@I", {2});
    ewa.tell();
    ewa.await();

    // Queued once for both attempts: the second remove() gets no answers of its own.
    ScriptedMessages user{Answer::Yes, Answer::Yes, Answer::Yes, Answer::Yes};
    try {
        firms.remove();
        ADD_FAILURE() << "removed under her hands";
    } catch (const Error &error) {
        EXPECT_EQ(error.user, "EWA");
    }
    EXPECT_TRUE(pathExists(firmFolder));
    EXPECT_EQ(firms.recordCount(), 2);

    ewa.tell();
    EXPECT_TRUE(ewa.finished());
    firms.remove();
    EXPECT_FALSE(pathExists(firmFolder));
    closeDatabase();
    session().clear();
}

/// Books of an earlier version get their VAT periods from whoever opens them first.
TEST(FirmOnTwoComputers, GetsItsVatPeriodOnceWhenBothOpenItTogether)
{
    const QTemporaryDir folder;
    makeDatabase(folder.path());
    OtherProcess ewa([&](const OtherProcess::Line &line) {
        line.await();
        Database database(folder.path());
        Transaction together(database, database.installationFolder());
        database.exec(R"(INSERT INTO bin."VATTYPE"("@I","@IFirma","Od") VALUES(1,1,'2000-01-01'))");
        line.tell();
        ::usleep(300'000); // the other one waits for her
        together.commit();
    });
    openDatabase(folder.path());
    // Written before ewa is released, so that this insert cannot meet her open transaction.
    database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Katalog") VALUES(1,'A','DANE.1'))");
    ewa.tell();
    ewa.await();
    dataModule<TdtmFirms>().tblVatType.open();
    // Her row is the only one: open() has not added a second for firm 1.
    EXPECT_EQ(database().value(R"(SELECT count(*) FROM bin."VATTYPE")"), 1);
    EXPECT_TRUE(ewa.finished());
    closeDatabase();
    session().clear();
}
