// What was declared stays: entries of months that are closed, and what stored purchases ask for.

#include "base/clock.h"
#include "core/settings.h"
#include "entries/closeddeclarations.h"
#include "ledger/oldpayments.h"
#include "support/agreeing_user.h"
#include "support/booksfixture.h"

namespace {

struct Declared : BooksTest {
    ~Declared() override { Clock::set({}); }

    /// A service from abroad as books had it when its whole VAT waited for the payment.
    void addOldImport(QDate received)
    {
        begin(EntryKind::ServiceImport, received);
        entries["Sposob rozlicz. vat"] = 2;
        addPosition("Netto", 100);
        user.answer(Answer::No); // an internal invoice
        entries.post();
        user.take();
        entries.close();
        storeUncounted(R"(DELETE FROM firm."KSIEGVAT" WHERE "Data Vat" IS NOT NULL OR "Cel"=0)");
        ASSERT_EQ(vatRows(), "0 100 23 -");
    }
    /// For a user who agrees to issue them.
    void defineInternalInvoices()
    {
        ledger.tblFWewType.EnsureOpen();
        ledger.tblFWewType.append();
        ledger.tblFWewType.post();
    }
    static void closeMonth(int month, bool closed = true)
    {
        const QDate first(2014, month, 1);
        database().exec(R"(DELETE FROM firm."VAT7" WHERE "@Data"=?1)", {first});
        storeUncounted(R"(INSERT INTO firm."VAT7"("@I","@Data","Rok","Miesiac","Closed") VALUES(?1,?2,2014,?3,?4))",
                       {month, first, month - 1, closed});
    }
    void pay(Currency amount, QDate day)
    {
        open();
        QzTable &payment = dataModule<TdtmPlatnosc>().tblPlatnosc;
        payment.last();
        payment.edit();
        payment["Paid"] = amount;
        payment["Data"] = day;
        payment.post();
        entries.post();
    }
    /// The VAT by day after an edit of something else.
    std::string renumbered(const char *number)
    {
        entries.edit();
        entries["Nr dowodu"] = number;
        entries.post();
        return stored(R"(SELECT "Vat",coalesce("Data Vat",'-') FROM firm."KSIEGVAT" ORDER BY 2,1)");
    }
};

} // namespace

TEST_F(Declared, AnOldAcquisitionOfAClosedMonthGoesOnWaitingForItsPayment)
{
    addOldImport({2014, 1, 10});
    defineInternalInvoices();
    const AgreeingUser agrees;
    closeMonth(1);
    open();
    EXPECT_EQ(renumbered("A"), "23 -");
    pay(40, {2014, 2, 5});
    EXPECT_EQ(vatRows(), "0 40 9.2 2014-02-05\n0 60 13.8 -");
    closeMonth(2);
    pay(60, {2014, 3, 6});
    const std::string paid = "9.2 2014-02-05\n13.8 2014-03-06";
    EXPECT_EQ(renumbered("B"), paid);
    entries.edit();
    for (const int mode : {0, 2}) // looked at, and typed back
        entries["Sposob rozlicz. vat"] = mode;
    entries.post();
    EXPECT_EQ(renumbered("C"), paid);

    closeMonth(2, false);
    closeMonth(1, false);
    EXPECT_EQ(renumbered("D"), paid) << "both were declared so, closed or not";

    Clock::set(QDate(2014, 2, 20).startOfDay()); // January is due on the 25th
    EXPECT_EQ(renumbered("E"),
              "9.2 2014-01-10\n13.8 2014-01-10\n-9.2 2014-02-05\n9.2 2014-02-05\n-13.8 2014-03-06\n13.8 2014-03-06");
    closeMonth(1);
    EXPECT_EQ(renumbered("F").substr(0, 14), "9.2 2014-01-10") << "so January declared it";
}

