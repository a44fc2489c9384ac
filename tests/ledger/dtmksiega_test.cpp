// Documents typed into the books: what stands there afterwards, on the disk.

#include "contractors/kdm.h"
#include "core/settings.h"
#include "data/currencylist.h"
#include "data/vatmodes.h"
#include "entries/vatperiods.h"
#include "support/agreeing_user.h"
#include "support/booksfixture.h"
#include "support/process.h"
#include <gmock/gmock.h>

using enum EntryKind;

namespace {

struct LedgerTest : BooksTest {
    /// Types into the current entry that its instalment was paid on 20 March.
    static void typePaid(int amount)
    {
        QzTable &payment = dataModule<TdtmPlatnosc>().tblPlatnosc;
        payment.edit();
        payment["Paid"] = amount;
        payment["Data"] = QDate(2014, 3, 20);
        payment.post();
    }
};

} // namespace

TEST_F(LedgerTest, ADocumentIsCompleteInEveryKindOfBooks)
{
    struct Case {
        const char *what;
        int books;
        bool vatPayer;
        int method;
        EntryKind kind;
        const char *entry; ///< number, revenue, cost, VAT to pay, to be paid, due date
        const char *position; ///< column, net, VAT, gross
        const char *vatRows;
    };
    const QDate date(2014, 3, 5);
    for (const auto &[what, books, vatPayer, method, kind, entry, position, rows] : std::initializer_list<Case>{
             {"ledger, sale", 0, true, 0, Sale, "1 100 - 23 123 2014-03-19", "6 100 23 123", "1 100 23 2014-03-05"},
             {"ledger, purchase", 0, true, 0, Purchase, "1 - 100 23 -123 2014-03-19", "9 100 23 123",
              "0 100 23 2014-03-05"},
             {"ledger by payments, sale", 0, true, 1, Sale, "1 100 - 23 123 2014-03-19", "6 100 23 123", "1 100 23 -"},
             {"ledger without VAT", 0, false, 0, Purchase, "1 - 100 - -100 2014-03-19", "9 100 - 100", ""},
             {"lump sum, sale", 1, true, 0, Sale, "1 100 - 23 123 2014-03-19", "0 100 23 123", "1 100 23 2014-03-05"},
             {"lump sum, purchase: no revenue, no number", 1, true, 0, Purchase, "- - - 23 -123 2014-03-19",
              "14 100 23 123", "0 100 23 2014-03-05"},
             {"rental", 2, false, 0, Sale, "1 100 - - 100 2014-03-19", "19 100 - 100", ""},
             {"full accounting: registers only", 4, true, 0, Sale, "1 - - 23 123 2014-03-19", "8 100 23 123",
              "1 100 23 2014-03-05"}}) {
        SCOPED_TRACE(what);
        setFirm("Ksiegowosc", books);
        setFirm("EnableVat", vatPayer);
        setFirm("MetodaKasowaNew", method);
        database().exec(R"(DELETE FROM bin."VATTYPE")");
        database().exec(R"(INSERT INTO bin."VATTYPE"("@I","@IFirma","Od","EnableVat") VALUES(1,1,'2000-01-01',?1))",
                        {vatPayer});
        add(kind, date, 100);
        EXPECT_EQ(stored(R"(SELECT "Lp","Przychod","Rozchod","VatToPay","Do zaplaty","Termin" FROM firm."KSIEGA")"),
                  entry);
        EXPECT_EQ(stored(R"(SELECT "Kolumna","Netto","Vat","Brutto" FROM firm."KSIEGPOZ")"), position);
        EXPECT_EQ(vatRows(), rows);
        EXPECT_EQ(stored(R"(SELECT sum(CASE "Rodzaj" WHEN 0 THEN "ToPay" ELSE -"ToPay" END) FROM firm."PLATNOSC")"),
                  stored(R"(SELECT "Do zaplaty" FROM firm."KSIEGA")"));
        entries.remove();
        EXPECT_EQ(stored(R"(SELECT "@I" FROM firm."KSIEGPOZ" UNION ALL SELECT "@I" FROM firm."KSIEGVAT"
                            UNION ALL SELECT "@I" FROM firm."PLATNOSC")"),
                  "");
        entries.close();
    }
}

TEST_F(LedgerTest, AnAmountTypedWhereNobodyPaysVatIsTakenWhole)
{
    for (const char *typedBefore : {"Netto", "Brutto"}) {
        database().exec(R"(DELETE FROM bin."VATTYPE")");
        begin(Purchase, QDate(2014, 3, 5));
        positions.append();
        positions["Cel"] = int(Purpose::Bl); // a part of its VAT stands among the costs, too
        positions[typedBefore] = 123;
        positions.post();
        entries.post();
        database().exec(R"(INSERT INTO bin."VATTYPE"("@I","@IFirma","Od","EnableVat") VALUES(1,1,'2000-01-01',0))");
        entries.edit();
        positions.first();
        positions.edit();
        positions["Netto"] = 150;
        positions.post();
        entries.post();
        EXPECT_EQ(stored(R"(SELECT "Rozchod","IsVat","Do zaplaty" FROM firm."KSIEGA")"), "150 0 -150") << typedBefore;
        EXPECT_EQ(stored(R"(SELECT "Netto","Vat","Brutto" FROM firm."KSIEGPOZ")"), "150 - 150") << typedBefore;
        EXPECT_EQ(user.take(), "");
        entries.remove();
    }
}

namespace {
/// A firm that pays VAT before July 2014, since then, always or never.
struct VatInJuly : LedgerTest {
    VatInJuly() { paysVat(false, true); }
    static void paysVat(bool before, bool since)
    {
        setFirm("EnableVat", since);
        database().exec(R"(DELETE FROM bin."VATTYPE")");
        database().exec(R"(INSERT INTO bin."VATTYPE"("@I","@IFirma","Od","Do","EnableVat")
                           VALUES(1,1,'2000-01-01','2014-06-30',?1),(2,1,'2014-07-01',NULL,?2))",
                        {before, since});
    }
};
} // namespace

TEST_F(VatInJuly, AnAssetIsNoCostYetAndIsPaidForAlsoWithoutVat)
{
    paysVat(false, false);
    begin(Purchase, QDate(2014, 6, 5));
    positions.append();
    positions["Kolumna"] = fixedAssetColumn;
    positions["Netto"] = 5000;
    positions.post();
    entries.post();
    EXPECT_EQ(stored(R"(SELECT "Rozchod","Do zaplaty" FROM firm."KSIEGA")"), "- -5000");
    EXPECT_EQ(stored(R"(SELECT "ToPay" FROM firm."PLATNOSC")"), "5000");
}

TEST_F(VatInJuly, VatOfTheTimeBeforeIsAskedAbout)
{
    struct Case {
        EntryKind kind;
        const char *column; ///< of the day that decides
        QDate day;
        bool isAsked;
    };
    for (const auto &[kind, column, day, isAsked] :
         std::initializer_list<Case>{{Sale, "Data sprzedazy", QDate(2014, 6, 30), true},
                                     {Sale, "Data sprzedazy", QDate(2014, 7, 1), false},
                                     {Purchase, "Data otrzym./sprzed.", QDate(2014, 6, 30), true}}) {
        begin(kind, QDate(2014, 7, 5));
        entries[column] = day;
        addPosition("Netto", 100);
        if (isAsked)
            user.answer(Answer::Yes);
        entries.post();
        EXPECT_EQ(user.take().contains("nie składa za ten okres deklaracji"), isAsked);
        entries.edit();
        entries["Uwagi"] = "odebrano";
        entries.post();
        EXPECT_EQ(user.take(), "");
    }
}

TEST_F(VatInJuly, TheShareOfTaxedSalesIsThatOfTheWholeYear)
{
    add(Sale, QDate(2014, 6, 10), 500);
    add(Sale, QDate(2014, 7, 10), 100);
    addPosition("Netto", 400);
    positions.edit();
    positions["Vat%"] = int(VatRate::Zw);
    positions.post();
    entries.post();
    EXPECT_EQ(TaxedShareOf(1, 2014), Currency(10));
    paysVat(true, true);
    EXPECT_EQ(TaxedShareOf(1, 2014), Currency(20)) << "what isn't in the registers was left out of them";
}

