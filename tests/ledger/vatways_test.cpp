// Which ways of settling VAT a document has: its own days decide, whenever and however it comes into the books.

#include "data/vatmodes.h"
#include "ledger/booking.h"
#include "support/agreeing_user.h"
#include "support/booksfixture.h"

using enum EntryKind;

namespace {

// The tests change the firm's method of settling VAT on a certain day and check which way an entry
// gets when it is typed, imported, moved to another day or copied. changeMethod() writes the
// firm's card, begin() or copy() starts an entry, and way() reads the way that the current entry
// has now. The expected way comes mostly from defaultVatMode() for the method that held on the
// document's day. A way that the user chose is kept for as long as that day knows it. Entries that
// aren't meant to stay are cancelled, so that the next case begins from the stored ones.
struct VatWays : BooksTest {
    using Method = Books::Method;

    VatWays()
    {
        database().exec(R"(INSERT INTO firm."DOCTYPE"("@I","Nazwa","Rodzaj","Uklad","Pierwszy","Wroku")
                           VALUES(1,'FW',5,'#/RRRR',1,2014))");
        // Every contractor belongs to the Union, as some of the kinds tested are deliveries to it
        // and acquisitions from it.
        storeUncounted(R"(UPDATE firm."KONTRAH" SET "UE"=1)");
    }
    /// The firm has another method since that day.
    static void changeMethod(Method before, Method now, QDate since)
    {
        // The three fields belong together: the method of now, its first day, and the earlier
        // method filed under the day on which it ended. The first day already belongs to the new
        // method.
        setFirm("MetodaKasowaNew", int(now));
        setFirm("MetodaKasowaOd", since);
        setFirm("@MethodsBefore", textOf({{since, before}}));
    }
    int way() const { return entries["Sposob rozlicz. vat"].asInteger(); }
    void copy(QDate day)
    {
        entries.storeBuffer();
        entries.FillFromBuffer = true;
        entries.append();
        entries.FillFromBuffer = false;
        // The date is typed after the buffer has filled the entry, so the way is decided once more
        // for the new day. Positions aren't copied.
        entries["Data wpisu"] = day;
    }
};

// The way that goes with a typed date, for purchases and for sales. As a choice it should hold
// under every method.
constexpr int otherDate(EntryKind kind)
{
    return isPurchase(kind) ? 3 : 9;
}

} // namespace

TEST_F(VatWays, FollowTheMethodOfTheDocumentsDay)
{
    const AgreeingUser agreeing;
    // The last day of the old method and the first of the new one, where a slip by one day would
    // show.
    const QDate july(2014, 7, 1), days[]{{2014, 6, 30}, july};
    for (const auto &[before, now] : {std::pair{Method::Accrual, Method::Cash},
                                      {Method::Cash, Method::Accrual},
                                      {Method::Accrual, Method::CashAndAccrual},
                                      {Method::CashAndAccrual, Method::Cash}}) {
        changeMethod(before, now, july);
        for (const EntryKind kind :
             {Sale, EuSupply, ServiceExport, Purchase, EuAcquisition, ServiceImport, BuyerIsTaxpayer, InternalInvoice})
            for (const QDate day : days) {
                const auto told = testing::Message() << before << " to " << now << ", kind " << int(kind) << ' '
                                                     << qPrintable(day.toString(Qt::ISODate));
                // What is expected depends on the entry's own day. Going from accrual to cash, a
                // sale of 30 June has the way of accrual and one of 1 July that of cash, although
                // the card names cash for both.
                const int proposed = defaultVatMode(day < july ? before : now, kind, 2014), chosen = otherDate(kind);
                begin(kind, day);
                EXPECT_EQ(way(), proposed) << told;
                // The proposal must also be among the ways that the user can pick on that day.
                EXPECT_TRUE(isOffered(ledger.typed.vatModes(), proposed)) << told;
                entries.cancel();

                // An imported document never passes through the typed fields, yet it must get the
                // same way.
                const int imported = bookEntry({.kind = kind,
                                                .entered = day,
                                                .number = "I",
                                                .contractor = 7,
                                                .positions = {{.column = registerColumnOf(kind), .amount = 123}}});
                EXPECT_EQ(storedRows("KSIEGA", R"("@I"=?1)", {imported})[0]["Sposob rozlicz. vat"].asInteger(),
                          proposed)
                    << told;
                removeEntry(imported);

                for (const QDate from : days)
                    for (const bool isChosen : {false, true}) {
                        // A proposed way is that of the day on which the entry arrives, not of the
                        // one it comes from; a chosen way stays.
                        const int expected = isChosen ? chosen : proposed;
                        begin(kind, from);
                        addPosition("Netto", 100);
                        if (isChosen) {
                            entries["Sposob rozlicz. vat"] = chosen;
                            // The chosen way needs its date before the entry can be stored.
                            entries["Termin rozlicz. vat"] = from;
                        }
                        entries["Data wpisu"] = day;
                        EXPECT_EQ(way(), expected) << "moved, " << told;
                        // Goes back to the first day, so that the stored entry lies there and the
                        // copy has to make the same move by itself.
                        entries["Data wpisu"] = from;
                        entries.post();
                        copy(day);
                        EXPECT_EQ(way(), expected) << "copied, " << told;
                        entries.cancel();
                    }
            }
    }
}

