// Documents typed into the books: what stands there afterwards, on the disk.

#include "contractors/kdm.h"
#include "core/settings.h"
#include "currencies/currencylist.h"
#include "data/vatmodes.h"
#include "entries/vatperiods.h"
#include "support/agreeing_user.h"
#include "support/booksfixture.h"
#include "support/process.h"
#include <gmock/gmock.h>

using enum EntryKind;

namespace {

struct LedgerTest : BooksTest { };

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
    EXPECT_EQ(taxedShareOf(1, 2014), Currency(10));
    paysVat(true, true);
    EXPECT_EQ(taxedShareOf(1, 2014), Currency(20)) << "what isn't in the registers was left out of them";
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

/// What stands in the till's report, or in a summary, is no revenue by itself.
TEST_F(LedgerTest, ACopyIsOfNoReceiptUnlessItsUserSaysSo)
{
    for (const char *mark : {"Paragon_fiskalny", "Sprzedaz_okresowa"}) {
        begin(Sale, {2014, 3, 5});
        positions.append();
        positions["Kolumna"] = salesRegisterColumn;
        positions["Netto"] = 500;
        positions.post();
        entries[mark] = true;
        entries.post();
        const auto copied = ledger.positions.copyPositions();
        entries.storeBuffer();
        entries.FillFromBuffer = true;
        entries.append();
        entries.FillFromBuffer = false;
        ledger.positions.pastePositions(copied);
        entries["Nr dowodu"] = QString("Kopia ") + mark;
        user.take();
        user.answer(Answer::Yes);
        entries.post();
        EXPECT_TRUE(user.take().contains("nie będzie z niej w przychodach")) << mark;
        EXPECT_EQ(entries["Do zaplaty"].asCurrency(), 615) << mark;
    }
}

TEST_F(LedgerTest, AnEmptyStoreIsWorthNothing)
{
    begin(Stocktaking, QDate(2014, 12, 31));
    addPosition("Brutto", 0); // and nobody asks for the amount
    EXPECT_EQ(stored(R"(SELECT "Kolumna","Brutto" FROM firm."KSIEGPOZ")"), "17 0");
    entries.cancel();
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

/// Only boxes that this firm has.
TEST_F(LedgerTest, ASaleOutsideTheLedgerIsToldWhatIsNotTicked)
{
    for (const auto &[books, lacks] :
         {std::pair{Books::Ledger, " i nie ma zaznaczonego \"Paragon fisk.\" ani \"Zest.sprzedaży\", więc "},
          {Books::LumpSum, " i nie ma zaznaczonego \"Paragon fisk.\", więc "},
          {Books::Rental, ", więc "}}) {
        database().exec(R"(UPDATE bin."FIRM" SET "Ksiegowosc"=?1)", {int(books)});
        begin(Sale, QDate(2014, 3, 5));
        positions.append();
        positions["Kolumna"] = salesRegisterColumn;
        positions["Netto"] = 100;
        positions.post();
        user.answer(Answer::No);
        EXPECT_THROW(entries.post(), AbortError);
        EXPECT_TRUE(user.take().contains(QString("jest tylko w rejestrze VAT") + lacks)) << lacks;
        entries.cancel();
    }
}

TEST_F(LedgerTest, ContractorsAndEntriesFollowTheirUsualEvent)
{
    open();
    const int event = ledger.AddZdarzenie("sprzedaż towarów");
    storeUncounted(R"(UPDATE firm."KONTRAH" SET "@IZdarzenie"=?1)", {event});
    QzTable &events = ledger.tblZdarzenie;
    events.BeforePostConfirmation = false;
    events.setFilterLayer("window", "[Zdarzenie]='sprzedaż towarów'"); // hides it once it is stored
    events.edit();
    events["Zdarzenie"] = "sprzedaż";
    EXPECT_THROW(events["Termin"] = -1, Error);
    events["Termin"] = 30;
    events["@IKolumna"] = 7;
    events["@IKontrakt"] = insertRow("KNTRKTKS", {{"Kontrakt", "Budowa"}});
    user.answer(Answer::Yes);
    events.post();
    events.setFilterLayer("window", {});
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

TEST_F(LedgerTest, ACorrectionNamesAnInvoiceThatIsStillThere)
{
    const int invoice = add(Purchase, QDate(2014, 3, 3), 100);
    begin(Purchase, QDate(2014, 3, 4));
    entries["@KorektaDoI"] = invoice;
    addPosition("Netto", -10);
    storeUncounted(R"(DELETE FROM firm."KSIEGA" WHERE "@I"=?1)", {invoice}); // by a colleague
    EXPECT_EQ(refusal([this] { entries.post(); }), "Nie można znaleźć korygowanego wpisu.");
}
