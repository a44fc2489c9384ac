// What an entry asks to be paid, and what is left of it.

#include "ledger/paid.h"
#include "support/booksfixture.h"

using enum EntryKind;

namespace {
struct PaymentsOfEntries : BooksTest { };
} // namespace

TEST_F(PaymentsOfEntries, WhatNoLongerExistsPaidNothing)
{
    add(Sale, QDate(2014, 3, 5), 100);
    storeUncounted(R"(UPDATE firm."PLATNOSC" SET "@IKP"=9,"Paid"=123,"PaidWaluta"=123,"Data"='2014-03-05')");
    ledger.RefreshPaymentSummary(entries["@I"].asInteger());
    entries.refresh();
    EXPECT_EQ(entries["KasaBank"].asString(), "X");
    entries.edit(); // there is no such item in any report
    EXPECT_TRUE(entries["KasaBank"].isNull());
    EXPECT_EQ(stored(R"(SELECT "@IKP","Paid" FROM firm."PLATNOSC")"), "- 123");
    entries.cancel();
}

TEST_F(PaymentsOfEntries, LostInstalmentsAreCreatedAnew)
{
    for (const int month : {2, 3})
        add(EntryKind::Sale, QDate(2014, month, 3), 100);
    const std::string before = instalments();
    database().exec(R"(DELETE FROM firm."PLATNOSC")");
    WorkDates dates = session().dates();
    dates.generalClose = QDate(2014, 2, 28);
    session().setDates(dates);
    ledger.details.CreateMissingInstalments();
    EXPECT_EQ(instalments(), before.substr(before.find('\n') + 1)) << "what is closed stays";
}

TEST_F(PaymentsOfEntries, AStoredDocumentIsNoLongerPaidInCashWhenItsFormIsPutRight)
{
    auto &payments = dataModule<TdtmPlatnosc>();
    payments.tblForma.EnsureOpen();
    add(Sale, QDate(2014, 3, 5), 100);
    const auto leftAfter = [&](const char *column, const QVariant &typed) {
        entries.edit();
        payments.tblPlatnosc.edit();
        payments.tblPlatnosc[column].setValue(typed);
        payments.tblPlatnosc.post();
        entries.post();
        return stored(R"(SELECT "Do zaplaty" FROM firm."KSIEGA")");
    };
    EXPECT_EQ(leftAfter("@IForma", payments.CashFormId()), "-");
    user.answer(Answer::No);
    EXPECT_EQ(leftAfter("@IForma", payments.TransferFormId()), "123");
    leftAfter("@IForma", payments.CashFormId());
    leftAfter("Data", QDate(2014, 3, 6));
    EXPECT_EQ(leftAfter("@IForma", payments.TransferFormId()), "-") << "its day was typed";
}

TEST_F(PaymentsOfEntries, AnEntryShowsWhatIsLeftToPay)
{
    add(Sale, QDate(2014, 3, 1), 100);
    const auto summary = [] {
        return stored(R"(SELECT "Do zaplaty","DniZwloki","Terminowy","KasaBank" FROM firm."KSIEGA")");
    };
    EXPECT_EQ(summary(), "123 - 1 -");
    typePaid(100);
    EXPECT_EQ(entries["Do zaplaty"].asCurrency(), 23);
    EXPECT_EQ(entries["Zaplacono"].asCurrency(), 100);
    entries.cancel();
    EXPECT_EQ(summary(), "123 - 1 -");
    typePaid(100);
    entries.post();
    EXPECT_EQ(summary(), "23 5 1 -");

    auto &payments = dataModule<TdtmPlatnosc>();
    payments.tblPlatnosc.first();
    storeUncounted(R"(UPDATE firm."PLATNOSC" SET "@IKP"=9 WHERE "Paid">0)"); // booked in a cash report
    payments.SetAllDueDates(ledger.details.DocumentToPay(), QDate(2014, 3, 25));
    EXPECT_EQ(summary(), "23 - 1 x");
    entries.refresh();
    EXPECT_THROW(addPosition("Netto", 5), Error);
}

