#include "settlements/settling.h"

#include "base/errors.h"
#include <gmock/gmock.h>

static constexpr int zloty = 1, euro = 2, transfer = 7, cash = 8, compensation = 9;
static const QDate due(2013, 3, 14), today(2013, 3, 1);

static Payment open(qint64 id, Currency amount, int side = 0, const ExchangeRate &rate = {1}, QDate day = due)
{
    return {.id = id,
            .side = side,
            .currency = rate.rate == 1 ? zloty : euro,
            .toPay = {rate.toPln(amount), amount},
            .rate = rate,
            .due = day,
            .paid = {.form = transfer, .document = "FV 1"}};
}

/// What somebody brought to the cash desk without saying for what.
static Payment received(qint64 id, Currency amount, const ExchangeRate &rate = {1})
{
    return {.id = id,
            .currency = rate.rate == 1 ? zloty : euro,
            .paid = {{rate.toPln(amount), amount}, rate, today, cash, "KP 5", "zaliczka"},
            .cashItem = 50};
}

/// "1: 600.00/600.00, new: 400.00" for each row: asked in zł / paid in zł
static std::string shown(const Payments &payments)
{
    QStringList texts;
    for (const Payment &p : payments)
        texts << (p.id ? QString::number(p.id) : "new") + ": " + (p.side == 0 ? p.toPay : -p.toPay).pln.toString()
                + (p.isPaid() ? '/' + p.paid.amount.pln.toString() : QString());
    return texts.join(", ").toStdString();
}

TEST(AssociatePayment, PaysWhatIsAskedFor)
{
    struct Case {
        Payment instalment, free;
        const char *rows;
        Currency stillFree, difference;
    };
    const ExchangeRate asked{4.2_zl}, paid{4.3_zl};
    for (const auto &[instalment, free, rows, stillFree, difference] : std::initializer_list<Case>{
             {open(1, 1000), received(2, 600), "1: 400.00, 2: 600.00/600.00", 0, 0},
             {open(1, 1000), received(2, 1000), "2: 1000.00/1000.00", 0, 0},
             {open(1, 1000), received(2, 1500), "2: 1000.00/1000.00", 500, 0},
             {open(1, 1000, 0, asked), received(2, 400, paid), "1: 2520.00, 2: 1680.00/1720.00", 0, 40}}) {
        const Settlement result = associatePayment({instalment}, 1, free);
        EXPECT_EQ(shown(result.payments), rows);
        EXPECT_EQ(result.advance ? result.advance->paid.amount.pln : Currency(), stillFree);
        EXPECT_EQ(result.payments.back().exchangeDifference, difference);
    }
}

TEST(AssociatePayment, ComesOffAgainAsItWas)
{
    const Payments before{open(1, 1000)};
    const Payment free = received(2, 600);
    const Settlement joined = associatePayment(before, 1, free);
    const Payment &row = joined.payments.back();
    EXPECT_EQ(row.due, due);
    EXPECT_EQ(row.paid.document, "FV 1");
    EXPECT_EQ(row.cashItem, 50);
    EXPECT_TRUE(row.booking.fromDocument);
    EXPECT_EQ(takeBackPayment(joined.payments, 2), before); // its cash item lets go of it

    const Settlement apart = detachPayment(joined.payments, 2);
    EXPECT_EQ(shown(apart.payments), "1: 1000.00");
    ASSERT_TRUE(apart.advance);
    EXPECT_EQ(apart.advance->paid.amount, free.paid.amount);
    EXPECT_EQ(apart.advance->cashItem, 50);
}

TEST(AssociatePayment, RefusesWhatDoesNotBelongTogether)
{
    EXPECT_THROW(associatePayment({open(1, 100, 1)}, 1, received(2, 100)), Error); // owed by the firm
    EXPECT_THROW(associatePayment({open(1, 100, 0, {4.2_zl})}, 1, received(2, 100)), Error);
    EXPECT_THROW(associatePayment({received(1, 100)}, 1, received(2, 100)), Error); // somebody has paid it meanwhile
    EXPECT_THROW(associatePayment({}, 1, received(2, 100)), Error);
}

