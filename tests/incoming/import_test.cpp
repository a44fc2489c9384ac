// Documents on their way into the books: which come in, what becomes of the others, and of the file.

#include "incoming/incomingfixture.h"
#include <gmock/gmock.h>

namespace {

// Runs documents through the import and compares what it reports with what the firm's tables hold
// and what the user was asked or told. The helpers build consistent sales and purchases, which the
// tests then change field by field. read() writes them out as import text and passes that to the
// base fixture, so the documents take the way of a real file. Outcomes stay in intake.results,
// while intake.choices, the session's dates and the stored rows carry over from one read to the
// next within a test. Answers have to be queued before the read that asks for them, and
// user.take() hands over what was said.
struct DocumentImportTest : IncomingTest {
    // A net of 100 gives VAT 23 and gross 123, the 123,00 of many expected texts. No payments are
    // set, so what is owed follows from the sum and the due date.
    static ImportDocument sale(const QString &number, Currency net = 100)
    {
        ImportDocument d;
        d.kind = EntryKind::Sale;
        // Both days are set alike. A test that moves a document to another month has to move both,
        // or the sale stays in April and with it the day that the VAT follows.
        d.date = d.other = {2024, 4, 10};
        d.due = {2024, 4, 24};
        d.number = number;
        d.contractor = {.shortName = "BUK", .name = {"Buk sp. z o.o.", "Radom"}, .nip = "9670000308"};
        d.event = "usługa";
        // VAT and gross are worked out from the net, because a document whose parts don't add up
        // is refused. A net of 50 gives 11.50 and 61.50.
        d.rows = {{.column = "7", .net = net, .rate = "23", .vat = net.share(23, 100), .gross = net.share(123, 100)}};
        return d;
    }
    // The column has to change along with the kind, since one that doesn't fit the kind gets the
    // document refused. The ledger stores it one lower: "10" here is 9 there, and the "7" of a
    // sale is 6.
    static ImportDocument purchase(const QString &number, Currency net = 100)
    {
        ImportDocument d = sale(number, net);
        d.kind = EntryKind::Purchase;
        d.rows[0].column = "10";
        return d;
    }
    /// "+ FV 1, - FV 2 (why)": "+" came in, "." was passed over, "-" was refused.
    std::string outcomes() const
    {
        QStringList all;
        // The outcome's value serves as an index into "+.-", so its order matters: 0 came in, 1
        // was passed over, 2 was refused. Reasons run over several parts divided by '\r', and the
        // first one is enough here.
        for (const DocumentOutcome &o : intake.results.outcomes)
            all << QString("+.-")[o.what] + QString(' ') + o.number
                    + (o.reason.isEmpty() ? "" : " (" + o.reason.section('\r', 0, 0) + ')');
        return all.join(", ").toStdString();
    }
    // This name hides the base's read(), which takes the text itself. A test that has to alter the
    // text before it is read calls the base's by its full name.
    void read(const std::vector<ImportDocument> &documents) { IncomingTest::read(writeImportText(documents)); }
};

} // namespace

TEST_F(DocumentImportTest, TheSameFileTwiceAddsNothingTwice)
{
    const std::vector<ImportDocument> documents{sale("FV 1"), sale("FV 1"), sale("FV 1", 50), purchase("FV 2")};
    // One answer is enough for four documents. The second FV 1 equals the first and is passed over
    // without a question; the third has 61,50 instead of 123,00, and that is what the user
    // confirms.
    user.answer(Answer::Yes);
    read(documents);
    EXPECT_THAT(user.take().toStdString(), testing::HasSubstr("- FV 1, BUK, 61,50 (drugi raz w tym pliku)"));
    EXPECT_EQ(outcomes(), "+ FV 1, . FV 1, + FV 1, + FV 2") << "another amount is another document";
    // Contractors and addresses are compared as well as entries and payments, since a second
    // reading could also touch a card or add an address while it adds no entry.
    const auto everything = [] {
        return stored(R"(SELECT count(*) FROM firm."KSIEGA")") + stored(R"(SELECT count(*) FROM firm."PLATNOSC")")
            + stored(R"(SELECT "@I","Skrot","@UC" FROM firm."KONTRAH")") + stored(R"(SELECT * FROM firm."KONTRADR")");
    };
    const std::string before = everything();
    read(documents);
    EXPECT_EQ(outcomes(), ". FV 1, . FV 1, . FV 1, . FV 2");
    EXPECT_EQ(everything(), before);
    // Without this choice a known document is refused instead of passed over. The reason is read
    // directly here, because outcomes() would cut it at the first '\r'.
    intake.choices.skipDuplicates = false;
    read({sale("FV 1")});
    EXPECT_EQ(intake.results.outcomes[0].reason,
              "Taki wpis już istnieje:\rNr dowodu: FV 1\rData wystawienia: 10-04-24\rKontrahent: BUK\rKwota brutto: "
              "123.00");
}

/// A shop corrects an invoice that its office has already, and sends the month again.
TEST_F(DocumentImportTest, ADocumentThatWasCorrectedMeanwhileIsAskedAbout)
{
    read({sale("FV 1"), sale("Paragony"), purchase("FV 5")});
    // Drops what the first read said, so that the takes below hold just the question of their own
    // document.
    user.take();
    ImportDocument date = sale("FV 1"), buyer = sale("FV 1"), nextYear = sale("FV 1"), ofAnother = purchase("FV 5");
    ImportDocument month = sale("FV 1"), buyersMonth = sale("FV 1");
    date.date = date.other = {2024, 4, 11};
    buyer.contractor = ofAnother.contractor = {.shortName = "KLON", .name = {"Klon"}, .nip = "5210000109"};
    nextYear.date = nextYear.other = {2025, 4, 10};
    buyersMonth.contractor = buyer.contractor;
    month.date = month.other = buyersMonth.date = buyersMonth.other = {2024, 5, 2};
    ImportDocument rate = sale("FV 1"), sold = sale("FV 1");
    // Another rate with the same total: 113.89 and 8% of it, 9.11, make 123 again. An equal gross
    // amount must not be enough to take the document for the one in the books.
    rate.rows = {{.column = "7", .net = 113.89_zl, .rate = "8", .vat = 9.11_zl, .gross = 123}};
    sold.other = {2024, 3, 31};
    WorkDates dates = session().dates();
    // Without the longer period the document of April 2025 would be passed over as one of another
    // period, and its number would never be compared.
    dates.periodEnd = QDate(2025, 12, 31);
    session().setDates(dates);
    const std::string before = stored(R"(SELECT count(*) FROM firm."KSIEGA")");
    // Each of these differs from the stored FV 1 in one respect: the amount, the day, the month,
    // the buyer, the rate, the day of sale or the spelling of the number. One difference still
    // means the same document, so the user is asked, and No keeps it out.
    for (const ImportDocument &corrected :
         {sale("FV 1", 50), date, month, buyer, rate, sold, sale("FV1"), sale("fv 01")}) {
        user.answer(Answer::No);
        read({corrected});
        EXPECT_THAT(outcomes(), testing::HasSubstr(" (Księga ma już ten dokument"));
        EXPECT_THAT(user.take().toStdString(), testing::HasSubstr("(w księdze BUK, 10-04-2024, 123,00)"));
    }
    user.answer(Answer::No);
    read({sale("1/2024")}); // typed here with part of its number
    // The number in the books is named here, whereas for FV1 and "fv 01" the message above goes
    // without it.
    EXPECT_THAT(user.take().toStdString(), testing::HasSubstr("(w księdze FV 1, BUK, 10-04-2024, 123,00)"));
    EXPECT_EQ(stored(R"(SELECT count(*) FROM firm."KSIEGA")"), before);
    // This number holds its month and year. So a change of both buyer and month still raises the
    // question, while the same two changes to the plain FV 1 let it in unasked further down.
    ImportDocument other = sale("FV 9/04/2024"), buyerAndMonth = other;
    buyerAndMonth.contractor = buyer.contractor;
    buyerAndMonth.date = buyerAndMonth.other = {2024, 5, 2};
    read({other});
    user.answer(Answer::No);
    read({buyerAndMonth});
    EXPECT_THAT(outcomes(), testing::HasSubstr(" (Księga ma już ten dokument")) << "no other month has that number";
    user.take();
    user.answer(Answer::Yes);
    // Yes brings the corrected document in beside the one that is there; the old entry is not
    // replaced.
    read({sale("FV 1", 50)});
    EXPECT_EQ(outcomes(), "+ FV 1");
    user.take();
    // None of these may ask: the same number a year later, Paragony with another amount, a
    // purchase from another supplier, and FV 1 with both another buyer and another month.
    read({nextYear, sale("Paragony", 50), ofAnother, buyersMonth}); // numbers may begin anew each month
    EXPECT_EQ(outcomes(), "+ FV 1, + Paragony, + FV 5, + FV 1");
    EXPECT_EQ(user.take(), "");
}

