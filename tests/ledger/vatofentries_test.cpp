// In which declaration the VAT of an entry stands, and how much of it.

#include "data/vatmodes.h"
#include "ledger/paid.h"
#include "support/agreeing_user.h"
#include "support/booksfixture.h"
#include <gmock/gmock.h>

using enum EntryKind;

namespace {
// The tests store an entry with its positions and compare the VAT rows that result from them in
// firm."KSIEGVAT". vatRows() gives a line for each row: 1 for a sale or 0 for a purchase, then
// net, VAT and the day of declaration, with "-" for a day still unknown. Corrections post the
// position first and the entry after it, and the rows are compared after that. Settings of the
// firm, such as the cash method, are made before the entry that they should affect.
struct VatOfEntries : BooksTest { };
} // namespace

/// Typed by mistake, and put right at once or later.
TEST_F(VatOfEntries, APurchaseThatIsTaxedAgainIsDeductedAsBefore)
{
    add(Purchase, QDate(2014, 3, 5), 100);
    positions.edit();
    positions["Cel"] = int(Purpose::Sm);
    positions.post();
    entries.post();
    const auto position = [] { return stored(R"(SELECT "Vat%","Vat","Cel" FROM firm."KSIEGPOZ")"); };
    const std::string before = position(), vat = vatRows();
    // First the slip is put right within the same edit, then after the exempt position has been
    // stored. Both ways have to bring back the rate, the VAT, the purpose and the VAT rows.
    for (const bool storedBetween : {false, true}) {
        positions.edit();
        positions["Vat%"] = int(VatRate::Zw);
        if (storedBetween) {
            positions.post();
            entries.post();
            // Makes sure that the stored slip changed something, or the comparison after it would
            // prove nothing.
            EXPECT_NE(position(), before);
            positions.edit();
        }
        positions["Vat%"] = int(VatRate::R23);
        positions.post();
        entries.post();
        EXPECT_EQ(position(), before);
        EXPECT_EQ(vatRows(), vat);
    }
    positions.edit();
    positions["Cel"] = int(Purpose::Bo); // a dinner
    // Two rates without deduction in a row, then 23% again: the purpose must outlast the whole
    // detour, not just one step.
    for (const VatRate rate : {VatRate::Zw, VatRate::Np, VatRate::R23})
        positions["Vat%"] = int(rate);
    EXPECT_EQ(positions["Cel"].asInteger(), int(Purpose::Bo));
    positions.cancel();
}

TEST_F(VatOfEntries, BadDebtsAreCorrectedInAnotherMonthThanTheirVat)
{
    add(EntryKind::Purchase, QDate(2014, 3, 3), 100);
    // Tied to the entry by its number 1 and dated in March, like the purchase's own VAT.
    database().exec(R"(INSERT INTO firm."KSIEGVAT"("@I","@IKsiega","Rodzaj","Vat","Data Vat","Debt")
                       VALUES(99,1,0,-23,'2014-03-31',1))");
    entries.edit();
    // Once the rows count as typed, posting doesn't make them anew, so the inserted one is still
    // there to be checked.
    entries["KorektaVat"] = true; // they are typed
    EXPECT_THAT([this] { entries.post(); },
                testing::ThrowsMessage<Error>(testing::HasSubstr("(marzec 2014) co zwykłe pozycje")));
    // The refused post() leaves the entry in edit. With the correction in August, the same edit
    // can be stored.
    database().exec(R"(UPDATE firm."KSIEGVAT" SET "Data Vat"='2014-08-31' WHERE "Debt"=1)");
    entries.post();
}