/// Typed by mistake, and put right at once or later.
TEST_F(LedgerTest, APurchaseThatIsTaxedAgainIsDeductedAsBefore)
{
    add(Purchase, QDate(2014, 3, 5), 100);
    positions.edit();
    positions["Cel"] = int(Purpose::Sm);
    positions.post();
    entries.post();
    const auto position = [] { return stored(R"(SELECT "Vat%","Vat","Cel" FROM firm."KSIEGPOZ")"); };
    const std::string before = position(), vat = vatRows();
    for (const bool storedBetween : {false, true}) {
        positions.edit();
        positions["Vat%"] = int(VatRate::Zw);
        if (storedBetween) {
            positions.post();
            entries.post();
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
    for (const VatRate rate : {VatRate::Zw, VatRate::Np, VatRate::R23})
        positions["Vat%"] = int(rate);
    EXPECT_EQ(positions["Cel"].asInteger(), int(Purpose::Bo));
    positions.cancel();
}

TEST_F(LedgerTest, APointBeforeThreeDigitsIsNoDecimalPoint)
{
    begin(Sale, QDate(2014, 3, 5));
    positions.append();
    for (Field *amount : {&positions["Netto"], &entries["Kwota brutto"]}) {
        EXPECT_THROW(amount->setText("2.460"), Error);
        EXPECT_TRUE(amount->isNull());
        amount->setText("2460.5");
        EXPECT_EQ(amount->asCurrency(), 2460.5_zl);
    }
    entries.cancel();
}

TEST_F(LedgerTest, APositionAddedLaterFollowsTheOnesBefore)
{
    begin(InternalDocument, QDate(2014, 3, 5));
    entries["@IKontrah"].clear();
    positions.append();
    positions["Kolumna"] = otherCostsColumn;
    positions["Netto"] = 100;
    positions.post();
    entries.post();
    entries.edit();
    positions.append();
    EXPECT_EQ(positions["Kolumna"].asInteger(), otherCostsColumn);
    entries.cancel();
    user.take();
}

TEST_F(LedgerTest, ACompanysInvoiceNeedsNoRevenueBesideItsVat)
{
    setFirm("Ksiegowosc", 4);
    begin(Sale, QDate(2014, 3, 5));
    entries["Zdarzenie2"] = "Usługa";
    positions.append();
    positions["Kolumna"] = 8;
    positions["Netto"] = 100;
    positions.post();
    entries.BeforePostConfirmation = true;
    user.answer(Answer::Yes);
    entries.post();
    EXPECT_EQ(user.take(), "? Zatwierdzić nową pozycję w oknie KSIĘGA HANDLOWA?") << "and no more";
}

/// No month would show it, and nobody could mend or delete it.
TEST_F(LedgerTest, AnEntryHasItsDate)
{
    add(Sale, QDate(2014, 3, 5), 100);
    entries.edit();
    entries["Data wpisu"].clear();
    EXPECT_THROW(entries.post(), Error);
    entries.cancel();
    EXPECT_EQ(stored(R"(SELECT "Data wpisu" FROM firm."KSIEGA")"), "2014-03-05");
}

TEST_F(LedgerTest, EverythingFollowsTheDatesAsTheyAreTyped)
{
    add(Sale, QDate(2014, 3, 5), 100);
    entries.edit();
    entries["Data wystawienia"] = QDate(2014, 4, 1);
    EXPECT_EQ(entries["Data sprzedazy"].asDate(), QDate(2014, 4, 1));
    EXPECT_EQ(entries["Termin"].asDate(), QDate(2014, 4, 15));
    EXPECT_EQ(instalments(), "0 123 2014-04-15");

    ledger.BuildEntryVatRows(); // the user looks at the VAT
    EXPECT_EQ(vatRows(), "1 100 23 2014-04-01");
    entries.cancel();
    EXPECT_EQ(vatRows(), "1 100 23 2014-03-05");
    EXPECT_EQ(instalments(), "0 123 2014-03-19");

    entries.edit();
    entries["Data wystawienia"] = QDate(2014, 4, 1);
    entries.post();
    EXPECT_EQ(vatRows(), "1 100 23 2014-04-01");
    EXPECT_EQ(instalments(), "0 123 2014-04-15");
    EXPECT_EQ(entries["Okres Vat"].asString(), "01-04-2014");
}

TEST_F(LedgerTest, ADateThatIsTypedBackCostsNoInstalmentItsDay)
{
    add(Sale, QDate(2014, 3, 5), 100);
    QzTable &payment = dataModule<TdtmPlatnosc>().tblPlatnosc;
    payment.edit();
    payment["ToPay"] = 50;
    payment["Termin"] = QDate(2014, 5, 5);
    payment.post();
    for (const int month : {4, 3})
        entries["Data wystawienia"] = QDate(2014, month, 5);
    entries.post();
    EXPECT_EQ(instalments(), "0 50 2014-05-05\n0 73 2014-03-19");

    entries.edit();
    entries["Data wystawienia"] = QDate(2014, 3, 7);
    entries.post();
    EXPECT_EQ(instalments(), "0 50 2014-05-05\n0 73 2014-03-21") << "only the usual day moves with the document's";
    entries.edit();
    entries["Termin"] = QDate(2014, 4, 1);
    entries.post();
    EXPECT_EQ(instalments(), "0 50 2014-04-01\n0 73 2014-04-01") << "a due date that is typed holds for all";
}

TEST_F(LedgerTest, TheFirstEntryOfAnotherFirmHasTheCurrentDate)
{
    add(Purchase, WorkingDate().addDays(-1), 100);
    EXPECT_EQ(ledger.DefaultEntryDate(), WorkingDate().addDays(-1));
    DataModules::firmChanged();
    EXPECT_EQ(ledger.DefaultEntryDate(), WorkingDate());
}

TEST_F(LedgerTest, ADayOfWorkThatWasSetSinceIsProposed)
{
    add(Purchase, WorkingDate().addDays(-1), 100);
    WorkDates dates = session().dates();
    dates.date = dates.date.addDays(2);
    session().setDates(dates);
    EXPECT_EQ(ledger.DefaultEntryDate(), dates.date);
}

TEST_F(LedgerTest, AfterAClosedMonthTheFirstOpenDayIsProposed)
{
    WorkDates dates = session().dates();
    dates.date = {2014, 2, 28};
    dates.generalClose = {2014, 2, 28};
    session().setDates(dates);
    EXPECT_EQ(ledger.DefaultEntryDate(), QDate(2014, 3, 1));
}

TEST_F(LedgerTest, ACorrectedDayOfEntryLeavesTheDocumentItsOwnDays)
{
    add(Purchase, QDate(2014, 3, 20), 100);
    entries.edit();
    entries["Data wystawienia"] = QDate(2014, 2, 26);
    entries["Data sprzedazy"] = QDate(2014, 2, 25);
    entries["Termin"] = QDate(2014, 3, 31);
    entries.post();
    entries.edit();
    for (const int day : {18, 19})
        entries["Data wpisu"] = QDate(2014, 3, day);
    entries.post();
    EXPECT_EQ(stored(R"(SELECT "Data wpisu","Data otrzymania","Data otrzym./sprzed.","Data wystawienia",
                               "Data sprzedazy","Termin" FROM firm."KSIEGA")"),
              "2014-03-19 2014-03-19 2014-03-19 2014-02-26 2014-02-25 2014-03-31");
}

TEST_F(LedgerTest, AnIssuedInternalInvoiceKeepsItsNumber)
{
    ledger.tblFWewType.EnsureOpen();
    ledger.tblFWewType.append();
    ledger.tblFWewType.post();
    int first = 0;
    for (int i = 0; i < 3; ++i) {
        begin(EuAcquisition, QDate(2014, 3, 5));
        entries["FWew"] = true;
        addPosition("Netto", 100);
        entries.post();
        first = first ? first : entries["@I"].asInteger();
    }
    entries.Locate("@I", {first});
    entries.remove();
    entries.first();
    entries.edit();
    entries["Notatki"] = "poprawione";
    entries.post();
    EXPECT_EQ(stored(R"(SELECT "@NrFWew" FROM firm."KSIEGA" ORDER BY "@I")"), "2\n3");
}

TEST_F(LedgerTest, PositionsComeBackWhenTheirEntryIsGivenUp)
{
    begin(Sale, QDate(2014, 3, 5));
    addPosition("Netto", 100);
    addPosition("Netto", 200);
    entries.post();
    const auto all = [] {
        return stored(R"(SELECT "Przychod","VatToPay","Do zaplaty","Termin","Data wpisu" FROM firm."KSIEGA")") + '\n'
            + stored(R"(SELECT "Kolumna","Netto","Vat","Brutto" FROM firm."KSIEGPOZ" ORDER BY "@I")") + '\n' + vatRows()
            + '\n' + instalments();
    };
    const std::string before = all();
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
        positions.first();
        change(positions);
        entries["Data wystawienia"] = QDate(2014, 4, 1);
        EXPECT_NE(all(), before) << "stored at once";
        entries.cancel();
        EXPECT_EQ(all(), before);
        EXPECT_EQ(entries["Przychod"].asCurrency(), 300);
        EXPECT_EQ(positions.recordCount(), 2);
    }

    begin(Sale, QDate(2014, 3, 6));
    addPosition("Netto", 50);
    entries.cancel();
    EXPECT_EQ(all(), before);
}

TEST_F(LedgerTest, WhatNoLongerExistsPaidNothing)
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

TEST_F(LedgerTest, LostInstalmentsAreCreatedAnew)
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

TEST_F(LedgerTest, BadDebtsAreCorrectedInAnotherMonthThanTheirVat)
{
    add(EntryKind::Purchase, QDate(2014, 3, 3), 100);
    database().exec(R"(INSERT INTO firm."KSIEGVAT"("@I","@IKsiega","Rodzaj","Vat","Data Vat","Debt")
                       VALUES(99,1,0,-23,'2014-03-31',1))");
    entries.edit();
    entries["KorektaVat"] = true; // they are typed
    EXPECT_THAT([this] { entries.post(); },
                testing::ThrowsMessage<Error>(testing::HasSubstr("(marzec 2014) co zwykłe pozycje")));
    database().exec(R"(UPDATE firm."KSIEGVAT" SET "Data Vat"='2014-08-31' WHERE "Debt"=1)");
    entries.post();
}

TEST_F(LedgerTest, VatByPaymentsFollowsThePayments)
{
    setFirm("MetodaKasowaNew", 1);
    add(Sale, QDate(2014, 3, 5), 100);
    EXPECT_EQ(vatRows(), "1 100 23 -");
    QzTable &payment = dataModule<TdtmPlatnosc>().tblPlatnosc;
    for (const int day : {10, 20}) {
        payment.last();
        payment.edit();
        payment["Paid"] = 41;
        payment["Data"] = QDate(2014, 4, day);
        payment.post();
        EXPECT_EQ(ledger.tblKsgVat.recordCount(), day / 10 + 1) << "their page shows them at once";
    }
    entries.post();
    EXPECT_EQ(vatRows(), "1 33.33 7.67 2014-04-10\n1 33.33 7.67 2014-04-20\n1 33.34 7.66 -");
    EXPECT_EQ(stored(R"(SELECT "Do zaplaty","Okres Vat" FROM firm."KSIEGA")"), "41 !");
}

TEST_F(LedgerTest, APrivateBuyerOwesNoVatOfASale)
{
    const auto change = [&](bool paysVat, const char *nip) {
        database().exec(R"(UPDATE firm."KONTRAH" SET "PlatnikVat"=?1,"Nip"=?2)", {paysVat, nip});
    };
    for (const auto &[paysVat, nip, isAsked] :
         {std::tuple{true, "", false}, {false, "5260001246", false}, {false, "", true}}) {
        change(paysVat, nip);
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
        entries.edit();
        entries["Nr dowodu"] = entries["Nr dowodu"].asString() + "a";
        entries.post();
    }
}

/// He registers for VAT, or pays in another form from now on.
TEST_F(LedgerTest, AChangedCardChangesNoStoredDocument)
{
    auto &payments = dataModule<TdtmPlatnosc>();
    payments.tblForma.EnsureOpen();
    setFirm("MetodaKasowaNew", Books::Cash);
    storeUncounted(R"(UPDATE firm."KONTRAH" SET "PlatnikVat"=0)");
    for (const EntryKind kind : {Sale, ServiceExport, Purchase})
        add(kind, QDate(2014, 3, 5), 100);
    const auto books = [] {
        return stored(R"(SELECT "Sposob rozlicz. vat","WewExpUsl","Do zaplaty" FROM firm."KSIEGA" ORDER BY "@I")")
            + '\n' + stored(R"(SELECT "Vat","Data Vat" FROM firm."KSIEGVAT" ORDER BY "@I")");
    };
    const std::string before = books();
    QzTable &cards = dataModule<TKDM>().KontrT;
    cards.BeforePostConfirmation = false;
    for (const auto &[column, value] : {std::pair{"PlatnikVat", QVariant(true)},
                                        {"Nip", "DE811907980"},
                                        {"Kiedy vat", 4},
                                        {"@IForma", payments.CashFormId()}}) {
        user.take();
        cards.Locate("@I", {7});
        cards.edit();
        cards[column].setValue(value);
        cards.post();
        EXPECT_EQ(user.take(), "") << column;
        EXPECT_EQ(books(), before) << column;
    }
}

TEST_F(LedgerTest, AStoredDocumentIsNoLongerPaidInCashWhenItsFormIsPutRight)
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

/// On the cash method, whatever became of its invoice.
TEST_F(LedgerTest, VatOfACreditNoteWaitsForItsMoneyUnlessADayIsTyped)
{
    setFirm("MetodaKasowaNew", 1);
    const int invoice = add(Purchase, QDate(2014, 3, 5), 100);
    entries.edit();
    typePaid(123);
    entries.post();
    begin(Purchase, QDate(2014, 4, 7));
    addPosition("Netto", -10);
    entries["@KorektaDoI"] = invoice;
    entries.post();
    const auto vat = [] { return stored(R"(SELECT "Vat","Data Vat" FROM firm."KSIEGVAT" ORDER BY "@I")"); };
    EXPECT_EQ(vat(), "23 2014-03-20\n-2.3 -");
    entries.edit();
    entries["Sposob rozlicz. vat"] = 3;
    entries["Termin rozlicz. vat"] = QDate(2014, 4, 7);
    entries.post();
    EXPECT_EQ(vat(), "23 2014-03-20\n-2.3 2014-04-07");
    EXPECT_EQ(user.take(), "");
}

TEST_F(LedgerTest, ACorrectionThatRaisesThePriceIsDeductedWhenItIsPaid)
{
    setFirm("MetodaKasowaNew", 1);
    const int invoice = add(Purchase, QDate(2014, 3, 5), 100);
    entries.edit();
    typePaid(123);
    entries.post();
    begin(Purchase, QDate(2014, 4, 7));
    addPosition("Netto", 10);
    entries["@KorektaDoI"] = invoice;
    entries.post();
    EXPECT_EQ(stored(R"(SELECT "Vat","Data Vat" FROM firm."KSIEGVAT" ORDER BY "@I")"), "23 2014-03-20\n2.3 -");
}

/// Else wages and contributions would be revenue by a mere Enter.
TEST_F(LedgerTest, AnInternalDocumentIsACostUnlessOthersAreNot)
{
    const auto typed = [this](int column = 0) {
        begin(InternalDocument, {2014, 3, 5});
        positions.append();
        const int proposed = positions["Kolumna"].asInteger();
        if (column > 0)
            positions["Kolumna"] = column;
        positions["Brutto"] = 100;
        positions.post();
        entries.post();
        return proposed;
    };
    EXPECT_EQ(typed(), otherCostsColumn);
    EXPECT_EQ(typed(12), otherCostsColumn);
    EXPECT_EQ(typed(), 12);
}

/// In whichever order its dates are typed or corrected.
TEST_F(LedgerTest, VatThatTheBuyerOwesIsDeclaredWhenHeBuys)
{
    const struct {
        EntryKind kind;
        std::vector<std::pair<const char *, QDate>> dates;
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
    const AgreeingUser agreed;
    ledger.tblFWewType.EnsureOpen();
    ledger.tblFWewType.append();
    ledger.tblFWewType.post();
    for (const auto &[kind, dates, declared] : cases) {
        const auto vat = [] {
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
        entries["Data sprzedazy"] = QDate(2014, 3, 4);
        entries.post();
        EXPECT_EQ(vat().substr(0, 7), "2014-03") << int(kind);
    }
}

TEST_F(LedgerTest, WhatWasTypedBackIsStoredSo)
{
    add(Sale, QDate(2014, 3, 5), 100);
    for (const int day : {3, 4}) { // the first time the table still reads columns that it didn't need before
        entries.edit();
        entries["Termin"] = QDate(2014, 4, 1); // stored at once, with the instalment
        entries["Data sprzedazy"] = QDate(2014, 3, day);
        entries["Termin"] = QDate(2014, 3, 19); // 14 days after the issue again
        entries.post();
    }
    EXPECT_EQ(stored(R"(SELECT k."Termin",p."Termin" FROM firm."KSIEGA" k, firm."PLATNOSC" p)"),
              "2014-03-19 2014-03-19");
}

TEST_F(LedgerTest, NoMoreVatIsDeductedThanAnInvoiceHasThatWasPaidTooMuch)
{
    setFirm("MetodaKasowaNew", 1);
    add(Purchase, QDate(2014, 3, 1), 1000);
    typePaid(1230);
    entries.post();
    positions.edit();
    positions["Netto"] = 100;
    positions.post();
    entries.post();
    EXPECT_EQ(vatRows(), "0 100 23 " + stored(R"(SELECT "Data" FROM firm."PLATNOSC" WHERE "Paid">0)"));
    EXPECT_EQ(stored(R"(SELECT "Do zaplaty" FROM firm."KSIEGA")"), "1107");
}

TEST_F(LedgerTest, AnEntryShowsWhatIsLeftToPay)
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

TEST_F(LedgerTest, NumbersAreInDateOrderWithoutHoles)
{
    for (const int day : {3, 5, 9})
        add(Sale, QDate(2014, 3, day), 100);
    add(Sale, QDate(2014, 3, 4), 100);
    EXPECT_EQ(numbers(), "1 FV 1\n2 FV 4\n3 FV 2\n4 FV 3");

    entries.edit(); // the second goes to the end, and to another year
    entries["Data wpisu"] = QDate(2014, 3, 20);
    entries.post();
    EXPECT_EQ(numbers(), "1 FV 1\n2 FV 2\n3 FV 3\n4 FV 4");
    entries.edit();
    entries["Data wpisu"] = QDate(2013, 12, 31);
    entries.post();
    EXPECT_EQ(numbers(), "1 FV 4\n1 FV 1\n2 FV 2\n3 FV 3");

    entries.Locate("Nr dowodu", {"FV 1"});
    positions.edit();
    positions["Kolumna"] = 8; // only in the VAT register
    positions.post();
    user.answer(Answer::Yes);
    entries.post();
    EXPECT_EQ(numbers(), "1 FV 4\n- FV 1\n1 FV 2\n2 FV 3");
    entries.Locate("Nr dowodu", {"FV 2"});
    entries.remove();
    EXPECT_EQ(numbers(), "1 FV 4\n- FV 1\n1 FV 3");

    setFirm("LpMonthly", true);
    setFirm("Pierwszy wpis", 40);
    setFirm("W roku", 2014);
    setFirm("WMiesiacu", 3);
    add(Sale, QDate(2014, 4, 1), 100);
    ledger.RenumberEntries(QDate(2013, 12, 1), QDate(2014, 4, 30));
    EXPECT_EQ(numbers(), "1 FV 4\n- FV 1\n40 FV 3\n1 FV 5");
}

TEST_F(LedgerTest, StockIsTakenAtTheEndOfTheYearUnlessAnotherDayWasTyped)
{
    add(Sale, QDate(2014, 12, 30), 100);
    entries.append();
    for (const auto &[kind, date] :
         {std::pair{Sale, "30-12-2014"}, {Stocktaking, "31-12-2014"}, {Sale, "30-12-2014"}}) {
        entries["Rodzaj"] = int(kind);
        EXPECT_EQ(entries["Data wpisu"].displayText(), date);
    }
    entries["Data wpisu"] = QDate(2014, 6, 30);
    entries["Rodzaj"] = int(Stocktaking);
    EXPECT_EQ(entries["Data wpisu"].asDate(), QDate(2014, 6, 30));
    entries.cancel();
}

TEST_F(LedgerTest, AForeignInvoiceWithoutADayOfIssueKeepsItsRate)
{
    database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(2,?1))", {CurrencyPlace("EUR")});
    storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS") VALUES(2,2,'2014-03-04',4.2))");
    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","@IWaluta") VALUES(8,'MÜLLER',2))");
    for (const auto &[ofBank, revenue] : {std::pair{true, "420 4.2 2014-03-05"}, {false, "430 4.3 2014-03-05"}}) {
        begin(Sale, QDate(2014, 3, 5));
        entries["@IKontrah"] = 8;
        if (!ofBank) {
            entries["NBP"] = false;
            entries["Kurs"] = 4.3_zl;
        }
        addPosition("NettoWaluta", 100);
        entries["Data wystawienia"].clear();
        entries.post();
        EXPECT_EQ(stored(R"(SELECT "Przychod","Kurs","Data wystawienia" FROM firm."KSIEGA")"), revenue);
        entries.remove();
    }
}