TEST_F(VatWays, AJuneSaleIsTaxedInJuneThoughItIsTypedOnTheCashMethod)
{
    add(Sale, {2014, 6, 3}, 100);
    changeMethod(Method::Accrual, Method::Cash, {2014, 7, 1});
    // Typed after the card has changed to cash, but its day is in June, when accrual still held.
    add(Sale, {2014, 6, 20}, 100);
    begin(Sale, {2014, 7, 2});
    // The entry is of 2 July, but the day of the sale decides: 30 June is still accrual, so the
    // VAT has that day. The sale of 2 July below falls under cash and waits without one.
    entries["Data sprzedazy"] = QDate(2014, 6, 30);
    addPosition("Netto", 100);
    entries.post();
    add(Sale, {2014, 7, 2}, 100);
    EXPECT_EQ(vatRows(), "1 100 23 2014-06-03\n1 100 23 2014-06-20\n1 100 23 2014-06-30\n1 100 23 -");
}

/// Its original was typed before the firm's card told of the method that it has had since the first of the month.
TEST_F(VatWays, ACopyIsSettledAsANewDocument)
{
    const QDate april(2014, 4, 1);
    for (const auto &[before, now] : {std::pair{Method::Cash, Method::Accrual}, {Method::Accrual, Method::Cash}})
        for (const EntryKind kind : {Sale, Purchase}) {
            // The round before has left its history in the card. Without clearing it, the new
            // entry would be judged by a change that should not be known yet.
            for (const char *column : {"MetodaKasowaOd", "@MethodsBefore"})
                setFirm(column, QVariant());
            setFirm("MetodaKasowaNew", int(before));
            add(kind, april.addDays(2), 100);
            EXPECT_EQ(way(), defaultVatMode(before, kind, 2014));
            // With 1 April as the first day, the stored entry of 3 April has a way that its own
            // day no longer proposes. The copy of 9 April must take the way of the new method and
            // not inherit the old one, also when neverHeld is given as the day.
            for (const QDate since : {april, neverHeld}) {
                changeMethod(before, now, since);
                copy(april.addDays(8));
                EXPECT_EQ(way(), defaultVatMode(now, kind, 2014)) << int(kind) << before;
                entries.cancel();
            }
        }
}

