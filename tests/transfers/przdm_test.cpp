/*
 * Checks the table of transfers as a user meets it: what a new row begins with, what follows from
 * a changed column, what is checked at posting and what is filled in when older books are opened.
 * The fixture opens the table of the shared module `TPrzDM` over a firm with one bank account and
 * a fixed working date. `add` starts a row that the test then posts or cancels, and `shown` reads
 * it as displayed. The last test takes account numbers apart without a database.
 */
#include "transfers/przdm.h"

#include "banks/banks.h"
#include "core/fieldhelpers.h"
#include "core/settings.h"
#include "support/day.h"
#include "support/open_database.h"
#include "support/scripted_messages.h"
#include "transfers/accountforms.h"
#include "transfers/payeeaccounts.h"
#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::ThrowsMessage;

// Its presence is what matters: with a window set, doubtful data bring a warning at posting,
// without one a question whether to go on.
struct NoWindow : TableWindow {
    void tableMessage(QzTable &, TableMessage) override { }
};

/// A firm with one bank account, whose transfers a window shows.
struct Transfers : testing::Test {
    Transfers()
    {
        userIni(1).open(db.folder() + "/user1.ini");
        // The date decides the default periods, the form of the declaration number and which
        // accounts are valid, so it is fixed instead of taken from the clock.
        at("15.1.2012");
        database().exec(R"(INSERT INTO bin."BANK"("@I","Nazwa","Nr banku") VALUES(1,'Bank','11112222'))");
        // Only the accounts for VAT and PIT are filled in; a test relies on the office having no
        // third one.
        database().exec(R"(INSERT INTO bin."URZSKARB"("@I","Nazwa 1","Nazwa 2","VAT","PIT")
                           VALUES(7,'Urząd','ul. Krótka','35777788882223000000111122','06777788880000222200003333'))");
        database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Nazwa 1","Nazwa 2","NIP","Katalog")
                           VALUES(1,'ŹDŹBŁO','Firma ŹDŹBŁO','Łódź','526-123-45-67','DANE.1'))");
        database().exec(R"(INSERT INTO bin."BANKACC"("@I","@IFirma","Nazwa","Konto","Domyślny")
                           VALUES(3,1,'Główny','45 1111 2222 0000 0000 1234 5678',1))");
        table.BeforePostConfirmation = false;
        table.Window = &window;
        table.open();
        user.take();
    }
    // The module outlives the fixture, so it must let go of `window` before that is destroyed.
    // This body runs before the members go, while `db` is still open.
    ~Transfers() override
    {
        table.close();
        table.Window = nullptr;
        userIni(1).close();
    }
    static void at(const char *date)
    {
        WorkDates dates = session().dates();
        dates.date = day(date);
        dates.periodBegin = dates.periodEnd = {};
        session().setDates(dates);
    }
    // `newKind` must be set before `append`, which fills in the defaults for that kind. The values
    // are set in the order given, and a column may change others, as an office and a kind of
    // account fill in the number. The row is left unposted.
    void add(TransferKind kind, std::initializer_list<std::pair<const char *, QVariant>> values = {})
    {
        module.newKind = kind;
        table.append();
        for (const auto &[column, value] : values)
            table[column].setValue(value);
    }
    QStringList shown(std::initializer_list<const char *> columns) const
    {
        QStringList values;
        for (const char *column : columns)
            values << table[column].displayText();
        return values;
    }

    OpenDatabase db;
    ScriptedMessages user;
    TPrzDM &module = dataModule<TPrzDM>();
    QzTable &table = module.NPrzelewT;
    NoWindow window;
};

} // namespace

