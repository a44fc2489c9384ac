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
    // The payment points at item 9 of a cash report, which doesn't exist. Editing the entry drops
    // that link, while the 123 stored as paid stays.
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
    // The close covers the entry of 3 February but not that of 3 March. Only the second instalment
    // is made again, so the text expected below is the old one without its first line.
    dates.generalClose = QDate(2014, 2, 28);
    session().setDates(dates);
    ledger.details.createMissingInstalments();
    EXPECT_EQ(instalments(), before.substr(before.find('\n') + 1)) << "what is closed stays";
}

TEST_F(PaymentsOfEntries, AStoredDocumentIsNoLongerPaidInCashWhenItsFormIsPutRight)
{
    auto &payments = dataModule<TdtmPlatnosc>();
    payments.tblForma.EnsureOpen();
    add(Sale, QDate(2014, 3, 5), 100);
    // Posts the instalment while the entry is still being edited and the entry last, then returns
    // the amount stored as owed. A dash stands for no amount.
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
    // The same way from cash to transfer as before, but with a day of payment typed in between.
    // That day makes the payment count as made, so nothing is owed again.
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
    // The entry shows 123 - 100 = 23 at once, but the books take it over only with the post of the
    // entry. A cancel leaves them at 123.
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
    // Paid on 20 March, the entry counted 5 days of delay; a due date of 25 March takes them away.
    // The mark is a small x here, with 100 of 123 paid, and a capital one in the test where all
    // 123 are.
    payments.SetAllDueDates(payments.currentDocument(), QDate(2014, 3, 25));
    EXPECT_EQ(summary(), "23 - 1 x");
    entries.refresh();
    // With its payment booked in a cash report the entry takes no further position.
    EXPECT_THROW(addPosition("Netto", 5), Error);
}

/// Unless its positions say that the till's takings have its money.
TEST_F(PaymentsOfEntries, AnInvoiceToAReceiptIsOwed)
{
    // With R at 0 the invoice is owed in full and has one instalment; with R at 1 it has neither a
    // debt nor an instalment.
    for (const auto &[leftOut, owed] : {std::pair{0, "123 1"}, {1, "- 0"}}) {
        begin(Sale, QDate(2014, 3, 5));
        positions.append();
        positions["Kolumna"] = salesRegisterColumn;
        positions["Netto"] = 100;
        positions["R"] = leftOut;
        positions.post();
        entries["Paragon_fiskalny"] = true;
        entries["Kwota brutto"] = 123;
        EXPECT_EQ(entries["Pozostalo"].asCurrency(), 0) << "all of it has its positions";
        entries.post();
        EXPECT_EQ(stored(R"(SELECT "Do zaplaty",(SELECT count(*) FROM firm."PLATNOSC") FROM firm."KSIEGA")"), owed);
        EXPECT_EQ(user.take(), "");
        entries.remove();
        // Discards what the removal reported, or the check for no messages would fail in the next
        // round.
        user.take();
    }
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
        // Signs are dropped so that one expected text serves sales and purchases. The lower bound
        // keeps out the advance that the round before left in the book.
        const auto books = [&] {
            return stored(QString(R"(SELECT abs("Dochod"),"VatToPay",abs("Do zaplaty"),coalesce("@IZalKoncowa",0)
                                     FROM firm."KSIEGA" WHERE "@I">=%1 ORDER BY "@I")")
                              .arg(advance));
        };
        // Ties the advance to a final invoice, or frees it with 0. Nothing is posted here: the
        // books are expected to show the link right after the assignment.
        const auto settleBy = [&](int finalInvoice) {
            QzTable &advances = ledger.tblZaliczkaKsg;
            advances.setSqlLayer("needed", R"("@I"=?)", {advance});
            advances.EnsureOpen();
            advances.edit();
            advances["@IZalKoncowa"] = finalInvoice;
        };
        // At 23 percent, 300 carries 69 of VAT and makes 369, and 700 carries 161 and makes 861.
        // Linking the two may change the last column only.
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