TEST_F(LedgerTest, AMissingRateIsTakenOnceItIsInTheTable)
{
    database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(2,?1))", {CurrencyPlace("EUR")});
    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","@IWaluta") VALUES(8,'MÜLLER',2))");
    begin(Sale, QDate(2014, 3, 5));
    entries["@IKontrah"] = 8;
    addPosition("NettoWaluta", 100);
    user.take();
    entries["Data wystawienia"] = QDate(2014, 3, 5);
    EXPECT_EQ(user.take(), "") << "it is told once";
    storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS") VALUES(2,2,'2014-03-04',4.2))");
    entries["Data wystawienia"] = QDate(2014, 3, 5);
    EXPECT_EQ(entries["Kurs"].asCurrency(), 4.2_zl);
    EXPECT_EQ(positions["Netto"].asCurrency(), 420);
    entries.cancel();
}

/// In a firm that keeps no table of rates.
TEST_F(LedgerTest, ATypedRateStaysWhenTheDateFollows)
{
    database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(2,?1))", {CurrencyPlace("EUR")});
    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","@IWaluta") VALUES(8,'MÜLLER',2))");
    const auto issue = [this](Currency rate) {
        begin(Sale, QDate(2014, 3, 5));
        entries["@IKontrah"] = 8;
        entries["Kurs"] = rate;
        addPosition("NettoWaluta", 100);
        EXPECT_EQ(user.take(), "W Waluta EUR ma nieokreślone kursy. Wpisz kurs ręcznie.");
        entries["Data wystawienia"] = QDate(2014, 3, 3);
        EXPECT_EQ(user.take(), "") << "it is told once";
        EXPECT_EQ(positions["Netto"].asCurrency(), rate * 100);
        entries.post();
    };
    issue(4.2_zl);
    user.answer(Answer::Yes);
    issue(42);
    EXPECT_EQ(user.take(), "? Kurs 42,0000 bardzo różni się od kursu 4,2000 z dnia 05-03-2014. Czy jest prawidłowy?");
}