/// Invoiced in February, as books had it when January's VAT waited for the invoice.
TEST_F(Declared, AServiceFromAbroadStaysInTheMonthThatDeclaredIt)
{
    begin(EntryKind::ServiceImport, QDate(2014, 2, 5));
    entries["Data sprzedazy"] = QDate(2014, 1, 28);
    entries["Sposob rozlicz. vat"] = 2;
    addPosition("Netto", 100);
    user.answer(Answer::No); // an internal invoice
    entries.post();
    user.take();
    defineInternalInvoices();
    const AgreeingUser agrees;
    const std::string january = "-23 -\n23 -\n23 2014-01-28", february = "-23 -\n23 -\n23 2014-02-05";
    EXPECT_EQ(renumbered("A"), january);
    const auto openOldBooks = [this] {
        entries.close();
        storeUncounted(R"(UPDATE firm."KSIEGVAT" SET "Data Vat"='2014-02-05' WHERE "Data Vat" IS NOT NULL)");
        programIni().update([](IniFile &settings) { forgetOldPayments(settings, 1); });
        open();
    };
    openOldBooks();
    EXPECT_EQ(renumbered("B"), february);
    Clock::set(QDate(2014, 2, 20).startOfDay()); // January is due on the 25th
    closeMonth(1);
    EXPECT_EQ(renumbered("C"), february);
    pay(100, {2014, 3, 6});
    EXPECT_EQ(renumbered("D"), "23 2014-02-05\n-23 2014-03-06\n23 2014-03-06");
    closeMonth(1, false);
    openOldBooks();
    EXPECT_EQ(stored(R"(SELECT min("Data Vat") FROM firm."KSIEGVAT")"), "2014-01-28");
}

TEST_F(Declared, ClosedMonthsOfConvertedBooksStayAsTheyWereDeclared)
{
    for (const int month : {1, 2}) {
        begin(EntryKind::Purchase, QDate(2014, month, 3));
        entries["Sposob rozlicz. vat"] = 2;
        addPosition("Netto", 100);
        entries.post();
    }
    setFirm("Metoda kasowa", true);
    entries.close();
    storeUncounted(R"(UPDATE firm."KSIEGVAT" SET "Data Vat"=(SELECT "Data wpisu" FROM firm."KSIEGA" k
                                                            WHERE k."@I"="@IKsiega"))");
    storeUncounted(R"(UPDATE firm."KSIEGA" SET "Do zaplaty"=NULL,"Okres Vat"='x')");
    closeMonth(1);
    programIni().update([](IniFile &settings) { noteOldPayments(settings, 1); });
    entries.EnsureOpen();
    EXPECT_EQ(vatRows(), "0 100 23 2014-01-03\n0 100 23 -");
    EXPECT_EQ(stored(R"(SELECT "Do zaplaty","Okres Vat" FROM firm."KSIEGA" ORDER BY "@I")"), "-123 x\n-123 !!!");
}

TEST_F(Declared, AStoredPurchaseAsksForWhatItDidUntilItsPositionsChange)
{
    begin(EntryKind::Purchase, QDate(2014, 3, 5));
    positions.append();
    positions["Cel"] = int(Purpose::Bo);
    positions["Netto"] = 100;
    positions.post();
    entries.post();
    EXPECT_EQ(instalments(), "1 123 2014-03-19");
    entries.close();
    storeUncounted(R"(UPDATE firm."KSIEGA" SET "@RB"=100,"@RBWal"=100,"Do zaplaty"=-100)"); // as it was once
    storeUncounted(R"(UPDATE firm."PLATNOSC" SET "ToPay"=100,"ToPayWaluta"=100)");
    open();
    const auto left = [] { return stored(R"(SELECT "@RB","Do zaplaty" FROM firm."KSIEGA")") + ", " + instalments(); };
    entries.edit();
    entries["Data wystawienia"] = QDate(2014, 3, 6);
    entries.post();
    EXPECT_EQ(left(), "100 -100, 1 100 2014-03-20");
    entries.edit();
    entries["Rodzaj"] = int(EntryKind::ServiceImport);
    entries["Rodzaj"] = int(EntryKind::Purchase);
    entries.cancel();
    QzTable &payment = dataModule<TdtmPlatnosc>().tblPlatnosc;
    payment.edit();
    payment["Paid"] = 100;
    payment["Data"] = QDate(2014, 3, 7);
    payment.post();
    entries.post();
    EXPECT_EQ(left(), "100 -, 1 100 2014-03-20") << "all that is asked for is paid";

    positions.edit();
    positions["Netto"] = 200;
    positions.post();
    entries.post();
    EXPECT_EQ(left(), "246 -146, 1 100 2014-03-20\n1 146 2014-03-20");
}