/// Whoever works in the next month would take them for documents that the books have.
TEST_F(DocumentImportTest, WhatWasCorrectedOrCameTooLateForItsPeriodIsTold)
{
    const auto on = [](QDate day, const char *number) {
        ImportDocument document = sale(number);
        document.date = document.other = day;
        return document;
    };
    // FV 9 of 5 March gives the books an entry in March. That is why the late FV 1 of 10 March is
    // told at the end, while FV 7 of 29 February lies before the books and is not.
    read({on({2024, 3, 5}, "FV 9"), sale("FV 1"), sale("FV 2")});
    WorkDates dates = session().dates();
    // From here on every document of April belongs to another period and can't come in, whether
    // the books have it or not.
    dates.periodBegin = QDate(2024, 5, 1);
    session().setDates(dates);
    ImportDocument known = sale("FV 1");
    // Number, day and sum agree with the stored FV 1, and just the contractor is called otherwise.
    // It counts as known and is missing from the list of those that the user is told about.
    known.contractor = {.shortName = "BUCZEK", .name = {"Buczek"}};
    read({known, sale("FV 2", 50), sale("FV 3"), on({2024, 3, 10}, "FV 1"), // numbers begin anew each month
          on({2024, 2, 29}, "FV 7"), on({2025, 1, 2}, "FV 8")}); // before these books, and still to come
    // FV 2 comes to 61,50 where the books have 123,00. It can't be imported, but passing it over
    // silently would hide that the entry is out of date, so it is refused with advice. The others
    // get no reason.
    EXPECT_EQ(
        outcomes(),
        ". FV 1, - FV 2 (Dokument z innego lub zamkniętego okresu (61,50) nie jest importowany, ale w księdze "
        "jest inny: BUK, 10-04-2024, 123,00. Jeśli go potem poprawiono, popraw go też w księdze.), . FV 3, . FV 1, "
        ". FV 7, . FV 8");
    // The last list names what was passed over and is not in the books either. FV 1 stands in it
    // for 10 March, not for the one of April that was recognised.
    EXPECT_EQ(listsToOffer(intake.results).back().lines,
              QStringList({"FV 3 z 10-04-24 BUK", "FV 1 z 10-03-24 BUK", "FV 8 z 02-01-25 BUK"}));
}

/// The ledger would have one sum, and its buyer would owe another.
TEST_F(DocumentImportTest, ADocumentWhoseSumIsWrongStaysOut)
{
    ImportDocument wrong = sale("FV 1");
    // 100 and 23 make 123, not 130. The user isn't asked about it: the document is refused
    // outright.
    wrong.rows[0].gross = 130;
    read({wrong});
    EXPECT_EQ(outcomes(), "- FV 1 (Netto 100,00 i VAT 23,00 nie dają brutto 130,00)");
}

/// Takings of a day name nobody.
TEST_F(DocumentImportTest, ADocumentMayHaveVatAlone)
{
    ImportDocument whole = purchase("FV 1"), sold = sale("FV 2"), withoutSum = purchase("FV 3");
    // The net stays at zero, so gross and VAT are equal and the sum still holds.
    whole.rows = {{.column = "10", .rate = "23", .vat = 15, .gross = 15}};
    sold.rows = {{.column = "7", .rate = "23", .vat = 15, .gross = 15}};
    // A gross amount that is left out doesn't count as a wrong sum. It is filled in from net and
    // VAT, and 15 is stored as with the other two.
    withoutSum.rows = {{.column = "10", .rate = "23", .vat = 15}};
    read({whole, sold, withoutSum});
    EXPECT_EQ(outcomes(), "+ FV 1, + FV 2, + FV 3");
    // A dash in the text of stored() is an empty field. The missing net is kept as empty, not as
    // 0.
    EXPECT_EQ(stored(R"(SELECT "Netto","Vat","Brutto" FROM firm."KSIEGPOZ")"), "- 15 15\n- 15 15\n- 15 15");
    EXPECT_EQ(stored(R"(SELECT "Netto","Vat" FROM firm."KSIEGVAT" ORDER BY "@I")"), "- 15\n- 15\n- 15");
    // What the firm owes for a purchase is negative, and what a buyer owes for a sale is positive.
    EXPECT_EQ(stored(R"(SELECT "Do zaplaty" FROM firm."KSIEGA" ORDER BY "@I")"), "-15\n15\n-15");
}

TEST_F(DocumentImportTest, DocumentsWithoutAContractorComeInOnce)
{
    ImportDocument takings = sale("RAP 1");
    // A name without a short name or tax number makes no contractor's card. Such documents have to
    // be recognised by the rest of their data, both within one file and against the books.
    takings.contractor = {.name = {"Paragony"}};
    read({takings, takings});
    EXPECT_EQ(outcomes(), "+ RAP 1, . RAP 1");
    read({takings});
    EXPECT_EQ(outcomes(), ". RAP 1");
    // With duplicates no longer skipped, the same comparison leads to a refusal, so it works
    // without a contractor there too.
    intake.choices.skipDuplicates = false;
    read({takings});
    EXPECT_THAT(outcomes(), testing::StartsWith("- RAP 1 (Taki wpis już istnieje:"));
}

/// Two clerks begin with the same file.
TEST_F(DocumentImportTest, WhatComesInMeanwhileIsNotDoubled)
{
    const QString file = fileOf(writeImportText({sale("1"), sale("2")}));
    // While the outer run is at its second document, another run brings in the whole file. The
    // outer one then has to pass over both, even the first, which it had already reached: a
    // document that was reached is not yet stored, and the books must be compared again when it
    // is.
    intake.onDocument = [&](int place, const QString &) {
        if (place == 2)
            DocumentImport().run(file);
        return true;
    };
    intake.run(file);
    EXPECT_EQ(outcomes(), ". 1, . 2");
    EXPECT_EQ(stored(R"(SELECT count(*) FROM firm."KSIEGA")"), "2");
}