TEST_F(VatOfEntries, VatByPaymentsFollowsThePayments)
{
    setFirm("MetodaKasowaNew", 1);
    add(Sale, QDate(2014, 3, 5), 100);
    // On the cash method the VAT of an unpaid sale has no day yet.
    EXPECT_EQ(vatRows(), "1 100 23 -");
    QzTable &payment = dataModule<TdtmPlatnosc>().tblPlatnosc;
    for (const int day : {10, 20}) {
        // The last row is the one to pay from. Each payment of 41 splits the VAT once more, so the
        // rows grow from one to two and then three before the entry itself is posted.
        payment.last();
        payment.edit();
        payment["Paid"] = 41;
        payment["Data"] = QDate(2014, 4, day);
        payment.post();
        EXPECT_EQ(ledger.tblKsgVat.recordCount(), day / 10 + 1) << "their page shows them at once";
    }
    entries.post();
    // 41 of 123 is a third: 33.33 net and 7.67 VAT for each payment. The unpaid rest takes the
    // rounding with 33.34 and 7.66, so that the sums stay 100 and 23.
    EXPECT_EQ(vatRows(), "1 33.33 7.67 2014-04-10\n1 33.33 7.67 2014-04-20\n1 33.34 7.66 -");
    // 123 less two payments of 41 leaves 41 to pay.
    EXPECT_EQ(stored(R"(SELECT "Do zaplaty","Okres Vat" FROM firm."KSIEGA")"), "41 !");
}

TEST_F(VatOfEntries, APrivateBuyerOwesNoVatOfASale)
{
    const auto change = [&](bool paysVat, const char *nip) {
        database().exec(R"(UPDATE firm."KONTRAH" SET "PlatnikVat"=?1,"Nip"=?2)", {paysVat, nip});
    };
    // Either being a VAT payer or having a tax number is enough to store the sale without a
    // question. The user is asked where both are lacking, as in the third case.
    for (const auto &[paysVat, nip, isAsked] :
         {std::tuple{true, "", false}, {false, "5260001246", false}, {false, "", true}}) {
        change(paysVat, nip);
        // Empties what was said before, so that the check below hears this entry alone.
        user.take();
        begin(Sale, QDate(2014, 3, 5));
        entries["NabywcaPodatnikiem"] = true;
        positions.append();
        positions["Vat%"] = int(VatRate::Np);
        positions["Netto"] = 100;
        positions.post();
        if (isAsked)
            user.answer(Answer::Yes);
        entries.post();
        EXPECT_EQ(user.take().contains("nie ma w swojej karcie NIP"), isAsked) << nip;
        // Stored once more with nothing but its number changed, and with no answer at hand for a
        // question.
        entries.edit();
        entries["Nr dowodu"] = entries["Nr dowodu"].asString() + "a";
        entries.post();
    }
}

/// On the cash method, whatever became of its invoice.
TEST_F(VatOfEntries, VatOfACreditNoteWaitsForItsMoneyUnlessADayIsTyped)
{
    setFirm("MetodaKasowaNew", 1);
    const int invoice = add(Purchase, QDate(2014, 3, 5), 100);
    entries.edit();
    typePaid(123);
    entries.post();
    begin(Purchase, QDate(2014, 4, 7));
    addPosition("Netto", -10);
    // The link goes to an invoice that is paid in full. Its payment must not lend its day to the
    // VAT of the note.
    entries["@KorektaDoI"] = invoice;
    entries.post();
    // Ordered by key, so that the invoice's row stands before that of the note in the compared
    // text.
    const auto vat = [] { return stored(R"(SELECT "Vat","Data Vat" FROM firm."KSIEGVAT" ORDER BY "@I")"); };
    // -10 net at 23% is -2.3, without a day because the note's own money hasn't moved.
    EXPECT_EQ(vat(), "23 2014-03-20\n-2.3 -");
    entries.edit();
    // Way 3 takes the day from the date typed beside it, so the VAT no longer waits for a payment.
    // The invoice's row stays as it was.
    entries["Sposob rozlicz. vat"] = 3;
    entries["Termin rozlicz. vat"] = QDate(2014, 4, 7);
    entries.post();
    EXPECT_EQ(vat(), "23 2014-03-20\n-2.3 2014-04-07");
    EXPECT_EQ(user.take(), "");
}

TEST_F(VatOfEntries, ACorrectionThatRaisesThePriceIsDeductedWhenItIsPaid)
{
    setFirm("MetodaKasowaNew", 1);
    const int invoice = add(Purchase, QDate(2014, 3, 5), 100);
    entries.edit();
    typePaid(123);
    entries.post();
    begin(Purchase, QDate(2014, 4, 7));
    // The same steps as for the credit note but with the sign turned: 10 more net gives 2.3 of
    // VAT, which waits for its own payment although the invoice was paid.
    addPosition("Netto", 10);
    entries["@KorektaDoI"] = invoice;
    entries.post();
    EXPECT_EQ(stored(R"(SELECT "Vat","Data Vat" FROM firm."KSIEGVAT" ORDER BY "@I")"), "23 2014-03-20\n2.3 -");
}