TEST(DivideInstalment, SharesTheZlotyBySubtraction)
{
    const QDate later = due.addDays(30);
    const Payments rows = divideInstalment({open(1, 100.01_zl, 0, {4.321_zl})}, 1, 50, later);
    EXPECT_EQ(shown(rows), "1: 216.09, new: 216.05");
    EXPECT_EQ(rows[1].due, later);
    EXPECT_EQ(sumToPay(rows, euro), (DualAmount{432.14_zl, 100.01_zl}));

    for (const Currency amount : {Currency(0), Currency(-1), Currency(100)})
        EXPECT_THROW(divideInstalment({open(1, 100)}, 1, amount, later), Error);
    EXPECT_THROW(divideInstalment({open(1, 100)}, 1, 50, due), Error); // they would be joined at the next payment
}

TEST(MergeInstalments, AddsUpBothSides)
{
    const Payment late = open(2, 200, 0, {1}, due.addDays(9));
    struct Case {
        Payments rows;
        const char *merged;
    };
    for (const auto &[rows, merged] : std::initializer_list<Case>{{{open(1, 300), late}, "2: 500.00"},
                                                                  {{open(1, 50, 1), late}, "2: 150.00"},
                                                                  {{open(1, 250, 1), late}, "2: -50.00"},
                                                                  {{open(1, 200, 1), late}, ""}}) {
        const Payments after = mergeInstalments(rows, {1, 2}, 2);
        EXPECT_EQ(shown(after), merged);
        EXPECT_TRUE(after.empty() || after[0].due == late.due); // of the row on which the user stood
    }
    EXPECT_THROW(mergeInstalments({open(1, 300), open(2, 10, 0, {4.2_zl})}, {1, 2}, 2), Error);
    EXPECT_THROW(mergeInstalments({open(1, 300), late}, {2}, 2), Error);
}

TEST(PlanCompensation, TakesTheOldestFirst)
{
    const auto dueAfter = [](qint64 id, Currency amount, int side, int days) {
        return open(id, amount, side, {1}, due.addDays(days));
    };
    const Payments both{dueAfter(2, 500, 0, 5), dueAfter(1, 1000, 0, 0), dueAfter(4, 600, 1, 9),
                        dueAfter(3, 700, 1, 1)};
    EXPECT_THAT(planCompensation(both), testing::ElementsAre(SetOff{1, 3, 700}, SetOff{1, 4, 300}, SetOff{2, 4, 300}));

    EXPECT_THROW(planCompensation({open(1, 10), open(2, 20)}), Error); // one side only
    EXPECT_THROW(planCompensation({open(1, 10), open(2, 20, 1, {4.2_zl})}), Error);
    EXPECT_THROW(planCompensation({open(1, 10), received(2, 20)}), Error);
    EXPECT_THROW(planCompensation({}), Error);
}

TEST(SetOffInstalment, TakesOneRateForBothSides)
{
    const ExchangeRate rate{4.3_zl};
    Payments ours = cutInstalment({open(1, 1000, 0, {4.2_zl})}, 1, 600), theirs{open(2, 600, 1, {4.4_zl})};
    EXPECT_EQ(shown(ours), "1: 2520.00, new: 1680.00");
    ours = setOffInstalment(ours, 1, 2, rate, today, compensation);
    theirs = setOffInstalment(theirs, 2, 1, rate, today, compensation);
    EXPECT_EQ(shown(ours), "1: 2520.00/2580.00, new: 1680.00");
    EXPECT_EQ(shown(theirs), "2: -2640.00/2580.00");
    EXPECT_EQ(ours[0].exchangeDifference, 60);
    EXPECT_EQ(theirs[0].exchangeDifference, -60);
    EXPECT_THROW(setOffInstalment(ours, 1, 2, rate, today, compensation), Error);

    EXPECT_EQ(shown(takeBackPayment(ours, 1)), "1: 4200.00"); // undone, they are one instalment again
    EXPECT_EQ(takeBackPayment(theirs, 2), Payments{open(2, 600, 1, {4.4_zl})});
    EXPECT_THROW(cutInstalment({open(1, 50)}, 1, 60), Error);
}
