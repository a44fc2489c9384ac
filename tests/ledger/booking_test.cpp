// What other modules book is as if it had been typed, and belongs to their transaction.

#include "ledger/booking.h"

#include "currencies/currencylist.h"
#include "support/booksfixture.h"
#include <gmock/gmock.h>

namespace {

// Holds a booked entry against a typed one by what the tables store of them. all() turns an entry
// with its positions, VAT rows and instalments into lines of text, and difference() strikes out
// the lines that both have.
struct BookingTest : BooksTest {
    /// Everything that is stored of an entry, but keys and stamps.
    static QStringList all(int entry)
    {
        QStringList lines;
        // Each table comes with the column that leads to the entry: its own key in KSIEGA, a
        // reference to it in the other three.
        for (const auto &[table, column] :
             {std::pair{"KSIEGA", "@I"}, {"KSIEGPOZ", "@IKsiega"}, {"KSIEGVAT", "@IKsiega"}, {"PLATNOSC", "@IDoc"}})
            for (const Row &row : storedRows(table, QString(R"("%1"=?1 ORDER BY "@I")").arg(column), {entry})) {
                for (const ColumnDef &def : Catalogue::instance().find(table)->columns) {
                    // Two entries can't be expected to agree in these. Keys differ by nature, and
                    // "Lp" follows the order of the book, where each entry has a place of its own.
                    static const QStringList own{"@I",          "@IKsiega", "@IDoc", "@F6DataCzas",
                                                 "@F7DataCzas", "Lp",       "@F6",   "@IVatOf"};
                    const RowValue value = row[def.name];
                    // NULL and an empty text count as the same, so a field that was left alone and
                    // one stored as '' make no difference.
                    const bool empty = value.isNull() || value.asString().isEmpty();
                    if (!own.contains(def.name) && !empty)
                        lines << QString("%1 %2: %3").arg(table, def.name, value.asString());
                }
            }
        return lines;
    }
    /// What only one of two entries has.
    static std::string difference(int one, int other)
    {
        // Lines are struck from these two lists, so the loop runs over a fresh one. Equal lines go
        // one for one: if the first entry has a line twice and the second has it once, one is left
        // over.
        QStringList lines = all(one), others = all(other);
        for (const QString &line : all(one))
            if (others.removeOne(line))
                lines.removeOne(line);
        // Empty only if both lists are. Otherwise what is left of the first entry stands above the
        // mark, and what is left of the second below it.
        return (lines.join('\n') + (lines.isEmpty() && others.isEmpty() ? "" : "\n-- typed:\n") + others.join('\n'))
            .toStdString();
    }
};

} // namespace

TEST_F(BookingTest, AnEntryIsAsIfItWereTyped)
{
    using enum EntryKind;
    // Contractor 8 settles in currency 2, which is EUR here. Its rate is of 4 March, the day
    // before the one on which the entries are dated.
    database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(2,?1))", {currencyPlace("EUR")});
    storeUncounted(R"(INSERT INTO bin."WALPOZ"("@I","@I_WALUTY","KURS","DATA") VALUES(2,2,4.1234,'2014-03-04'))");
    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Termin","@IWaluta") VALUES(8,'EURO',30,2))");
    storeUncounted(R"(INSERT INTO firm."ZDARZEN"("@I","Zdarzenie") VALUES(5,'zakup paliwa'))");
    ledger.ImportMode = true;
    struct Case {
        EntryKind kind;
        int contractor;
        PositionToBook position;
    };
    // The cases differ in kind, column, rate and purpose, and in the field that the amount is
    // meant for. The two with a foreign amount go with contractor 8, and one amount is negative.
    for (const Case &c : std::initializer_list<Case>{
             {Sale, 7, {.column = 6, .amount = 100, .typed = Typed::Net, .rate = VatRate::R23}},
             {Sale, 7, {.column = 7, .amount = 123, .rate = VatRate::Zw}},
             {Purchase, 7, {.column = 13, .amount = 246, .rate = VatRate::R23}},
             {Purchase, 7, {.column = 13, .amount = 246, .rate = VatRate::R23, .purpose = Purpose::Bp}},
             {Purchase, 8, {.column = 10, .amount = 50, .typed = Typed::NetForeign, .rate = VatRate::R8}},
             {EuAcquisition, 8, {.column = 10, .amount = 50, .typed = Typed::NetForeign, .rate = VatRate::R23}},
             {InternalDocument, 0, {.column = 13, .amount = -70}},
             {Payroll, 7, {.column = 12, .amount = 3000}},
             {GoodsImport, 7, {.column = 10, .amount = 10, .typed = Typed::Net, .rate = VatRate::R23}},
         }) {
        open();
        entries.append();
        entries["Rodzaj"] = int(c.kind);
        entries["Data wpisu"] = QDate(2014, 3, 5);
        entries["Nr dowodu"] = "FV 7";
        // 0 stands for no contractor: the typed entry leaves the field alone then, while
        // bookEntry() is handed the 0.
        if (c.contractor != 0)
            entries["@IKontrah"] = c.contractor;
        entries["@IZdarzenie1"] = 5;
        entries["Zdarzenie2"] = "olej\r\nnapędowy";
        positions.append();
        positions["Kolumna"] = c.position.column;
        positions["Vat%"] = int(c.position.rate);
        if (isPurchase(c.kind))
            positions["Cel"] = int(c.position.purpose);
        // The amount comes last, when column and rate are already there, and goes into the one
        // field that the case asks for. The test types none of the other amounts.
        positions[c.position.typed == Typed::Net         ? "Netto"
                      : c.position.typed == Typed::Gross ? "Brutto"
                                                         : "NettoWaluta"] = c.position.amount;
        positions.post();
        entries.post();
        // The key is taken after the post, and before the booking adds a second entry to the same
        // book.
        const int typed = entries["@I"].asInteger();
        const int booked = bookEntry({.kind = c.kind,
                                      .entered = {2014, 3, 5},
                                      .number = "FV 7",
                                      .contractor = c.contractor,
                                      .event = 5,
                                      .description = "olej\r\nnapędowy",
                                      .positions = {c.position}});
        // The booked entry goes first, so that the lines under "-- typed:" do come from the typed
        // one. A failure doesn't end the loop, and the kind tells which case it was.
        EXPECT_EQ(difference(booked, typed), "") << entryKindName(c.kind).toStdString();
    }
}

