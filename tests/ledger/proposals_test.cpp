/*
 * Checks how the fields of an entry are filled in after one of them was typed. completeEntry takes
 * the entry, the field just typed and the surroundings (period, contractor, event, books), and
 * returns the completed entry, so a test can chain calls or compare several results from the same
 * start. The recurring question is whether a value is still a proposal, which may be replaced, or
 * a choice of the user, which stays. It is told apart by comparing the value with what was
 * proposed or valid before, which is why many tests fill in a former date, term or VAT mode first.
 */
#include "ledger/proposals.h"
#include <algorithm>
#include <gtest/gtest.h>

using enum EntryKind;

namespace {

// The period matters as well as the day: a date typed outside it doesn't carry the document's
// other dates along.
const EntrySurroundings march{
    .today = QDate(2014, 3, 15), .periodBegin = QDate(2014, 3, 1), .periodEnd = QDate(2014, 3, 31)};
const QDate day(2014, 3, 5), before2014(2013, 3, 5);

// Starts with all three dates alike and the kind as the typed field, so that the proposals for
// that kind are already in place when a test changes something.
EntryFields entryOf(EntryKind kind, QDate date)
{
    return completeEntry({.kind = kind, .entered = date, .issued = date, .receiptOrSale = date}, TypedField::Kind,
                         march);
}

} // namespace

// A sale goes by its day of sale and an internal document by its day of entry. A purchase takes
// the later of sale and receipt since 2014, and the receipt alone before. Sale and receipt lie in
// March 2014 in all rows, so it is the entry's own date that picks the rule.
TEST(CompleteEntry, DatesFollowTheKindAndTheYear)
{
    struct Case {
        EntryKind kind;
        QDate entered, sold, received, expected;
    };
    const QDate earlier = day.addDays(-3), later = day.addDays(3);
    for (const auto &[kind, entered, sold, received, expected] :
         std::initializer_list<Case>{{Sale, day, later, {}, later},
                                     {Purchase, day, earlier, later, later}, // since 2014 the later of both
                                     {Purchase, day, later, earlier, later},
                                     {Purchase, before2014, later, earlier, earlier},
                                     {Sale, before2014, later, earlier, later},
                                     {InternalDocument, before2014, later, earlier, before2014}}) {
        EntryFields entry = entryOf(kind, entered);
        entry.sold = sold;
        entry.received = received;
        EXPECT_EQ(completeEntry(entry, TypedField::Sold, march).receiptOrSale, expected) << int(kind);
    }
}

TEST(CompleteEntry, AFarmerIsPaidInTimeFromTheDayOfThePurchase)
{
    EntrySurroundings around = march;
    around.contractor.days = 14;
    EntryFields invoice = entryOf(Purchase, day);
    invoice.contractor = 7;
    // Sold on 22 February, so 14 days end on 8 March, three days after the entry. Counted from the
    // invoice they would end on 19 March.
    invoice.sold = day.addDays(-11);
    around.contractor.vatMode = farmerInvoiceMode;
    invoice = completeEntry(invoice, TypedField::Contractor, around);
    EXPECT_EQ(invoice.due, day.addDays(3));

    // Tells completeEntry from which day the present term was counted. The term then follows the
    // corrected sale of 28 February to 14 March.
    around.dueFromBefore = invoice.dueFrom();
    invoice.sold = day.addDays(-5);
    EXPECT_EQ(completeEntry(invoice, TypedField::Sold, around).due, day.addDays(9));
    // Without the farmer's mode the term runs from the invoice of 5 March again.
    around.contractor.vatMode.reset();
    EXPECT_EQ(completeEntry(invoice, TypedField::Contractor, around).due, day.addDays(14));
}

TEST(CompleteEntry, ANewDateOutsideThePeriodLeavesTheDocumentsDates)
{
    EntrySurroundings around = march;
    around.hasPositions = true;
    EntryFields entry = entryOf(Purchase, day);
    // 2 April is outside March, so the invoice keeps 5 March. The result is thrown away, and the
    // next step starts from the unchanged dates.
    entry.entered = QDate(2014, 4, 2);
    EXPECT_EQ(completeEntry(entry, TypedField::Entered, around).issued, day);
    entry.entered = day.addDays(1);
    const EntryFields moved = completeEntry(entry, TypedField::Entered, around);
    EXPECT_EQ(moved.issued, day.addDays(1));
    EXPECT_EQ(moved.receiptOrSale, day.addDays(1));
}

