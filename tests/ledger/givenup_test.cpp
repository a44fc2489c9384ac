// An entry that is given up, or left by a crash, stands as it was before.

#include "data/closingdates.h"
#include "support/booksfixture.h"
#include "support/process.h"

using enum EntryKind;

namespace {
// Closes and opens March behind the program's back, by writing the date straight into the
// database. With March closed, post() throws and cancel() is the way out.
struct GivenUpEntries : BooksTest {
    /// A colleague does.
    static void closeMarch() { database().exec(R"(UPDATE bin."FIRM" SET "CloseDate"='2014-03-31')"); }
    static void openMarch() { database().exec(R"(UPDATE bin."FIRM" SET "CloseDate"=NULL)"); }
};
} // namespace

TEST_F(GivenUpEntries, PositionsComeBackWhenTheirEntryIsGivenUp)
{
    begin(Sale, QDate(2014, 3, 5));
    addPosition("Netto", 100);
    addPosition("Netto", 200);
    entries.post();
    // One text of the entry, its positions, VAT and instalments, read whole from the tables. A row
    // that is left over or not put back makes it differ.
    const auto all = [] {
        return stored(R"(SELECT "Przychod","VatToPay","Do zaplaty","Termin","Data wpisu" FROM firm."KSIEGA")") + '\n'
            + stored(R"(SELECT "Kolumna","Netto","Vat","Brutto" FROM firm."KSIEGPOZ" ORDER BY "@I")") + '\n' + vatRows()
            + '\n' + instalments();
    };
    const std::string before = all();
    // The unary plus turns each lambda into a plain function pointer. Each lambda has a type of
    // its own, and without it auto couldn't deduce one list from three types.
    const auto changes = {+[](QzTable &rows) { rows.remove(); },
                          +[](QzTable &rows) {
                              rows.edit();
                              rows["Netto"] = 80;
                              rows.post();
                          },
                          +[](QzTable &rows) {
                              rows.append();
                              rows["Netto"] = 50;
                              rows.post();
                          }};
    for (const auto change : changes) {
        // Each round starts from positions of 100 and 200, so the rounds only work if the one
        // before was undone fully.
        positions.first();
        change(positions);
        entries["Data wystawienia"] = QDate(2014, 4, 1);
        // The changes are in the tables before the entry is posted, so cancel() has to write the
        // old rows back and not just forget what was typed.
        EXPECT_NE(all(), before) << "stored at once";
        closeMarch();
        EXPECT_THROW(entries.post(), Error);
        entries.cancel();
        openMarch();
        EXPECT_EQ(all(), before);
        // The open tables must show the old values too: 100 + 200 = 300 in two positions.
        EXPECT_EQ(entries["Przychod"].asCurrency(), 300);
        EXPECT_EQ(positions.recordCount(), 2);
    }

    // A new entry has no earlier state. Giving it up must leave only the rows of the first one.
    begin(Sale, QDate(2014, 3, 6));
    addPosition("Netto", 50);
    closeMarch();
    EXPECT_THROW(entries.post(), Error);
    entries.cancel();
    EXPECT_EQ(all(), before);
}

TEST_F(GivenUpEntries, GivingUpAnEntryRestoresItsInstalmentsInTheirOrder)
{
    add(Sale, QDate(2014, 3, 5), 100);
    QzTable &payments = dataModule<TdtmPlatnosc>().tblPlatnosc;
    payments.BeforeDeleteConfirmation = false;
    for (const int part : {40, 50}) {
        payments.last();
        payments.edit();
        payments["ToPay"] = part;
        // The due day follows from the amount: 40 falls due on 10 April and 50 on 20 April.
        payments["Termin"] = QDate(2014, 4, part - 30);
        payments.post();
    }
    entries.post();
    const std::string before = instalments();
    payments.first();
    // The first one goes, so that an instalment put back behind the others would show. No
    // entries.edit() comes before, and cancel() must undo the removal all the same.
    payments.remove();
    EXPECT_NE(instalments(), before);
    entries.cancel();
    EXPECT_EQ(instalments(), before);
}