TEST_F(BookingTest, BelongsToTheCallersTransaction)
{
    open();
    add(EntryKind::Sale, {2014, 3, 10}, 100); // FV 1
    entries.first();
    const auto uses = [] { return stored(R"(SELECT "@UC" FROM firm."KONTRAH")"); };
    const std::string usesBefore = uses();
    {
        // Without commit() the end of the block rolls everything back: the entry, the contractor's
        // use count and the position, which the three checks below look at in turn.
        Transaction together(database(), database().firmFolder());
        bookEntry({.entered = {2014, 3, 5}, .number = "DW 1", .contractor = 7, .positions = {{13, 50}}});
        // … and what should name it fails: nothing stays
    }
    EXPECT_EQ(numbers(), "1 FV 1");
    EXPECT_EQ(uses(), usesBefore);
    // The one position that is left belongs to FV 1.
    EXPECT_EQ(stored(R"(SELECT count(*) FROM firm."KSIEGPOZ")"), "1");

    Transaction together(database(), database().firmFolder());
    // The days don't come in order, but the numbers follow the dates: 7 January gets 1 and 5 March
    // gets 2, FV 1 of 10 March moves from 1 to 3, and 12 March gets 4.
    for (const QDate day : {QDate(2014, 3, 12), QDate(2014, 3, 5), QDate(2014, 1, 7)})
        bookEntry({.entered = day, .number = "DW " + QString::number(day.day()), .positions = {{13, 50}}});
    together.commit();
    EXPECT_EQ(numbers(), "1 DW 7\n2 DW 5\n3 FV 1\n4 DW 12");
    EXPECT_EQ(entries["Nr dowodu"].asString(), "FV 1") << "the window stays on its row";
    EXPECT_EQ(entries["Lp"].asInteger(), 3) << "and shows what became of it";
    EXPECT_EQ(entries.recordCount(), 4);
    EXPECT_EQ(user.take(), "") << "nobody is asked or warned";
}

TEST_F(BookingTest, WhatTypingRefusesIsRefused)
{
    open();
    WorkDates dates = session().dates();
    // There are two closing dates, this one in the session and a later one in the settings of the
    // firm. Both close the day itself, too: 31 January and 28 February are refused below, each
    // with its own text, while 1 March is open.
    dates.generalClose = QDate(2014, 1, 31);
    session().setDates(dates);
    setFirm("CloseDate", QDate(2014, 2, 28)); // by a colleague, just now
    // EUR is known but has no rate, which is what the last case of the list is refused for.
    database().exec(R"(INSERT INTO bin."WALUTY"("@I","NAZWA_NUM") VALUES(2,?1))", {currencyPlace("EUR")});
    // This one is accepted, and therefore the second stocktaking of the same day, in the list
    // below, is not.
    bookEntry({.kind = EntryKind::Stocktaking, .entered = {2014, 3, 1}, .positions = {{9, 50}}});
    // Answers the message of the refusal, or an empty text when the entry was booked. An empty
    // text contains none of the expected ones, so a booking that goes through fails the check.
    const auto refusal = [](const EntryToBook &entry) {
        try {
            bookEntry(entry);
        } catch (const Error &error) {
            return error.message.toStdString();
        }
        return std::string();
    };
    const QDate day(2014, 3, 1);
    for (const auto &[entry, text] : std::initializer_list<std::pair<EntryToBook, const char *>>{
             {{.entered = {2014, 1, 31}, .positions = {{13, 50}}}, "Nie możesz zatwierdzić tej pozycji"},
             {{.entered = {2014, 2, 28}, .positions = {{13, 50}}}, "Okres do daty 28-02-2014"},
             {{.entered = day, .positions = {{.amount = 50}}}, "Kolumna"},
             {{.kind = EntryKind::Stocktaking, .entered = day, .positions = {{9, 50}}}, "został już wprowadzony"},
             {{.kind = EntryKind::EuSupply, .entered = day, .positions = {{6, 50}}}, "Nieokreślony kontrahent"},
             {{.kind = EntryKind::Sale, .entered = day, .currency = 2, .positions = {{6, 50}}}, "brakuje kursu EUR"}})
        EXPECT_THAT(refusal(entry), testing::HasSubstr(text));
    // From here on the window is in the middle of an entry. A booking is refused then, and the
    // message is compared as a whole, with the number of the document in it.
    begin(EntryKind::Sale, day);
    EXPECT_EQ(refusal({.entered = day, .number = "DW 1", .positions = {{13, 50}}}),
              "Nie można zaksięgować dokumentu nr DW 1, ponieważ okno KSIĘGA PRZYCHODÓW I ROZCHODÓW jest w trybie "
              "edycji.");
    addPosition("Netto", 100);
    entries.post();
    // Kind 12 without a number is the stocktaking booked above, and kind 1 is the sale that was
    // being typed.
    EXPECT_EQ(stored(R"(SELECT "Rodzaj","Nr dowodu" FROM firm."KSIEGA" ORDER BY "@I")"), "12 -\n1 FV 1")
        << "the typed entry wasn't disturbed, and nothing else was stored";
}