/// Else the VAT of a sale would go to another month when only the day of its invoice is put right.
TEST(CompleteEntry, DatesThatWereTypedApartStay)
{
    const QDate earlier = day.addDays(-2), later = day.addDays(1);
    for (const EntryKind kind : {Sale, Purchase}) {
        EntryFields entry = entryOf(kind, day), apart = entry;
        apart.sold = earlier;
        EntrySurroundings around = march;
        // A date equal to the former date of issue is taken as its follower and moves along: the
        // sale of 5 March goes to 6 March. The sale of 3 March differs from it, so it was typed
        // and stays.
        around.issuedBefore = entry.issued;
        entry.issued = apart.issued = later;
        EXPECT_EQ(completeEntry(entry, TypedField::Issued, around).sold, later);
        EXPECT_EQ(completeEntry(apart, TypedField::Issued, around).sold, earlier);

        // The same comparison for the day of entry: neither 3 March nor 6 March equals the former
        // 5 March, so both stay when the entry moves to 7 March.
        around.enteredBefore = entry.entered;
        apart.entered = later.addDays(1);
        const EntryFields moved = completeEntry(apart, TypedField::Entered, around);
        EXPECT_EQ(moved.sold, earlier);
        EXPECT_EQ(moved.issued, later);

        entry.due = later.addDays(90); // agreed upon
        EXPECT_EQ(completeEntry(entry, TypedField::Received, around).due, entry.due);
    }
}

// The day of sale of a purchase is filled in for 2014 but not for 2013. Going back to 2013 must
// empty it again, or a date from the mistaken year would remain in the entry.
TEST(CompleteEntry, AYearTypedByMistakeLeavesNoDateBehind)
{
    EntryFields entry = entryOf(Purchase, before2014);
    entry.entered = day;
    entry = completeEntry(entry, TypedField::Entered, march);
    EXPECT_EQ(entry.sold, day);
    entry.entered = before2014;
    entry = completeEntry(entry, TypedField::Entered, march);
    EXPECT_EQ(entry.sold, QDate());
    EXPECT_EQ(entry.receiptOrSale, before2014);
}

TEST(CompleteEntry, TheEventsTermGoesBeforeTheContractors)
{
    struct Case {
        EntryKind kind;
        std::optional<int> ofEvent, ofContractor;
        int days;
    };
    // A term of 0 days on the event counts as none, so the contractor's 14 apply. With no term at
    // all a sale is due on its own day, and a payroll gets no due date even when both terms are
    // there. The -1 only marks that last case.
    for (const auto &[kind, ofEvent, ofContractor, days] : std::initializer_list<Case>{
             {Sale, 30, 14, 30}, {Sale, {}, 14, 14}, {Sale, 0, 14, 14}, {Sale, {}, {}, 0}, {Payroll, 30, 14, -1}}) {
        EntrySurroundings around = march;
        around.event.days = ofEvent;
        around.contractor.days = ofContractor;
        const QDate due = completeEntry(entryOf(kind, day), TypedField::Issued, around).due;
        EXPECT_EQ(due, days < 0 ? QDate() : day.addDays(days)) << days;
    }
}

TEST(CompleteEntry, TheContractorBringsHisWays)
{
    EntrySurroundings around = march;
    around.contractor = {.days = 7, .vatMode = 13, .event = 5, .currency = 2};
    const EntryFields entry = completeEntry(entryOf(Sale, day), TypedField::Contractor, around);
    EXPECT_EQ(entry.due, day.addDays(7));
    EXPECT_EQ(entry.vatMode, 13);
    EXPECT_EQ(entry.event, 5);
    EXPECT_EQ(entry.currency, 2);
    // A mode that doesn't fit the kind is passed over, and the sale gets the 15 it has without a
    // contractor's mode.
    around.contractor.vatMode = 2; // a purchase mode
    EXPECT_EQ(completeEntry(entryOf(Sale, day), TypedField::Contractor, around).vatMode, 15);
}

TEST(CompleteEntry, AContractorChosenByMistakeTakesHisWayOfVatWithHim)
{
    EntryFields entry = entryOf(Sale, day);
    const int usual = entry.vatMode;
    // The mode counts as proposed only while it equals this one. So 13 gives way to the usual mode
    // once the contractor brings none, and 9 stays.
    entry.proposedVatMode = 13;
    for (const auto &[before, after] : {std::pair{13, usual}, {9, 9}}) { // the user chose the other one
        entry.vatMode = before;
        EXPECT_EQ(completeEntry(entry, TypedField::Contractor, march).vatMode, after);
    }
}