TEST_F(Transfers, BeginWithTheFirmAndItsAccount)
{
    add(TransferKind::Ordinary);
    EXPECT_THAT(
        shown({"Nazwa odbiorcy 1", "Nazwa zleceniodawcy 2", "WP", "Waluta", "ZLk", "Nr rachunku zleceniodawcy"}),
        ElementsAre("Firma ŹDŹBŁO", "Łódź", "P", "PLN", "45", "11112222 0000 0000 1234 5678"));
    // In January 2012 the contributions are for 01/2012, but the tax period is the month before,
    // December 2011: hence year 11 and number 12.
    EXPECT_THAT(shown({"Nr rachunku ZUS", "Deklaracja", "Rok", "Nr okresu", "NIP płatnika"}),
                ElementsAre("Ubezpieczenie społeczne", "012012", "11", "12", "5261234567"));
    table["Kwota"] = 12;
    table["Tytułem 1"] = "Zwrot";
    table.post();
    EXPECT_EQ(user.take(), "");
    // The id of the own account is found from the number at posting.
    EXPECT_EQ(table["@IBankAccZlec"].asInteger(), 3);
    EXPECT_EQ(table["@Miesiac"].asInteger(), 1);

    table.storeBuffer();
    at("2.3.2012");
    // A copy keeps the title but takes the current working date, and it doesn't count as exported.
    // The flag stays set until it is cleared, and later rows would be copies as well.
    table.FillFromBuffer = true;
    table.append();
    EXPECT_THAT(shown({"Data", "Tytułem 1", "Wyeksportowany"}), ElementsAre("02-03-2012", "Zwrot", ""));
    table.cancel();
    table.FillFromBuffer = false;

    // In 2004 the account is shown by its number and the declaration with the year first.
    at("31.3.2004");
    add(TransferKind::Zus);
    EXPECT_THAT(shown({"Nr rachunku ZUS", "Deklaracja"}), ElementsAre("51", "200403"));
    table.cancel();
}

/// An office prepares the transfers of all its clients: none may be drawn from another one's account, or pay his taxes.
TEST_F(Transfers, PastedInAnotherFirmArePaidByThatOne)
{
    database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Nazwa 1","Nazwa 2","NIP","Katalog")
                       VALUES(2,'BETA','Firma BETA','Sopot','526-000-12-46','DANE.2'))");
    database().exec(R"(INSERT INTO bin."BANKACC"("@I","@IFirma","Nazwa","Konto","Domyślny")
                       VALUES(4,2,'Główny','85 3333 4444 0000 0000 9876 5432',1))");
    at("1.2.2021");
    // Posts a transfer in firm 1, copies it, pastes it in firm 2 and returns what the copy shows.
    // The table is closed around each change of firm because it reads the books of the current
    // one. The copy is cancelled, so firm 2 gets no rows and the calls don't affect each other.
    const auto pasted = [&](TransferKind kind, std::initializer_list<std::pair<const char *, QVariant>> values,
                            std::initializer_list<const char *> columns) {
        add(kind, values);
        table["Kwota"] = 10;
        table.post();
        module.copyTransfer();
        table.close();
        db.setFirm(2);
        table.open();
        table.FillFromBuffer = true;
        table.append();
        const QStringList copy = shown(columns);
        table.cancel();
        table.FillFromBuffer = false;
        table.close();
        db.setFirm(1);
        table.open();
        user.take();
        return copy;
    };
    const char *payer = "Nr rachunku zleceniodawcy", *payee = "Nr rachunku odbiorcy";
    EXPECT_THAT(
        pasted(TransferKind::Ordinary,
               {{"Nazwa odbiorcy 1", "Telkom"}, {payee, "11 5555 6666 0000 0000 0000 0001"}, {"Tytułem 1", "FV 7"}},
               {"Nazwa zleceniodawcy 1", "ZLk", payer, "Nazwa odbiorcy 1", "Nr banku", "Tytułem 1"}),
        ElementsAre("Firma BETA", "85", "33334444 0000 0000 9876 5432", "Telkom", "55556666", "FV 7"));
    // No payee is named here, so the firm itself is the payee; in the copy this must become BETA
    // and its bank, not the account of firm 1.
    EXPECT_THAT(pasted(TransferKind::Ordinary, {{"Tytułem 1", "Wpłata własna"}}, {"Nazwa odbiorcy 1", "Nr banku"}),
                ElementsAre("Firma BETA", "33334444"))
        << "to the payer's own account";
    // The tax account is built from the NIP, so it changes with the payer: 2222, then 5260001246,
    // then 00.
    EXPECT_THAT(pasted(TransferKind::Tax, {{"@IOdbiorca", 7}, {"NIP płatnika", "5260250274"}, {"@IRodzajRachunku", 1}},
                       {"@IOdbiorca", "NIP płatnika", "Nr banku", payee}),
                ElementsAre("7", "5260001246", "10100071", "2222526000124600"));
    // `firm` means the books of the current firm, so firm 2 is selected for the insert. The
    // payee's account in the copy, 83, is then that of BETA's own earlier transfer.
    table.close();
    db.setFirm(2);
    database().exec(R"(INSERT INTO firm."NPRZELEW"("@I","Data","Rodzaj","Zus","NIP płatnika","Lk","Nr banku",
                                                   "Nr rachunku odbiorcy")
                       VALUES(1,'2020-12-10',2,1,'5260001246','83','10101023','0000261395100000'))");
    db.setFirm(1);
    table.open();
    EXPECT_THAT(pasted(TransferKind::Zus, {}, {"Nazwa zleceniodawcy 1", "NIP płatnika", "Lk"}),
                ElementsAre("BETA", "5260001246", "83"));
}

