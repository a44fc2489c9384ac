// What items do to documents, payments and balances, each told from its beginning to its end.

#include "cash/cashfixture.h"
#include "core/program.h"
#include "core/settings.h"
#include <QScopeGuard>

using enum EntryKind;
using enum CashItemKind;

TEST_F(CashTest, OneReceiptPaysThreeInvoicesAndAPartOfTheFourth)
{
    const int first = invoice(Sale, "FV 1", "ŻÓŁW", 100), second = invoice(Sale, "FV 2", "ŻÓŁW", 250.5_zl),
              third = invoice(Sale, "FV 3", "ŻÓŁW", 99.99_zl), fourth = invoice(Sale, "FV 4", "ŻÓŁW", 1000);
    const std::string before = paid(), asked = documents();
    const int report = this->report(1, 31);
    item({.report = report,
          .contractor = contractor("ŻÓŁW"),
          .payments = {{first}, {second}, {third}, {fourth, 249.51_zl}}});
    EXPECT_EQ(items(), "KP 1 1 10 ŻÓŁW 700 0 4");
    EXPECT_EQ(paid(),
              "FV 1 100 100 KP 1\nFV 2 250.5 250.5 KP 1\nFV 3 99.99 99.99 KP 1\nFV 4 249.51 249.51 KP 1\n"
              "FV 4 750.49 - -");
    EXPECT_EQ(documents(), "FV 1 0 X\nFV 2 0 X\nFV 3 0 X\nFV 4 750.49 x");
    EXPECT_EQ(reports(), "1 700 700");

    cash.tblKPPoz.last();
    user.answer(Answer::Yes); // a part of what is asked for
    cash.tblKPPoz.edit();
    cash.tblKPPoz["Paid"] = 200;
    cash.tblKPPoz.post();
    EXPECT_EQ(items(), "KP 1 1 10 ŻÓŁW 650.49 0 4") << "stored at once";
    EXPECT_EQ(reports(), "1 650.49 650.49");
    EXPECT_THROW(cash.tblKP.cancel(), Error) << "its payments are stored";
    cash.tblKP.post();
    EXPECT_EQ(paid(),
              "FV 1 100 100 KP 1\nFV 2 250.5 250.5 KP 1\nFV 3 99.99 99.99 KP 1\nFV 4 200 200 KP 1\n"
              "FV 4 800 - -");
    EXPECT_EQ(documents(), "FV 1 0 X\nFV 2 0 X\nFV 3 0 X\nFV 4 800 x");

    cash.tblKP.remove();
    EXPECT_EQ(paid(), before);
    EXPECT_EQ(documents(), asked);
    EXPECT_EQ(reports(), "1 0 0");
}

TEST_F(CashTest, WhatIsPaidTooMuchIsAnAdvance)
{
    const int asked = invoice(Sale, "FV 5", "KOWALSKI JAN", 100);
    report(1, 31);
    cash.tblKP.append();
    cash.tblKP["@IKontrah"] = contractor("KOWALSKI JAN");
    cash.pay({asked});
    cash.tblKPPoz.edit();
    cash.tblKPPoz["PaidWaluta"] = 130;
    user.answer(Answer::Yes);
    cash.tblKPPoz.post();
    EXPECT_EQ(cash.tblKP["Obrot_WN"].asCurrency(), 130);
    cash.tblKP.post();
    EXPECT_EQ(items(), "KP 1 1 10 KOWALSKI JAN 130 0 2");
    EXPECT_EQ(paid(), "FV 5 100 100 KP 1\nFV 5 - 30 KP 1");
    EXPECT_EQ(documents(), "FV 5 0 X");
    EXPECT_EQ(reports(), "1 130 130");
}