/// Else VAT would be deducted before a small supplier is paid, because a date was put right.
TEST(CompleteEntry, TheSameWayOfVatIsProposedInWhicheverOrderItIsTyped)
{
    struct Case {
        EntryKind kind;
        std::optional<int> ofContractor, ofEvent;
        int onAccrual, onCash;
    };
    // Replays typing in the given order. The contractor's and the event's modes enter the
    // surroundings only when their field is typed, and the entry is carried from step to step, so
    // a proposal that depended on the order would show in the result.
    const auto wayOf = [&](const Case &with, const std::vector<TypedField> &order, Books::Method method) {
        EntrySurroundings around = march;
        around.books.method = method;
        EntryFields entry{.kind = with.kind, .entered = day, .issued = day.addDays(-6)};
        entry = completeEntry(entry, TypedField::Kind, around);
        for (const TypedField typed : order) {
            if (typed == TypedField::Contractor)
                around.contractor.vatMode = with.ofContractor;
            else if (typed == TypedField::Event)
                around.event.vatMode = with.ofEvent;
            else
                entry.issued = day;
            entry = completeEntry(entry, typed, around);
        }
        return entry.vatMode;
    };
    // On accrual the event's mode goes before the contractor's: 14 and 15 give 15. On the cash
    // method the same sale gets the contractor's 14, and the purchases get 2 whatever was given.
    for (const Case &with : std::initializer_list<Case>{{Purchase, {}, {}, 0, 2},
                                                        {Purchase, 2, {}, 2, 2},
                                                        {Purchase, 0, {}, 0, 2},
                                                        {Purchase, 2, 16, 16, 2},
                                                        {Sale, {}, 4, 4, 13},
                                                        {Sale, 13, {}, 13, 13},
                                                        {Sale, 14, 15, 15, 14}}) {
        std::vector<TypedField> order{TypedField::Issued, TypedField::Contractor, TypedField::Event};
        // next_permutation ends after the last order in sequence, so it covers all six only when
        // it starts from the sorted one.
        std::ranges::sort(order);
        do {
            EXPECT_EQ(wayOf(with, order, Books::Accrual), with.onAccrual) << with.ofContractor.value_or(-1);
            EXPECT_EQ(wayOf(with, order, Books::Cash), with.onCash) << with.ofContractor.value_or(-1);
        } while (std::ranges::next_permutation(order).found);
    }
}

TEST(CompleteEntry, TheContractorsEventDecidesOnTheTermAtOnce)
{
    EntrySurroundings around = march;
    around.contractor = {.days = 7, .event = 5};
    EntryFields entry = entryOf(Sale, day);
    entry.event = 4; // which gave 21 days
    entry.due = day.addDays(21);
    // The 21 days came from event 4, which the contractor's event 5 replaces. That one has no term
    // yet, so his own 7 days apply and the entry is due on 12 March.
    EXPECT_EQ(completeEntry(entry, TypedField::Contractor, around).due, day.addDays(7));
    // Now the surroundings hold a term and a mode for the contractor's event. Both go before what
    // he has himself, and the due date becomes 4 April.
    around.event = {.days = 30, .vatMode = 4};
    const EntryFields ofEvent = completeEntry(entry, TypedField::Contractor, around);
    EXPECT_EQ(ofEvent.due, day.addDays(30));
    EXPECT_EQ(ofEvent.vatMode, 4);
}

TEST(CompleteEntry, TheTermOfAnEventGoesWithIt)
{
    EntrySurroundings around = march;
    around.contractor.days = 14;
    // A due date exactly 21 days after the invoice is what the former event gave, so it falls back
    // to the contractor's 14. One of 5 days can't come from that event and stays.
    around.daysOfEventBefore = 21;
    EntryFields entry = entryOf(Sale, day);
    for (const auto &[days, after] : {std::pair{21, 14}, {5, 5}}) { // the user typed the other one
        entry.due = day.addDays(days);
        EXPECT_EQ(completeEntry(entry, TypedField::Event, around).due, day.addDays(after));
    }
}

TEST(CompleteEntry, OnlyPurchasesAreReceived)
{
    EntryFields entry = entryOf(Purchase, day);
    // The entry was completed as a purchase first. As a sale it must not be held to a day of
    // receipt, so its date follows the entry to 1 March.
    entry.kind = Sale;
    entry = completeEntry(entry, TypedField::Kind, march);
    entry.entered = day.addDays(-4);
    EXPECT_EQ(completeEntry(entry, TypedField::Entered, march).receiptOrSale, day.addDays(-4));
}