/// What a colleague closes meanwhile.
enum class Closed { Nothing, Month, Payments };
// Runs once for each value of Closed. With Nothing closed the entry ends by being posted; in the
// other two cases post() fails and only then may cancel() succeed.
struct EntryWithoutItsPayment : GivenUpEntries, testing::WithParamInterface<Closed> { };

/// It stays in its cash report: with it in the entry again it would count twice.
TEST_P(EntryWithoutItsPayment, IsGivenUpOnlyWhereItCantBeStored)
{
    storeUncounted(R"(INSERT INTO firm."KP"("@I") VALUES(5))");
    add(Sale, QDate(2014, 3, 5), 100);
    // Pays the entry in full, 100 net and 23 VAT, and ties the payment to the KP row stored above.
    storeUncounted(R"(UPDATE firm."PLATNOSC" SET "@IKP"=5,"Paid"=123,"PaidWaluta"=123,"Data"='2014-03-05')");
    if (GetParam() == Closed::Payments) { // which can still be typed in a closed month
        closeMarch();
        followClosingDates();
        ledger.PaymentsEditMode = true;
    }
    entries.edit();
    auto &payments = dataModule<TdtmPlatnosc>();
    payments.DetachPayment(payments.currentDocument(), int(payments.paymentsOf(payments.currentDocument())[0].id));
    // Even where March is closed already, payments are still open here, so the entry can be posted
    // and cancel() must refuse.
    EXPECT_THROW(entries.cancel(), Error);
    // Shows at the end which way was taken: a posted entry keeps the "x", one given up has no
    // remark.
    entries["Uwagi"] = "x";
    if (GetParam() == Closed::Nothing) {
        entries.post();
    } else {
        closeMarch();
        if (GetParam() == Closed::Payments)
            database().exec(R"(UPDATE bin."FIRM" SET "CloseDateP"='2014-03-31')");
        // Must come after the dates are written, or it would follow the old ones.
        followClosingDates();
        EXPECT_THROW(entries.post(), Error);
        entries.cancel();
        EXPECT_EQ(user.take(), "W Płatności odłączone od tego wpisu pozostają odłączone.");
    }
    // Both ways end alike. The detached payment has no document but keeps its 123 paid and its KP
    // 5, and entry 1 has an unpaid instalment of 123 in its place.
    EXPECT_EQ(stored(R"(SELECT "@IDoc","ToPay","Paid","@IKP" FROM firm."PLATNOSC" ORDER BY "@I")"),
              "- - 123 5\n1 123 - -");
    EXPECT_EQ(entries["Do zaplaty"].asCurrency(), 123);
    EXPECT_EQ(entries["Uwagi"].isNull(), GetParam() != Closed::Nothing);
}

INSTANTIATE_TEST_SUITE_P(Once, EntryWithoutItsPayment,
                         testing::Values(Closed::Nothing, Closed::Month, Closed::Payments));

TEST_F(GivenUpEntries, GivingUpAnEntryGivesUpThePositionBeingTyped)
{
    add(Sale, QDate(2014, 3, 5), 100);
    add(Sale, QDate(2014, 3, 6), 100);
    // Gives up a position in edit, first as the sole change and then after another position was
    // added.
    for (const bool changed : {false, true}) {
        entries.edit();
        if (changed)
            addPosition("Netto", 1);
        positions.edit();
        positions["Netto"] = 50;
        entries.cancel();
        // Leaves the entry, so that a position still in edit would have its chance to be stored.
        // Neither the 50 nor the added 1 may turn up.
        entries.first();
        EXPECT_EQ(stored(R"(SELECT "Netto" FROM firm."KSIEGPOZ")"), "100\n100");
        entries.last();
    }
}

/// By them the next import finds what it pays.
TEST_F(GivenUpEntries, AnInstalmentThatComesBackKeepsTheKeysOfItsImport)
{
    add(Sale, {2014, 3, 5}, 100);
    storeUncounted(R"(UPDATE firm."PLATNOSC" SET "@ImportI"=7,"@ImportIKomp"=8)");
    const auto keys = [] { return stored(R"(SELECT "@ImportI","@ImportIKomp" FROM firm."PLATNOSC")"); };
    entries.edit();
    positions.BeforeDeleteConfirmation = false;
    // Without its only position the entry has nothing to pay, and its instalment goes as well.
    // cancel() has to make the row again with both keys.
    positions.remove();
    EXPECT_EQ(keys(), "");
    entries.cancel();
    EXPECT_EQ(keys(), "7 8");
}