TEST_F(CashTest, AEuroInvoiceAtTheZlotyDesk)
{
    const int asked = invoice(Sale, "FV 6", "MUELLER", 1000, euro, 4.1_zl);
    const int report = this->report(1, 31);
    const CashItemValues sixteenth{.report = report,
                                   .date = day(16),
                                   .contractor = contractor("MUELLER"),
                                   .settlementCurrency = euro,
                                   .payments = {{asked, 400}}};
    item(sixteenth);
    CashItemValues seventeenth = sixteenth;
    seventeenth.date = day(17);
    seventeenth.payments = {{database().value(R"(SELECT max("@I") FROM firm."PLATNOSC")").toInt()}};
    item(seventeenth);
    EXPECT_EQ(items(), "KP 1 1 16 MUELLER 1650 0 1\nKP 2 1 17 MUELLER 2478 0 1");
    EXPECT_EQ(stored(R"(SELECT "ToPayWaluta","ToPay","PaidWaluta","Paid","RoznicaKurs" FROM firm."PLATNOSC")"),
              "400 1640 400 1650 10\n600 2460 600 2478 18");
    EXPECT_EQ(
        stored(
            R"(SELECT coalesce("DoZaplatyWaluta",0),coalesce("Do zaplaty",0),"RoznicaKurs","KasaBank" FROM firm."KSIEGA")"),
        "0 0 28 X");
    EXPECT_EQ(stored(R"(SELECT "Saldo","SaldoWaluta","Stan" FROM firm."KASA")"), "4128 4128 4128");
}

TEST_F(CashTest, APaidInvoiceStaysInEuroWhenItsContractorIsChosenAgain)
{
    user.answer(Answer::Yes); // his own currency is zł
    const int asked = invoice(Sale, "FV 6", "JEŻ", 1000, euro, 4.1_zl);
    item({.report = report(1, 31),
          .date = day(16),
          .contractor = contractor("JEŻ"),
          .settlementCurrency = euro,
          .payments = {{asked, 400}}});
    const std::string before = paid(), owed = documents();
    ASSERT_TRUE(entries.Locate("Nr dowodu", {"FV 6"}));
    user.answer(Answer::Yes);
    entries.edit();
    entries["@IKontrah"] = contractor("JEŻ");
    entries.post();
    EXPECT_EQ(paid(), before);
    EXPECT_EQ(documents(), owed);
}

TEST_F(CashTest, ForintAreQuotedForAHundred)
{
    const int asked = invoice(Purchase, "SZ-77", "GULYÁS KFT", 250000, forint, 1.42_zl);
    const int report = this->report(1, 31);
    item({.report = report, .payments = {{.amount = 5000, .text = "utarg"}}});
    item({.report = report,
          .kind = CashItemKind::Payment,
          .date = day(16),
          .contractor = contractor("GULYÁS KFT"),
          .settlementCurrency = forint,
          .payments = {{asked}}});
    const char *const row = R"(SELECT "ToPay","PaidWaluta","Paid","RoznicaKurs" FROM firm."PLATNOSC" WHERE "@IDoc">0)";
    EXPECT_EQ(stored(row), "3550 250000 3525 -25");
    EXPECT_EQ(reports(), "1 1475 1475");

    cash.tblKP.last();
    cash.tblKP.edit();
    cash.tblKP["Data"] = QDate(2013, 1, 18);
    cash.tblKP.post();
    EXPECT_EQ(stored(row), "3550 250000 3587.5 37.5");
    EXPECT_EQ(stored(R"(SELECT "Obrot_MA" FROM firm."KP" WHERE "Rodzaj"=1)"), "3587.5");
    EXPECT_EQ(reports(), "1 1412.5 1412.5");
}

TEST_F(CashTest, BalancesGoOnFromReportToReport)
{
    const int asked = invoice(Purchase, "FZ 1", "ENERGIA", 300);
    const int first = report(1, 1), second = report(2, 2), third = report(3, 3);
    item({.report = first, .payments = {{.amount = 1000, .text = "utarg"}}});
    item({.report = second, .kind = CashItemKind::Payment, .contractor = contractor("ENERGIA"), .payments = {{asked}}});
    item({.report = third, .payments = {{.amount = 50, .text = "utarg"}}});
    EXPECT_EQ(reports(), "1 1000 1000\n2 -300 700\n3 50 750");
    EXPECT_EQ(stored(R"(SELECT "KpOd","KpDo","KwOd","KwDo" FROM firm."KASA" ORDER BY "Od")"),
              "KP 1 KP 1 - -\n- - KW 1 KW 1\nKP 2 KP 2 - -");
    item({.report = first, .payments = {{.amount = 200, .text = "utarg"}}});
    EXPECT_EQ(reports(), "1 1200 1200\n2 -300 900\n3 50 950");

    cash.tblKasa.Locate("@I", {second});
    user.answer(Answer::Yes);
    cash.tblKasa.remove();
    EXPECT_EQ(reports(), "1 1200 1200\n3 50 1250");
    EXPECT_EQ(cash.tblKasa["Stan"].asCurrency(), 1250) << "shown, too";
    EXPECT_EQ(documents(), "FZ 1 -300 -");
    EXPECT_EQ(stored(R"(SELECT count(*) FROM firm."KP")"), "3");
}