/// The day had none when the entry was begun, so that an earlier one stood in for it.
TEST_F(LedgerTest, ANewerRateIsTakenUnlessAnotherWasChosen)
{
    database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(2,?1))", {CurrencyPlace("EUR")});
    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","@IWaluta") VALUES(8,'MÜLLER',2))");
    storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS")
                       VALUES(2,2,'2014-03-03',4.2),(3,2,'2014-02-28',4.1))");
    enum Choice { Nothing, Table, Typed };
    for (const auto &[choice, rate, row] : {std::tuple{Nothing, 4.3_zl, 4}, {Table, 4.1_zl, 3}, {Typed, 4.25_zl, 0}}) {
        database().exec(R"(DELETE FROM bin."WALPOZ" WHERE "@I"=4)");
        begin(Sale, QDate(2014, 3, 10));
        entries["@IKontrah"] = 8;
        addPosition("NettoWaluta", 100);
        EXPECT_EQ(entries["Kurs"].asCurrency(), 4.2_zl);
        if (choice == Table)
            entries["@IKurs"] = 3;
        if (choice == Typed) {
            entries["NBP"] = false;
            entries["Kurs"] = rate;
        }
        storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS") VALUES(4,2,'2014-03-07',4.3))");
        ledger.rates.followDates();
        EXPECT_EQ(entries["Kurs"].asCurrency(), rate) << choice;
        EXPECT_EQ(entries["@IKurs"].asInteger(), row) << choice;
        EXPECT_EQ(positions["Netto"].asCurrency(), rate * 100) << choice;
        entries.cancel();
    }
    begin(Sale, QDate(2014, 3, 10));
    entries["@IKontrah"] = 8;
    addPosition("NettoWaluta", 100);
    entries.post();
    database().exec(R"(UPDATE bin."WALPOZ" SET "KURS"=4.4 WHERE "@I"=4)");
    entries.edit();
    ledger.rates.followDates();
    EXPECT_EQ(entries["Kurs"].asCurrency(), 4.3_zl) << "a stored one keeps its own";
    entries.cancel();
}

TEST_F(LedgerTest, AForeignInvoiceNeedsARate)
{
    database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(2,?1))", {CurrencyPlace("EUR")});
    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","@IWaluta") VALUES(8,'MÜLLER',2))");
    begin(Sale, QDate(2014, 3, 5));
    entries["@IKontrah"] = 8;
    EXPECT_EQ(user.take(), "W Waluta EUR ma nieokreślone kursy. Wpisz kurs ręcznie.");
    EXPECT_TRUE(entries["Kurs"].isNull());
    addPosition("NettoWaluta", 100);
    EXPECT_THROW(entries.post(), Error);

    entries["NBP"] = false;
    entries["Kurs"] = 4.2_zl;
    EXPECT_EQ(positions["Netto"].asCurrency(), 420);
    entries.post();
    EXPECT_EQ(stored(R"(SELECT "Przychod","SprzedazNettoWaluta","VatToPay" FROM firm."KSIEGA")"), "420 100 96.6");
    EXPECT_EQ(stored(R"(SELECT "ToPay","ToPayWaluta","@IWalutaToPay" FROM firm."PLATNOSC" ORDER BY "@I")"),
              "420 100 2\n96.6 96.6 1");

    entries.edit();
    positions.edit();
    positions["Vat"] = 96.61_zl; // as the document has it
    positions.post();
    EXPECT_EQ(vatRows(), "1 420 96.61 2014-03-05");
    EXPECT_EQ(entries["Do zaplaty"].asCurrency(), 516.61_zl);
    entries.cancel();

    entries.edit();
    for (const Currency typed : {4.3_zl, 4.4_zl}) { // a slip is mended at once: nothing is paid by it
        entries["Kurs"] = typed;
        EXPECT_EQ(entries["Zaplacono"].asCurrency(), 0) << typed.toString(2).toStdString();
        EXPECT_EQ(entries["KursV"].asCurrency(), typed);
    }
    entries.post();
    EXPECT_EQ(stored(R"(SELECT "Przychod","Do zaplaty" FROM firm."KSIEGA")"), "440 541.2");

    entries.edit(); // becomes a correction
    entries["Kwota brutto"] = -100;
    positions.edit();
    positions["NettoWaluta"] = -100;
    positions["R"] = 1;
    user.take();
    positions.post();
    EXPECT_TRUE(entries["Pozostalo"].isNull()) << entries["Pozostalo"].asString().toStdString();
    EXPECT_EQ(positions["R"].asInteger(), 0) << "its VAT is paid with the others'";
    EXPECT_TRUE(user.take().startsWith("W W dokumentach krajowych w walucie nie można wykluczać"));
    entries.cancel();
}

TEST_F(LedgerTest, TheVatRowsShownFollowTheDates)
{
    add(Sale, QDate(2014, 3, 5), 100);
    const Field &date = ledger.tblKsgVat["Data Vat"];
    ASSERT_EQ(date.asDate(), QDate(2014, 3, 5));
    entries.edit();
    entries["Data wpisu"] = QDate(2014, 4, 1);
    EXPECT_EQ(date.asDate(), QDate(2014, 4, 1));
    entries.cancel();
    EXPECT_EQ(date.asDate(), QDate(2014, 3, 5));
}

TEST_F(LedgerTest, OthersNumberAnEntryAsItWasWhileItIsCorrected)
{
    for (const int day : {3, 5, 7})
        add(Sale, QDate(2014, 3, day), 100);
    entries.first();
    entries.edit();
    entries["Data wpisu"] = QDate(2014, 3, 6);
    addPosition("Netto", 1);
    ledger.RenumberEntries(QDate(2014, 1, 1), QDate(2014, 12, 31)); // as a colleague who stores an entry of January
    EXPECT_EQ(numbers(), "1 FV 1\n2 FV 2\n3 FV 3");
    entries.post();
    EXPECT_EQ(numbers(), "1 FV 2\n2 FV 1\n3 FV 3");
}

TEST_F(LedgerTest, GivingUpAnEntryRestoresItsInstalmentsInTheirOrder)
{
    add(Sale, QDate(2014, 3, 5), 100);
    QzTable &payments = dataModule<TdtmPlatnosc>().tblPlatnosc;
    payments.BeforeDeleteConfirmation = false;
    for (const int part : {40, 50}) {
        payments.last();
        payments.edit();
        payments["ToPay"] = part;
        payments["Termin"] = QDate(2014, 4, part - 30);
        payments.post();
    }
    entries.post();
    const std::string before = instalments();
    payments.first();
    payments.remove();
    EXPECT_NE(instalments(), before);
    entries.cancel();
    EXPECT_EQ(instalments(), before);
}

/// It stays in its cash report: with it in the entry again it would count twice.
TEST_F(LedgerTest, AnEntryIsNotGivenUpOnceAPaymentWasTakenOff)
{
    storeUncounted(R"(INSERT INTO firm."KP"("@I") VALUES(5))");
    add(Sale, QDate(2014, 3, 5), 100);
    storeUncounted(R"(UPDATE firm."PLATNOSC" SET "@IKP"=5,"Paid"=123,"PaidWaluta"=123,"Data"='2014-03-05')");
    entries.edit();
    auto &payments = dataModule<TdtmPlatnosc>();
    payments.DetachPayment(ledger.details.DocumentToPay(),
                           int(payments.PaymentsOf(ledger.details.DocumentToPay())[0].id));
    EXPECT_THROW(entries.cancel(), Error);
    entries.post();
    EXPECT_EQ(stored(R"(SELECT "@IDoc","ToPay","Paid","@IKP" FROM firm."PLATNOSC" ORDER BY "@I")"),
              "- - 123 5\n1 123 - -");
    EXPECT_EQ(entries["Do zaplaty"].asCurrency(), 123);
}

TEST_F(LedgerTest, GivingUpAnEntryGivesUpThePositionBeingTyped)
{
    add(Sale, QDate(2014, 3, 5), 100);
    add(Sale, QDate(2014, 3, 6), 100);
    for (const bool changed : {false, true}) {
        entries.edit();
        if (changed)
            addPosition("Netto", 1);
        positions.edit();
        positions["Netto"] = 50;
        entries.cancel();
        entries.first();
        EXPECT_EQ(stored(R"(SELECT "Netto" FROM firm."KSIEGPOZ")"), "100\n100");
        entries.last();
    }
}