/// Another day in the same month isn't another way, whatever the card says by now.
TEST_F(VatWays, AChosenWayStaysWhereItExists)
{
    const QDate july(2014, 7, 1);
    struct Case {
        Method method;
        int way;
        QDate from, to;
        int expected;
    };
    const auto day = [](int year, int month, int day) { return QDate(year, month, day); };
    // A chosen way stays if the new day knows it, even where it isn't what would be proposed. Way
    // 8 survives a move within 2012 but turns into 4 on 1 January 2013, and on 1 July 2014 the
    // cash method replaces 4 by 13.
    for (const auto &[method, chosen, from, to, expected] : std::initializer_list<Case>{
             {Method::CashAndAccrual, 13, day(2012, 5, 8), day(2012, 5, 9), 13},
             {Method::CashAndAccrual, 13, day(2013, 5, 8), day(2013, 5, 9), 13},
             {Method::CashAndAccrual, 8, day(2012, 5, 8), day(2012, 5, 9), 8},
             {Method::CashAndAccrual, 8, day(2012, 12, 31), day(2013, 1, 1), 4}, // it ended with that year
             {Method::CashAndAccrual, 14, day(2014, 5, 8), day(2014, 8, 9), 14},
             {Method::Accrual, 5, day(2013, 5, 8), day(2013, 8, 9), 5},
             {Method::Cash, 15, day(2014, 7, 8), day(2014, 7, 9), 15}, // typed before the card told of the cash method
             {Method::Cash, 4, day(2014, 6, 30), july, 13}, // which doesn't know that way
             {Method::Cash, 13, day(2014, 6, 30), july, 13}, // as everything on that day
         }) {
        // These cases stand last for a reason: the history written here stays in the card, and the
        // other branch doesn't clear it.
        if (method == Method::Cash)
            changeMethod(Method::Accrual, method, july);
        else
            setFirm("MetodaKasowaNew", int(method));
        begin(Sale, from);
        entries["Sposob rozlicz. vat"] = chosen;
        addPosition("Netto", 100);
        entries.post();
        entries.edit();
        entries["Data wpisu"] = to;
        EXPECT_EQ(way(), expected) << method << ' ' << chosen << ' ' << qPrintable(to.toString(Qt::ISODate));
        // One day before the start, the chosen way has to be back. Way 8, lost on 1 January 2013,
        // returns on 30 December 2012.
        entries["Data wpisu"] = from.addDays(-1); // which was meant
        EXPECT_EQ(way(), chosen) << method << ' ' << qPrintable(to.toString(Qt::ISODate));
        entries.post();
    }
    user.take();
}

/// The day knows the chosen way no more once its user errs, until he puts it right.
TEST_F(VatWays, AChosenWayComesBackUnlessSomethingElseDecidedSince)
{
    const AgreeingUser agreeing;
    const QDate june(2014, 6, 20), july(2014, 7, 20);
    // Way 14 exists from 1 July on. Before that day the entry falls back to 15.
    changeMethod(Method::Accrual, Method::CashAndAccrual, {2014, 7, 1});
    storeUncounted(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Termin","@IWaluta","Kiedy vat")
                      VALUES(1,'ZWYKŁY',14,1,NULL),(2,'MAŁY ODBIORCA',14,1,13),(3,'MAŁY DOSTAWCA',14,1,2),
                            (4,'BEZ VAT',14,1,14))");
    storeUncounted(R"(INSERT INTO firm."ZDARZEN"("@I","Zdarzenie","Kiedy vat") VALUES(1,'A',NULL),(2,'B',4))");
    using Typed = std::vector<std::pair<const char *, QVariant>>;
    // Each case is what the user types while the date is wrong, and the way expected once it is
    // right again. The 14 comes back unless something else has decided: another way typed by hand,
    // a contractor or event with a way that suits a sale, or another kind of entry. A contractor
    // without one, or a return to contractor 7, decides nothing.
    for (const auto &[meanwhile, expected] :
         std::initializer_list<std::pair<Typed, int>>{{{}, 14},
                                                      {{{"Data wpisu", june.addDays(1)}}, 14},
                                                      {{{"Data sprzedazy", june}}, 15}, // as typed
                                                      {{{"Data sprzedazy", june}, {"Data sprzedazy", july}}, 14},
                                                      {{{"KorektaVat", true}, {"KorektaVat", false}}, 14},
                                                      {{{"@IKontrah", 1}}, 14},
                                                      {{{"@IKontrah", 1}, {"@IKontrah", 7}}, 14},
                                                      {{{"@IKontrah", 2}, {"@IKontrah", 7}}, 14}, // by mistake
                                                      {{{"@IKontrah", 3}}, 14}, // his way is one of purchases
                                                      {{{"@IKontrah", 2}}, 13},
                                                      {{{"@IKontrah", 4}, {"@IKontrah", 2}}, 13},
                                                      {{{"@IZdarzenie1", 1}}, 14},
                                                      {{{"@IZdarzenie1", 2}}, 4},
                                                      {{{"Sposob rozlicz. vat", 9}}, 9},
                                                      {{{"Sposob rozlicz. vat", 9}, {"Sposob rozlicz. vat", 15}}, 15},
                                                      {{{"Rodzaj", int(EuSupply)}}, 15}})
        for (const bool isStored : {false, true}) {
            begin(Sale, july);
            entries["Sposob rozlicz. vat"] = 14;
            addPosition("Netto", 100);
            if (isStored) {
                entries.post();
                entries.edit();
            }
            entries["Data wpisu"] = june;
            EXPECT_EQ(way(), 15);
            for (const auto &[column, value] : meanwhile)
                entries[column].setValue(value);
            // Twice, with the wrong day in between: returning once must not use up the memory. The
            // loop ends on the wrong day, where the next step needs to begin.
            for (const QDate day : {july.addDays(1), july.addDays(2)}) {
                entries["Data wpisu"] = day;
                EXPECT_EQ(way(), expected) << (meanwhile.empty() ? "" : meanwhile.back().first) << isStored;
                entries["Data wpisu"] = june; // once more
            }
            // The date may also be corrected from outside the field, and that has to bring the way
            // back just the same.
            ledger.typed.correctEntryDate(july.addDays(3)); // as outside the period of work
            EXPECT_EQ(way(), expected);
            entries.cancel();
            // The remembered 14 belongs to the cancelled entry. A new one has to start with 15.
            begin(Sale, july);
            EXPECT_EQ(way(), 15) << "of the entry before";
            entries.cancel();
        }
}