TEST_F(GivenUpEntries, AnEditBeginsWithThePositionsThatAColleagueLeft)
{
    const int entry = add(Sale, {2014, 3, 5}, 100);
    ASSERT_EQ(positions.recordCount(), 1);
    insertRow("KSIEGPOZ", {{"@IKsiega", entry}, {"Netto", 50}, {"Brutto", 50}, {"Vat%", int(VatRate::Np)}});
    // Hits only the position of 100, as the one just inserted has 50. Both changes go past the
    // open table, which has read one row, so edit() must read the positions again.
    database().exec(R"(UPDATE firm."KSIEGPOZ" SET "Netto"=120 WHERE "Netto"=100)");
    entries.edit();
    EXPECT_EQ(positions.recordCount(), 2);
    positions.first();
    EXPECT_EQ(positions["Netto"].asCurrency(), 120);
    entries.cancel();
}

TEST_F(GivenUpEntries, AKilledProgramLeavesNoHalfEntry)
{
    add(Sale, QDate(2014, 3, 5), 100);
    const auto entry = [] {
        return stored(R"(SELECT "Data wystawienia","Przychod","VatToPay","Do zaplaty" FROM firm."KSIEGA")");
    };
    // The folder and the firm are noted while the database is open, since both processes open the
    // books by them.
    const QString folder = session().databaseFolder;
    entries.close();
    const std::string rows = vatRows(), payments = instalments(), before = entry();
    const QString firm = database().firmFolder();
    closeDatabase();
    // Runs in the other process. It posts the position but not the entry, reports that and then
    // waits, so that the kill meets it in the middle of the edit.
    OtherProcess other([&](const OtherProcess::Line &parent) {
        openDatabase(folder);
        openFirm(firm);
        auto &books = dataModule<TdtmKsiega>();
        books.tblKsiega.EnsureOpen();
        books.tblKsiega.edit();
        books.tblKsiega["Data wystawienia"] = QDate(2014, 4, 1);
        books.tblKsgPoz.edit();
        books.tblKsgPoz["Netto"] = 200;
        books.tblKsgPoz.post();
        parent.tell();
        parent.await();
    });
    other.await();
    other.kill();
    openDatabase(folder);
    openFirm(firm);
    // The position's post has written the VAT already: 46 on 200, with the new date. The entry's
    // own row is still the old one.
    EXPECT_EQ(vatRows(), "1 200 46 2014-04-01");
    EXPECT_EQ(entry(), before) << "the post alone writes it";
    auto &books = dataModule<TdtmKsiega>();
    // Opening the table is what puts the old rows back and tells the user.
    books.tblKsiega.EnsureOpen();
    EXPECT_TRUE(user.take().startsWith("W Program zakończył się w trakcie poprawiania wpisu FV 1."));
    EXPECT_EQ(entry(), before);
    EXPECT_EQ(vatRows(), rows);
    EXPECT_EQ(instalments(), payments);
    EXPECT_EQ(books.tblKsgPoz["Netto"].asCurrency(), 100);
    // A second opening finds nothing to put back and says nothing.
    books.tblKsiega.close();
    books.tblKsiega.EnsureOpen();
    EXPECT_EQ(user.take(), "");

    books.tblKsiega.BeforePostConfirmation = false;
    books.tblKsiega.edit(); // what is stored stays
    books.tblKsgPoz.edit();
    books.tblKsgPoz["Netto"] = 300;
    books.tblKsgPoz.post();
    // A row stands here while a position is stored ahead of its entry. The entry's post() removes
    // it, and so the next opening won't undo a finished edit.
    EXPECT_EQ(stored("SELECT count(*) FROM firm.lidvar_halftyped"), "1");
    books.tblKsiega.post();
    EXPECT_EQ(stored("SELECT count(*) FROM firm.lidvar_halftyped"), "0");
}