/// Entries that were typed have no gross amount of their own, and perhaps a blank behind the number.
TEST_F(DocumentImportTest, FindsWhatWasTyped)
{
    ImportDocument home = sale("1"), abroad = sale("2");
    abroad.currency = "USD";
    abroad.rate = {4.1234_zl, {2024, 4, 9}, "070/A/NBP/2024"};
    // Both sums agree with the rate of 4.1234: 24.25 USD are 99.99 zł, and the VAT of 23 zł is
    // 5.58 USD, which makes 29.83.
    abroad.rows[0].netForeign = 24.25_zl;
    abroad.rows[0].grossForeign = 29.83_zl;
    read({home, abroad});
    // Turns the imported entries into such as were typed. A comparison by the stored gross amount,
    // or by the exact text of the number, would find neither of them and bring both in again.
    database().exec(R"(UPDATE firm."KSIEGA" SET "Kwota brutto"=NULL,"Nr dowodu"="Nr dowodu"||' ')");
    read({home, abroad});
    EXPECT_EQ(outcomes(), ". 1, . 2");
}

TEST_F(DocumentImportTest, DatesOfOtherPeriods)
{
    WorkDates dates = session().dates();
    // The day itself is closed too: FV 1 bears this very date and stays out.
    dates.generalClose = {2024, 3, 31};
    session().setDates(dates);
    ImportDocument closed = sale("FV 1"), later = sale("FV 2"), without = sale("FV 3"), named = sale("FV 4");
    closed.date = {2024, 3, 31};
    // The first day after the work period, as FV 1 has the last one that is closed. Together they
    // test both edges.
    later.date = {2025, 1, 1};
    // A missing date is treated like one of another period: passed over while those are skipped,
    // refused as invalid otherwise.
    without.date = {};
    // The document's own date is good here. The date of entry that the file names is checked
    // separately, and it alone keeps the document out.
    named.entered = QDate(2023, 5, 1);
    const std::vector<ImportDocument> documents{closed, later, without, named, sale("FV 5")};
    read(documents);
    EXPECT_EQ(outcomes(), ". FV 1, . FV 2, . FV 3, . FV 4, + FV 5");
    // The same documents are now refused, each with its own reason, so that the user learns which
    // date was at fault. FV 5 is passed over, as it came in with the first read.
    intake.choices.skipOtherPeriods = false;
    read(documents);
    EXPECT_EQ(outcomes(),
              "- FV 1 (Data 31-03-24 należy do zamkniętego okresu), - FV 2 (Data 01-01-25 nie należy do wybranego "
              "okresu), - FV 3 (Nieprawidłowa data), - FV 4 (Data wpisu 01-05-23 nie należy do wybranego okresu), . FV "
              "5");
}

/// Also when only the VAT belongs there.
TEST_F(DocumentImportTest, AsksBeforeAClosedDeclarationChanges)
{
    // A closed declaration for March 2024. The documents below are dated 10 April and reach into
    // March by their day of sale or of VAT.
    database().exec(
        R"(INSERT INTO firm."VAT7"("@I","@Data","Rok","Miesiac","Closed") VALUES(1,'2024-03-01',2024,2,1))");
    ImportDocument soldInMarch = sale("1"), settledInMarch = sale("2"), settledInApril = sale("3");
    // No day is given for the VAT, so it follows the day of sale into March.
    soldInMarch.other = {2024, 3, 30};
    settledInMarch.vatDate = {2024, 3, 30};
    settledInApril.other = {2024, 3, 30};
    // Sold in March, but its VAT is settled on 10 April. The closed declaration stays as it was,
    // so nothing may be asked.
    settledInApril.vatDate = settledInApril.date;
    settledInApril.vatMode = "inna data";
    for (const ImportDocument &document : {soldInMarch, settledInMarch}) {
        user.answer(Answer::No);
        // No ends the whole import with an exception; it is not recorded as the refusal of one
        // document. Comparing the complete text afterwards also shows that there was a single
        // question.
        EXPECT_THROW(read({document}), AbortError);
        EXPECT_EQ(user.take(), "? Deklaracja VAT-7 obejmująca datę 30-03-2024 jest już zamknięta. Kontynuować?");
    }
    read({settledInApril});
    EXPECT_EQ(user.take(), "");
    // One row is left in the register, that of the third document. The two that were broken off
    // have stored no VAT.
    EXPECT_EQ(stored(R"(SELECT "Data Vat" FROM firm."KSIEGVAT")"), "2024-04-10");

    ImportDocument inEuro = soldInMarch;
    inEuro.number = "4";
    inEuro.currency = "EUR";
    inEuro.rate = {4, {2024, 4, 9}, "1/A"};
    // Yes brings the document in although the declaration is closed, and the one in euro has to
    // behave like the one in zł.
    for (const ImportDocument &document : {soldInMarch, inEuro}) {
        user.answer(Answer::Yes);
        read({document});
        user.take();
        // The books must be searched before the declaration is checked. In the other order the
        // user would be asked about a document that isn't going to come in.
        read({document}); // it is there by now
        EXPECT_EQ(user.take(), "");
    }
}

/// What the user chose about kinds, columns and dates.
TEST_F(DocumentImportTest, Choices)
{
    ImportDocument sold = sale("1"), bought = purchase("2"), untold = sale("3");
    untold.kind = EntryKind::None;
    // The documents are issued on the 12th and sold on the 10th, so the day of entry in the result
    // tells which of the two dates was used.
    sold.date = untold.date = {2024, 4, 12};
    // Empties the ledger first, or the second call would pass over the documents of the first.
    // Each row of the result holds the number, the kind, the stored column and the day of entry.
    const auto entered = [&](const ImportChoices &choices) {
        storeUncounted(R"(DELETE FROM firm."KSIEGA")");
        intake.choices = choices;
        read({sold, bought, untold});
        return stored(R"(SELECT "Nr dowodu","Rodzaj","Kolumna",substr("k"."Data wpisu",9,2) FROM firm."KSIEGA" "k"
                         JOIN firm."KSIEGPOZ" "p" ON "p"."@IKsiega"="k"."@I" ORDER BY "Nr dowodu")");
    };
    // The file's columns 7 and 10 are stored as 6 and 9. Document 3 is missing, because without a
    // kind and without a choice it is refused.
    EXPECT_EQ(entered({}), "1 1 6 12\n2 5 9 10");
    EXPECT_THAT(outcomes(), testing::HasSubstr("- 3 (Nie można automatycznie określić rodzaju dokumentu"));
    // An internal invoice takes two rows, in columns 8 and 13. The choice for sales also gives a
    // kind to document 3, which has none of its own.
    EXPECT_EQ(entered({.sales = EntryKind::InternalInvoice, .purchases = EntryKind::EuAcquisition}),
              "1 9 8 12\n1 9 13 12\n2 6 9 10\n3 9 8 12\n3 9 13 12");
    // The sale is entered on the 10th, when it was sold, and stands in column 8 instead of 6,
    // since it goes to the VAT register alone. Naming plain Sale as the kind doesn't help document
    // 3: it stays out.
    EXPECT_EQ(entered({.enteredWhenSold = true, .onlyVatRegister = true, .sales = EntryKind::Sale}),
              "1 1 8 10\n2 5 9 10");
}