/// In whichever order its dates are typed or corrected.
TEST_F(VatOfEntries, VatThatTheBuyerOwesIsDeclaredWhenHeBuys)
{
    const struct {
        EntryKind kind;
        // A list and not a map: the dates are typed in this order, and the same column may come
        // twice, first with a slip and then put right.
        std::vector<std::pair<const char *, QDate>> dates;
        // The day that the VAT row must have for an entry of 5 March. A service sold on 26
        // February is declared that day, even if its invoice is of 3 March. Goods from the EU sold
        // on 26 January are declared on 15 February, as the invoice came later than that; sold on
        // 26 February, they have 5 March. An ordinary purchase keeps the day of the entry,
        // whatever its invoice says.
        const char *declared;
    } cases[]{
        {ServiceImport, {{"Data wystawienia", {2014, 2, 26}}}, "2014-02-26"},
        {ServiceImport, {{"Data sprzedazy", {2014, 2, 26}}, {"Data wystawienia", {2014, 3, 3}}}, "2014-02-26"},
        {ServiceImport,
         {{"Data wystawienia", {2014, 2, 28}},
          {"Data sprzedazy", {2014, 2, 26}},
          {"Data wystawienia", {2014, 2, 26}},
          {"Data wystawienia", {2014, 3, 3}}},
         "2014-02-26"},
        {BuyerIsTaxpayer, {{"Data sprzedazy", {2014, 2, 26}}, {"Data wpisu", {2014, 3, 7}}}, "2014-02-26"},
        {EuAcquisition, {{"Data sprzedazy", {2014, 1, 26}}, {"Data wystawienia", {2014, 3, 3}}}, "2014-02-15"},
        {EuAcquisition, {{"Data sprzedazy", {2014, 2, 26}}, {"Data wystawienia", {2014, 3, 3}}}, "2014-03-05"},
        {Purchase, {{"Data wystawienia", {2014, 2, 26}}}, "2014-03-05"},
    };
    // Lives to the end of the test, so that questions in any of the cases find an answer.
    const AgreeingUser agreed;
    ledger.tblFWewType.EnsureOpen();
    ledger.tblFWewType.append();
    ledger.tblFWewType.post();
    for (const auto &[kind, dates, declared] : cases) {
        const auto vat = [] {
            // An entry may have several VAT rows. DISTINCT folds them into one line if their days
            // agree; if they don't, the second line makes the comparison fail. The highest key
            // picks the newest entry, since those of earlier cases stay stored.
            return stored(R"(SELECT DISTINCT "Data Vat" FROM firm."KSIEGVAT"
                             WHERE "@IKsiega"=(SELECT max("@I") FROM firm."KSIEGA"))");
        };
        begin(kind, {2014, 3, 5});
        addPosition("Netto", 100);
        for (const auto &[column, day] : dates)
            entries[column] = day;
        entries.post();
        EXPECT_EQ(vat(), declared) << int(kind);
        entries.edit();
        // Moves the sale from whatever the case had to 4 March. The exact day still depends on the
        // kind of entry, so just the year and month are compared.
        entries["Data sprzedazy"] = QDate(2014, 3, 4);
        entries.post();
        EXPECT_EQ(vat().substr(0, 7), "2014-03") << int(kind);
    }
}

TEST_F(VatOfEntries, NoMoreVatIsDeductedThanAnInvoiceHasThatWasPaidTooMuch)
{
    setFirm("MetodaKasowaNew", 1);
    add(Purchase, QDate(2014, 3, 1), 1000);
    typePaid(1230);
    entries.post();
    positions.edit();
    // The invoice shrinks from 1230 gross to 123 after 1230 has been paid. Deducting by the money
    // paid would give 230 of VAT; the invoice now has just 23.
    positions["Netto"] = 100;
    positions.post();
    entries.post();
    // The day is read from the payment, because the test doesn't choose it.
    EXPECT_EQ(vatRows(), "0 100 23 " + stored(R"(SELECT "Data" FROM firm."PLATNOSC" WHERE "Paid">0)"));
    // 1230 paid less 123 owed. On a purchase a debt is negative, so a positive amount is what was
    // paid too much.
    EXPECT_EQ(stored(R"(SELECT "Do zaplaty" FROM firm."KSIEGA")"), "1107");
}