TEST_F(CashTest, EachDeskHasItsNumbersAndItsMoney)
{
    const int other = addDesk("KASA 2");
    const int first = report(1, 31), second = report(1, 31, other);
    item({.report = first, .date = day(2), .payments = {{.amount = 500, .text = "utarg"}}});
    item({.report = first, .kind = CashItemKind::Payment, .date = day(3), .payments = {{.amount = 200, .side = 1}}});
    item({.report = second, .date = day(3), .payments = {{.amount = 200}}});
    EXPECT_EQ(items(), "KP 1 1 02 nobody 500 0 1\nKW 1 1 03 nobody 0 200 1\nKP 1 1 03 nobody 200 0 1");
    EXPECT_EQ(reports(), "1 300 300\n1 200 200");
}

TEST_F(CashTest, ReportsAreClosedInTheirOrder)
{
    const int first = report(1, 1), second = report(2, 2), third = report(3, 3);
    for (const auto &[report, amount] : {std::pair{first, 100}, {second, 20}, {third, 3}})
        item({.report = report, .payments = {{.amount = amount}}});
    const auto toggle = [&](int report, Answer answer) {
        cash.tblKasa.Locate("@I", {report});
        if (answer != Answer::None)
            user.answer(answer);
        try {
            cash.ToggleClosed();
        } catch (const Error &error) {
            return error.message;
        }
        return QString();
    };
    const auto closed = [] { return stored(R"(SELECT coalesce("Closed",0) FROM firm."KASA" ORDER BY "Od")"); };
    EXPECT_EQ(toggle(second, Answer::None), "Najpierw zamknij poprzedni raport (RK/1).");
    toggle(first, Answer::Yes);
    toggle(second, Answer::Yes);
    EXPECT_EQ(closed(), "1\n1\n0");
    EXPECT_EQ(toggle(first, Answer::None), "Najpierw otwórz następny raport (RK/2).");

    bool mayChange = false;
    program().hasRight = [&](const QString &right) { return right != "KAS_ModyfZamk" || mayChange; };
    const auto restore = qScopeGuard([] { program().hasRight = {}; });
    cash.tblKasa.Locate("@I", {first});
    EXPECT_THROW(cash.tblKP.append(), Error);
    EXPECT_THROW(item({.report = first, .payments = {{.amount = 7}}}), Error);
    mayChange = true;
    user.answer(Answer::Yes);
    cash.tblKP.append();
    cash.tblKPPoz.append();
    cash.tblKPPoz["Paid"] = 7;
    cash.tblKPPoz.post();
    cash.tblKP.post();
    EXPECT_EQ(reports(), "1 107 107\n2 20 127\n3 3 130");
    EXPECT_EQ(closed(), "1\n1\n0");

    toggle(second, Answer::Yes);
    toggle(first, Answer::No);
    EXPECT_EQ(closed(), "1\n0\n0");
    toggle(first, Answer::Yes);
    cash.tblKasa.MayEdit = false;
    EXPECT_NE(toggle(first, Answer::None), "") << "he may only look";
    EXPECT_EQ(closed(), "0\n0\n0");
    user.take();
}

/// All items of a statement have its number; the next report is another statement.
TEST_F(CashTest, ABankItemBeginsWithTheNumberOfItsStatement)
{
    storeUncounted(
        R"(INSERT INTO bin."BANKACC"("@I","@IFirma","Nazwa","Uklad","@IWaluta") VALUES(5,1,'Główny','RB/#',1))");
    storeUncounted(R"(INSERT INTO firm."KASA"("@I","Rodzaj","@IBankAcc","@IWaluta","Od","Do") VALUES
                      (1,1,5,1,'2013-01-01 00:00:00','2013-01-09 23:59:00'),
                      (2,1,5,1,'2013-01-10 00:00:00','2013-01-12 23:59:00'))");
    cash.tblKasa.refresh();
    const auto proposed = [this](const char *typed) {
        cash.tblKP.append();
        const QString number = cash.tblKP["@NrInny"].asString();
        cash.tblKP["@NrInny"] = typed;
        cash.tblKPPoz.append();
        cash.tblKPPoz["Paid"] = 7;
        cash.tblKPPoz.post();
        cash.tblKP.post();
        return number;
    };
    cash.tblKasa.Locate("@I", {1});
    EXPECT_EQ(proposed("WB 1"), "");
    EXPECT_EQ(proposed("WB 1"), "WB 1");
    cash.tblKasa.Locate("@I", {2});
    EXPECT_EQ(proposed("WB 2"), "");
    EXPECT_EQ(proposed("WB 2"), "WB 2");
    user.take();
}