/// In a lump-sum firm the VAT of an internal invoice is no cost that counts, but no revenue either.
/// The till's takings have its revenue, its VAT and its money.
TEST_F(DocumentImportTest, AnInvoiceToAReceiptCountsOnce)
{
    std::vector<ImportDocument> documents;
    for (const int number : {1, 2, 3}) {
        documents.push_back(sale("FV " + QString::number(number)));
        documents.back().fiscalReceipt = true;
        // Whether an invoice was paid in cash is left unsaid, not denied. What is still owed then
        // has to follow from the due date.
        documents.back().cash.reset();
        documents.back().payments.clear();
    }
    // Due on its own day, it counts as paid with the receipt: nothing is owed and no payment is
    // stored. The second invoice is due 14 days later, and the third says that it is not cash, so
    // both owe 123.
    documents[0].due = documents[0].date;
    documents[1].due = documents[1].date.addDays(14);
    documents[2].cash = false;
    intake.choices.onlyVatRegister = true;
    read(documents);
    EXPECT_EQ(stored(R"(SELECT "Tylko rejestr VAT","Paragon_fiskalny","Do zaplaty",
                          (SELECT count(*) FROM firm."PLATNOSC" WHERE "@IDoc"=k."@I") FROM firm."KSIEGA" k ORDER BY "@I")"),
              "1 1 - 0\n1 1 123 1\n1 1 123 1");
    // Joins the questions of all lists, so the checks don't depend on which lists there are or on
    // their order.
    const auto told = [this] {
        QString questions;
        for (const ResultList &list : listsToOffer(intake.results))
            questions += list.question;
        return questions.toStdString();
    };
    EXPECT_THAT(told(), testing::Not(testing::HasSubstr("do paragonów")));
    intake.choices.onlyVatRegister = false;
    // Under its old number the document would be passed over as known, and the list would have
    // nothing to tell.
    documents[0].number = "FV 4";
    read(std::vector{documents[0]});
    EXPECT_THAT(told(), testing::HasSubstr("Faktury do paragonów (1) są w przychodach, a ich VAT nie jest liczony"));
}

TEST_F(DocumentImportTest, VatOfAnInternalInvoiceIsNoRevenue)
{
    setFirm("Ksiegowosc", Books::LumpSum);
    intake.choices.sales = EntryKind::InternalInvoice;
    read({sale("1")});
    // The internal invoice has two rows here as well: the net of 100 in column 8 and the VAT of 23
    // in column 16, where the firm of the test above uses column 13.
    EXPECT_EQ(stored(R"(SELECT "Kolumna","Netto" FROM firm."KSIEGPOZ" ORDER BY "@I")"), "8 100\n16 23");
    EXPECT_EQ(stored(R"(SELECT coalesce("Przychod",0) FROM firm."KSIEGA")"), "0");
}

TEST_F(DocumentImportTest, WhoPaysNoVatHasItAsACost)
{
    // The firm pays VAT from 1 April 2024. The purchase of 31 March is therefore stored with 123
    // net and no VAT, and the one of April with 100 and 23.
    database().exec(R"(INSERT INTO bin."VATTYPE"("@I","@IFirma","Od","Do","EnableVat")
                       VALUES(1,1,'2000-01-01','2024-03-31',0),(2,1,'2024-04-01',NULL,1))");
    ImportDocument before = purchase("1"), after = purchase("2");
    before.date = before.other = {2024, 3, 31};
    read({before, after});
    EXPECT_EQ(stored(R"(SELECT "Netto",coalesce("Vat",0),"Brutto" FROM firm."KSIEGPOZ" ORDER BY "@I")"),
              "123 0 123\n100 23 123");
    // The stored net of 123 differs from the 100 in the file. The comparison has to allow for
    // that, or the document would come in with every reading.
    read({before});
    EXPECT_EQ(outcomes(), ". 1");
}

TEST_F(DocumentImportTest, InternalInvoices)
{
    using enum EntryKind;
    std::vector<ImportDocument> documents;
    for (const EntryKind kind : {Purchase, ServiceImport, BuyerIsTaxpayer, GoodsImport}) {
        // The number is the size of the list before the document is added, so they run from 0 to
        // 3. Number 0 is the plain purchase.
        documents.push_back(purchase(QString::number(documents.size())));
        documents.back().kind = kind;
    }
    // Three of the kinds now need an internal invoice of their own. While the firm has no
    // definition for one, they are refused and just the plain purchase comes in.
    intake.choices.internalInvoices = true;
    read(documents);
    EXPECT_THAT(outcomes(), testing::StartsWith("+ 0, - 1 (Nieokreślona definicja faktury wewnętrznej"));

    // One definition is enough, even with nothing filled in. The table has to be open before a
    // record can be added.
    ledger.tblFWewType.EnsureOpen();
    ledger.tblFWewType.append();
    ledger.tblFWewType.post();
    read(documents);
    EXPECT_EQ(outcomes(), ". 0, + 1, + 2, + 3");
    // The internal invoices are numbered 1 to 3 in the order of the file; the plain purchase has
    // neither the mark nor a number.
    EXPECT_EQ(stored(R"(SELECT "Nr dowodu","FWew",coalesce("@NrFWew",0) FROM firm."KSIEGA" ORDER BY "Nr dowodu")"),
              "0 0 0\n1 1 1\n2 1 2\n3 1 3");
    EXPECT_THAT(successText(intake.results).toStdString(), testing::EndsWith("\rWystawiono 3 faktury wewnętrzne."));
}

TEST_F(DocumentImportTest, WithoutADueDateNoneFollows)
{
    ImportDocument agreed = sale("1"), open = sale("2");
    open.due = {};
    open.contractor = {.shortName = "JEŻ"}; // who usually has 14 days
    read({agreed, open});
    // The term is empty in the entry and in its payment alike. The 14 days from the contractor's
    // card are not put in its place.
    EXPECT_EQ(stored(R"(SELECT "k"."Termin","p"."Termin" FROM firm."KSIEGA" "k"
                        JOIN firm."PLATNOSC" "p" ON "p"."@IDoc"="k"."@I" ORDER BY "Nr dowodu")"),
              "2024-04-24 2024-04-24\n- -");
}

/// Without one no declaration would have it.
TEST_F(DocumentImportTest, VatHasADay)
{
    ImportDocument undated = sale("1"), empty = sale("2"), same = sale("3"), later = sale("4");
    undated.other = {};
    // A date that is given but invalid is treated like none.
    empty.vatDate = QDate();
    same.vatMode = "inna data";
    same.vatDate = same.date;
    later.vatDate = {2024, 5, 2};
    read({undated, empty, same, later});
    // The first two take the document's own date and keep the usual method, 15. A day or method
    // that the file names leads to method 9, even where the day is the document's own, and a named
    // day alone is enough for it.
    EXPECT_EQ(stored(R"(SELECT "Nr dowodu","Sposob rozlicz. vat","Data Vat" FROM firm."KSIEGA" "k"
                        JOIN firm."KSIEGVAT" "v" ON "v"."@IKsiega"="k"."@I" ORDER BY "Nr dowodu")"),
              "1 15 2024-04-10\n2 15 2024-04-10\n3 9 2024-04-10\n4 9 2024-05-02");
}