TEST_F(VatOfEntries, TheVatRowsShownFollowTheDates)
{
    add(Sale, QDate(2014, 3, 5), 100);
    // A reference to the field, not a copy of its value: each asDate() below reads what the row
    // shows at that moment.
    const Field &date = ledger.tblKsgVat["Data Vat"];
    ASSERT_EQ(date.asDate(), QDate(2014, 3, 5));
    entries.edit();
    // Nothing is posted here. The row has to follow while the date is typed and go back to 5 March
    // when the entry is cancelled.
    entries["Data wpisu"] = QDate(2014, 4, 1);
    EXPECT_EQ(date.asDate(), QDate(2014, 4, 1));
    entries.cancel();
    EXPECT_EQ(date.asDate(), QDate(2014, 3, 5));
}

TEST_F(VatOfEntries, AChosenWayOfSettlingVatStaysWhenAnotherContractorIsTypedByMistake)
{
    // Contractor 8 brings a way of settling VAT of his own, 15.
    storeUncounted(
        R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Termin","@IWaluta","Kiedy vat") VALUES(8,'LIS',14,1,15))");
    const int entry = add(Sale, {2014, 3, 5}, 100);
    // Stores each change of contractor, so a chosen way has to outlast posting and not just one
    // edit.
    const auto choose = [&](int contractor) {
        entries.edit();
        entries["@IKontrah"] = contractor;
        entries.post();
        return entries["Sposob rozlicz. vat"].asInteger();
    };
    const int proposed = entries["Sposob rozlicz. vat"].asInteger();
    // Nobody has chosen a way yet, so it follows the contractor without a question: 15 for
    // contractor 8, and the first proposal again for 7.
    EXPECT_EQ(choose(8), 15);
    EXPECT_EQ(choose(7), proposed);
    EXPECT_EQ(user.take(), "");
    entries.edit();
    // From here on the way is the user's own. Contractor 8 may replace it after a question: No
    // keeps 10, also on the way back to 7, and Yes takes 15.
    entries["Sposob rozlicz. vat"] = 10;
    entries.post();
    user.answer(Answer::No);
    EXPECT_EQ(choose(8), 10);
    EXPECT_TRUE(user.take().contains("Zmienić?"));
    EXPECT_EQ(choose(7), 10);
    user.answer(Answer::Yes);
    EXPECT_EQ(choose(8), 15);
    ASSERT_TRUE(entries.Locate("@I", {entry}));
}

TEST_F(VatOfEntries, WhatIsOnlyInTheRegisterHasVat)
{
    struct Case {
        EntryKind kind;
        int column;
        bool buyerIsTaxpayer;
        const char *said;
    };
    // The last text is how the message must begin; empty means that the position is stored. Rate
    // NP passes in column 8 if the buyer is the taxpayer and is refused if he isn't. The export of
    // services merely asks, and a purchase is refused in column 14 but not in 13.
    for (const auto &[kind, column, buyerIsTaxpayer, said] : std::initializer_list<Case>{
             {Sale, 8, true, ""},
             {Sale, 8, false, "Przy wpisach do rejestru VAT stawka vat 'NP' może"},
             {ServiceExport, 8, false, "? Wybrano stawkę vat 'NP' dla wpisu do rejestru VAT."},
             {Purchase, 14, false, "Przy wpisach do rejestru VAT nie można wybrać stawki vat 'NP'"},
             {Purchase, 13, false, ""}}) {
        begin(kind, QDate(2014, 3, 5));
        entries["NabywcaPodatnikiem"] = buyerIsTaxpayer;
        positions.append();
        positions["Kolumna"] = column;
        positions["Vat%"] = int(VatRate::Np);
        positions["Netto"] = 100;
        // What typing brought up is thrown away, so that the text heard below comes from post().
        user.take();
        if (kind == ServiceExport)
            user.answer(Answer::No);
        QString heard;
        // Three endings come down to one text. A stored position leaves it empty, a question
        // answered with No is found at the user, and a refusal carries its own message.
        try {
            positions.post();
        } catch (const AbortError &) {
            heard = user.take();
        } catch (const Error &error) {
            heard = error.message;
        }
        // Every text starts with an empty one, so silence has to be checked separately.
        EXPECT_TRUE(*said ? heard.startsWith(said) : heard.isEmpty()) << heard.toStdString();
        // A refused position is still being edited, while a stored one has nothing to cancel.
        if (positions.isEditing())
            positions.cancel();
        entries.cancel();
    }
}

