#include "engine/server/serverconnection.h"
#include "support/booksfixture.h"
#include "support/process.h"

// What somebody types into the books of an office outlives his line to the server.

namespace {

class CutOff : public testing::TestWithParam<int> {
protected:
    ~CutOff() override
    {
        closeDatabase();
        session().clear();
        workOnServerAs(root, "");
        TestServer::instance().drop(root);
    }
    void openBooksAs(int user) const
    {
        workOnServerAs(root, "");
        OpenDatabase::setUser(user);
        openDatabase(root);
        openFirm(root + "/DANE.1");
        session().setFirm({1, "FIRMA", root + "/DANE.1"});
        workInMarch();
    }
    void breakOwnLine() const
    {
        ServerConnection line(*ServerAddress::fromRoot(root), serverLogon());
        line.run("SELECT pg_terminate_backend(pid,5000) FROM pg_stat_activity"
                 " WHERE datname=current_database() AND application_name LIKE 'Lidvar %'");
    }

    const ScriptedMessages messages;
    const QString root = TestServer::instance().newBooks();
};

} // namespace

/// A colleague opens the firm meanwhile, which removes what nobody comes back for. The same user who begins anew
/// doesn't.
TEST_P(CutOff, ADocumentIsStoredWithAllItsPositionsOrNotAtAll)
{
    constexpr int typist = 1;
    const int colleague = GetParam();
    OtherProcess elsewhere([&](const OtherProcess::Line &office) {
        office.await();
        openBooksAs(colleague);
        office.tell();
        office.await();
    });
    openBooksAs(typist);
    makeBookkeepersFirm();
    auto &ledger = dataModule<TdtmKsiega>();
    QzTable &entries = ledger.tblKsiega, &positions = ledger.tblKsgPoz;
    entries.EnsureOpen();
    entries.BeforePostConfirmation = entries.BeforeCancelConfirmation = false;
    entries.append();
    entries["Rodzaj"] = int(EntryKind::Sale);
    entries["Data wpisu"] = QDate(2014, 3, 5);
    entries["@IKontrah"] = 7;
    for (const int net : {100, 200, 300}) {
        positions.append();
        positions["Netto"] = net;
        positions.post();
    }
    breakOwnLine();
    elsewhere.tell();
    elsewhere.await();
    const auto stored = [] {
        return BooksTest::stored(
            R"(SELECT (SELECT count(*) FROM firm."KSIEGA"),(SELECT sum("Netto") FROM firm."KSIEGPOZ"))");
    };
    if (colleague != typist) {
        entries.post();
        EXPECT_EQ(stored(), "1 600");
        return;
    }
    for (int tries = 0; tries < 3; ++tries)
        EXPECT_THROW(entries.post(), Error) << tries;
    entries.cancel();
    EXPECT_EQ(stored(), "0 -");
}
INSTANTIATE_TEST_SUITE_P(WhileSomebodyComes, CutOff, testing::Values(1, 2));