/// The row on the disk follows what is typed, so a value that is as before the edit has to be written too.
TEST_F(LedgerTest, AValueTypedBackIsStored)
{
    QzTable &payments = dataModule<TdtmPlatnosc>().tblPlatnosc;
    for (int time = 1; time <= 2; ++time) { // the first time some columns are read only now
        const QString late =
            R"(SELECT "DniZwloki" FROM firm."KSIEGA" WHERE "@I"=)" + QString::number(add(Purchase, {2014, 1, 5}, 100));
        entries.edit();
        payments.edit();
        payments["Paid"] = 123;
        payments.post();
        ASSERT_EQ(entries["DniZwloki"].asInteger(), 55);
        entries["Data wpisu"] = QDate(2014, 4, 1); // due two weeks later
        entries.post();
        EXPECT_EQ(stored(late), "-") << time;
    }
}

TEST_F(LedgerTest, AChosenRateHoldsForTheVatTooWhereNoneWasKnown)
{
    database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(2,?1))", {CurrencyPlace("EUR")});
    for (const char *chosen : {"@IKurs", "@IKursV"}) {
        begin(Sale, QDate(2014, 3, 5));
        user.answer(Answer::Yes); // the contractor's currency is another one
        entries["@IWaluta"] = 2;
        addPosition("NettoWaluta", 100);
        storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS") VALUES(2,2,'2014-03-04',4))");
        entries[chosen] = 2;
        EXPECT_EQ(entries["Przychod"].asCurrency(), 400) << chosen;
        EXPECT_EQ(entries["VatToPay"].asCurrency(), 92) << chosen;
        entries["KursV"].clear();
        EXPECT_THROW(entries.post(), Error) << "its VAT would be 0";
        entries.cancel();
        storeUncounted(R"(DELETE FROM bin."WALPOZ" WHERE "@I"=2)");
    }
}

/// The user adds it to the table from the document. One of another day is his own choice for one of the two.
TEST_F(LedgerTest, TheRateOfTheDayHoldsForTheVatTooWhenItWasMissing)
{
    database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(2,?1))", {CurrencyPlace("EUR")});
    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","@IWaluta") VALUES(8,'MÜLLER',2))");
    storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS")
                       VALUES(2,2,'2014-03-03',4.2),(3,2,'2014-02-28',4.1))");
    for (const auto &[chosen, ofVat] : {std::pair{3, 4.2_zl}, {4, 4.3_zl}}) {
        begin(Sale, QDate(2014, 3, 10));
        entries["@IKontrah"] = 8;
        entries["VatInPLN"] = true;
        if (chosen == 4)
            storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS") VALUES(4,2,'2014-03-07',4.3))");
        entries["@IKurs"] = chosen;
        EXPECT_EQ(entries["KursV"].asCurrency(), ofVat) << chosen;
        entries.cancel();
    }
}

TEST_F(LedgerTest, ATypedRateEndsWithItsCurrency)
{
    database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(2,?1),(3,?2))",
                    {CurrencyPlace("EUR"), CurrencyPlace("HUF")});
    storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","DATA","KURS") VALUES
                      (2,2,'2014-03-04',4),(3,3,'2014-03-04',1.3))");
    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","@IWaluta") VALUES(8,'MÜLLER',2),(9,'NAGY',3))");
    begin(Sale, QDate(2014, 3, 5));
    entries["@IKontrah"] = 8;
    entries["NBP"] = false;
    entries["Kurs"] = 4.2_zl;
    addPosition("NettoWaluta", 1000);
    user.answer(Answer::Yes); // the contractor's currency is another one
    entries["@IKontrah"] = 9;
    EXPECT_EQ(entries["Kurs"].asCurrency(), 1.3_zl);
    EXPECT_EQ(positions["Netto"].asCurrency(), 13);
}

/// The part that it takes off was taken back with the whole cost already.
TEST_F(LedgerTest, APurchaseWhoseCostsWereTakenBackIsAskedAbout)
{
    const int bought = add(Purchase, QDate(2014, 1, 8), 1000);
    storeUncounted(R"(INSERT INTO firm."DOWWEW"("@I","Rodzaj","Nr dowodu","Data") VALUES(1,6,'1/2014','2014-02-28'))");
    storeUncounted(R"(INSERT INTO firm."DWPOZ"("@I","@IDW","@IKsiegaPitDebt","Kwota") VALUES(1,1,?1,-1000))", {bought});
    begin(Purchase, QDate(2014, 3, 5));
    entries["@KorektaDoI"] = bought;
    addPosition("Netto", -200);
    entries.post();
    for (const auto &change :
         {std::function([this] { entries.edit(); }), std::function([this] { entries.remove(); })}) {
        user.answer(Answer::No);
        EXPECT_THROW(change(), AbortError);
        EXPECT_TRUE(user.take().contains("Ten wpis jest już ujęty na dowodach"));
    }
}

TEST_F(LedgerTest, ACopyTakesOverThePositions)
{
    add(Sale, QDate(2014, 3, 5), 100);
    const auto copied = ledger.positions.CopyPositions();
    entries.StoreBuffer();
    entries.FillFromBuffer = true;
    entries.append();
    entries.FillFromBuffer = false;
    EXPECT_TRUE(entries["Nr dowodu"].isNull());
    EXPECT_TRUE(entries["Przychod"].isNull());
    ledger.positions.PastePositions(copied);
    entries["Nr dowodu"] = "FV 2";
    entries.post();
    EXPECT_EQ(stored(R"(SELECT "Lp","Nr dowodu","Przychod","VatToPay","Do zaplaty" FROM firm."KSIEGA")"),
              "1 FV 1 100 23 123\n2 FV 2 100 23 123");
}

/// What stands in the till's report, or in a summary, is no revenue by itself.
TEST_F(LedgerTest, ACopyIsOfNoReceiptUnlessItsUserSaysSo)
{
    for (const char *mark : {"Paragon_fiskalny", "Sprzedaz_okresowa"}) {
        begin(Sale, {2014, 3, 5});
        positions.append();
        positions["Kolumna"] = salesRegisterColumn;
        positions["Netto"] = 500;
        positions.post();
        if (mark == QString("Paragon_fiskalny"))
            user.answer(Answer::Yes); // it was paid with it
        entries[mark] = true;
        entries.post();
        const auto copied = ledger.positions.CopyPositions();
        entries.StoreBuffer();
        entries.FillFromBuffer = true;
        entries.append();
        entries.FillFromBuffer = false;
        ledger.positions.PastePositions(copied);
        entries["Nr dowodu"] = QString("Kopia ") + mark;
        user.take();
        user.answer(Answer::Yes);
        entries.post();
        EXPECT_TRUE(user.take().contains("nie będzie z niej w przychodach")) << mark;
        EXPECT_EQ(entries["Do zaplaty"].asCurrency(), 615) << mark;
    }
}

TEST_F(LedgerTest, AnEditBeginsWithThePositionsThatAColleagueLeft)
{
    const int entry = add(Sale, {2014, 3, 5}, 100);
    ASSERT_EQ(positions.recordCount(), 1);
    InsertRow("KSIEGPOZ", {{"@IKsiega", entry}, {"Netto", 50}, {"Brutto", 50}, {"Vat%", int(VatRate::Np)}});
    database().exec(R"(UPDATE firm."KSIEGPOZ" SET "Netto"=120 WHERE "Netto"=100)");
    entries.edit();
    EXPECT_EQ(positions.recordCount(), 2);
    positions.first();
    EXPECT_EQ(positions["Netto"].asCurrency(), 120);
    entries.cancel();
}