TEST_F(VatOfEntries, FlatRateFarmersHaveTheOldRate)
{
    begin(Purchase, QDate(2014, 3, 5));
    // Set before the position is typed, since the way of settling decides whether 7% is accepted
    // without a question. 7% of 1000 is 70, which makes 1070 gross.
    entries["Sposob rozlicz. vat"] = farmerInvoiceMode;
    positions.append();
    positions["Kolumna"] = 10;
    positions["Vat%"] = int(VatRate::R7);
    positions["Netto"] = 1000;
    positions.post();
    EXPECT_EQ(user.take(), "");
    EXPECT_EQ(stored(R"(SELECT "Vat","Brutto" FROM firm."KSIEGPOZ")"), "70 1070");
    entries.cancel();
}

/// Where its VAT is a cost already, it may have to be made anew.
TEST_F(VatOfEntries, WhoChangesAFarmersInvoiceHearsWhichDocumentHasItsVat)
{
    begin(Purchase, QDate(2014, 3, 5));
    entries["Sposob rozlicz. vat"] = farmerInvoiceMode;
    positions.append();
    positions["Vat%"] = int(VatRate::R7);
    positions["Netto"] = 1000;
    positions.post();
    entries.post();
    user.take();
    database().exec(R"(INSERT INTO firm."DOWWEW"("@I","Rodzaj","Nr dowodu","DataOd","DataDo")
                       VALUES(4,5,'3/2014','2014-03-01','2014-03-31'))");
    // Written past the open table, so refresh() is needed before the entry knows of the link.
    database().exec(R"(UPDATE firm."KSIEGA" SET "@IDW_VatRR"=4)");
    entries.refresh();
    // edit() itself asks, so the answer must be there before it. With No, as for remove() below,
    // the action would be aborted.
    user.answer(Answer::Yes);
    entries.edit();
    EXPECT_TRUE(user.take().contains("został już wystawiony dowód wewnętrzny nr 3/2014 zawierający kwotę VAT (RR)"));
    entries["Nr dowodu"] = "FV 1a";
    entries.post();
    EXPECT_TRUE(user.take().startsWith("W Za okres od 01-03-2014 do 31-03-2014 został już wystawiony dowód wewnętrzny "
                                       "nr 3/2014 typu \"VAT-RR w koszty\"."));
    // Posting the changed invoice must leave its link to the internal document in place.
    EXPECT_EQ(stored(R"(SELECT "@IDW_VatRR" FROM firm."KSIEGA")"), "4") << "else the next document would have it, too";
    user.answer(Answer::No);
    EXPECT_THROW(entries.remove(), AbortError);
    EXPECT_TRUE(user.take().contains("dowód wewnętrzny nr 3/2014 zawierający kwotę VAT (RR)"));
}

TEST_F(VatOfEntries, AFarmersRateIsAnOldOneOnOtherInvoices)
{
    const auto typed = [this] {
        begin(Purchase, QDate(2014, 3, 20));
        positions.append();
        positions["Vat%"] = int(VatRate::R7);
        positions["Netto"] = 1000;
        positions.post();
        // Taken before the entry is posted, so that it holds what was asked while the position was
        // typed and posted, and nothing about the entry.
        const QString asked = user.take();
        entries.post();
        return std::pair(asked.toStdString(), entries["Sposob rozlicz. vat"].asInteger());
    };
    user.answer(Answer::Yes);
    const auto [asked, mode] = typed();
    EXPECT_THAT(asked, testing::HasSubstr("Wybrano STARĄ stawkę"));
    EXPECT_EQ(mode, 0);
    // Every contractor now proposes the farmer's way, so begin() brings it along. The same 7% then
    // raises no question, and the entry keeps that way instead of 0.
    database().exec(R"(UPDATE firm."KONTRAH" SET "Kiedy vat"=?1)", {farmerInvoiceMode});
    EXPECT_EQ(typed(), std::pair(std::string(), farmerInvoiceMode));
}