TEST_F(DocumentImportTest, WhatIsPaid)
{
    ImportDocument part = purchase("1"), set = sale("2"), cash = sale("3");
    // A payment made in part is split: 23 are stored as paid on 11 April, and the remaining 100 as
    // a row of their own that is still open.
    part.payments = {{.toPay = 123,
                      .due = {2024, 5, 1},
                      .form = "Gotówka",
                      .paid = 23,
                      .paidOn = {2024, 4, 11},
                      .cashDocument = "KW 7"}};
    // The instalments come to 103, but the document to 123. The last one is raised from 80 to 100,
    // so that nothing of the document is left unasked.
    set.payments = {{.toPay = 23, .due = {2024, 4, 12}, .form = "Przelew", .origin = 7, .setOffWith = 8},
                    {.toPay = 80, .due = {2024, 4, 13}, .form = "Karta", .origin = 8, .setOffWith = 7}};
    // Cash decides the form of payment but doesn't mean that it was paid: the row says Gotówka
    // with 0 paid.
    cash.cash = true;
    read({part, set, cash});
    const auto payments = [] {
        return stored(R"(SELECT "Nr_faktury","p"."Rodzaj","ToPay",coalesce("Paid",0),"Data","p"."Termin","Forma"
                         FROM firm."PLATNOSC" "p" JOIN bin."FORMA" "f" ON "f"."@I"="p"."@IForma"
                         ORDER BY "Nr_faktury","p"."@I")");
    };
    EXPECT_EQ(payments(),
              "1 1 23 23 2024-04-11 2024-05-01 Gotówka\n1 1 100 0 - 2024-05-01 Gotówka\n"
              "2 0 23 0 - 2024-04-12 Przelew\n2 0 100 0 - 2024-04-13 Przelew\n"
              "3 0 123 0 - 2024-04-24 Gotówka")
        << "instalments ask for all of the document";
    // Both instalments keep the numbers 7 and 8 that they had in the file, and each is linked to a
    // counterpart.
    EXPECT_EQ(stored(R"(SELECT "@ImportI","b"."@ImportI" FROM firm."PLATNOSC" "a"
                        JOIN firm."PLATNOSC" "b" USING("@ImportI") WHERE "@ImportI">0 AND "a"."@IKomp">0)"),
              "7 7\n8 8");

    // Entries and payments are both removed, or the same documents would be passed over and the
    // old payments would mix with the new ones.
    storeUncounted(R"(DELETE FROM firm."KSIEGA")");
    database().exec(R"(DELETE FROM firm."PLATNOSC")");
    // This choice goes before what the file says about payment. The first document is now paid in
    // full on its own day, 10 April, in one row instead of two, but the cash document KW 7 is
    // kept.
    intake.choices.paidInCash = true;
    read({part, cash});
    EXPECT_EQ(payments(), "1 1 123 123 2024-04-10 2024-05-01 Gotówka\n3 0 123 123 2024-04-10 2024-04-24 Gotówka");
    EXPECT_EQ(stored(R"(SELECT "KP" FROM firm."PLATNOSC" WHERE "KP" IS NOT NULL)"), "KW 7");

    user.take();
    // Neither a payment nor cash is named in these documents, so paidInCash is not applied without
    // asking. No leaves 0 paid, Yes makes it 123. Each turn needs a number of its own, as the
    // first document is in the books by the second turn.
    for (const auto &[answer, paid] : {std::pair{Answer::No, "0"}, {Answer::Yes, "123"}}) {
        database().exec(R"(DELETE FROM firm."PLATNOSC")");
        user.answer(answer);
        read({sale(answer == Answer::No ? "4" : "5")});
        EXPECT_EQ(stored(R"(SELECT coalesce("Paid",0) FROM firm."PLATNOSC")"), paid);
        EXPECT_THAT(user.take().toStdString(), testing::HasSubstr("dokumenty bez formy płatności"));
    }
}

/// An invoice in dollars can be paid in zł, and one in zł in dollars. 24.25 USD are 100 zł, and the VAT is 23 zł.
TEST_F(DocumentImportTest, WhatIsPaidInAnotherCurrency)
{
    const auto inDollars = [](const char *number, std::vector<ImportDocument::Payment> payments) {
        ImportDocument document = sale(number);
        document.currency = "USD";
        document.rate = {4.1234_zl, {2024, 4, 9}, "070/A/NBP/2024"};
        document.rows[0].netForeign = 24.25_zl;
        document.rows[0].grossForeign = 29.83_zl;
        document.payments = std::move(payments);
        return document;
    };
    const QDate on(2024, 4, 20);
    ImportDocument home = sale("6");
    // 30 USD at 4.2 are 126 zł, more than the 123 owed. The invoice is still stored as 123 zł
    // paid, and the other 3 don't become an exchange difference.
    home.payments = {{.toPay = 30, .paid = 30, .paidOn = on, .rate = 4.2_zl, .currency = "USD"}};
    read({inDollars("1", {{.toPay = 128, .paid = 128, .paidOn = on, .currency = "PLN"}}),
          inDollars("2",
                    {{.toPay = 23, .currency = "PLN"},
                     {.toPay = 60, .paid = 60, .paidOn = on, .currency = "PLN"},
                     {.toPay = 40, .currency = "PLN"}}),
          inDollars(
              "3",
              {{.toPay = 24.25_zl, .paid = 24.25_zl, .paidOn = on, .rate = 4_zl}, {.toPay = 23, .currency = "PLN"}}),
          inDollars("4", {{.toPay = 73, .paid = 73, .paidOn = on, .currency = "PLN"}}),
          inDollars("5", {{.toPay = 123, .paid = 73, .paidOn = on, .currency = "PLN"}}), home});
    EXPECT_EQ(outcomes(), "+ 1, + 2, + 3, + 4, + 5, + 6");
    const auto payments = [](const char *number) {
        return stored(QString(R"(SELECT CASE WHEN "@IWalutaToPay"=1 THEN 'PLN' ELSE 'USD' END,"ToPayWaluta","ToPay",
                                        "PaidWaluta","Paid","Kurs","RoznicaKurs" FROM firm."PLATNOSC"
                                 WHERE "Nr_faktury"='%1' ORDER BY "@I")")
                          .arg(number));
    };
    // Of the 128 zł paid, 23 go to the VAT first. The other 105 are for 24.25 USD booked at 100:
    // the rate is 105 / 24.25 = 4.3299, and the difference 5.
    EXPECT_EQ(payments("1"), "PLN 23 23 23 23 1 -\nUSD 24.25 100 24.25 105 4.3299 5");
    // The net is shared out by its worth in zł: 60 of 100 are 14.55 of 24.25 USD, and 40 are 9.70.
    // The rate of the paid part is 60 / 14.55 = 4.1237, which comes from rounding and makes no
    // difference.
    EXPECT_EQ(payments("2"), "PLN 23 23 - - - -\nUSD 14.55 60 14.55 60 4.1237 -\nUSD 9.7 40 - - - -");
    // Paid in dollars at 4, the 24.25 USD brought 97 zł instead of 100, hence -3. The VAT in zł
    // stays open.
    EXPECT_EQ(payments("3"), "USD 24.25 100 24.25 97 4 -3\nPLN 23 23 - - - -");
    // 73 zł cover the VAT of 23 and 50 of the net. Half of 24.25 USD is rounded to 12.13, and the
    // open row takes the 12.12 that are left, so the two still add up.
    const std::string part = "PLN 23 23 23 23 1 -\nUSD 12.13 50 12.13 50 4.122 -\nUSD 12.12 50 - - - -";
    EXPECT_EQ(payments("4"), part) << "no more than it is worth";
    EXPECT_EQ(payments("5"), part);
    EXPECT_EQ(payments("6"), "PLN 123 123 123 123 1 -") << "an invoice in zł has no exchange difference";
    // The entry repeats the sums of its payments. The second one still owes 23 + 40 = 63 zł, but
    // in dollars just the 9.70, as the VAT is owed in zł.
    EXPECT_EQ(
        stored(R"(SELECT "Nr dowodu","Do zaplaty","DoZaplatyWaluta","RoznicaKurs" FROM firm."KSIEGA" ORDER BY 1)"),
        "1 - - 5\n2 63 9.7 -\n3 23 - -3\n4 50 12.12 -\n5 50 12.12 -\n6 - - -");
}

/// Files of shops don't say in which currency the VAT is owed, but what the invoice comes to.
TEST_F(DocumentImportTest, AnInvoiceInEuroIsOwedAsItSays)
{
    ImportDocument document = sale("");
    document.currency = "EUR";
    document.rate = {4, {2024, 4, 9}, "070/A/NBP/2024"};
    document.rows[0].netForeign = 25;
    // 25 EUR at 4 are the net of 100 zł, and the VAT of 23 zł is 5.75 EUR. A gross of 30.75 holds
    // both, so all is owed in euro; a gross of 25 leaves the VAT out, and 23 zł are owed apart
    // from it.
    for (const auto &[number, gross, owed] : {std::tuple{"1", 30.75_zl, "30.75"}, {"2", 25_zl, "23\n25"}}) {
        document.number = number;
        document.rows[0].grossForeign = gross;
        // Takes the line about the currency of the VAT out of the written text. The document can't
        // be written without it, so the base's read() is called with the altered text.
        IncomingTest::read(writeImportText({document}).replace("VPLN\t1\r\n", ""));
        EXPECT_EQ(
            stored(
                QString(R"(SELECT "ToPayWaluta" FROM firm."PLATNOSC" WHERE "Nr_faktury"='%1' ORDER BY 1)").arg(number)),
            owed);
    }
}