TEST_F(Transfers, OfTaxesTakeOverTheLastOffice)
{
    add(TransferKind::Tax,
        {{"Nazwa odbiorcy 1", "Urząd"},
         {"Nazwa odbiorcy 2", "ul. Krótka"},
         {"@IOdbiorca", 7},
         {"@IRodzajRachunku", 1},
         {"Tytułem 1", "VAT7"},
         {"Kwota", 10}});
    // The number of 26 digits in the office's card is split: 35 as check digits, 77778888 as the
    // bank, the rest as the account.
    EXPECT_THAT(shown({"Lk", "Nr banku"}), ElementsAre("35", "77778888"));
    table.post();
    // Office, kind of account and title come from the tax transfer posted last.
    add(TransferKind::Tax);
    EXPECT_THAT(shown({"Nazwa odbiorcy 1", "@IOdbiorca", "@IRodzajRachunku", "Nr rachunku odbiorcy", "Tytułem 1"}),
                ElementsAre("Urząd", "7", "VAT", "2223000000111122", "VAT7"));
    table["@IRodzajRachunku"] = 2;
    EXPECT_THAT(shown({"Lk"}), ElementsAre("06"));
    // The fields must be emptied: if the PIT number stayed, the money would go to an account of
    // another kind.
    table["@IRodzajRachunku"] = 3;
    EXPECT_THAT(shown({"Lk", "Nr banku", "Nr rachunku odbiorcy"}), ElementsAre("", "", "")) << "the office has none";
    table["@IRodzajRachunku"] = 2;
    table["Kwota"] = 10;
    table.post();
    // A warning, not an error: the title still says VAT7 while the account is the one for PIT, and
    // the row is stored all the same.
    EXPECT_EQ(user.take(), "W Wybrany rodzaj rachunku nie zgadza się z symbolem formularza");
    table.edit();
    // In 2020 the payer's own tax account takes the place of the office's. The result is the
    // number that `ownTaxAccount` gives for this NIP in the last test.
    table["Data"] = day("1.2.2020");
    table["NIP płatnika"] = "5260250274";
    table["@IRodzajRachunku"] = 1;
    EXPECT_THAT(shown({"Lk", "Nr banku", "Nr rachunku odbiorcy"}), ElementsAre("49", "10100071", "2222526025027400"));
    table.cancel();
}

TEST_F(Transfers, ToZusNameItsAccount)
{
    add(TransferKind::Zus, {{"Kwota", 100}, {"Tytułem 1", "cokolwiek"}});
    // Posting writes the payee and the title itself, so the typed "cokolwiek" is lost. The short
    // form 26-139-US stays in its column, and the full number can be read from a column of its
    // own.
    table.post();
    EXPECT_THAT(
        shown({"Nr banku", "Nr rachunku odbiorcy", "Nazwa odbiorcy 1", "Tytułem 1", "Nr rachunku bankowego ZUS"}),
        ElementsAre("10101023", "26-139-US", "ZUS/US", "012012/01/ŹDŹBŁO", "83 1010 1023 0000 2613 9510 0000"));

    at("15.3.2018"); // each payer has his own account now, typed once
    add(TransferKind::Zus, {{"Kwota", 100}});
    // Without an earlier transfer under the new rules the account stays empty, although one from
    // 2012 exists: that number is no longer valid.
    EXPECT_THAT(shown({"Nr rachunku odbiorcy"}), ElementsAre(""));
    module.SplitRecipientAccount("94555566660000123400005678");
    table.post();
    add(TransferKind::Zus, {{"Kwota", 100}});
    EXPECT_THAT(shown({"Lk", "Nr banku"}), ElementsAre("94", "55556666"));
    table.post();
    EXPECT_EQ(user.take(), "");
}