TEST_F(VatOfEntries, ImportedGoodsAreDeclaredInTheMonthInWhichTheyCome)
{
    // Neither method may change the day: on the cash method, too, the VAT doesn't wait for the
    // payment.
    for (const Books::Method method : {Books::Accrual, Books::Cash}) {
        setFirm("MetodaKasowaNew", int(method));
        begin(GoodsImport, QDate(2014, 5, 20));
        // The invoice is of April but the goods arrive on 20 May, and the VAT has to go into May.
        entries["Data wystawienia"] = QDate(2014, 4, 28);
        entries["Data otrzymania"] = QDate(2014, 5, 20);
        entries["ImpTow"] = true;
        addPosition("Netto", 1000);
        user.answer(Answer::No); // an internal invoice
        entries.post();
        // If the earliest and the latest day are the same, all rows of the entry have that day.
        // The entries of both rounds stay stored, so the query is narrowed to the current one.
        EXPECT_EQ(stored(R"(SELECT min("Data Vat"),max("Data Vat"),max("Vat") FROM firm."KSIEGVAT" WHERE "@IKsiega"=)"
                         + entries["@I"].asString()),
                  "2014-05-20 2014-05-20 230")
            << method;
    }
}

TEST_F(VatOfEntries, FuelHasItsVatAmongTheCosts)
{
    begin(Purchase, QDate(2014, 3, 5));
    positions.append();
    positions["Kolumna"] = 13;
    positions["Cel"] = int(Purpose::Bp);
    // Typed as gross: 123 is 100 net and 23 VAT. As this purpose deducts none of it, the 23
    // becomes a second position without VAT, and the cost is 123.
    positions["Brutto"] = 123;
    positions.post();
    entries.post();
    EXPECT_EQ(stored(R"(SELECT "Kolumna","Netto","Vat","Vat nieodliczany" FROM firm."KSIEGPOZ" ORDER BY "@I")"),
              "13 100 23 23\n13 23 - -");
    EXPECT_EQ(stored(R"(SELECT "Rozchod","Do zaplaty" FROM firm."KSIEGA")"), "123 -123");

    // The amount belongs to the first position; the second one is derived and has to follow it,
    // from 23 to 46.
    positions.first();
    positions.edit(); // it was another amount
    positions["Brutto"] = 246;
    positions.post();
    EXPECT_EQ(stored(R"(SELECT "Netto","Brutto" FROM firm."KSIEGPOZ" ORDER BY "@I")"), "200 246\n46 46");
    EXPECT_EQ(entries["Do zaplaty"].asCurrency(), -246);

    // Corrects the current position and returns the net amounts of all positions with the cost of
    // the entry. Whatever is corrected, the gross amount stays, so 246 must remain to be paid each
    // time.
    const auto correct = [&](const char *column, int code) {
        positions.edit();
        positions[column] = code;
        positions.post();
        EXPECT_EQ(entries["Do zaplaty"].asCurrency(), -246) << column << ' ' << code;
        return stored(R"(SELECT "Netto" FROM firm."KSIEGPOZ" ORDER BY "@I")") + ", "
            + std::to_string(entries["Rozchod"].asInteger());
    };
    // With a deductible purpose the second position vanishes and the cost falls to 200. Going back
    // to the first purpose restores the 46 and the cost of 246.
    EXPECT_EQ(correct("Cel", int(Purpose::So)), "200, 200");
    EXPECT_EQ(positions["Netto"].asCurrency(), 200) << "who corrects a position stays there";
    EXPECT_EQ(correct("Cel", int(Purpose::Bp)), "200\n46, 246");
    // The rate has to change on the position itself, not on the one that holds its VAT.
    positions.first();
    // Without VAT the whole 246 becomes net, and the second position has no reason to exist.
    EXPECT_EQ(correct("Vat%", int(VatRate::Zw)), "246, 246");
    entries.cancel();
}