TEST_F(DocumentImportTest, ContractorsAreFoundOrMade)
{
    setFirm("ImportIdent", 0);
    database().exec(R"(INSERT INTO firm."KONTRAH"("@I","Skrot") VALUES(30,'DĄB'))");
    ImportDocument known = sale("1"), byName = sale("2"), taken = sale("3"), nobody = sale("4"), moved = sale("5");
    // Found by the tax number in spite of another short name; the prefix, the blank and the dashes
    // don't count.
    known.contractor = {.shortName = "inaczej", .name = {"Żółć"}, .nip = "PL 521-000-01-09"};
    // Contractor 30 has no tax number to be found by, so the short name finds him, and the number
    // of the document is then put on his card.
    byName.contractor = {.shortName = "DĄB", .name = {"Dąb"}, .nip = "9670000308"};
    // The short name belongs to contractor 21, who has another tax number. He must not be taken
    // for this buyer, nor can a second card have his short name, so the document is refused.
    taken.contractor = {.shortName = "ŻÓŁĆ", .name = {"Ktoś"}, .nip = "7790000505"};
    nobody.contractor = {.name = {"Paragony"}};
    moved.contractor = {.shortName = "inaczej", .name = {"Żółć", "Radom"}, .nip = "5210000109"};
    read({known, byName, taken, nobody, moved, known});
    EXPECT_EQ(outcomes(), "+ 1, + 2, - 3 (Nie można zatwierdzić kontrahenta:), + 4, + 5, . 1");
    EXPECT_EQ(stored(R"(SELECT "Nr dowodu","@IKontrah","Dane" FROM firm."KSIEGA"
                        LEFT JOIN firm."KONTRADR" "a" ON "a"."@I"="@IKontrAdr" ORDER BY "Nr dowodu")"),
              "1 21 Żółć\n2 30 Dąb\n4 - -\n5 21 Żółć\r\nRadom")
        << "each document names the address that stands on it";
    // The card was found and its address changed, but the remark that the firm wrote on it has to
    // outlive that.
    EXPECT_EQ(stored(R"(SELECT "Uwagi" FROM firm."KONTRAH" WHERE "@I"=21)"), "stały odbiorca");
    EXPECT_EQ(stored(R"(SELECT "Nip" FROM firm."KONTRAH" WHERE "@I"=30)"), "9670000308") << "he has one now";
}

/// Else a supplier's card would take the name of a customer whom a shop calls the same for short, and keep its account.
TEST_F(DocumentImportTest, AShortNameAloneTellsNobodyElse)
{
    database().exec(R"(UPDATE firm."KONTRAH" SET "Dane"='Miś Hurt Sp. z o.o.' WHERE "@I"=21)"); // with a NIP
    // This card has neither a tax number nor an address. Whether a document belongs to it can be
    // judged by the name alone.
    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Dane") VALUES(31,'OSA','Anna Osa'))");
    const auto from = [](const char *number, const char *shortName, const char *name, const char *nip,
                         const char *street = "ul. Leśna 1") {
        ImportDocument document = sale(number);
        document.contractor = {.shortName = shortName, .name = {name, street}, .nip = nip};
        return document;
    };
    // Jan Misiak has nothing in common with Miś Hurt, whereas MIŚ HURT matches in spite of its
    // case and the missing legal form. Of the two for OSA, the one that shares the word Osa with
    // the card comes in and the other is refused, although both have the same tax number.
    read({from("1", "ŻÓŁĆ", "Jan Misiak", ""), from("2", "ŻÓŁĆ", "MIŚ HURT", ""),
          from("3", "OSA", "Firma Zielona Sp. z o.o.", "9670000308"), from("4", "OSA", "Osa, sklep", "9670000308")});
    // Leaves the reasons out, as they are long here and one of them is checked on its own.
    const auto came = [this] {
        std::string all;
        for (const DocumentOutcome &outcome : intake.results.outcomes)
            all += "+.-"[outcome.what] + outcome.number.toStdString() + ' ';
        return all;
    };
    EXPECT_EQ(came(), "-1 +2 -3 +4 ");
    EXPECT_THAT(outcomes(), testing::HasSubstr("Skrót ŻÓŁĆ ma w kartotece inny kontrahent: Miś Hurt Sp. z o.o."));
    EXPECT_EQ(stored(R"(SELECT "@IKontrah" FROM firm."KSIEGA" ORDER BY "Nr dowodu")"), "21\n31");

    // The order matters. Number 5 makes the card. Number 6 shares the surname but neither the full
    // name nor the street, and is refused. Number 7 has the same name and moves the card to Nowa
    // 3, and by that street number 8 is recognised under a new name.
    read({from("5", "KWIATEK", "Anna Kwiatek", ""), from("6", "KWIATEK", "Jan Kwiatek", "", "ul. Polna 2"),
          from("7", "KWIATEK", "Anna Kwiatek", "", "ul. Nowa 3"), from("8", "KWIATEK", "Anna Lis", "", "ul. Nowa 3")});
    EXPECT_EQ(came(), "+5 -6 +7 +8 ") << "she moved, then she married";

    // A card with another short name, but with his name and street in one line. The refused
    // document now finds it by these and no longer meets the card of KWIATEK.
    storeUncounted(
        R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Dane") VALUES(99,'KWIATEK J','Jan Kwiatek ul. Polna 2'))");
    read({from("6", "KWIATEK", "Jan Kwiatek", "", "ul. Polna 2")});
    EXPECT_EQ(came(), "+6 ");
    EXPECT_EQ(stored(R"(SELECT "@IKontrah" FROM firm."KSIEGA" WHERE "Nr dowodu"='6')"), "99");
}

/// A late file would bring back the address from which he has moved.
TEST_F(DocumentImportTest, AnOlderDocumentLeavesTheCardAsItIs)
{
    const auto from = [](int day, const char *number, const char *street) {
        ImportDocument document = sale(number);
        document.date = document.other = {2024, 4, day};
        document.contractor.name = {"Buk", street};
        return document;
    };
    // The newer document comes first, so the older one must not undo what it wrote. The second
    // file tries the same with a card that was there before it.
    read({from(22, "1", "Nowa"), from(2, "2", "Stara")});
    read({from(3, "3", "Dawna"), from(25, "4", "Nowa"), from(21, "5", "Stara")});
    EXPECT_EQ(stored(R"(SELECT "Dane" FROM firm."KONTRAH" WHERE "Skrot"='BUK')"), "Buk\r\nNowa");
    // Each entry keeps the address of its own document, whatever the card says. The first five
    // characters, "Buk" and the line break, are cut off.
    EXPECT_EQ(stored(R"(SELECT "Nr dowodu",substr("Dane",6) FROM firm."KSIEGA"
                        JOIN firm."KONTRADR" "a" ON "a"."@I"="@IKontrAdr" ORDER BY 1)"),
              "1 Nowa\n2 Stara\n3 Dawna\n4 Nowa\n5 Stara");
    // Later than 25 April, the newest so far, so this one does change the card.
    read({from(26, "6", "Nowsza")});
    EXPECT_EQ(stored(R"(SELECT "Dane" FROM firm."KONTRAH" WHERE "Skrot"='BUK')"), "Buk\r\nNowsza");
}