/// By way of "bo", where the same position is the user's own.
TEST_F(Declared, VatThatIsDeductedAgainIsNoCost)
{
    begin(EntryKind::Purchase, QDate(2014, 3, 5));
    addPosition("Netto", 100);
    entries.post();
    for (const Purpose purpose : {Purpose::Bp, Purpose::Bo, Purpose::So}) {
        if (purpose == Purpose::So)
            user.answer(Answer::Yes);
        entries.edit();
        positions.first();
        positions.edit();
        positions["Cel"] = int(purpose);
        positions.post();
        entries.post();
    }
    EXPECT_TRUE(user.take().contains("VAT tej pozycji będzie odliczany"));
    EXPECT_EQ(stored(R"(SELECT "Netto","Vat" FROM firm."KSIEGPOZ")") + ", " + instalments(),
              "100 23, 1 123 2014-03-19");
}

TEST_F(Declared, VatThatIsACostAlreadyIsNotAddedToThemAgain)
{
    begin(EntryKind::Purchase, QDate(2014, 3, 5));
    positions.append();
    positions["Cel"] = int(Purpose::Bo);
    positions["Netto"] = 100;
    positions.post();
    positions.append();
    positions["Vat%"] = int(VatRate::Np);
    positions["Brutto"] = 23;
    user.answer(Answer::Yes); // it is that VAT
    positions.post();
    const auto all = [] {
        return stored(R"(SELECT "Netto","Vat" FROM firm."KSIEGPOZ" ORDER BY "@I")") + ", " + instalments();
    };
    const std::string whole = "100 23\n23 -, 1 123 2014-03-19";
    EXPECT_EQ(all(), whole);
    for (const Purpose purpose : {Purpose::Bp, Purpose::Bo, Purpose::Bl}) {
        positions.first();
        positions.edit();
        positions["Cel"] = int(purpose);
        positions.post();
        EXPECT_EQ(all(), whole) << int(purpose);
    }
    entries.post();
}

TEST_F(Declared, ACorrectedDebtOutlivesAnEditThatLeavesItsVat)
{
    begin(EntryKind::Purchase, QDate(2014, 3, 5));
    for (const VatRate rate : {VatRate::Np, VatRate::R23}) {
        positions.append();
        positions["Vat%"] = int(rate);
        positions["Netto"] = 100;
        positions.post();
    }
    entries.post();
    positions.first();
    positions.edit();
    positions["Vat%"] = int(VatRate::R8); // its row comes after the other one
    positions.post();
    entries.post();
    database().exec(R"(INSERT INTO firm."KSIEGVAT"("@I","@IKsiega","Rodzaj","Vat","Data Vat","Debt")
                       VALUES(99,1,0,-31,'2014-08-31',1))");
    EXPECT_EQ(renumbered("A"), "8 2014-03-05\n23 2014-03-05\n-31 2014-08-31");

    const AgreeingUser agrees;
    for (const bool closed : {true, false}) {
        closeMonth(8, closed);
        positions.edit();
        positions["Netto"] = closed ? 200 : 300;
        positions.post();
        entries.post();
        EXPECT_EQ(vatRows().find("2014-08-31") != std::string::npos, closed) << "an open declaration corrects it anew";
    }
}

/// A change of the way behind them leaves closed declarations closed.
TEST_F(Declared, ADeclarationHoldsTheDaysThatItWasMadeFor)
{
    const auto closedDays = [] {
        QStringList days;
        for (const QDate day : {QDate(2014, 1, 10), QDate(2014, 2, 10), QDate(2014, 3, 10), QDate(2014, 4, 10)})
            if (const auto closed = closedVatDeclaration(day, false); closed && isVatClosed(day))
                days << closed->first + ' ' + QString::number(day.month());
        return days.join(", ").toStdString();
    };
    const auto declareQuarterly = [](bool quarterly) {
        storeUncounted(R"(DELETE FROM bin."VATTYPE")");
        storeUncounted(R"(INSERT INTO bin."VATTYPE"("@I","@IFirma","Od","EnableVat","Vat7K")
                          VALUES(1,1,'2000-01-01',1,?1))",
                       {int(quarterly)});
    };
    closeMonth(1);
    declareQuarterly(true);
    EXPECT_EQ(closedDays(), "VAT-7 1");
    closeMonth(1, false);
    closeMonth(3);
    storeUncounted(R"(UPDATE firm."VAT7" SET "@VAT7K"=1 WHERE "@I"=3)");
    declareQuarterly(false);
    EXPECT_EQ(closedDays(), "VAT-7K 2, VAT-7K 3") << "January has one of its own";
}