/// Whichever date says on which day it was.
TEST_F(VatWays, AChosenWayFollowsTheDayOfTheSale)
{
    const AgreeingUser agreeing;
    const QDate june(2014, 6, 20), july(2014, 7, 20);
    changeMethod(Method::Accrual, Method::CashAndAccrual, {2014, 7, 1});
    // The entry starts in July with all its dates, and moving any one of the three to June is
    // enough to make it a document of June.
    for (const char *date : {"Data wpisu", "Data wystawienia", "Data sprzedazy"}) {
        begin(Sale, july);
        addPosition("Netto", 100);
        entries["Sposob rozlicz. vat"] = 14;
        // There, back and there again: way 14 is lost, returns on 19 July and is lost once more.
        for (const auto &[day, expected] : {std::pair{june, 15}, {july.addDays(-1), 14}, {june, 15}}) {
            entries[date] = day;
            EXPECT_EQ(way(), expected) << date;
        }
        entries.post();
        // Entries of earlier rounds are stored too. The newest row comes first, and value() reads
        // that one.
        EXPECT_EQ(database().value(R"(SELECT "Data Vat" FROM firm."KSIEGVAT" ORDER BY "@I" DESC)").toDate(), june)
            << date;
    }
    user.take();
}

/// Else its VAT would wait for the day of the slip.
TEST_F(VatWays, AWayWithATypedDateDoesntComeBackWithoutIt)
{
    const AgreeingUser agreeing;
    const QDate december(2013, 12, 20);
    begin(Sale, december);
    addPosition("Netto", 100);
    entries["Sposob rozlicz. vat"] = 7;
    entries["Termin rozlicz. vat"] = QDate(2014, 1, 31);
    // The trip into January 2014 costs the chosen 7 for good: on 21 December the entry has 4,
    // whereas the 14 of the tests above returns.
    entries["Data wpisu"] = QDate(2014, 1, 20);
    entries["Data wpisu"] = december.addDays(1);
    EXPECT_EQ(way(), 4);
}

TEST_F(VatWays, ACopyThatBeginsOnAnEarlierDayHasTheChosenWayOnItsOwn)
{
    const AgreeingUser agreeing;
    const QDate june(2014, 6, 20), july(2014, 7, 20);
    changeMethod(Method::Accrual, Method::CashAndAccrual, {2014, 7, 1});
    begin(Sale, july);
    entries["Sposob rozlicz. vat"] = 14;
    addPosition("Netto", 100);
    entries.post();
    const int original = entries["@I"].asInteger();
    add(Sale, june, 100); // the next one begins on its day
    // The buffer takes the current entry, which is the June sale after add(). The July one has to
    // be found again before it is copied.
    ASSERT_TRUE(entries.Locate("@I", {original}));
    // The copy starts in June, where 14 doesn't exist, and gets its own day only afterwards. It
    // has to remember the way of the entry it was made from, not the 15 of its first day.
    copy(july.addDays(1));
    EXPECT_EQ(way(), 14);
}