TEST_F(LedgerTest, AChosenWayOfSettlingVatStaysWhenAnotherContractorIsTypedByMistake)
{
    storeUncounted(
        R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Termin","@IWaluta","Kiedy vat") VALUES(8,'LIS',14,1,15))");
    const int entry = add(Sale, {2014, 3, 5}, 100);
    const auto choose = [&](int contractor) {
        entries.edit();
        entries["@IKontrah"] = contractor;
        entries.post();
        return entries["Sposob rozlicz. vat"].asInteger();
    };
    const int proposed = entries["Sposob rozlicz. vat"].asInteger();
    EXPECT_EQ(choose(8), 15);
    EXPECT_EQ(choose(7), proposed);
    EXPECT_EQ(user.take(), "");
    entries.edit();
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

TEST_F(LedgerTest, APositionBeginsWhereItsEventAndContractorHaveIt)
{
    open();
    const int event = ledger.AddZdarzenie("sprzedaż");
    struct Case {
        int books;
        const char *ofEvent, *ofContractor;
        QDate date;
        int expected; ///< -1: the user has to choose
    };
    const QDate in2011(2011, 3, 5), in2014(2014, 3, 5);
    for (const auto &[books, ofEvent, ofContractor, date, expected] :
         std::initializer_list<Case>{{0, "7", "6", in2014, 7},
                                     {0, "NULL", "7", in2014, 7},
                                     {0, "0", "7", in2014, 7},
                                     {0, "NULL", "NULL", in2014, 6},
                                     {0, "13", "7", in2014, -1},
                                     {1, "0", "2", in2014, 0}, // "H - handel 3%"
                                     {3, "21", "NULL", in2011, 21},
                                     {3, "21", "NULL", in2014, 19}}) {
        setFirm("Ksiegowosc", books);
        database().exec(QString(R"(UPDATE firm."ZDARZEN" SET "@IKolumna"=%1)").arg(ofEvent));
        database().exec(QString(R"(UPDATE firm."KONTRAH" SET "@IKolumna"=%1)").arg(ofContractor));
        begin(Sale, date);
        entries["@IZdarzenie1"] = event;
        positions.append();
        const Field &column = positions["Kolumna"];
        EXPECT_EQ(column.isNull() ? -1 : column.asInteger(), expected)
            << books << ": " << ofEvent << ' ' << ofContractor;
        positions.cancel();
        entries.cancel();
    }
}

TEST_F(LedgerTest, AFixedAssetIsAskedForItsPurpose)
{
    begin(Purchase, QDate(2014, 3, 5));
    positions.append();
    positions["Kolumna"] = 18;
    positions["Netto"] = 4000;
    positions["Cel"].clear();
    user.answer(Answer::No);
    EXPECT_THROW(positions.post(), AbortError);
    EXPECT_TRUE(user.take().contains("\r- Cel\r"));
}

TEST_F(LedgerTest, TheListOfAllPositionsIsBrief)
{
    add(Sale, QDate(2014, 3, 5), 100);
    add(Purchase, QDate(2014, 3, 6), 100);
    const auto texts = [this] { return positions["Kolumna"].displayText() + ", " + positions["Cel"].displayText(); };
    EXPECT_EQ(texts(), "10 - towary handl., so");
    ledger.UnbindPositions();
    EXPECT_EQ(texts(), "10, so");
    positions.first();
    EXPECT_EQ(texts(), "7, ");
    ledger.BindPositionsToLedger();
}

TEST_F(LedgerTest, PositionsTellTheEventOfTheirEntry)
{
    open();
    const int event = ledger.AddZdarzenie("sprzedaż towarów");
    begin(Sale, QDate(2014, 3, 5));
    entries["@IZdarzenie1"] = event;
    entries["Zdarzenie2"] = "z targów\r\nw Łodzi";
    addPosition("Netto", 100);
    entries.post();
    ledger.UnbindPositions();
    EXPECT_EQ(positions["Zdarzenie"].displayText(), "sprzedaż towarów z targów w Łodzi");
    EXPECT_TRUE(positions.Locate("Zdarzenie", {"SPRZEDAŻ"}, LocateOption::CaseInsensitive | LocateOption::Partial));
    ledger.BindPositionsToLedger();
}

TEST_F(LedgerTest, ASoldAssetIsOtherRevenue)
{
    database().exec(R"(UPDATE firm."KONTRAH" SET "@IKolumna"=6 WHERE "@I"=7)");
    for (const auto &[isAsset, column] : {std::pair{true, 7}, {false, 6}}) {
        begin(Sale, QDate(2014, 3, 5));
        entries["SprzedazST"] = isAsset;
        positions.append();
        EXPECT_EQ(positions["Kolumna"].asInteger(), column);
        positions.cancel();
        entries.cancel();
    }
}

TEST_F(LedgerTest, PositionsKeepAChosenRateInAnotherColumn)
{
    const auto move = [&](int column) {
        positions.edit();
        positions["Kolumna"] = column;
        positions.post();
        return stored(R"(SELECT "Kolumna","Netto","Vat" FROM firm."KSIEGPOZ")");
    };
    begin(Purchase, QDate(2014, 3, 5));
    addPosition("Netto", 100);
    EXPECT_EQ(move(13), "13 100 23");
    positions.edit();
    positions["Vat%"] = int(VatRate::R5);
    positions["Kolumna"] = 10; // noticed while it is being typed
    positions.post();
    EXPECT_EQ(move(13), "13 100 5");
}

TEST_F(LedgerTest, AnAdvanceAndItsFinalInvoiceKeepWhatWasTyped)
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

TEST_F(LedgerTest, WhatIsOnlyInTheRegisterHasVat)
{
    struct Case {
        EntryKind kind;
        int column;
        bool buyerIsTaxpayer;
        const char *said;
    };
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
        user.take();
        if (kind == ServiceExport)
            user.answer(Answer::No);
        QString heard;
        try {
            positions.post();
        } catch (const AbortError &) {
            heard = user.take();
        } catch (const Error &error) {
            heard = error.message;
        }
        EXPECT_TRUE(*said ? heard.startsWith(said) : heard.isEmpty()) << heard.toStdString();
        if (positions.isEditing())
            positions.cancel();
        entries.cancel();
    }
}

TEST_F(LedgerTest, AnEmptyStoreIsWorthNothing)
{
    begin(Stocktaking, QDate(2014, 12, 31));
    addPosition("Brutto", 0); // and nobody asks for the amount
    EXPECT_EQ(stored(R"(SELECT "Kolumna","Brutto" FROM firm."KSIEGPOZ")"), "17 0");
    entries.cancel();
}

TEST_F(LedgerTest, WhoWantsNoQuestionAboutOldRatesIsNotRefused)
{
    userIni(1).open(session().binFile("user1.ini"));
    begin(Sale, QDate(2014, 3, 5));
    for (const bool asked : {true, false}) {
        positions.append();
        positions["Vat%"] = int(VatRate::R22);
        positions["Netto"] = 100;
        if (asked) {
            user.answer(Answer::No);
            user.dontShowAgain = true;
            EXPECT_THROW(positions.post(), AbortError);
            positions.cancel();
        } else {
            positions.post();
        }
    }
    entries.cancel();
}

TEST_F(LedgerTest, FlatRateFarmersHaveTheOldRate)
{
    begin(Purchase, QDate(2014, 3, 5));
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

TEST_F(LedgerTest, AFarmersRateIsAnOldOneOnOtherInvoices)
{
    const auto typed = [this] {
        begin(Purchase, QDate(2014, 3, 20));
        positions.append();
        positions["Vat%"] = int(VatRate::R7);
        positions["Netto"] = 1000;
        positions.post();
        const QString asked = user.take();
        entries.post();
        return std::pair(asked.toStdString(), entries["Sposob rozlicz. vat"].asInteger());
    };
    user.answer(Answer::Yes);
    const auto [asked, mode] = typed();
    EXPECT_THAT(asked, testing::HasSubstr("Wybrano STARĄ stawkę"));
    EXPECT_EQ(mode, 0);
    database().exec(R"(UPDATE firm."KONTRAH" SET "Kiedy vat"=?1)", {farmerInvoiceMode});
    EXPECT_EQ(typed(), std::pair(std::string(), farmerInvoiceMode));
}

TEST_F(LedgerTest, ASaleIsRevenueOfItsMonth)
{
    for (const auto &[column, mark, isAsked] : {std::tuple{6, "", false},
                                                {salesRegisterColumn, "", true},
                                                {salesRegisterColumn, "Sprzedaz_okresowa", false}}) {
        begin(Sale, QDate(2014, 3, 5));
        positions.append();
        positions["Kolumna"] = column;
        positions["Netto"] = 100;
        positions.post();
        if (*mark)
            entries[mark] = true;
        if (isAsked)
            user.answer(Answer::No);
        try {
            entries.post();
            EXPECT_FALSE(isAsked);
        } catch (const AbortError &) {
            entries.cancel();
        }
        EXPECT_EQ(user.take().contains("100,00 zł nie będzie z niej w przychodach"), isAsked) << column << mark;
    }
}

TEST_F(LedgerTest, ImportedGoodsAreDeclaredInTheMonthInWhichTheyCome)
{
    for (const Books::Method method : {Books::Accrual, Books::Cash}) {
        setFirm("MetodaKasowaNew", int(method));
        begin(GoodsImport, QDate(2014, 5, 20));
        entries["Data wystawienia"] = QDate(2014, 4, 28);
        entries["Data otrzymania"] = QDate(2014, 5, 20);
        entries["ImpTow"] = true;
        addPosition("Netto", 1000);
        user.answer(Answer::No); // an internal invoice
        entries.post();
        EXPECT_EQ(stored(R"(SELECT min("Data Vat"),max("Data Vat"),max("Vat") FROM firm."KSIEGVAT" WHERE "@IKsiega"=)"
                         + entries["@I"].asString()),
                  "2014-05-20 2014-05-20 230")
            << method;
    }
}

TEST_F(LedgerTest, FuelHasItsVatAmongTheCosts)
{
    begin(Purchase, QDate(2014, 3, 5));
    positions.append();
    positions["Kolumna"] = 13;
    positions["Cel"] = int(Purpose::Bp);
    positions["Brutto"] = 123;
    positions.post();
    entries.post();
    EXPECT_EQ(stored(R"(SELECT "Kolumna","Netto","Vat","Vat nieodliczany" FROM firm."KSIEGPOZ" ORDER BY "@I")"),
              "13 100 23 23\n13 23 - -");
    EXPECT_EQ(stored(R"(SELECT "Rozchod","Do zaplaty" FROM firm."KSIEGA")"), "123 -123");

    positions.first();
    positions.edit(); // it was another amount
    positions["Brutto"] = 246;
    positions.post();
    EXPECT_EQ(stored(R"(SELECT "Netto","Brutto" FROM firm."KSIEGPOZ" ORDER BY "@I")"), "200 246\n46 46");
    EXPECT_EQ(entries["Do zaplaty"].asCurrency(), -246);

    const auto correct = [&](const char *column, int code) {
        positions.edit();
        positions[column] = code;
        positions.post();
        EXPECT_EQ(entries["Do zaplaty"].asCurrency(), -246) << column << ' ' << code;
        return stored(R"(SELECT "Netto" FROM firm."KSIEGPOZ" ORDER BY "@I")") + ", "
            + std::to_string(entries["Rozchod"].asInteger());
    };
    EXPECT_EQ(correct("Cel", int(Purpose::So)), "200, 200");
    EXPECT_EQ(positions["Netto"].asCurrency(), 200) << "who corrects a position stays there";
    EXPECT_EQ(correct("Cel", int(Purpose::Bp)), "200\n46, 246");
    positions.first();
    EXPECT_EQ(correct("Vat%", int(VatRate::Zw)), "246, 246");
    entries.cancel();
}

TEST_F(LedgerTest, ACarLeasedInEuroIsPaidOnce)
{
    database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(2,?1))", {CurrencyPlace("EUR")});
    begin(Purchase, QDate(2014, 3, 5));
    user.answer(Answer::Yes); // the contractor's currency is another one
    entries["@IWaluta"] = 2;
    entries["NBP"] = false;
    entries["Kurs"] = 4.2_zl;
    positions.append();
    positions["Kolumna"] = 13;
    positions["Cel"] = int(Purpose::Bl); // its VAT is among the costs, and paid in zł
    positions["NettoWaluta"] = 100;
    positions.post();
    EXPECT_EQ(stored(R"(SELECT "ToPay","ToPayWaluta","@IWalutaToPay" FROM firm."PLATNOSC" ORDER BY "@I")"),
              "420 100 2\n96.6 96.6 1");
    EXPECT_EQ(entries["Do zaplaty"].asCurrency(), -516.60_zl);
    EXPECT_TRUE(entries["Zaplacono"].isNull() && entries["ZaplaconoWaluta"].isNull());
    entries.cancel();
}