TEST_F(VatOfEntries, AVatCorrectionKeepsWhatIsTyped)
{
    add(Sale, QDate(2014, 3, 5), 100);
    entries.edit();
    entries["KorektaVat"] = true;
    QzTable &rows = ledger.tblKsgVat;
    rows.edit();
    rows["Vat"] = 20;
    rows["UE"] = 1;
    // Each column is emptied alone and gets its value back afterwards, so that the refusal names
    // exactly the one that is missing.
    for (const char *column : {"Vat%", "Netto"}) {
        const QVariant typed = rows[column].value();
        rows[column].clear();
        EXPECT_EQ(refusal([&] { rows.post(); }), std::string("Nieokreślone pola:\r- ") + column + '\r');
        rows[column].setValue(typed);
    }
    // 100 and 20 make 120, but the row still has 123 as its gross amount. That is a question and
    // not a refusal: No stops the post, and with 120 typed there is nothing to ask.
    user.answer(Answer::No); // net and VAT are not the gross amount
    EXPECT_THROW(rows.post(), AbortError);
    rows["Brutto"] = 120;
    rows.post();
    entries.post();
    EXPECT_EQ(vatRows(), "1 100 20 2014-03-05");
    EXPECT_EQ(stored(R"(SELECT "VatToPay" FROM firm."KSIEGA")"), "20");
    user.take();
    entries.edit();
    positions.edit();
    // The position doubles and the entry moves to February, yet the typed row keeps 100, 20 and
    // its day in March.
    positions["Netto"] = 200;
    positions.post();
    entries["Data wpisu"] = QDate(2014, 2, 5);
    entries.post();
    EXPECT_EQ(user.take(), "");
    EXPECT_EQ(vatRows(), "1 100 20 2014-03-05");
    entries.edit();
    positions.edit();
    positions["Netto"] = 100;
    positions.post();
    rows.edit();
    // While the rows are typed, their day changes where it is typed: in the row itself.
    rows["Data Vat"] = QDate(2014, 2, 5);
    rows.post();
    entries.post();
    EXPECT_EQ(vatRows(), "1 100 20 2014-02-05");
    entries.edit();
    // Giving up the correction makes the row anew from the position and the entry: 23% of 100, on
    // the entry's day of 5 February.
    entries["KorektaVat"] = false;
    entries.post();
    EXPECT_EQ(vatRows(), "1 100 23 2014-02-05");
}

TEST_F(VatOfEntries, ServicesBetweenTaxpayersOfTheUnionAreMarked)
{
    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Kraj","Nip","UE","@IWaluta")
                      VALUES(8,'IRIS',12,'IE 6388047V',1,1),(9,'JAN',12,NULL,1,1))");
    // The first digit is the mark of exported services, the second that of imported ones. It takes
    // a service and a contractor of the Union who has a tax number: contractor 9 has none, and a
    // sale to contractor 8 gets no mark.
    for (const auto &[kind, contractor, marks] : {std::tuple{ServiceImport, 8, "01"},
                                                  {ServiceImport, 9, "00"},
                                                  {ServiceImport, 7, "00"},
                                                  {ServiceExport, 8, "10"},
                                                  {Sale, 8, "00"}}) {
        begin(kind, QDate(2014, 3, 5));
        entries["@IKontrah"] = contractor;
        const auto shown = [this] {
            return QString("%1%2").arg(entries["WewExpUsl"].asBoolean()).arg(entries["ImpUsl28b"].asBoolean());
        };
        EXPECT_EQ(shown(), marks) << int(kind) << ' ' << contractor;
        // Another kind of entry has to take back a mark that was set for the first one.
        entries["Rodzaj"] = int(Purchase);
        EXPECT_EQ(shown(), "00");
        entries.cancel();
    }
    user.take();
}