/// Branches have one tax number.
TEST_F(DocumentImportTest, SeveralContractorsMayHaveOneNumber)
{
    setFirm("ImportIdent", 3); // by their short names
    ImportDocument branch = sale("1");
    branch.contractor = {.shortName = "ŻÓŁĆ 2", .name = {"Żółć, oddział"}, .nip = "5210000109"};
    read({branch});
    EXPECT_EQ(outcomes(), "+ 1");
    // The "W" marks a warning, where a question begins with "?". No answer is needed, and the
    // second contractor is made with the same number.
    EXPECT_EQ(user.take(), "W Wpisany numer NIP (5210000109) mają już kontrahenci:\r\n\r\nŻÓŁĆ");
}

/// Nobody can be asked while others wait for the table.
TEST_F(DocumentImportTest, AContractorWhoIsBeingTypedElsewhere)
{
    // Stands for the other user: editing the row of contractor 21 locks it. The edit has to begin
    // before the read and last beyond it.
    Table elsewhere(database(), "KONTRAH");
    elsewhere.open();
    elsewhere.locateKnown("@I", {21});
    elsewhere.edit();
    ImportDocument moved = sale("1");
    moved.contractor = {.shortName = "ŻÓŁĆ", .name = {"Nowa 2"}, .nip = "5210000109"};
    // The new address would have to be written to the locked card, so the first document is
    // refused at once instead of waiting. The second has another contractor and still comes in.
    read({moved, sale("2")});
    EXPECT_EQ(outcomes(), "- 1 (Pozycja zablokowana przez innego użytkownika), + 2");
}

/// An address that no entry names is written over by the next one.
TEST_F(DocumentImportTest, ARefusedDocumentLeavesNoAddressBehind)
{
    ImportDocument refused = sale("1"), moved = sale("2"), back = sale("3");
    // The first and the third document have the same address. If the refused one left it behind,
    // the second would write over it, and the third might be given a row that says Nowa 2.
    refused.contractor = back.contractor = {.shortName = "ŻÓŁĆ", .name = {"Stara 1"}, .nip = "5210000109"};
    moved.contractor = {.shortName = "ŻÓŁĆ", .name = {"Nowa 2"}, .nip = "5210000109"};
    refused.payments = {{.toPay = 1, .currency = "USD"}, {.toPay = 1, .currency = "EUR"}}; // which the document hasn't
    read({refused, moved, back});
    // The reason is not checked but printed if the test fails.
    EXPECT_EQ(outcomes().substr(0, 3), "- 1") << outcomes();
    EXPECT_EQ(stored(R"(SELECT "Nr dowodu","Dane" FROM firm."KSIEGA"
                        JOIN firm."KONTRADR" "a" ON "a"."@I"="@IKontrAdr" ORDER BY "Nr dowodu")"),
              "2 Nowa 2\n3 Stara 1");
}

/// What the dictionaries lack is added once.
TEST_F(DocumentImportTest, DictionariesFollowTheDocuments)
{
    ImportDocument abroad = sale("1"), again = sale("2"), other = sale("3");
    abroad.currency = "USD";
    abroad.rate = {4.1234_zl, {2024, 4, 9}, "070/A/NBP/2024"};
    abroad.contract = "Budowa";
    abroad.rows[0].netForeign = 24.25_zl;
    abroad.rows[0].grossForeign = 29.83_zl;
    // The whole document is copied, so the number has to be set once more.
    again = abroad;
    again.number = "2";
    // Event and contract differ from the first in case alone. Both have to lead to the entries
    // that exist, which is why the result shows the first spelling for all documents.
    again.event = "USŁUGA";
    again.contract = "BUDOWA";
    other = abroad;
    other.number = "3";
    // Another rate under the same day and table number. The document keeps its 4.2, but the stored
    // rate of the bank is not changed, and the entry refers to no table.
    other.rate.rate = 4.2_zl;
    intake.choices.eventsByName = true;
    read({abroad, again, other});
    EXPECT_EQ(outcomes(), "+ 1, + 2, + 3");
    EXPECT_EQ(stored(R"(SELECT "k"."Nr dowodu","k"."Kurs","KursV","Tabela","Kwota brutto","Zdarzenie","Kontrakt"
                        FROM firm."KSIEGA" "k" LEFT JOIN bin."WALPOZ" "w" ON "w"."@I"="@IKurs"
                        JOIN firm."ZDARZEN" "z" ON "z"."@I"="@IZdarzenie1" JOIN firm."KSIEGPOZ" "p"
                        ON "@IKsiega"="k"."@I" JOIN firm."KNTRKTKS" "t" ON "t"."@I"="p"."@IKontrakt"
                        ORDER BY "k"."@I")"),
              "1 4.1234 4.1234 070/A/NBP/2024 29.83 usługa Budowa\n2 4.1234 4.1234 070/A/NBP/2024 29.83 usługa "
              "Budowa\n3 4.2 4.2 - 29.83 usługa Budowa")
        << "the bank's rate of a day is that of all firms";
    EXPECT_EQ(stored(R"(SELECT "ToPayWaluta","ToPay","@IWalutaToPay" FROM firm."PLATNOSC" WHERE "Nr_faktury"='1')"),
              "24.25 100 2\n23 23 1")
        << "the VAT is paid in zł";
}

TEST_F(DocumentImportTest, CorrectionsNameWhatTheyCorrect)
{
    ImportDocument first = purchase("1"), correction = purchase("2"), ofReceipt = purchase("3");
    first.origin = {.invoice = 50, .receipt = 60};
    correction.origin = {.invoice = 51, .corrected = 50};
    ofReceipt.origin = {.invoice = 52, .correctedReceipt = 60};
    // Here the corrected invoice comes in with the same file. The next read names it by its
    // receipt after it was stored earlier, so both its numbers have to be kept in the books.
    read({first, correction});
    read({ofReceipt});
    EXPECT_EQ(stored(R"(SELECT "k"."Nr dowodu","o"."Nr dowodu" FROM firm."KSIEGA" "k"
                        JOIN firm."KSIEGA" "o" ON "o"."@I"="k"."@KorektaDoI" ORDER BY "k"."@I")"),
              "2 1\n3 1");
}

/// Whatever method the firm has by now.
TEST_F(DocumentImportTest, VatOfACorrectionIsSettledAsThatOfItsInvoice)
{
    // Goes up by two in each round, since a document that uses a number twice would be passed over
    // or take the wrong invoice for its origin.
    int invoice = 50;
    for (const Books::Method then : {Books::Accrual, Books::Cash})
        for (const Books::Method now : {Books::Accrual, Books::Cash}) {
            ImportDocument first = purchase(QString::number(invoice)),
                           correction = purchase(QString::number(invoice + 1));
            first.origin = {.invoice = invoice};
            correction.origin = {.invoice = invoice + 1, .corrected = invoice};
            invoice += 2;
            for (const auto &[method, document] : {std::pair{then, first}, {now, correction}}) {
                // The method is set before each of the two reads, so the correction arrives when
                // the firm may already have changed it.
                database().exec(R"(UPDATE bin."FIRM" SET "MetodaKasowaNew"=?1)", {int(method)});
                read({document});
            }
            // The two newest entries are the invoice and its correction. Both have to show the
            // method of the invoice, 2 for cash and 0 for accrual, also in the rounds where the
            // firm has the other one by then.
            EXPECT_EQ(stored(R"(SELECT "Sposob rozlicz. vat" FROM firm."KSIEGA" ORDER BY "@I" DESC LIMIT 2)"),
                      then == Books::Cash ? "2\n2" : "0\n0")
                << then << now;
        }
}