TEST_F(LedgerTest, ContractorsAndEntriesFollowTheirUsualEvent)
{
    open();
    const int event = ledger.AddZdarzenie("sprzedaż towarów");
    storeUncounted(R"(UPDATE firm."KONTRAH" SET "@IZdarzenie"=?1)", {event});
    QzTable &events = ledger.tblZdarzenie;
    events.BeforePostConfirmation = false;
    events.edit();
    EXPECT_THROW(events["Termin"] = -1, Error);
    events["Termin"] = 30;
    events["@IKolumna"] = 7;
    events["@IKontrakt"] = InsertRow("KNTRKTKS", {{"Kontrakt", "Budowa"}});
    user.answer(Answer::Yes);
    events.post();
    EXPECT_TRUE(user.take().contains("u 1 kontrahenta."));
    EXPECT_EQ(stored(R"(SELECT "Termin","@IKolumna","@IKontrakt" FROM firm."KONTRAH")"), "30 7 1");
    EXPECT_EQ(stored(R"(SELECT "@UC" FROM firm."KNTRKTKS")"), "2") << "the event and the contractor name it";

    begin(Sale, QDate(2014, 3, 1));
    EXPECT_EQ(entries["@IZdarzenie1"].asInteger(), event);
    EXPECT_EQ(entries["Termin"].asDate(), QDate(2014, 3, 31));
    addPosition("Netto", 100);
    EXPECT_EQ(positions["Kolumna"].asInteger(), 7);
    database().exec(R"(UPDATE firm."KONTRAH" SET "Termin"=14)");
    entries["@IZdarzenie1"] = ledger.AddZdarzenie("zakupy");
    EXPECT_EQ(entries["Termin"].asDate(), QDate(2014, 3, 15)) << "the term of its contractor";
    entries.cancel();
}

TEST_F(LedgerTest, AVatCorrectionKeepsWhatIsTyped)
{
    add(Sale, QDate(2014, 3, 5), 100);
    entries.edit();
    entries["KorektaVat"] = true;
    QzTable &rows = ledger.tblKsgVat;
    rows.edit();
    rows["Vat"] = 20;
    rows["UE"] = 1;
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
    rows["Data Vat"] = QDate(2014, 2, 5);
    rows.post();
    entries.post();
    EXPECT_EQ(vatRows(), "1 100 20 2014-02-05");
    entries.edit();
    entries["KorektaVat"] = false;
    entries.post();
    EXPECT_EQ(vatRows(), "1 100 23 2014-02-05");
}

TEST_F(LedgerTest, ServicesBetweenTaxpayersOfTheUnionAreMarked)
{
    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Kraj","Nip","UE","@IWaluta")
                      VALUES(8,'IRIS',12,'IE 6388047V',1,1),(9,'JAN',12,NULL,1,1))");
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
        entries["Rodzaj"] = int(Purchase);
        EXPECT_EQ(shown(), "00");
        entries.cancel();
    }
    user.take();
}

TEST_F(LedgerTest, TheMarkOfServicesFollowsACorrectedContractor)
{
    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Kraj","Nip","UE","@IWaluta")
                      VALUES(8,'IRIS',12,'IE 6388047V',1,1),(9,'OLSEN',NULL,NULL,0,1))");
    for (const auto &[kind, mark] : {std::pair{ServiceImport, "ImpUsl28b"}, {ServiceExport, "WewExpUsl"}}) {
        const auto store = [&, kind = kind] {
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
        EXPECT_TRUE(markedFor(8)) << mark;
        EXPECT_FALSE(markedFor(9)) << mark;
        entries.edit();
        entries[mark] = true; // his user knows better
        store();
        EXPECT_TRUE(markedFor(7)) << mark;
        user.take();
    }
}

/// The summary for the EU goes by each row, the declaration by the entry: they must not contradict each other.
TEST_F(LedgerTest, TypedVatRowsFollowTheMarkOfServicesForTheUnion)
{
    begin(ServiceExport, QDate(2014, 3, 5));
    positions.append();
    positions["Vat%"] = int(VatRate::Np);
    positions["Netto"] = 100;
    positions.post();
    entries.post();
    entries.edit();
    entries["KorektaVat"] = true;
    entries.post();
    user.take();
    const auto marks = [] {
        return stored(R"(SELECT k."WewExpUsl",v."UE" FROM firm."KSIEGA" k
                                             JOIN firm."KSIEGVAT" v ON v."@IKsiega"=k."@I")");
    };
    EXPECT_EQ(marks(), "0 1");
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

/// The till's takings have its money.
TEST_F(LedgerTest, AnInvoiceToAReceiptIsOwedOnlyWhenItsUserSaysSo)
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

/// Else its revenue counts twice: by itself and in the summary.
TEST_F(LedgerTest, ASaleThatComesBackIntoTheLedgerLeavesTheSummary)
{
    const auto backToLedger = [this] {
        entries.edit();
        positions.edit();
        positions["Kolumna"] = 7;
        positions.post();
        entries.post();
        return stored(
            R"(SELECT "Tylko rejestr VAT","Sprzedaz_okresowa" FROM firm."KSIEGA" ORDER BY "@I" DESC LIMIT 1)");
    };
    for (const bool summed : {false, true}) {
        begin(Sale, QDate(2014, 3, 5));
        positions.append();
        positions["Kolumna"] = 8;
        positions["Netto"] = 100;
        positions.post();
        entries["Sprzedaz_okresowa"] = true;
        entries.post();
        EXPECT_EQ(
            stored(R"(SELECT "Tylko rejestr VAT","Sprzedaz_okresowa" FROM firm."KSIEGA" ORDER BY "@I" DESC LIMIT 1)"),
            "1 1");
        user.take();
        if (!summed) {
            EXPECT_EQ(backToLedger(), "0 0");
            continue;
        }
        database().exec(R"(INSERT INTO firm."DOWWEW"("@I","Nr dowodu") VALUES(4,'3/2014'))");
        database().exec(R"(UPDATE firm."KSIEGA" SET "@IDowod"=4 WHERE "@I"=?1)", {entries["@I"].value()});
        entries.refresh();
        for (const bool deletes : {false, true}) {
            user.answer(Answer::No);
            EXPECT_THROW(deletes ? entries.remove() : entries.edit(), AbortError);
            EXPECT_TRUE(user.take().contains("w zestawieniu sprzedaży, w dowodzie wewnętrznym nr 3/2014"));
        }
        user.answer(Answer::Yes);
        EXPECT_EQ(backToLedger(), "0 1") << "the summary still has it";
    }
}

TEST_F(LedgerTest, ACorrectionNamesAnotherPurchaseOfItsContractor)
{
    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","@IWaluta") VALUES(8,'WILK',1))");
    const int sale = add(Sale, QDate(2014, 3, 5), 100), purchase = add(Purchase, QDate(2014, 3, 5), 100);
    const int correction = add(Purchase, QDate(2014, 3, 6), -10);
    entries.edit();
    for (const int wrong : {sale, correction, 99})
        EXPECT_THROW(entries["@KorektaDoI"] = wrong, Error) << wrong;
    entries["@KorektaDoI"] = purchase;
    entries.post();
    add(Purchase, QDate(2014, 3, 7), -10);
    entries.edit();
    EXPECT_THROW(entries["@KorektaDoI"] = correction, Error) << "the first one is corrected again";
    entries["@IKontrah"] = 8;
    EXPECT_THROW(entries["@KorektaDoI"] = purchase, Error) << "of another contractor";
    entries.cancel();
}

TEST_F(LedgerTest, TheSameDocumentTwiceIsNoticed)
{
    add(Sale, QDate(2014, 3, 5), 100);
    begin(Sale, QDate(2014, 3, 9));
    addPosition("Netto", 100);
    for (const char *similar : {"FV-1", "fv 01"}) {
        user.take();
        entries["Nr dowodu"] = similar;
        entries.post();
        EXPECT_TRUE(user.take().startsWith("W Nr dowodu podobny do wpisanego")) << similar;
        entries.edit();
    }
    entries["Nr dowodu"] = "FV 1";
    user.answer(Answer::No);
    EXPECT_THROW(entries.post(), AbortError);
    EXPECT_EQ(user.byDefault, Answer::No) << "Enter must not store it twice";
    EXPECT_TRUE(user.take().startsWith("? Ten sam nr dowodu (FV 1) i kontrahent (JEŻ)"));
    entries["Nr dowodu"] = "FV 2";
    entries.post();
    user.take();

    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","@IWaluta") VALUES(8,'INNY',1),(9,'SKLEP',1))");
    for (const auto &[kind, asked] : {std::pair{Purchase, false}, {Sale, true}}) { // own numbers are given once
        begin(kind, QDate(2014, 3, 9));
        entries["@IKontrah"] = isSale(kind) ? 8 : 9;
        entries["Nr dowodu"] = "FV 1";
        addPosition("Netto", 100);
        user.take();
        if (asked)
            user.answer(Answer::Yes);
        entries.post();
        EXPECT_EQ(user.take().startsWith("? Ten sam nr dowodu (FV 1) figuruje już w następujących wpisach sprzedaży"),
                  asked);
    }
}

