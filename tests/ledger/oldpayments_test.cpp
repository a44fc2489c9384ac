/*
 * Checks what opening the books does to entries from before payments settled VAT. Each test stores
 * rows as old books had them, leaves a note in the program's settings with noteOldPayments() or
 * forgetOldPayments(), and opens the entries again, since EnsureOpen() does the work. The VAT
 * dates and amounts in the tables then show what was changed. The work is done once, so the order
 * of noting and opening matters.
 */
#include "base/clock.h"
#include "core/settings.h"
#include "engine/server/serverconnection.h"
#include "engine/server/servertables.h"
#include "ledger/oldpayments.h"
#include "support/booksfixture.h"
#include "support/server.h"

namespace {

/// A purchase whose VAT is settled when it is paid, as books had it before payments did anything.
struct OldPayments : BooksTest {
    OldPayments()
    {
        begin(EntryKind::Purchase, QDate(2014, 3, 1));
        entries["Sposob rozlicz. vat"] = 2;
        addPosition("Netto", 100);
        entries.post();
        setFirm("Metoda kasowa", true);
    }
    // Puts the rows back as old books had them, dated and without an amount to pay, and returns
    // the VAT rows as opening leaves them. As every call starts from the same state, a second one
    // shows whether the work is done again.
    std::string openBooks()
    {
        entries.close();
        storeUncounted(R"(UPDATE firm."KSIEGVAT" SET "Data Vat"='2014-03-01')");
        storeUncounted(R"(UPDATE firm."KSIEGA" SET "Do zaplaty"=NULL)");
        entries.EnsureOpen();
        return vatRows();
    }
    static void converted()
    {
        programIni().update([](IniFile &settings) { noteOldPayments(settings, 1); });
    }

    const std::string old = "0 100 23 2014-03-01";
    const std::string unpaid = "0 100 23 -";
};

} // namespace

TEST_F(OldPayments, SettleTheirEntriesOnceAfterTheConversion)
{
    EXPECT_EQ(openBooks(), old) << "books of this program";
    converted();
    // The purchase isn't paid, so its VAT loses its date. The amount to pay is reckoned anew as
    // -123, from 100 net and 23 VAT.
    EXPECT_EQ(openBooks(), unpaid);
    EXPECT_EQ(stored(R"(SELECT "Okres Vat","Do zaplaty" FROM firm."KSIEGA")"), "!!! -123");
    EXPECT_EQ(openBooks(), old);
    converted();
    EXPECT_EQ(openBooks(), old) << "an earlier version did it";
}

/// A server refuses it later, with all that was written before: here an amount that it can't reckon.
TEST_F(OldPayments, SettleTheirEntriesBesideOneThatRefuses)
{
    if (!areTestsOnServer())
        GTEST_SKIP();
    begin(EntryKind::Purchase, QDate(2014, 3, 2));
    entries["Sposob rozlicz. vat"] = 2;
    addPosition("Netto", 50);
    entries.post();
    openBooks();
    converted();
    entries.close();
    // The amounts must be NULL before the check is added, as PostgreSQL tests the rows that are
    // there already.
    storeUncounted(R"(UPDATE firm."KSIEGA" SET "Do zaplaty"=NULL)");
    ServerConnection(ServerAddress::of(database().root()), serverLogon())
        .execute(
            QString(R"(ALTER TABLE %1."KSIEGA" ADD CHECK("@I"<>1 OR "Do zaplaty" IS NULL OR 2147483647+"@I"::int>0))")
                .arg(serverSchemaOf(database().firmFolder())));
    entries.EnsureOpen();
    EXPECT_EQ(stored(R"(SELECT "Do zaplaty" FROM firm."KSIEGA" ORDER BY "@I")"), "-\n-61.5");
    EXPECT_EQ(user.take(), "");
}