/// The till's takings have its money.
TEST_F(PaymentsOfEntries, AnInvoiceToAReceiptIsOwedOnlyWhenItsUserSaysSo)
{
    const auto add = [this](int column, Currency net) {
        positions.append();
        positions["Kolumna"] = column;
        positions["Netto"] = net;
        positions.post();
    };
    const auto mark = [this](Answer isPaid) {
        user.answer(isPaid);
        entries["Paragon_fiskalny"] = true;
    };
    const auto owed = [this] {
        return stored(R"(SELECT coalesce("Do zaplaty",0),(SELECT coalesce(sum("ToPay"),0) FROM firm."PLATNOSC"
                                                          WHERE "@IDoc"=k."@I") FROM firm."KSIEGA" k)");
    };
    begin(Sale, QDate(2014, 3, 5));
    add(salesRegisterColumn, 100);
    mark(Answer::Yes);
    add(salesRegisterColumn, 50);
    entries["Kwota brutto"] = 184.5_zl;
    EXPECT_EQ(entries["Pozostalo"].asCurrency(), 0) << "all of it has its positions";
    entries.post();
    EXPECT_EQ(owed(), "0 0");
    EXPECT_EQ(stored(R"(SELECT count(*) FROM firm."PLATNOSC")"), "0") << "a cash report would be offered it";
    entries.edit();
    entries["Paragon_fiskalny"] = false;
    EXPECT_EQ(entries["Do zaplaty"].asCurrency(), 184.5_zl) << "an invoice like any other";
    mark(Answer::No);
    entries.post();
    EXPECT_EQ(owed(), "184.5 184.5");
    entries.edit();
    entries["Paragon_fiskalny"] = false;
    mark(Answer::Yes);
    EXPECT_EQ(entries["Do zaplaty"].asCurrency(), 0);
    entries.cancel();
    EXPECT_EQ(owed(), "184.5 184.5") << "nothing was changed";
    entries.remove();

    begin(Sale, QDate(2014, 3, 5));
    mark(Answer::Yes); // before its positions
    add(salesRegisterColumn, 100);
    entries.post();
    EXPECT_EQ(owed(), "0 0");
    entries.edit();
    add(7, 50); // which takes the mark off
    EXPECT_FALSE(entries["Paragon_fiskalny"].asBoolean());
    EXPECT_EQ(entries["Do zaplaty"].asCurrency(), 184.5_zl);
    entries.post();
    EXPECT_EQ(owed(), "184.5 184.5");
}

TEST_F(PaymentsOfEntries, AnAdvanceAndItsFinalInvoiceKeepWhatWasTyped)
{
    entries.BeforeDeleteConfirmation = false;
    for (const EntryKind kind : {Sale, Purchase}) {
        begin(kind, QDate(2014, 3, 5));
        entries["Zaliczka"] = true;
        addPosition("Netto", 300);
        entries.post();
        const int advance = entries["@I"].asInteger(), rest = add(kind, QDate(2014, 3, 20), 700);
        const auto books = [&] {
            return stored(QString(R"(SELECT abs("Dochod"),"VatToPay",abs("Do zaplaty"),coalesce("@IZalKoncowa",0)
                                     FROM firm."KSIEGA" WHERE "@I">=%1 ORDER BY "@I")")
                              .arg(advance));
        };
        const auto settleBy = [&](int finalInvoice) {
            QzTable &advances = ledger.tblZaliczkaKsg;
            advances.setSqlLayer("needed", R"("@I"=?)", {advance});
            advances.EnsureOpen();
            advances.edit();
            advances["@IZalKoncowa"] = finalInvoice;
        };
        const std::string open = "300 69 369 0\n700 161 861 0";
        settleBy(rest);
        EXPECT_EQ(books(), "300 69 369 " + std::to_string(rest) + "\n700 161 861 0");
        settleBy(0);
        EXPECT_EQ(books(), open);
        settleBy(rest);
        ASSERT_TRUE(entries.Locate("@I", {rest}));
        entries.remove();
        EXPECT_EQ(books(), "300 69 369 0") << "it waits for another one";
    }
    EXPECT_EQ(user.take(), "");
}