TEST_F(LedgerTest, TheSameBillIsNoticedWithPartOfItsNumber)
{
    const auto bill = [this](const char *number, QDate issued, Currency gross) {
        begin(Purchase, QDate(2014, 3, 20));
        entries["Data wystawienia"] = issued;
        entries["Nr dowodu"] = number;
        addPosition("Brutto", gross);
        user.take();
    };
    const QDate day(2014, 3, 5);
    bill("FV 0123/2014", day, 100);
    entries.post();
    for (const char *same : {"123/2014", "FV 123/14", "123", "F123/03/2014"}) {
        bill(same, day, 100);
        user.answer(Answer::No);
        EXPECT_THROW(entries.post(), AbortError) << same;
        EXPECT_THAT(user.take().toStdString(), testing::HasSubstr("Nr dowodu: \"FV 0123/2014\"")) << same;
        entries.cancel();
    }
    for (const char *number : {"RF/07", "RF 07"}) { // takings, of no contractor
        begin(Sale, day);
        entries["@IKontrah"].clear();
        entries["Nr dowodu"] = number;
        addPosition("Brutto", 100);
        user.take();
        if (QString(number) == "RF 07")
            user.answer(Answer::Yes);
        entries.post();
    }
    EXPECT_THAT(user.take().toStdString(), testing::HasSubstr("Ta sama data wystawienia i kwota, a inaczej zapisany"));
    const std::tuple<const char *, QDate, int> others[]{{"FV 0124/2014", day, 100},      {"124/2014", day, 100},
                                                        {"12/2014", day, 100},           {"KOR 123/2014", day, 100},
                                                        {"123/14", day.addDays(1), 100}, {"123", day, 101}};
    for (const auto &[number, issued, gross] : others) {
        bill(number, issued, gross);
        entries.post();
        EXPECT_EQ(user.take(), "") << number;
        entries.remove();
    }
}

/// Bills of different sellers may have one number, or a word in its place, and a voucher several lines.
TEST_F(LedgerTest, TheSameCostWithoutAContractorIsNoticed)
{
    QDate day(2014, 5, 8);
    const auto type = [this](EntryKind kind, const char *number, QDate issued, Currency gross, const char *text) {
        begin(kind, issued);
        entries["@IKontrah"].clear();
        entries["Nr dowodu"] = number;
        entries["Zdarzenie2"] = text;
        addPosition("Brutto", gross);
        user.take();
    };
    for (const EntryKind kind : {Purchase, Payroll, InternalDocument}) {
        day = day.addMonths(1);
        type(kind, "ODS 1", day, 410.25_zl, "odsetki");
        entries.post();
        for (const char *same : {"ODS 1", "ods/01"}) {
            type(kind, same, day, 410.25_zl, "Odsetki");
            user.answer(Answer::No);
            EXPECT_THROW(entries.post(), AbortError) << int(kind) << same;
            EXPECT_TRUE(user.take().contains("figurują już w następujących wpisach:\r- Data wpisu: 08-"));
            entries.cancel();
        }
        type(kind, "ODS 1", day, 410, "odsetki");
        entries.post();
        type(kind, "ODS 1", day.addDays(1), 410.25_zl, "odsetki");
        entries.post();
        for (int i = 0; i < 2; ++i) {
            type(kind, "bilet", day, 5, "parking");
            entries.post();
        }
        EXPECT_EQ(user.take(), "") << int(kind);
    }
    type(InternalDocument, "ODS 1", day, 410.25_zl, "prowizja"); // another line of the voucher
    entries.post();
    EXPECT_EQ(user.take(), "");
}

/// Numbers begin anew each year, but a document of December is the same one in January.
TEST_F(LedgerTest, TheSameDocumentIsNoticedAcrossTheTurnOfTheYear)
{
    userIni(1).open(session().binFile("user1.ini"));
    const std::tuple<QDate, QDate, bool> documents[]{
        {{2014, 12, 20}, {2014, 12, 15}, false},
        {{2015, 12, 20}, {2015, 12, 15}, false},
        {{2016, 1, 4}, {2015, 12, 15}, true},
        {{2014, 12, 31}, {2014, 12, 15}, true},
    };
    for (const auto &[entered, issued, isSame] : documents) {
        begin(Purchase, entered);
        entries["Data wystawienia"] = issued;
        entries["Nr dowodu"] = "E/12";
        addPosition("Netto", 100);
        user.take();
        if (isSame)
            user.answer(Answer::Yes);
        entries.post();
        EXPECT_EQ(user.take().contains("figuruje już"), isSame) << entered.toString().toStdString();
    }
}

TEST_F(LedgerTest, ASlipInTheYearTakesNoVatOutOfTheDeclarations)
{
    begin(Sale, QDate(2014, 3, 5));
    entries["Data wystawienia"] = QDate(2041, 3, 5);
    addPosition("Netto", 100);
    user.take();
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
    entries["Termin rozlicz. vat"] = QDate(2014, 4, 30);
    entries.post();
    EXPECT_EQ(vatRows(), "1 100 23 2014-03-05\n0 100 23 2014-04-30");
}

TEST_F(LedgerTest, ClosedPeriodsAndDeclarationsAreGuarded)
{
    add(Sale, QDate(2014, 2, 5), 100);
    database().exec(
        R"(INSERT INTO firm."VAT7"("@I","@Data","Rok","Miesiac","Closed") VALUES(1,'2014-02-01',2014,1,1))");
    user.answer(Answer::No);
    EXPECT_THROW(entries.edit(), AbortError);
    EXPECT_EQ(user.take(), "? Deklaracja VAT-7 obejmująca datę 05-02-2014 jest już zamknięta. Kontynuować?");
    setFirm("EnableVat", false); // since then
    user.answer(Answer::No);
    EXPECT_THROW(entries.remove(), AbortError);
    EXPECT_NE(user.take(), "");
    setFirm("EnableVat", true);

    const int other = add(Sale, QDate(2014, 3, 5), 100);
    entries.edit();
    entries["Data wpisu"] = QDate(2014, 2, 10);
    user.answer(Answer::No);
    EXPECT_THROW(entries.post(), AbortError) << "its VAT would be missing";
    EXPECT_EQ(user.take(), "? Deklaracja VAT-7 obejmująca datę 10-02-2014 jest już zamknięta. Kontynuować?");
    user.answer(Answer::Yes);
    entries.post();
    user.take();
    entries.Locate("@I", {other});
    for (const char *number : {"FV 2a", "FV 2b"}) { // an entry of March with VAT of February
        user.answer(Answer::Yes);
        entries.edit();
        entries["Nr dowodu"] = number;
        entries["Data wpisu"] = QDate(2014, 3, 7);
        entries["Sposob rozlicz. vat"] = 9;
        entries["Termin rozlicz. vat"] = QDate(2014, 2, 20);
        entries.post();
        EXPECT_EQ(user.take().count("jest już zamknięta"), 1) << "who goes on is asked once";
    }
    entries.first();

    WorkDates dates = session().dates();
    dates.generalClose = QDate(2014, 2, 28);
    session().setDates(dates);
    EXPECT_THROW(entries.edit(), Error);
    EXPECT_THROW(entries.remove(), Error);
}

TEST_F(LedgerTest, CostsChangeNoClosedLumpSum)
{
    setFirm("Ksiegowosc", int(Books::LumpSum));
    for (const char *row : {R"(INSERT INTO bin."OWNERS"("@I","Imię","Nazwisko") VALUES(1,'Jan','Żak'))",
                            R"(INSERT INTO bin."PRZYCH"("@I","@IOwner","@IFirma") VALUES(1,1,1))",
                            R"(INSERT INTO bin."UDZIAL"("@I","@IPrzych","Od") VALUES(1,1,'2014-01-01'))",
                            R"(INSERT INTO bin."PIT28"("@I","@IOwner","@Data","@PIT28K","Closed")
                               VALUES(1,1,'2014-03-01',0,1))"})
        storeUncounted(row);
    AgreedDeclarations asked;
    asked.askAboutEntry(0, Purchase, {2014, 3, 5});
    EXPECT_EQ(user.take(), "");
    user.answer(Answer::No);
    EXPECT_THROW(asked.askAboutEntry(0, Sale, {2014, 3, 5}), AbortError);
    EXPECT_EQ(user.take(),
              "? Deklaracja PIT28 dla właściciela JAN ŻAK obejmująca datę 05-03-2014 jest już zamknięta. "
              "Kontynuować?");
}

TEST_F(LedgerTest, DeletingManyEntriesAsksOnceAboutTheirDeclaration)
{
    database().exec(
        R"(INSERT INTO firm."VAT7"("@I","@Data","Rok","Miesiac","Closed") VALUES(1,'2014-02-01',2014,1,1))");
    for (int time = 0; time < 2; ++time) {
        for (int i = 0; i < 3; ++i) {
            user.answer(Answer::Yes); // to store it
            add(Sale, QDate(2014, 2, 5), 100);
        }
        entries.HighlightAll();
        for (int question = 0; question < 4; ++question) // the first three are those of the list
            user.answer(Answer::Yes);
        entries.DeleteHighlighted();
        EXPECT_TRUE(entries.isEmpty());
    }
}

TEST_F(LedgerTest, AKilledProgramLeavesNoHalfEntry)
{
    add(Sale, QDate(2014, 3, 5), 100);
    const auto entry = [] {
        return stored(R"(SELECT "Data wystawienia","Przychod","VatToPay","Do zaplaty" FROM firm."KSIEGA")");
    };
    const QString folder = session().databaseFolder;
    entries.close();
    const std::string rows = vatRows(), payments = instalments(), before = entry();
    const QString firm = database().firmFolder();
    closeDatabase();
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
    EXPECT_EQ(vatRows(), "1 200 46 2014-04-01");
    EXPECT_EQ(entry(), before) << "the post alone writes it";
    auto &books = dataModule<TdtmKsiega>();
    books.tblKsiega.EnsureOpen();
    EXPECT_TRUE(user.take().startsWith("W Program zakończył się w trakcie poprawiania wpisu FV 1."));
    EXPECT_EQ(entry(), before);
    EXPECT_EQ(vatRows(), rows);
    EXPECT_EQ(instalments(), payments);
    EXPECT_EQ(books.tblKsgPoz["Netto"].asCurrency(), 100);
    books.tblKsiega.close();
    books.tblKsiega.EnsureOpen();
    EXPECT_EQ(user.take(), "");

    books.tblKsiega.BeforePostConfirmation = false;
    books.tblKsiega.edit(); // what is stored stays
    books.tblKsgPoz.edit();
    books.tblKsgPoz["Netto"] = 300;
    books.tblKsgPoz.post();
    EXPECT_EQ(stored("SELECT count(*) FROM firm.lidvar_corrected"), "1");
    books.tblKsiega.post();
    EXPECT_EQ(stored("SELECT count(*) FROM firm.lidvar_corrected"), "0");
}
