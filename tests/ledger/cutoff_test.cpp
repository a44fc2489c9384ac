#include "support/cutoff.h"
#include "support/process.h"

// What somebody types into the books of an office outlives his line to the server.

namespace {

class NewDocumentCutOff : public CutOff, public testing::WithParamInterface<int> { };
class CorrectionCutOff : public CutOff, public testing::WithParamInterface<bool> { };

} // namespace

/// A colleague opens the firm meanwhile, which removes what nobody comes back for. The same user who begins anew
/// doesn't.
TEST_P(NewDocumentCutOff, ADocumentIsStoredWithAllItsPositionsOrNotAtAll)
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
INSTANTIATE_TEST_SUITE_P(WhileSomebodyComes, NewDocumentCutOff, testing::Values(1, 2));

/// Who was cut off for long is told to give his correction up. A position that he had typed before went back when the
/// colleague began.
TEST_P(CorrectionCutOff, LeavesWhatAColleagueStoredMeanwhile)
{
    const bool hasTypedBefore = GetParam();
    const auto correct = [](int net) {
        QzTable &positions = dataModule<TdtmKsiega>().tblKsgPoz;
        positions.edit();
        positions["Netto"] = net;
        positions.post();
    };
    const auto openLedger = []() -> QzTable & {
        QzTable &entries = dataModule<TdtmKsiega>().tblKsiega;
        entries.EnsureOpen();
        entries.BeforePostConfirmation = entries.BeforeCancelConfirmation = false;
        return entries;
    };
    OtherProcess elsewhere([&](const OtherProcess::Line &office) {
        office.await();
        openBooksAs(2);
        QzTable &entries = openLedger();
        if (hasTypedBefore) {
            messages.answer(Answer::No);
            EXPECT_THROW(entries.edit(), AbortError);
            EXPECT_EQ(BooksTest::stored(R"(SELECT "Netto" FROM firm."KSIEGPOZ")"), "111") << "still his";
            messages.answer(Answer::Yes);
            EXPECT_THROW(entries.edit(), AbortError); // she first sees what went back
        }
        entries.edit();
        correct(222);
        entries.post();
        office.tell();
        office.await();
    });
    openBooksAs(1);
    makeBookkeepersFirm();
    QzTable &entries = openLedger();
    entries.append();
    entries["Rodzaj"] = int(EntryKind::Sale);
    entries["Data wpisu"] = QDate(2014, 3, 5);
    entries["@IKontrah"] = 7;
    dataModule<TdtmKsiega>().tblKsgPoz.append();
    dataModule<TdtmKsiega>().tblKsgPoz["Netto"] = 103;
    dataModule<TdtmKsiega>().tblKsgPoz.post();
    entries.post();
    entries.edit();
    if (hasTypedBefore)
        correct(111);
    breakOwnLine();
    elsewhere.tell();
    elsewhere.await();

    EXPECT_THROW(correct(333), Error);
    dataModule<TdtmKsiega>().tblKsgPoz.cancel();
    EXPECT_THROW(entries.post(), Error);
    entries.cancel();
    EXPECT_EQ(BooksTest::stored(R"(SELECT "Netto" FROM firm."KSIEGPOZ")"), "222");
    EXPECT_EQ(BooksTest::vatRows(), "1 222 51.06 2014-03-05");
    EXPECT_EQ(BooksTest::instalments(), "0 273.06 2014-03-19");
    entries.edit(); // and he goes on from there
    correct(333);
    entries.post();
    EXPECT_EQ(BooksTest::stored(R"(SELECT "Netto" FROM firm."KSIEGPOZ")"), "333");
}
INSTANTIATE_TEST_SUITE_P(OfAPositionTypedBefore, CorrectionCutOff, testing::Bool());