TEST_F(BooksTest, OldAcquisitionsAreDeclaredOnReceiptWhereTheirMonthIsOpen)
{
    Clock::set(QDate(2014, 2, 20).startOfDay()); // both months are yet to be declared
    // Sets the clock back however the test ends, or the tests after it would run on this day.
    const auto realDay = qScopeGuard([] { Clock::set({}); });
    for (const int month : {1, 2}) {
        begin(EntryKind::ServiceImport, QDate(2014, month, 10));
        entries["Sposob rozlicz. vat"] = 2;
        addPosition("Netto", 100);
        // The answer has to wait before post() asks.
        user.answer(Answer::No); // an internal invoice
        entries.post();
    }
    user.take();
    const auto openBooks = [this] {
        entries.close();
        // Leaves only the VAT rows without a date, those that wait for payment.
        storeUncounted(R"(DELETE FROM firm."KSIEGVAT" WHERE "Data Vat" IS NOT NULL OR "Cel"=0)");
        entries.EnsureOpen();
        return vatRows();
    };
    const std::string waiting = "0 100 23 -\n0 100 23 -";
    EXPECT_EQ(openBooks(), waiting);
    // Months count from 0 here, so this closes January. Only February's entry may get new rows.
    storeUncounted(R"(INSERT INTO firm."VAT7"("@I","Rok","Miesiac","@Data","Closed") VALUES(1,2014,0,'2014-01-01',1))");
    programIni().update([](IniFile &settings) { forgetOldPayments(settings, 1); });
    EXPECT_EQ(openBooks(), waiting + "\n0 100 23 2014-02-10\n0 -100 -23 -")
        << "February owes it, and takes it back when it is paid";
    EXPECT_EQ(openBooks(), waiting) << "once";
}

TEST_F(BooksTest, OldSalesAbroadAreDeclaredWhenTheyWereMadeOnTheCashMethodToo)
{
    Clock::set(QDate(2014, 2, 20).startOfDay());
    const auto realDay = qScopeGuard([] { Clock::set({}); });
    setFirm("MetodaKasowaNew", int(Books::Cash));
    for (const int month : {1, 2})
        add(EntryKind::ServiceExport, QDate(2014, month, 10), 100);
    entries.close();
    storeUncounted(R"(UPDATE firm."KSIEGA" SET "Sposob rozlicz. vat"=13)");
    storeUncounted(R"(UPDATE firm."KSIEGVAT" SET "Data Vat"=NULL)");
    storeUncounted(R"(INSERT INTO firm."VAT7"("@I","Rok","Miesiac","@Data","Closed") VALUES(1,2014,0,'2014-01-01',1))");
    programIni().update([](IniFile &settings) { forgetOldPayments(settings, 1); });
    entries.EnsureOpen();
    // January is closed and its sale stays without a date; February's gets the day of the entry.
    EXPECT_EQ(stored(R"(SELECT "Data Vat" FROM firm."KSIEGVAT" ORDER BY "@IKsiega")"), "-\n2014-02-10");
}

/// On the cash method; its buyers pay no VAT.
TEST_F(BooksTest, TheDaysToDeclareAnUnpaidSaleRunFromItAndNotFromItsInvoice)
{
    Clock::set(QDate(2014, 3, 20).startOfDay());
    const auto realDay = qScopeGuard([] { Clock::set({}); });
    const auto sell = [this](QDate sold) {
        begin(EntryKind::Sale, QDate(2014, 3, 10));
        entries["Data sprzedazy"] = sold;
        entries["Sposob rozlicz. vat"] = 14;
        addPosition("Netto", 100);
        entries.post();
    };
    sell({2014, 2, 20});
    sell({2014, 3, 15}); // invoiced before
    // Both are 180 days on, from whichever day comes first: from the sale on 20 February to 19
    // August, and from the invoice of 10 March, as the second sale came after it, to 6 September.
    const std::string right = "2014-08-19\n2014-09-06";
    const auto days = [] { return stored(R"(SELECT "Data Vat" FROM firm."KSIEGVAT" ORDER BY "@IKsiega")"); };
    EXPECT_EQ(days(), right);
    entries.close();
    // Gives both the same day, which is right for the second alone. Opening must correct the first
    // and leave the other.
    storeUncounted(R"(UPDATE firm."KSIEGVAT" SET "Data Vat"='2014-09-06')"); // as an earlier version reckoned
    programIni().update([](IniFile &settings) { forgetOldPayments(settings, 1); });
    entries.EnsureOpen();
    EXPECT_EQ(days(), right);
}

TEST_F(OldPayments, LeaveWhatDoesntAddUp)
{
    converted();
    // The instalment of 100 no longer matches the entry's 123, so opening leaves the VAT with its
    // old date.
    storeUncounted(R"(UPDATE firm."PLATNOSC" SET "ToPay"=100)");
    EXPECT_EQ(openBooks(), old);
}
