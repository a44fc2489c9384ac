#include "settlements/operations.h"

#include "data/vatmodes.h"
#include "settlements/dtmpisma.h"
#include "settlements/items.h"
#include "settlements/letters.h"
#include "support/booksfixture.h"
#include "support/slow_user.h"

namespace {

struct OperationsTest : BooksTest {
    OperationsTest() { dataModule<TdtmPlatnosc>().tblForma.EnsureOpen(); } // as the program does at its start

    int sale(Currency net, QDate date = {2014, 3, 3}) { return add(EntryKind::Sale, date, net); }
    int purchase(Currency net, QDate date = {2014, 3, 3}) { return add(EntryKind::Purchase, date, net); }

    /// Money that came to the cash desk without a document.
    int received(Currency amount, QDate day = {2014, 3, 10}, const char *text = "")
    {
        const int key = insertRow("PLATNOSC",
                                  {{"@IKontrah", 7},
                                   {"@IKP", 900},
                                   {"Rodzaj", 0},
                                   {"@IWalutaToPay", 1},
                                   {"Paid", QVariant::fromValue(amount)},
                                   {"PaidWaluta", QVariant::fromValue(amount)},
                                   {"Kurs", 1},
                                   {"Data", day},
                                   {"Nr_faktury", text},
                                   {"@IForma", 1},
                                   {"KP", "KP/5"}});
        return key;
    }
    static int instalment(int entry)
    {
        return database()
            .value(R"(SELECT min("@I") FROM firm."PLATNOSC" WHERE "@IDoc"=?1 AND coalesce("Paid",0)=0)", {entry})
            .toInt();
    }
    static QList<int> keys(const QString &condition)
    {
        QList<int> keys;
        for (const QVariantList &row : database().select(R"(SELECT "@I" FROM firm."PLATNOSC" WHERE )" + condition))
            keys << row[0].toInt();
        return keys;
    }
    /// "1230 0 -, …": asked, paid and whether it was set off, for each row of an entry
    static std::string rowsOf(int entry)
    {
        return stored(
            QString(R"(SELECT "ToPay",coalesce("Paid",0),CASE WHEN "@IKomp">0 THEN 'X' END FROM firm."PLATNOSC"
                                 WHERE "@IDoc"=%1 ORDER BY "@I")")
                .arg(entry));
    }
    static std::string leftToPay(int entry)
    {
        return stored(QString(R"(SELECT "Do zaplaty","KasaBank" FROM firm."KSIEGA" WHERE "@I"=%1)").arg(entry));
    }
};

TEST_F(OperationsTest, APaymentWithoutADocumentPaysInstalmentsAndComesOffAgain)
{
    const int first = sale(1000), second = sale(200, {2014, 3, 5}); // 1230 and 246
    const int payment = received(1300);
    associateItems({instalment(second), payment, instalment(first)}, {2014, 3, 15});
    EXPECT_EQ(rowsOf(first), "1230 1230 -");
    EXPECT_EQ(rowsOf(second), "176 0 -\n70 70 -");
    EXPECT_EQ(leftToPay(first), "- X");
    EXPECT_EQ(leftToPay(second), "176 x");
    EXPECT_EQ(stored(R"(SELECT count(*) FROM firm."PLATNOSC" WHERE coalesce("@IDoc",0)=0)"), "0");

    storeUncounted(R"(INSERT INTO firm."KP"("@I","Notatki") VALUES(900,?1))",
                   {"Operacja: za obie faktury\r\nKonto: 1"});
    database().exec(R"(UPDATE firm."PLATNOSC" SET "@Nr_faktury"="Nr_faktury")"); // earlier versions kept no purpose
    dissociateItems({payment});
    EXPECT_EQ(rowsOf(first), "1230 0 -");
    EXPECT_EQ(leftToPay(first), "1230 -");
    EXPECT_EQ(stored(R"(SELECT "@I","Paid","@IKP","Nr_faktury","DataW" FROM firm."PLATNOSC"
                        WHERE coalesce("@IDoc",0)=0)"),
              std::to_string(payment) + " 1230 900 za obie faktury -"); // it stays in its cash report
}

/// Whoever restores an older archive hears of them.
TEST_F(OperationsTest, DocumentsThatAreSettledAnewWereChanged)
{
    const int sold = sale(500), bought = purchase(300), other = sale(100);
    associateItems({instalment(sold), instalment(bought)}, {2014, 3, 15});
    divideItem(instalment(sold), 50, {2014, 6, 1});
    EXPECT_EQ(stored(R"(SELECT "@I" FROM firm."KSIEGA" WHERE "@F6DataCzas" IS NOT NULL ORDER BY 1)"),
              std::to_string(sold) + '\n' + std::to_string(bought))
        << "and not " << other;
}

/// Who types December's bank before November's would pay the wrong months.
TEST_F(OperationsTest, SeveralPaymentsPayTheOldestTermsInTheOrderOfTheirDays)
{
    QList<int> chosen;
    const auto bill = [&](Currency net, QDate day) {
        const int entry = sale(net, day);
        chosen << instalment(entry);
        return entry;
    };
    const int february = bill(1000, {2014, 2, 5}), january = bill(1000, {2014, 1, 5}), march = bill(100, {2014, 3, 6});
    chosen << received(100, {2014, 3, 13}) << received(1230, {2014, 2, 11}) << received(1200, {2014, 1, 10});
    associateItems(chosen, {2014, 3, 15});
    const auto paidOn = [](int entry) {
        return stored(
            QString(R"(SELECT "Data","Paid" FROM firm."PLATNOSC" WHERE "@IDoc"=%1 ORDER BY "Data")").arg(entry));
    };
    EXPECT_EQ(paidOn(january), "2014-01-10 1200\n2014-03-13 30");
    EXPECT_EQ(paidOn(february), "2014-02-11 1230");
    EXPECT_EQ(paidOn(march), "- -\n2014-03-13 70");
}

TEST_F(OperationsTest, MoneyIsMeantForTheInvoiceOfItsAmount)
{
    const int oldest = sale(1000, {2014, 1, 5}), meant = sale(100, {2014, 2, 5}), latest = sale(200, {2014, 3, 6});
    const int first = received(123), second = received(300, {2014, 3, 11}); // nobody's: it pays the oldest
    associateItems({instalment(oldest), instalment(meant), instalment(latest), first, second}, {2014, 3, 15});
    EXPECT_EQ(leftToPay(oldest) + ", " + leftToPay(meant) + ", " + leftToPay(latest), "930 x, - X, 246 -");
}

TEST_F(OperationsTest, WhatIsAssociatedAndTakenApartIsAsBefore)
{
    const int first = sale(100), second = sale(200, {2014, 3, 5}); // 123 and 246
    const int payment = received(300);
    database().exec(R"(UPDATE firm."PLATNOSC" SET "Nr_faktury"='zaliczka na okna' WHERE "@I"=?1)", {payment});
    const auto all = [] {
        return stored(R"(SELECT "@IDoc","Rodzaj","ToPay","Termin","Paid","Data","KP","@IKP","Nr_faktury","@IForma"
                         FROM firm."PLATNOSC" ORDER BY "@IDoc","Termin")");
    };
    const std::string before = all();
    associateItems({instalment(first), instalment(second), payment}, {2014, 3, 15});
    dissociateItems(keys(R"("Paid">0)"));
    EXPECT_EQ(all(), before);

    associateItems({instalment(first), payment}, {2014, 3, 15}); // a part of it stays without a document
    dissociateItems(keys(R"("Paid">0)"));
    EXPECT_EQ(all(), before);
}

/// Whichever of both is older: the payment comes first, and what it leaves is set off.
TEST_F(OperationsTest, AnInvoiceIsPaidLessACreditNote)
{
    for (const QDate credited : {QDate(2014, 3, 1), QDate(2014, 3, 5)}) {
        const int invoice = sale(1000), credit = sale(-100, credited); // 1230 and -123
        associateItems({instalment(invoice), instalment(credit), received(1107)}, {2014, 3, 15});
        EXPECT_EQ(leftToPay(invoice), "123 x") << credited.day();
        associateItems({instalment(invoice), instalment(credit)}, {2014, 3, 15});
        EXPECT_EQ(leftToPay(invoice) + ", " + leftToPay(credit), "- X, - X") << credited.day();
    }
}

/// The bank tells of money that was typed in the invoice before: it is paid once.
TEST_F(OperationsTest, APaymentIsTheOneThatWasTypedInItsDocument)
{
    const int entry = sale(100), open = sale(200, {2014, 3, 5});
    entries.Locate("@I", {entry});
    QzTable &typed = dataModule<TdtmPlatnosc>().tblPlatnosc;
    typed.edit();
    typed["PaidWaluta"] = 123;
    typed["Data"] = QDate(2014, 3, 8);
    typed.post();
    entries.post();
    const std::string before = rowsOf(entry);
    const int paid = database().value(R"(SELECT "@I" FROM firm."PLATNOSC" WHERE "@IDoc"=?1)", {entry}).toInt();
    const int payment = received(150);
    EXPECT_THROW(associateItems({payment, paid, instalment(open)}, {2014, 3, 15}), Error) << "which of them is it?";
    associateItems({payment, paid}, {2014, 3, 15});
    EXPECT_EQ(stored(R"(SELECT "Paid","Data","@IKP" FROM firm."PLATNOSC" WHERE "Paid">0 ORDER BY "Paid")"),
              "27 2014-03-10 900\n123 2014-03-10 900");
    EXPECT_EQ(leftToPay(entry), "- X");

    dissociateItems({payment}); // it was another one after all
    EXPECT_EQ(rowsOf(entry), before);
    EXPECT_EQ(stored(R"(SELECT sum("Paid") FROM firm."PLATNOSC" WHERE "@IKP"=900)"), "150");
    associateItems({payment, database().value(R"(SELECT "@I" FROM firm."PLATNOSC" WHERE "@IDoc"=?1)", {entry}).toInt()},
                   {2014, 3, 15});

    auto &payments = dataModule<TdtmPlatnosc>(); // the item goes
    payments.ChangePayments(payments.documentOf(payment), [payment](const Payments &rows) -> Settlement {
        return {takeBackPayment(rows, payment), {}};
    });
    EXPECT_EQ(rowsOf(entry), before);
    EXPECT_EQ(stored(R"(SELECT "Data" FROM firm."PLATNOSC" WHERE "Paid"=123)"), "2014-03-08");
}

/// Typed in the grid of its invoice, it is worth as much as one that came through the bank.
TEST_F(OperationsTest, AnOverpaymentPaysAnotherDocument)
{
    const int first = sale(100), second = sale(200, {2014, 3, 5}); // 123 and 246
    entries.Locate("@I", {first});
    QzTable &typed = dataModule<TdtmPlatnosc>().tblPlatnosc;
    typed.edit();
    typed["PaidWaluta"] = 150;
    typed["Data"] = QDate(2014, 3, 10);
    typed.post();
    entries.post();
    const auto balance = [] {
        Currency sum;
        for (const SettlementItem &item : settlementsOf({7}))
            sum += item.balance({2014, 3, 31}).pln;
        return sum;
    };
    EXPECT_EQ(balance(), 219);
    associateItems(
        {database().value(R"(SELECT "@I" FROM firm."PLATNOSC" WHERE "@IDoc"=?1)", {first}).toInt(), instalment(second)},
        {2014, 3, 15});
    EXPECT_EQ(rowsOf(second), "27 27 X\n219 0 -");
    EXPECT_EQ(leftToPay(first), "- x");
    EXPECT_EQ(balance(), 219);
}

/// On the cash method: a purchase is deducted with its invoice at the earliest.
TEST_F(OperationsTest, WhatCameTooMuchSettlesVatOfALaterDocumentOnTheDayOfItsPayment)
{
    setFirm("MetodaKasowaNew", int(Books::Cash));
    for (const auto &[kind, day] : {std::pair{EntryKind::Sale, "2014-03-10"}, {EntryKind::Purchase, "2014-04-07"}}) {
        const int first = add(kind, {2014, 3, 3}, 100), payment = received(1353);
        database().exec(R"(UPDATE firm."PLATNOSC" SET "Rodzaj"=?2 WHERE "@I"=?1)",
                        {payment, int(kind == EntryKind::Purchase)});
        associateItems({payment, instalment(first)}, {2014, 3, 15});
        const int second = add(kind, {2014, 4, 7}, 1000);
        associateItems({keys(R"("@IDoc" IS NULL)").front(), instalment(second)}, {2014, 5, 12});
        EXPECT_EQ(stored(R"(SELECT "Vat","Data Vat" FROM firm."KSIEGVAT" WHERE "@IKsiega"=)" + QString::number(second)),
                  std::string("230 ") + day);
    }
}

/// Though its second document is found only when the VAT of that day is declared.
TEST_F(OperationsTest, MoneyForTwoDocumentsSettlesTheVatOfBothOnItsDay)
{
    setFirm("MetodaKasowaNew", int(Books::Cash));
    const int first = sale(100), second = sale(200, {2014, 3, 5}), payment = received(369);
    associateItems({payment, instalment(first)}, {2014, 3, 15});
    database().exec(
        R"(INSERT INTO firm."VAT7"("@I","Rok","Miesiac","@Data","Closed") VALUES(1,2014,2,'2014-03-01',1))");
    user.answer(Answer::Yes); // the declaration is closed
    associateItems({keys(R"(coalesce("@IDoc",0)=0)").front(), instalment(second)}, {2014, 5, 12});
    EXPECT_EQ(stored(R"(SELECT "Vat","Data Vat" FROM firm."KSIEGVAT" ORDER BY "@IKsiega")"),
              "23 2014-03-10\n46 2014-03-10");
}

/// On the cash method: money for two documents went to a wrong one by mistake, which is put right when VAT is declared.
TEST_F(OperationsTest, MoneyThatPaidADocumentPaysItAgainSinceTheSameDay)
{
    setFirm("MetodaKasowaNew", int(Books::Cash));
    const int first = sale(100, {2014, 3, 3}), second = sale(200, {2014, 3, 5}), wrong = sale(300, {2014, 3, 6});
    const auto declared = [](int entry) {
        return stored(R"(SELECT "Data Vat" FROM firm."KSIEGVAT" WHERE "@IKsiega"=)" + QString::number(entry));
    };
    associateItems({received(369), instalment(first), instalment(second)}, {2014, 3, 15});
    ASSERT_EQ(declared(second), "2014-03-10");
    database().exec(
        R"(INSERT INTO firm."VAT7"("@I","Rok","Miesiac","@Data","Closed") VALUES(1,2014,2,'2014-03-01',1))");
    WorkDates dates = session().dates();
    dates.date = QDate(2014, 5, 12);
    session().setDates(dates);

    const auto part = [] { return keys(R"("Paid"=246)").front(); };
    for (const int entry : {wrong, second}) {
        for (int i = 0; i < 2; ++i)
            user.answer(Answer::Yes); // it concerns the closed declaration
        dissociateItems({part()});
        associateItems({part(), instalment(entry)}, {2014, 5, 12});
    }
    EXPECT_EQ(declared(second), "2014-03-10");
    EXPECT_EQ(declared(wrong), "-");
    user.take();
}

TEST_F(OperationsTest, APaymentOfOldBooksPaysAsAnyOther)
{
    const int entry = sale(1000), payment = received(1300);
    database().exec(
        R"(UPDATE firm."PLATNOSC" SET "@IWalutaToPay"=NULL,"PaidWaluta"=NULL,"Kurs"=NULL WHERE "@IDoc" IS NULL)");
    const LetterTerms terms{LetterKind::Balance, {2014, 3, 15}};
    const std::vector<Letter> letters = composeLetters(settlementsOf({7}), terms, {});
    ASSERT_EQ(letters.size(), 1u) << "one balance in one currency";
    EXPECT_EQ(letters[0].amount, -70);
    associateItems({payment, instalment(entry)}, {2014, 3, 15});
    EXPECT_EQ(rowsOf(entry), "1230 1230 -");
    EXPECT_EQ(stored(R"(SELECT "Paid","PaidWaluta" FROM firm."PLATNOSC" WHERE coalesce("@IDoc",0)=0)"), "70 70");
    dissociateItems({payment});
    EXPECT_EQ(leftToPay(entry), "1230 -");
}

/// In cash its VAT is a cost of the month in which he got it, whose document may have been made without it.
TEST_F(OperationsTest, AFarmersInvoiceThatWasPaidInAdvanceNamesTheDocumentOfThatMonth)
{
    database().exec(R"(UPDATE firm."KONTRAH" SET "Kiedy vat"=?1)", {farmerInvoiceMode});
    database().exec(R"(INSERT INTO firm."DOWWEW"("@I","Rodzaj","Nr dowodu","DataOd","DataDo")
                       VALUES(4,5,'3/2014','2014-03-01','2014-03-31'))");
    for (const int month : {3, 4}) {
        const int entry = purchase(100, {2014, 4, 5}), payment = received(123, {2014, month, 10});
        database().exec(R"(UPDATE firm."PLATNOSC" SET "Rodzaj"=1 WHERE "@I"=?1)", {payment});
        user.take();
        associateItems({instalment(entry), payment}, {2014, 4, 15});
        EXPECT_EQ(user.take().startsWith("W Za okres od 01-03-2014 do 31-03-2014 został już wystawiony dowód "
                                         "wewnętrzny nr 3/2014"),
                  month == 3);
    }
}

TEST_F(OperationsTest, WhatAPaymentHasTooMuchStaysWithoutADocument)
{
    const int entry = sale(100);
    associateItems({received(500), instalment(entry)}, {2014, 3, 15});
    EXPECT_EQ(rowsOf(entry), "123 123 -");
    EXPECT_EQ(stored(R"(SELECT "Paid","@IKP","@IKontrah" FROM firm."PLATNOSC" WHERE coalesce("@IDoc",0)=0)"),
              "377 900 7");
}

TEST_F(OperationsTest, BothSidesAreSetOffAndOpenedAgain)
{
    const int sold = sale(1000), bought = purchase(500), boughtLater = purchase(100, {2014, 3, 6}); // 1230, 615, 123
    associateItems({instalment(sold), instalment(bought), instalment(boughtLater)}, {2014, 3, 15});
    EXPECT_EQ(rowsOf(sold), "615 615 X\n123 123 X\n492 0 -");
    EXPECT_EQ(rowsOf(bought), "615 615 X");
    EXPECT_EQ(rowsOf(boughtLater), "123 123 X");
    EXPECT_EQ(leftToPay(sold), "492 x");
    EXPECT_EQ(leftToPay(bought), "- X");
    EXPECT_EQ(stored(R"(SELECT DISTINCT "f"."Forma","p"."Kompensata","p"."Data" FROM firm."PLATNOSC" AS "p"
                        JOIN bin."FORMA" AS "f" ON "f"."@I"="p"."@IForma" WHERE "p"."@IKomp">0)"),
              "Kompensata 1 2014-03-15");

    dissociateItems({database().value(R"(SELECT "@I" FROM firm."PLATNOSC" WHERE "@IDoc"=?1)", {bought}).toInt()});
    EXPECT_EQ(rowsOf(bought), "615 0 -");
    EXPECT_EQ(leftToPay(bought), "-615 -");
    EXPECT_EQ(leftToPay(sold), "1107 x");

    associateItems({instalment(sold), instalment(bought)}, {2014, 3, 15});
    dissociateItems(keys(R"("@IDoc">0)")); // both sides of each, and what is open
    EXPECT_EQ(rowsOf(sold), "1230 0 -");
    EXPECT_EQ(leftToPay(sold) + ", " + leftToPay(bought) + ", " + leftToPay(boughtLater), "1230 -, -615 -, -123 -");
}

TEST_F(OperationsTest, InstalmentsOfOneEntryAreSetOffAndOpenedTogether)
{
    QzTable &payments = dataModule<TdtmPlatnosc>().tblPlatnosc;
    const auto setOff = [&] {
        const int sold = sale(100);
        payments.edit();
        payments["ToPay"] = -27; // is given back, and the rest asks for more
        payments.post();
        entries.post();
        associateItems(keys(QString(R"("@IDoc"=%1)").arg(sold)), {2014, 3, 15});
        EXPECT_EQ(rowsOf(sold), "27 27 X\n27 27 X\n123 0 -");
        return sold;
    };
    for (const int side : {0, 1}) {
        const int sold = setOff();
        dissociateItems(keys(QString(R"("@IKomp">0 AND "Rodzaj"=%1)").arg(side)));
        EXPECT_EQ(rowsOf(sold) + ", " + leftToPay(sold), "123 0 -, 123 -");
    }
    ASSERT_TRUE(entries.Locate("@I", {setOff()}));
    entries.remove(); // with both
    EXPECT_EQ(keys(R"("@IKomp">0)").size(), 0);
}

TEST_F(OperationsTest, AnEntryThatWasSetOffIsDeletedAfterTakingItApart)
{
    const int sold = sale(1000), bought = purchase(500);
    associateItems({instalment(sold), instalment(bought)}, {2014, 3, 15});
    ASSERT_TRUE(entries.Locate("@I", {bought}));
    EXPECT_THROW(entries.remove(), Error);
    EXPECT_EQ(rowsOf(sold), "615 615 X\n615 0 -");
    dissociateItems({database().value(R"(SELECT "@I" FROM firm."PLATNOSC" WHERE "@IDoc"=?1)", {bought}).toInt()});
    entries.remove();
    EXPECT_EQ(rowsOf(sold), "1230 0 -");
    EXPECT_EQ(leftToPay(sold), "1230 -");
}

TEST_F(OperationsTest, WhatAColleaguePaidMeanwhileIsRefusedWhole)
{
    const int sold = sale(1000), bought = purchase(500);
    const int ours = instalment(sold), theirs = instalment(bought);
    database().exec(R"(UPDATE firm."PLATNOSC" SET "Paid"=615,"PaidWaluta"=615,"Data"='2014-03-14' WHERE "@I"=?1)",
                    {theirs});
    EXPECT_THROW(associateItems({ours, theirs}, {2014, 3, 15}), Error);
    EXPECT_EQ(rowsOf(sold), "1230 0 -");
    EXPECT_THROW(divideItem(theirs, 100, {2014, 5, 1}), Error);
}

TEST_F(OperationsTest, PaymentsOfADocumentThatSomebodyElseTypesStayAsTheyAre)
{
    const int sold = sale(1000), bought = purchase(500);
    const int row = instalment(sold), other = instalment(bought);
    divideItem(row, 230, {2014, 5, 1});
    const int part = database().value(R"(SELECT max("@I") FROM firm."PLATNOSC" WHERE "@IDoc"=?1)", {sold}).toInt();
    const int payment = received(1300), taken = received(100);
    associateItems({part, taken}, {2014, 3, 15});
    const std::string before = rowsOf(sold) + rowsOf(bought);
    QzTable colleague("KSIEGA");
    colleague.open();
    colleague.locateKnown("@I", {sold});
    colleague.edit();
    const std::function<void()> operations[]{[=] {
                                                 associateItems({row, payment}, {2014, 3, 15});
                                             },
                                             [=] {
                                                 associateItems({row, other}, {2014, 3, 15});
                                             },
                                             [=] {
                                                 divideItem(row, 100, {2014, 6, 1});
                                             },
                                             [=] { dissociateItems({taken}); }};
    for (const auto &operation : operations) {
        try {
            operation();
            ADD_FAILURE();
        } catch (const Error &refused) {
            EXPECT_EQ(refused.kind, ErrorKind::RecordLocked);
        }
        EXPECT_EQ(rowsOf(sold) + rowsOf(bought), before);
    }
}

TEST_F(OperationsTest, ClosedPaymentsStayAsTheyAre)
{
    const int entry = sale(1000);
    const int row = instalment(entry);
    WorkDates dates = session().dates();
    dates.paymentsClose = QDate(2014, 3, 3);
    session().setDates(dates);
    EXPECT_THROW(divideItem(row, 100, {2014, 5, 1}), Error);
    EXPECT_EQ(rowsOf(entry), "1230 0 -");
}

/// Their VAT is deducted in the month of payment.
TEST_F(OperationsTest, PaymentsThatChangeAClosedDeclarationAreAskedAbout)
{
    begin(EntryKind::Purchase, {2014, 2, 3});
    entries["Sposob rozlicz. vat"] = 2;
    addPosition("Netto", 1000);
    entries.post();
    const int entry = entries["@I"].asInteger(), sold = sale(1000), row = instalment(entry);
    database().exec(
        R"(INSERT INTO firm."VAT7"("@I","Rok","Miesiac","@Data","Closed") VALUES(1,2014,1,'2014-02-01',1))");
    user.answer(Answer::No);
    EXPECT_THROW(associateItems({row, instalment(sold)}, {2014, 2, 20}), AbortError);
    EXPECT_EQ(user.take(), "? Deklaracja VAT-7 obejmująca datę 20-02-2014 jest już zamknięta. Kontynuować?");
    EXPECT_EQ(rowsOf(entry), "1230 0 -");
    associateItems({row, instalment(sold)}, {2014, 3, 15});
    EXPECT_EQ(rowsOf(entry), "1230 1230 X");
}

/// Mostly an invoice is paid after its month was declared.
TEST_F(OperationsTest, PaymentsThatChangeNoDeclarationAreNotAskedAbout)
{
    const int sold = sale(1000), bought = purchase(500);
    database().exec(
        R"(INSERT INTO firm."VAT7"("@I","Rok","Miesiac","@Data","Closed") VALUES(1,2014,2,'2014-03-01',1))");
    associateItems({instalment(sold), instalment(bought)}, {2014, 4, 15});
    EXPECT_EQ(user.take(), "");

    for (const char *row : {R"(INSERT INTO bin."OWNERS"("@I","Imię","Nazwisko") VALUES(1,'Jan','Żak'))",
                            R"(INSERT INTO bin."PRZYCH"("@I","@IOwner","@IFirma") VALUES(1,1,1))",
                            R"(INSERT INTO bin."UDZIAL"("@I","@IPrzych","Od") VALUES(1,1,'2014-01-01'))"})
        storeUncounted(row);
    database().exec(R"(DELETE FROM firm."VAT7")");
    const int paidLater = sale(1000);
    database().exec(R"(UPDATE firm."KSIEGA" SET "Sposob rozlicz. vat"=13 WHERE "@I"=?1)", {paidLater});
    dataModule<TdtmKsiega>().RebuildVatRows(paidLater);
    storeUncounted(
        R"(INSERT INTO bin."PIT5"("@I","@IOwner","@Data","@PIT5L","@Pit5K","Closed") VALUES(1,1,'2014-03-01',0,0,1))");
    ASSERT_EQ(closedIncomeDeclarations({2014, 3, 3}).size(), 1);
    const int payment = received(1230);
    database().exec(R"(UPDATE firm."PLATNOSC" SET "Data"='2014-04-10' WHERE "@I"=?1)", {payment});
    user.take();
    associateItems({instalment(paidLater), payment}, {2014, 4, 15});
    dissociateItems({payment});
    EXPECT_EQ(user.take(), "") << "income doesn't wait for payments";
}

/// Costs that were taken back return when their purchase is paid.
TEST_F(OperationsTest, PaymentsOfAPurchaseWithCorrectedCostsRemindOfTheNextCorrection)
{
    const int bought = purchase(500), sold = sale(500);
    storeUncounted(R"(INSERT INTO firm."DOWWEW"("@I","Rodzaj","Nr dowodu","Data") VALUES(1,6,'1/2014','2014-05-31'))");
    storeUncounted(R"(INSERT INTO firm."DWPOZ"("@I","@IDW","@IKsiegaPitDebt","Kwota") VALUES(1,1,?1,-500))", {bought});
    associateItems({instalment(bought), instalment(sold)}, {2014, 6, 10});
    EXPECT_TRUE(user.take().startsWith("W Płatność z dnia 10-06-2014 dotyczy faktury"));
    dissociateItems({database().value(R"(SELECT "@I" FROM firm."PLATNOSC" WHERE "@IDoc"=?1)", {bought}).toInt()});
    EXPECT_EQ(user.take(), "");
    EXPECT_EQ(rowsOf(bought), "615 0 -");

    const int other = purchase(300, {2014, 2, 3}), payment = received(369);
    database().exec(R"(UPDATE firm."PLATNOSC" SET "Rodzaj"=1 WHERE "@I"=?1)", {payment});
    associateItems({instalment(bought), instalment(other), payment}, {2014, 6, 10});
    EXPECT_EQ(rowsOf(other), "369 369 -");
    EXPECT_EQ(user.take(), "") << "it was chosen, but isn't paid";
}

/// It isn't owed back.
TEST_F(OperationsTest, AnInterestNoteThatIsPaidTakesItsMoneyOutOfTheSettlements)
{
    sale(1000);
    received(19.28_zl);
    storeUncounted(R"(INSERT INTO firm."PISMA"("@I","Rodzaj","@IKontrah","Numer","Data","Odsetki","@IWaluta")
                      VALUES(1,2,7,'1/14/No','2014-03-01',19.28,1))");
    QzTable &letters = dataModule<TdtmPisma>().tblPisma;
    letters.EnsureOpen();
    letters.BeforePostConfirmation = false;
    const auto type = [&](const QVariant &paid) {
        letters.edit();
        letters["Zaplacono"].setValue(paid);
        letters.post();
        return settlementsOf({7}).size();
    };
    user.answer(Answer::Yes);
    EXPECT_EQ(type(QVariant::fromValue(19.28_zl)), 1u);
    EXPECT_TRUE(user.take().contains("jest wpłata 19,28 z dnia 10-03-2014"));
    EXPECT_EQ(type({}), 2u) << "it wasn't that note";
}

TEST_F(OperationsTest, MoneyThatAColleagueTookWhileAQuestionWasOpenIsHis)
{
    const int taken = sale(1000), payment = received(1230);
    begin(EntryKind::Sale, {2014, 3, 3});
    entries["Sposob rozlicz. vat"] = 13; // as it is paid
    addPosition("Netto", 1000);
    entries.post();
    const int entry = entries["@I"].asInteger();
    database().exec(
        R"(INSERT INTO firm."VAT7"("@I","Rok","Miesiac","@Data","Closed") VALUES(1,2014,2,'2014-03-01',1))");
    const SlowUser asked([&] { associateItems({instalment(taken), payment}, {2014, 3, 15}); });
    EXPECT_THROW(associateItems({instalment(entry), payment}, {2014, 3, 15}), Error);
    EXPECT_EQ(rowsOf(taken), "1230 1230 -");
    EXPECT_EQ(rowsOf(entry), "1230 0 -");
}

TEST_F(OperationsTest, InstalmentsAreDividedAndMerged)
{
    const int entry = sale(1000);
    const int row = instalment(entry);
    divideItem(row, 230, {2014, 5, 1});
    EXPECT_EQ(rowsOf(entry), "1000 0 -\n230 0 -");
    const int part = database().value(R"(SELECT max("@I") FROM firm."PLATNOSC")").toInt();
    mergeItems({row, part}, part);
    EXPECT_EQ(stored(R"(SELECT "ToPay","Termin" FROM firm."PLATNOSC")"), "1230 2014-05-01");
    EXPECT_THROW(mergeItems({part, instalment(sale(5))}, part), Error); // of another document
}

} // namespace