TEST_F(Transfers, AreCheckedBeforeTheyAreStored)
{
    add(TransferKind::Ordinary, {{"Nr banku", "1234"}, {"Nr rachunku zleceniodawcy", "1010"}});
    // Bank numbers of the wrong length are errors. Both are collected into one message, and the
    // row stays in edit, so it is put right below and posted again.
    EXPECT_THAT([&] { table.post(); },
                ThrowsMessage<Error>(testing::StrEq("Nieprawidłowy nr banku odbiorcy\r\n"
                                                    "Nieprawidłowy nr banku zleceniodawcy")));
    table["Nr banku"] = "11112222";
    table["Nr rachunku zleceniodawcy"] = "1010 1023 0000 0000 1234 5678";
    // Missing check digits of the payer pass without a word. The wrong 99 of the payee is only
    // warned about, together with the missing amount and title.
    table["ZLk"] = "";
    table["Lk"] = "99";
    table.post();
    EXPECT_EQ(user.take(),
              "W Nieokreślona kwota\r\nNieokreślony tytuł\r\n"
              "Nieprawidłowa liczba kontrolna dla rachunku odbiorcy");
    // The number is regrouped as 8 digits and then fours. It belongs to none of the firm's
    // accounts, so the id of the own account is 0.
    EXPECT_THAT(shown({"Nr rachunku zleceniodawcy", "@IBankAccZlec"}),
                ElementsAre("10101023 0000 0000 1234 5678", "0"));

    WorkDates dates = session().dates();
    // The transfer is dated 15.1.2012, within the closed time, so it can't even be opened for
    // editing.
    dates.generalClose = day("31.1.2012");
    session().setDates(dates);
    EXPECT_THROW(table.edit(), Error);
}

/// The file for the bank has the former amount, and later ones leave the transfer out.
TEST_F(Transfers, ThatWereExportedGoAgainWhenTheUserWants)
{
    add(TransferKind::Ordinary, {{"Kwota", 100}, {"Tytułem 1", "FV 1"}});
    table.post();
    table.edit();
    table["Wyeksportowany"] = true;
    table.post();
    user.take();
    // Each call changes one column and posts; the flag read back tells whether the transfer will
    // go to the bank again.
    const auto isExportedAfter = [this](const char *column, const QVariant &value) {
        table.edit();
        table[column].setValue(value);
        table.post();
        return table["Wyeksportowany"].asBoolean();
    };
    // The second line of the title isn't worth another file: no question, and the flag stays.
    EXPECT_TRUE(isExportedAfter("Tytułem 2", "część druga"));
    EXPECT_EQ(user.take(), "");
    // A changed amount raises the question. No keeps the flag, yet the new amount is stored.
    user.answer(Answer::No);
    EXPECT_TRUE(isExportedAfter("Kwota", 90));
    database().exec(R"(INSERT INTO firm."PLATNOSC"("@I","ToPay") VALUES(5,80))");
    table.edit();
    table["@IPlatnosc"] = 5;
    table.post();
    // With the usual confirmation off, the answer queued next goes to the question about the
    // exported transfer.
    table.BeforeDeleteConfirmation = false;
    user.answer(Answer::No);
    EXPECT_THROW(table.remove(), AbortError) << "nobody else knows of it";

    user.answer(Answer::Yes);
    EXPECT_FALSE(isExportedAfter("Kwota", 80));
}