TEST_F(DocumentImportTest, AServiceForATaxpayerOfTheEuIsMarked)
{
    ImportDocument service = sale("1"), atHome = sale("2");
    service.kind = atHome.kind = EntryKind::ServiceExport;
    service.contractor = {.shortName = "HANS", .name = {"Hans GmbH"}, .nip = "DE811907980"};
    for (ImportDocument *document : {&service, &atHome})
        document->rows[0] = {.column = "7", .net = 100, .rate = "np", .gross = 100};
    read({service, atHome});
    EXPECT_EQ(stored(R"(SELECT k."Nr dowodu",k."WewExpUsl",v."UE" FROM firm."KSIEGA" k
                        JOIN firm."KSIEGVAT" v ON v."@IKsiega"=k."@I" ORDER BY k."@I")"),
              "1 1 0\n2 0 1");
}

/// A document of books that the firm doesn't keep is the user's decision.
TEST_F(DocumentImportTest, ColumnsOfOtherBooks)
{
    ImportDocument lumpSum = sale("1");
    lumpSum.rows[0].column = "3";
    // Each document asks anew, so the two answers belong to the first and the second. No refuses
    // just its own document, and the import goes on.
    user.answer(Answer::No);
    user.answer(Answer::Yes);
    read({lumpSum, lumpSum});
    EXPECT_EQ(user.take().section('\n', 0, 0),
              "? Importowane dokumenty dotyczą EWIDENCJI SPRZEDAŻY (RYCZAŁT), a rodzaj rozliczeń w aktualnej firmie to "
              "KSIĘGA PRZYCHODÓW I ROZCHODÓW. Kontynuować?");
    EXPECT_EQ(outcomes(), "- 1 (Operation aborted), + 1");
}

TEST_F(DocumentImportTest, NoSaleStandsInTheRegisterOfPurchases)
{
    ImportDocument crossed = sale("1");
    // The file alone is at fault here, so there is no question as with the columns of other books,
    // but a refusal.
    crossed.rows[0].column = "4";
    read({crossed});
    EXPECT_EQ(outcomes(), "- 1 (Kolumna 4 nie pasuje do rodzaju dokumentu S - Sprzedaż)");
}

TEST_F(DocumentImportTest, ABreakLeavesWholeDocumentsAndTheRestOfTheFile)
{
    // Each text is a complete file of one document, so they can be strung together and parts of
    // them compared later. The day 40 makes the second one unreadable.
    const QByteArray one = writeImportText({sale("1")}),
                     bad = writeImportText({sale("2")}).replace("D\t10-04", "D\t40-04"),
                     three = writeImportText({sale("3")}), four = writeImportText({sale("4")});
    const QString file = fileOf(one + bad + three + four, "faktury.buf");
    // False at the fourth document stops the run before that one is imported.
    intake.onDocument = [](int place, const QString &) { return place < 4; };
    EXPECT_THROW(intake.run(file), Error);
    // The number is empty because the date could not be read. The bad document doesn't end the
    // run; the third still comes in.
    EXPECT_EQ(outcomes(), "+ 1, -  (Nieprawidłowa data: 40-04-24), + 3");
    EXPECT_EQ(stored(R"(SELECT count(*) FROM firm."PLATNOSC")"), "2");
    intake.keepRest();
    // The file keeps what is not in the books: the refused document, to be put right, and the one
    // that was not reached. The whole of it moves to the .old file.
    EXPECT_EQ(readFile(file), bad + four);
    EXPECT_EQ(readFile(db.folder() + "/faktury.old"), one + bad + three + four);

    EXPECT_EQ(failureText(intake.results, "Powód"),
              "Błąd. Import przerwany.\rPrzetworzono 3 dokumenty (zaimportowano 2, pominięto 1 (w tym 1 z powodu "
              "błędów).\rPozostało do przetworzenia: 1 dokument.\r\rPowód");
    const auto lists = listsToOffer(intake.results);
    ASSERT_EQ(lists.size(), 1u);
    // The bad document was the second of the old file, but the places are those of the file after
    // keepRest(), which the user will open: there it is number 1, with the bad date in its third
    // line.
    EXPECT_EQ(lists[0].lines,
              QStringList({"Błędy w pliku " + file + ':', "1.",
                           "Linia: 3, kontrahent: , nr dow.: ", "Nieprawidłowa data: 40-04-24"}))
        << "counted in the file that is left";

    intake.onDocument = {};
    // The first turn brings in the fourth document, and the older copies move on to .old2. The
    // second turn leaves the file as it was, so no copy may be made: another shift would push the
    // original out of .old2.
    for (int run = 0; run < 2; ++run) { // the second one finds nothing new
        intake.run(file);
        intake.keepRest();
        EXPECT_EQ(readFile(file), bad);
        EXPECT_EQ(readFile(db.folder() + "/faktury.old"), bad + four);
        EXPECT_EQ(readFile(db.folder() + "/faktury.old2"), one + bad + three + four);
    }
}

TEST_F(DocumentImportTest, AFileThatIsWrittenAnewMeanwhileStays)
{
    const QString file = fileOf(writeImportText({sale("1")}));
    const QByteArray more = writeImportText({sale("1"), sale("2")});
    // The shop writes its file again while the old one is being read. The new text holds a second
    // document that this run has not seen.
    intake.onDocument = [&](int, const QString &) {
        replaceFile(file, more);
        return true;
    };
    intake.run(file);
    // To write back the rest of the old text would destroy the new one, so a file that has changed
    // is left alone.
    intake.keepRest();
    EXPECT_EQ(readFile(file), more);
}

TEST_F(DocumentImportTest, VatThatIsNotThatOfItsRateIsTold)
{
    ImportDocument wrong = sale("1"), summedUp = sale("2");
    // 100 and 230 do make 330, so the check of the sum lets it pass. But 23% of 100 is 23, and
    // therefore the user is told.
    wrong.rows[0].vat = 230;
    wrong.rows[0].gross = 330;
    // Four groszy too much, as when the VAT of many lines is rounded one by one. So small a
    // difference is not told.
    summedUp.rows[0].vat = 23.04_zl;
    summedUp.rows[0].gross = 123.04_zl;
    read({wrong, summedUp});
    const auto lists = listsToOffer(intake.results);
    ASSERT_EQ(lists.size(), 1u);
    EXPECT_EQ(lists[0].lines, QStringList{"1 z 10-04-24 BUK"});
}

TEST_F(DocumentImportTest, ResultLists)
{
    // With a net of 0 the VAT and gross are 0 as well. That is possible for a final invoice, and
    // it puts this one in the second list too.
    ImportDocument advance = sale("1"), final = sale("2", 0);
    advance.type = ImportDocument::Type::Advance;
    final.type = ImportDocument::Type::Final;
    read({advance, final});
    const auto lists = listsToOffer(intake.results);
    ASSERT_EQ(lists.size(), 2u);
    EXPECT_THAT(lists[0].question.toStdString(), testing::HasSubstr("faktury zaliczkowe (1) i końcowe (1). Należy"));
    EXPECT_EQ(lists[0].lines, QStringList({"zaliczkowa 1 z 10-04-24 BUK", "końcowa    2 z 10-04-24 BUK"}));
    EXPECT_EQ(lists[1].lines, QStringList{"2 z dn.10-04-24, kontrahent: BUK"});
    // Two documents came in and none was left out. The lists are hints and take nothing away from
    // the success.
    EXPECT_EQ(successText(intake.results),
              "OK. Import zakończony pomyślnie.\rZaimportowano 2, pominięto 0 dokumentów "
              "(w tym 0 z powodu błędów).");
}