/// The first desk can be made in another window.
TEST_F(CashTest, AReportIsOfTheOnlyDesk)
{
    storeUncounted(R"(DELETE FROM firm."DOCTYPE")");
    cash.tblKasy.refresh();
    const int desk = addDesk("NOWA");
    cash.tblKasa.append();
    EXPECT_EQ(cash.tblKasa["@IKasa"].asInteger(), desk);
    cash.tblKasa.cancel();
}

/// Its money would change the balance of the closed one, also behind an open one that an import or a right left there.
TEST_F(CashTest, NoReportIsAddedBeforeAClosedOne)
{
    report(2, 2);
    const int closed = report(3, 3);
    database().exec(R"(UPDATE firm."KASA" SET "Closed"=1 WHERE "@I"=?1)", {closed});
    cash.tblKasa.refresh();
    program().hasRight = [](const QString &right) { return right != "KAS_ModyfZamk"; };
    const auto restore = qScopeGuard([] { program().hasRight = {}; });
    try {
        report(1, 1);
        ADD_FAILURE();
    } catch (const Error &error) {
        EXPECT_TRUE(error.message.contains("późniejszy raport (RK/2) jest już zamknięty")) << error.message;
    }
    cash.tblKasa.cancel();
    report(4, 4);
}

TEST_F(CashTest, APaymentEnteredByHandStaysWhenItsReceiptGoes)
{
    const int byHand = invoice(Sale, "FV 8", "ŻÓŁW", 200), open = invoice(Sale, "FV 9", "KOWALSKI JAN", 120);
    payments.ChangePayments(payments.documentOf(byHand), [&](const Payments &rows) {
        return payInstalment(rows, byHand, 200, {1}, {2013, 1, 10}, payments.CashFormId());
    });
    const auto all = [] {
        return stored(R"(SELECT "Nr_faktury","PaidWaluta","Data","KP","@IKP" FROM firm."PLATNOSC" ORDER BY "@I")");
    };
    const std::string before = all(), asked = documents();
    const int report = this->report(1, 31);
    item({.report = report, .date = day(12), .contractor = contractor("ŻÓŁW"), .payments = {{byHand}}});
    item({.report = report, .date = day(12), .contractor = contractor("KOWALSKI JAN"), .payments = {{open}}});
    EXPECT_EQ(items(), "KP 1 1 12 ŻÓŁW 200 0 1\nKP 2 1 12 KOWALSKI JAN 120 0 1");
    EXPECT_EQ(documents(), "FV 8 0 X\nFV 9 0 X");
    EXPECT_EQ(reports(), "1 320 320");
    cash.tblKP.first();
    cash.tblKP.remove();
    cash.tblKP.remove();
    EXPECT_EQ(all(), before);
    EXPECT_EQ(documents(), asked);
    EXPECT_EQ(reports(), "1 0 0");
}

TEST_F(CashTest, WhatACorrectedReceiptDividedIsOnePaymentAgain)
{
    const int instalment = invoice(Sale, "FV 1", "ŻÓŁW", 100);
    payments.ChangePayments(payments.documentOf(instalment), [&](const Payments &rows) {
        return payInstalment(rows, instalment, 100, {1}, {2013, 1, 7}, payments.CashFormId());
    });
    const QString rows = R"(SELECT "Nr_faktury","ToPay","Paid","Data","KP","Termin" FROM firm."PLATNOSC")";
    const std::string before = stored(rows);
    report(1, 31);
    item({.report = cash.tblKasa["@I"].asInteger(),
          .date = day(12),
          .contractor = contractor("ŻÓŁW"),
          .payments = {{instalment}}});
    cash.tblKP.refresh();
    cash.tblKPPoz.edit();
    cash.tblKPPoz["Paid"] = 60;
    user.answer(Answer::Yes);
    cash.tblKPPoz.post();
    cash.tblKP.post();
    user.take();
    EXPECT_EQ(paid(), "- 60 60 KP 1\nFV 1 40 40 -");
    cash.tblKP.BeforeDeleteConfirmation = false;
    cash.tblKP.remove();
    EXPECT_EQ(stored(rows), before);
}