TEST_F(Transfers, WithoutAWindowAskWhetherToGoOn)
{
    table.Window = nullptr;
    add(TransferKind::Ordinary, {{"Kwota", 1}});
    user.answer(Answer::No);
    // No gives up the whole series, hence the exception. The row is still unposted and has to be
    // cancelled.
    EXPECT_THROW(table.post(), AbortError);
    EXPECT_EQ(user.take(),
              "? Problem z przelewem dla FIRMA ŹDŹBŁO:\r\nNieokreślony tytuł\r\n\r\n"
              "Utworzyć ten przelew i kontynuować tworzenie kolejnych przelewów?");
    table.cancel();
}

TEST_F(Transfers, OfOlderBooksGetTheirKind)
{
    // The missing kinds are filled in when the table opens, so the rows must be there before. An
    // empty kind becomes 2 with the Zus flag and 0 without it; the 1 that is there stays.
    table.close();
    database().exec(R"(INSERT INTO firm."NPRZELEW"("@I","Zus","Data","Rodzaj") VALUES(1,0,'2003-01-01',1),
                       (2,1,'2003-01-02',NULL),(3,0,'2003-01-03',NULL))");
    table.open();
    QStringList kinds;
    for (const QVariantList &row : database().select(R"(SELECT "Rodzaj" FROM firm."NPRZELEW" ORDER BY "@I")"))
        kinds << row[0].toString();
    EXPECT_THAT(kinds, ElementsAre("1", "2", "0"));
}

TEST_F(Transfers, FindTheirTexts)
{
    database().exec(R"(INSERT INTO firm."TRESC"("@I","Nazwa","@Owner") VALUES(1,'Zwrot',0))");
    // Opening adds the standard texts, and the second round shows that they aren't added twice.
    // The text of owner 0 doesn't stay under that owner.
    for (int time = 0; time < 2; ++time) {
        module.TrescT.open();
        module.TrescT.close();
    }
    QStringList counts;
    for (const QVariantList &row :
         database().select(R"(SELECT "@Owner", count(*) FROM firm."TRESC" GROUP BY "@Owner" ORDER BY "@Owner")"))
        counts << row[0].toString() + ':' + row[1].toString();
    EXPECT_THAT(counts, ElementsAre("16:12", "17:3", "18:1"));
}

TEST(TransferAccounts, AreTakenApartAndPutTogether)
{
    // `payeeOnPaper` is expected for the payer's account as well, since the same number is typed
    // for both sides.
    struct Case {
        const char *typed, *payerCheck, *payer, *payeeOnPaper;
    };
    // A full number is printed with check digits even if they weren't typed: 83 is worked out in
    // the third case. A number too short for that is printed as typed but without its leading 83,
    // and the old ZUS form passes through unchanged.
    for (const auto &[typed, check, payer, paper] : std::initializer_list<Case>{
             {"83 1010 1023 0000 2613 9510 0000", "83", "10101023 0000 2613 9510 0000",
              "83 1010 1023 0000 2613 9510 0000"},
             {"83101010230000261395100000", "83", "101010230000261395100000", "83 1010 1023 0000 2613 9510 0000"},
             {"1010 1023 0000 2613 9510 0000", "", "10101023 0000 2613 9510 0000", "83 1010 1023 0000 2613 9510 0000"},
             {"83-10101023-0000-2613", "83", "10101023-0000-2613", "10101023-0000-2613"},
             {"10101023-26-139-51", "", "10101023-26-139-51", "10101023-26-139-51"}}) {
        const PayerAccount parts = SplitPayerAccount(typed);
        EXPECT_EQ(parts.checkDigits, check) << typed;
        EXPECT_EQ(parts.number, payer) << typed;
        // One row can hold both accounts because payee and payer have separate columns.
        Row transfer;
        for (const auto &[column, value] : payeeAccountValues(typed) + payerAccountValues(typed))
            transfer.set(column, value);
        EXPECT_EQ(payeeAccountOnPaper(transfer), paper);
        EXPECT_EQ(payerAccountOnPaper(transfer), paper);
    }
    // Built from the NIP without hyphens: 10100071, 2222, 5260250274 and 00, with the check digits
    // 49 worked out from them.
    EXPECT_EQ(ownTaxAccount("526-025-02-74"), "49101000712222526025027400");
    EXPECT_EQ(FormatAccountNumber("10101023-26-139-51"), "10101023-26-139-51");
}