TEST(CompleteEntry, GoodsImportsAreSettledInTheDeclarationSinceDecember2008)
{
    EXPECT_FALSE(entryOf(GoodsImport, QDate(2008, 11, 30)).goodsImport33a);
    EntryFields entry = entryOf(GoodsImport, QDate(2008, 12, 1));
    EXPECT_TRUE(entry.goodsImport33a);
    entry.goodsImport33a = false; // the user's choice stays
    EXPECT_FALSE(completeEntry(entry, TypedField::Entered, march).goodsImport33a);
}

TEST(CompleteEntry, OnTheCashMethodABuyerWithoutVatMayPayFor180Days)
{
    EntrySurroundings around = march;
    around.books.method = Books::Cash;
    const auto modeOf = [&](int before, bool paysVat) {
        around.contractorPaysVat = paysVat;
        EntryFields entry = entryOf(Sale, day);
        entry.vatMode = before;
        // Sets the proposal made for the opposite sort of buyer, as if the contractor had just
        // been exchanged. A mode equal to it is replaced, 13 by 14 or 14 by 13, while 9 equals
        // neither proposal and stays.
        entry.proposedVatMode = paysVat ? 14 : 13;
        return completeEntry(entry, TypedField::Contractor, around).vatMode;
    };
    EXPECT_EQ(modeOf(13, false), 14);
    EXPECT_EQ(modeOf(14, true), 13);
    EXPECT_EQ(modeOf(9, false), 9) << "it was chosen";
    // A mode of the contractor's own goes before the one that follows from his not paying VAT.
    around.contractor.vatMode = 13;
    EXPECT_EQ(modeOf(13, false), 13) << "his card says so";
}

/// The firm settles its VAT otherwise since then: a corrected date doesn't bring that along.
TEST(CompleteEntry, ADocumentKeepsItsWayOfVatWhenItsDateIsPutRight)
{
    struct Case {
        EntryKind kind;
        Books::Method now;
        int mode;
        QDate entered;
        int expected;
    };
    const QDate later = day.addDays(1), yearsBefore(2012, 12, 30);
    for (const auto &[kind, now, mode, entered, expected] :
         std::initializer_list<Case>{{Sale, Books::Accrual, 13, later, 13},
                                     {Purchase, Books::Accrual, 2, later, 2},
                                     {Sale, Books::Cash, 15, later, 15},
                                     {Sale, Books::Accrual, 13, yearsBefore, 4}}) { // the law of that year knows none
        EntrySurroundings around = march;
        around.books.method = now;
        EntryFields entry = entryOf(kind, day);
        entry.vatMode = mode;
        // What the books would propose today, which may differ from the mode of the document. A
        // new date alone is no reason to put the one in place of the other.
        entry.proposedVatMode = vatModeFor(entry, around);
        entry.entered = entered;
        EXPECT_EQ(completeEntry(entry, TypedField::Entered, around).vatMode, expected) << int(kind) << mode;
    }
}

/// While its date is a slip, the day doesn't know what the contractor's card says either.
TEST(CompleteEntry, AContractorTypedSinceDecidesOnTheWayOfVatInsteadOfAFormerChoice)
{
    EntrySurroundings around = march;
    around.books.method = Books::Cash;
    // Accrual holds for days before 6 March and the cash method from that day on, so moving the
    // entry between 4 and 6 March changes the method.
    around.books.methodsBefore = {{day.addDays(1), Books::Accrual}};
    for (const auto &[ofContractor, expected] : {std::pair{std::optional<int>(), 4}, {std::optional(15), 15}}) {
        EntryFields entry = entryOf(Sale, day);
        entry.vatMode = 4;
        const auto type = [&](TypedField typed, QDate entered) {
            entry.entered = entered;
            entry = completeEntry(entry, typed, around);
            return entry.vatMode;
        };
        // On 6 March the cash method gives 13, and not even a contractor with 15 changes that.
        // Back on 4 March his 15 applies; if he brought no mode, the 4 chosen at first returns.
        // The entry is carried through all three steps, so it has to remember both.
        around.contractor.vatMode.reset();
        EXPECT_EQ(type(TypedField::Entered, day.addDays(1)), 13);
        around.contractor.vatMode = ofContractor;
        EXPECT_EQ(type(TypedField::Contractor, day.addDays(1)), 13);
        EXPECT_EQ(type(TypedField::Entered, day.addDays(-1)), expected);
    }
}