TEST_F(BookingTest, UsesOfSharedContractorsAreCountedWithIt)
{
    // With this setting the contractor is the one in bin, so his uses are read from there and not
    // from firm.
    setFirm("KontrGlobal", true);
    storeUncounted(R"(INSERT INTO bin."KONTRAH"("@I","Skrot","Termin","@IWaluta","@UC") VALUES(7,'JEŻ',14,1,0))");
    open();
    const auto uses = [] { return stored(R"(SELECT "@UC" FROM bin."KONTRAH")"); };
    Transaction together(database(), database().firmFolder());
    const int entry = bookEntry({.entered = {2014, 3, 5}, .contractor = 7, .positions = {{13, 50}}});
    bookEntry({.entered = {2014, 3, 5}, .contractor = 7, .positions = {{13, 50}}});
    together.commit();
    // One use for each of the two bookings; removing one of the entries takes back one use, not
    // both.
    EXPECT_EQ(uses(), "2");
    removeEntry(entry);
    EXPECT_EQ(uses(), "1");
}

TEST_F(BookingTest, IsTakenBack)
{
    open();
    // The contractor's count comes first, the contract's second. It has to be UNION ALL, as a
    // plain UNION would fold two equal counts into one row.
    const auto counted = [] {
        return stored(R"(SELECT "@UC" FROM firm."KONTRAH" UNION ALL SELECT "@UC" FROM firm."KNTRKTKS")");
    };
    storeUncounted(R"(INSERT INTO firm."KNTRKTKS"("@I","Kontrakt","@UC") VALUES(3,'MOST',0))");
    // Both counts start from 0, so that the numbers below come from the entries booked here.
    database().exec(R"(UPDATE firm."KONTRAH" SET "@UC"=0)");
    const int first = bookEntry({.kind = EntryKind::Purchase,
                                 .entered = {2014, 3, 5},
                                 .number = "FZ 1",
                                 .contractor = 7,
                                 .positions = {{.column = 13, .amount = 123, .rate = VatRate::R23, .contract = 3}}});
    // Names neither a contractor nor a contract, so the counts stay at 1. This is the entry that
    // has to remain in the end.
    bookEntry({.entered = {2014, 3, 6}, .number = "DW 2", .positions = {{13, 50}}});
    EXPECT_EQ(counted(), "1\n1");
    // This mark alone is enough for a refusal. It is cleared afterwards, so that the next refusal
    // has a cause of its own.
    database().exec(R"(UPDATE firm."KSIEGA" SET "Powiazanie_ST"=1 WHERE "@I"=?1)", {first});
    EXPECT_THROW(removeEntry(first), Error);
    database().exec(R"(UPDATE firm."KSIEGA" SET "Powiazanie_ST"=0 WHERE "@I"=?1)", {first});
    // Now an instalment points to a row of KP, and that holds the entry as well. The removal
    // succeeds only after the reference is NULL again.
    database().exec(R"(UPDATE firm."PLATNOSC" SET "@IKP"=1)");
    storeUncounted(R"(INSERT INTO firm."KP"("@I") VALUES(1))");
    EXPECT_THROW(removeEntry(first), Error);
    database().exec(R"(UPDATE firm."PLATNOSC" SET "@IKP"=NULL)");
    removeEntry(first);
    EXPECT_EQ(numbers(), "1 DW 2");
    EXPECT_EQ(entries.recordCount(), 1);
    EXPECT_EQ(counted(), "0\n0");
    // The count and the list of instalments are joined to one text: it is "0" only if there are no
    // VAT rows and the list is empty.
    EXPECT_EQ(stored(R"(SELECT count(*) FROM firm."KSIEGVAT")") + instalments(), "0");
    EXPECT_EQ(stored(R"(SELECT count(*) FROM firm."KSIEGPOZ")"), "1");
    EXPECT_FALSE(entries.Locate("@I", {first}));
}
