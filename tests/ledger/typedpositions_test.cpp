// Positions as they are typed: where they begin, and what follows from them.

#include "support/booksfixture.h"

using enum EntryKind;

namespace {
// Most tests open an entry with begin() or store one with add(), then type into the linked
// positions table. What a position proposes is read from its fields straight after append(). What
// has been computed is read back from the database once the position or entry is posted. Whatever
// post() asks goes to the shared user object, which must be given its answer before the call.
struct TypedPositionsOfEntries : BooksTest { };
} // namespace

TEST_F(TypedPositionsOfEntries, APointBeforeThreeDigitsIsNoDecimalPoint)
{
    begin(Sale, QDate(2014, 3, 5));
    positions.append();
    // The position's amount and the entry's amount have to refuse the same text. "2.460" could
    // mean 2460 or 2.46, so setText() throws and leaves the field null. One digit after the point
    // leaves no doubt, and "2460.5" is read as 2460.5.
    for (Field *amount : {&positions["Netto"], &entries["Kwota brutto"]}) {
        EXPECT_THROW(amount->setText("2.460"), Error);
        EXPECT_TRUE(amount->isNull());
        amount->setText("2460.5");
        EXPECT_EQ(amount->asCurrency(), 2460.5_zl);
    }
    entries.cancel();
}

TEST_F(TypedPositionsOfEntries, APositionAddedLaterFollowsTheOnesBefore)
{
    begin(InternalDocument, QDate(2014, 3, 5));
    // Without a contractor, the column of the second position can't be one that a contractor
    // proposes.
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

TEST_F(TypedPositionsOfEntries, ACopyTakesOverThePositions)
{
    add(Sale, QDate(2014, 3, 5), 100);
    // Copied while the first entry is still current, because append() moves on to an entry that
    // has no positions yet.
    const auto copied = ledger.positions.copyPositions();
    entries.storeBuffer();
    // The flag is up for this one append() and lowered at once, so that an entry begun later isn't
    // filled from the buffer.
    entries.FillFromBuffer = true;
    entries.append();
    entries.FillFromBuffer = false;
    // The buffer leaves out the document number and the revenue. The number has to be typed, and
    // the revenue of 100 is there again once the positions are pasted.
    EXPECT_TRUE(entries["Nr dowodu"].isNull());
    EXPECT_TRUE(entries["Przychod"].isNull());
    ledger.positions.pastePositions(copied);
    entries["Nr dowodu"] = "FV 2";
    entries.post();
    EXPECT_EQ(stored(R"(SELECT "Lp","Nr dowodu","Przychod","VatToPay","Do zaplaty" FROM firm."KSIEGA")"),
              "1 FV 1 100 23 123\n2 FV 2 100 23 123");
}

TEST_F(TypedPositionsOfEntries, APositionBeginsWhereItsEventAndContractorHaveIt)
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
    // The event's column goes before the contractor's; NULL, or 0 where books is 0, passes the
    // choice on to the contractor, and with neither it is 6. A 13 from the event leaves a sale
    // undecided, without falling back on the contractor's 7. With books at 1, 0 is a column itself
    // and beats the contractor's 2. With books at 3, 21 stays 21 in 2011 but becomes 19 in 2014.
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
        // No WHERE clause: every event, and below every contractor, gets the value, so it doesn't
        // matter which one the entry has.
        database().exec(QString(R"(UPDATE firm."ZDARZEN" SET "@IKolumna"=%1)").arg(ofEvent));
        database().exec(QString(R"(UPDATE firm."KONTRAH" SET "@IKolumna"=%1)").arg(ofContractor));
        begin(Sale, date);
        entries["@IZdarzenie1"] = event;
        positions.append();
        const Field &column = positions["Kolumna"];
        // Null is shown as -1 because 0 is a real column in one of the cases.
        EXPECT_EQ(column.isNull() ? -1 : column.asInteger(), expected)
            << books << ": " << ofEvent << ' ' << ofContractor;
        positions.cancel();
        entries.cancel();
    }
}

TEST_F(TypedPositionsOfEntries, AFixedAssetIsAskedForItsPurpose)
{
    begin(Purchase, QDate(2014, 3, 5));
    positions.append();
    positions["Kolumna"] = 18;
    positions["Netto"] = 4000;
    positions["Cel"].clear();
    // No turns the question about the empty field into an AbortError, and the position isn't
    // stored.
    user.answer(Answer::No);
    EXPECT_THROW(positions.post(), AbortError);
    EXPECT_TRUE(user.take().contains("\r- Cel\r"));
}

TEST_F(TypedPositionsOfEntries, TheListOfAllPositionsIsBrief)
{
    add(Sale, QDate(2014, 3, 5), 100);
    add(Purchase, QDate(2014, 3, 6), 100);
    const auto texts = [this] { return positions["Kolumna"].displayText() + ", " + positions["Cel"].displayText(); };
    EXPECT_EQ(texts(), "10 - towary handl., so");
    ledger.UnbindPositions();
    // Unbinding keeps the cursor on the purchase's position but drops the column's name from the
    // text. first() then reaches the sale's position, which the binding to the current entry had
    // kept out of view.
    EXPECT_EQ(texts(), "10, so");
    positions.first();
    EXPECT_EQ(texts(), "7, ");
    ledger.BindPositionsToLedger();
}

TEST_F(TypedPositionsOfEntries, PositionsTellTheEventOfTheirEntry)
{
    open();
    const int event = ledger.AddZdarzenie("sprzedaż towarów");
    begin(Sale, QDate(2014, 3, 5));
    entries["@IZdarzenie1"] = event;
    // The line break has to come out as a single space when the positions join both parts of the
    // event into one text.
    entries["Zdarzenie2"] = "z targów\r\nw Łodzi";
    addPosition("Netto", 100);
    entries.post();
    ledger.UnbindPositions();
    EXPECT_EQ(positions["Zdarzenie"].displayText(), "sprzedaż towarów z targów w Łodzi");
    EXPECT_TRUE(positions.Locate("Zdarzenie", {"SPRZEDAŻ"}, LocateOption::CaseInsensitive | LocateOption::Partial));
    ledger.BindPositionsToLedger();
}

TEST_F(TypedPositionsOfEntries, ASoldAssetIsOtherRevenue)
{
    database().exec(R"(UPDATE firm."KONTRAH" SET "@IKolumna"=6 WHERE "@I"=7)");
    for (const auto &[isAsset, column] : {std::pair{true, 7}, {false, 6}}) {
        begin(Sale, QDate(2014, 3, 5));
        // Set before append(), since the column is proposed as the position begins. The mark
        // outweighs the contractor's 6 and gives 7.
        entries["SprzedazST"] = isAsset;
        positions.append();
        EXPECT_EQ(positions["Kolumna"].asInteger(), column);
        positions.cancel();
        entries.cancel();
    }
}

TEST_F(TypedPositionsOfEntries, PositionsKeepAChosenRateInAnotherColumn)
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
    // The rate is chosen before the column changes within the same edit. Both this change and the
    // later move to 13 have to leave 5% alone, so 100 net has 5 of VAT and not 23.
    positions["Vat%"] = int(VatRate::R5);
    positions["Kolumna"] = 10; // noticed while it is being typed
    positions.post();
    EXPECT_EQ(move(13), "13 100 5");
}