TEST_F(CashTest, BothSidesMeetInOneItem)
{
    const int receivable = invoice(Sale, "FV 10", "ŚLUSARNIA", 300),
              payable = invoice(Purchase, "FZ 5", "ŚLUSARNIA", 120);
    const int report = this->report(1, 31);
    item({.report = report,
          .kind = Other,
          .date = day(14),
          .contractor = contractor("ŚLUSARNIA"),
          .number = "N1",
          .payments = {{receivable}, {payable}}});
    EXPECT_EQ(items(), "N1 1 14 ŚLUSARNIA 300 120 2");
    EXPECT_EQ(documents(), "FV 10 0 X\nFZ 5 0 X");
    EXPECT_EQ(stored(R"(SELECT "Stan","Ile_kp","Ile_kw","Ile_inny","KpOd","KwOd" FROM firm."KASA")"), "180 0 0 1 - -");
}

/// They left for more zł than they had come for.
TEST_F(CashTest, WhoSpendsAllHisEurosIsNotOverdrawn)
{
    storeUncounted(R"(UPDATE firm."DOCTYPE" SET "@IWaluta"=?1)", {euro});
    report(1, 31);
    const auto isOverdrawn = [this](CashItemKind kind, Currency rate, int amount) {
        cash.NewKind = kind;
        cash.tblKP.append();
        cash.tblKP["Kurs"] = rate;
        cash.tblKPPoz.append();
        cash.tblKPPoz["PaidWaluta"] = amount;
        cash.tblKPPoz.post();
        cash.tblKP.BeforePostConfirmation = true;
        user.take();
        user.answer(Answer::Yes); // to store it
        user.answer(Answer::Yes); // without contractor and text
        cash.tblKP.post();
        cash.tblKP.BeforePostConfirmation = false;
        return user.take().contains("Brak środków");
    };
    EXPECT_FALSE(isOverdrawn(Receipt, 4.1_zl, 100));
    EXPECT_FALSE(isOverdrawn(Payment, 4.3_zl, 100));
    EXPECT_TRUE(isOverdrawn(Payment, 3.9_zl, 1));
}

/// An account may be overdrawn, and its user says that he knows. That an empty desk paid is a mistake.
TEST_F(CashTest, WhoKnowsOfHisOverdraftHearsOfTheEmptyDesk)
{
    storeUncounted(
        R"(INSERT INTO bin."BANKACC"("@I","@IFirma","Nazwa","Uklad","@IWaluta") VALUES(5,1,'Główny','RB/#',1))");
    storeUncounted(R"(INSERT INTO firm."KASA"("@I","Rodzaj","@IBankAcc","@IWaluta","Od","Do") VALUES
                      (1,1,5,1,'2013-01-01 00:00:00','2013-01-31 23:59:00'))");
    const int ofDesk = report(1, 31);
    cash.tblKP.BeforePostConfirmation = true;
    cash.NewKind = CashItemKind::Payment;
    const auto pay = [this](int report) {
        cash.tblKasa.Locate("@I", {report});
        cash.tblKP.append();
        cash.tblKPPoz.append();
        cash.tblKPPoz["Paid"] = 8;
        cash.tblKPPoz.post();
        user.take();
        user.answer(Answer::Yes); // to store it
        user.answer(Answer::Yes); // without contractor and text
        cash.tblKP.post();
        return user.texts().filter("Brak środków").join('\n');
    };
    userIni(1).open(session().binFile("user1.ini"));
    const auto closed = qScopeGuard([] { userIni(1).close(); });
    user.dontShowAgain = true;
    EXPECT_EQ(pay(1), "W Brak środków na rachunku GŁÓWNY!");
    EXPECT_EQ(pay(1), "");
    EXPECT_EQ(pay(ofDesk), "W Brak środków w kasie KASA 1!");
}