TEST_F(VatOfEntries, TheMarkOfServicesFollowsACorrectedContractor)
{
    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Kraj","Nip","UE","@IWaluta")
                      VALUES(8,'IRIS',12,'IE 6388047V',1,1),(9,'OLSEN',NULL,NULL,0,1))");
    for (const auto &[kind, mark] : {std::pair{ServiceImport, "ImpUsl28b"}, {ServiceExport, "WewExpUsl"}}) {
        const auto store = [&, kind = kind] {
            // The import asks about an internal invoice each time it is stored. The export
            // doesn't, so an answer prepared for it would be left over.
            if (kind == ServiceImport)
                user.answer(Answer::No); // no internal invoice
            entries.post();
        };
        begin(kind, QDate(2014, 3, 5));
        entries["@IKontrah"] = 9;
        positions.append();
        positions["Vat%"] = int(VatRate::Np);
        positions["Netto"] = 100;
        positions.post();
        store();
        const auto markedFor = [&](int contractor) {
            entries.edit();
            entries["@IKontrah"] = contractor;
            store();
            return entries[mark].asBoolean();
        };
        // A mark that nobody typed comes with contractor 8 and goes again with 9.
        EXPECT_TRUE(markedFor(8)) << mark;
        EXPECT_FALSE(markedFor(9)) << mark;
        entries.edit();
        entries[mark] = true; // his user knows better
        store();
        // Once typed, the mark stays even for contractor 7, who gets none by himself.
        EXPECT_TRUE(markedFor(7)) << mark;
        user.take();
    }
}

/// The summary for the EU goes by each row, the declaration by the entry: they must not contradict each other.
TEST_F(VatOfEntries, TypedVatRowsFollowTheMarkOfServicesForTheUnion)
{
    begin(ServiceExport, QDate(2014, 3, 5));
    positions.append();
    positions["Vat%"] = int(VatRate::Np);
    positions["Netto"] = 100;
    positions.post();
    entries.post();
    entries.edit();
    // From here on the row isn't made anew when the entry is posted, so its "UE" has to be adapted
    // in place.
    entries["KorektaVat"] = true;
    entries.post();
    user.take();
    const auto marks = [] {
        return stored(R"(SELECT k."WewExpUsl",v."UE" FROM firm."KSIEGA" k
                                             JOIN firm."KSIEGVAT" v ON v."@IKsiega"=k."@I")");
    };
    // The entry's mark first, then the "UE" of its VAT row. On this entry they are opposites.
    EXPECT_EQ(marks(), "0 1");
    // The cases build on each other with the same entry: a cancelled mark changes neither side, a
    // stored one turns both, and taking it back turns both again.
    for (const auto &[inUnion, kept, expected] :
         {std::tuple{true, false, "0 1"}, {true, true, "1 0"}, {false, true, "0 1"}}) {
        entries.edit();
        entries["WewExpUsl"] = inUnion;
        if (kept)
            entries.post();
        else
            entries.cancel();
        EXPECT_EQ(marks(), expected);
    }
    EXPECT_EQ(user.take(), "");
}

TEST_F(VatOfEntries, ASlipInTheYearTakesNoVatOutOfTheDeclarations)
{
    begin(Sale, QDate(2014, 3, 5));
    entries["Data wystawienia"] = QDate(2041, 3, 5);
    addPosition("Netto", 100);
    user.take();
    // A day 27 years off is a question and not an error. No aborts the post and leaves the entry
    // open, so the year can be corrected and the same entry stored.
    user.answer(Answer::No);
    EXPECT_THROW(entries.post(), AbortError);
    EXPECT_TRUE(user.take().startsWith("? Data wpisu to 05-03-2014, a daleko od niej leży:\r- data wystawienia: "
                                       "05-03-2041\r"));
    entries["Data wystawienia"] = QDate(2014, 3, 5);
    entries.post();

    begin(Purchase, QDate(2014, 3, 5));
    entries["Sposob rozlicz. vat"] = 3; // "inna data"
    addPosition("Netto", 100);
    EXPECT_THROW(entries.post(), Error) << "it would be declared never";
    // Way 3 has no day of its own. The post is refused until one is typed, and that day then goes
    // into the VAT row, not the 5 March of the entry.
    entries["Termin rozlicz. vat"] = QDate(2014, 4, 30);
    entries.post();
    EXPECT_EQ(vatRows(), "1 100 23 2014-03-05\n0 100 23 2014-04-30");
}
