#include "contractors/payments.h"
#include <gmock/gmock.h>
#include <random>

static constexpr int zloty = 1, euro = 2, transfer = 7, cash = 8;
static const QDate due(2013, 3, 14), today(2013, 3, 1);
static constexpr ExchangeRate one{1};

static Payment open(qint64 id, Currency amount, int side = 0)
{
    return {.id = id,
            .side = side,
            .currency = zloty,
            .toPay = {amount, amount},
            .rate = one,
            .due = due,
            .paid = {.form = transfer}};
}

static Payment paid(qint64 id, Currency amount)
{
    return payInstalment(open(id, amount), amount, one, today, transfer).payment;
}

/// "1: 60.00 paid, new: -40.00 open" for each row, above 0 what is received
static std::string shown(const Payments &payments)
{
    QStringList texts;
    for (const Payment &p : payments)
        texts << (p.id ? QString::number(p.id) : "new") + ": " + (p.side == 0 ? p.toPay : -p.toPay).foreign.toString()
                + (p.isPaid() ? " paid" : " open");
    return texts.join(", ").toStdString();
}

TEST(AlignInstalments, AddUpToWhatTheDocumentAsksFor)
{
    const Payments none, two{open(1, 60), open(2, 40)}, partPaid{paid(1, 60), open(2, 40)}, allPaid{paid(1, 100)};
    struct Case {
        Payments before;
        Currency toPay;
        const char *after;
    };
    for (const auto &[before, toPay, after] : std::initializer_list<Case>{
             {none, 100, "new: 100.00 open"},
             {none, -100, "new: -100.00 open"},
             {none, 0, ""},
             {two, 100, "1: 60.00 open, 2: 40.00 open"},
             {two, 130.50_zl, "1: 60.00 open, 2: 70.50 open"},
             {two, 61, "1: 60.00 open, 2: 1.00 open"},
             {two, 60, "1: 60.00 open"},
             {two, 45, "1: 45.00 open"},
             {two, 0, ""},
             {two, -10, "new: -10.00 open"},
             {partPaid, 80, "1: 60.00 paid, 2: 20.00 open"},
             {partPaid, 50, "1: 60.00 paid, new: -10.00 open"}, // paid too much: the firm gives it back
             {allPaid, 123, "1: 100.00 paid, new: 23.00 open"}})
        EXPECT_EQ(shown(AlignInstalments(before, {toPay, toPay}, open(0, 0))), after) << toPay.toString().toStdString();
}

TEST(AlignInstalments, KeepsCurrenciesApart)
{
    Payment inEuro{.id = 1, .currency = euro, .toPay = {410, 100}, .rate = {4.1_zl}, .due = due};
    const Payments payments{inEuro, open(2, 94.30_zl)};
    const auto aligned = AlignInstalments(payments, {95, 95}, open(0, 0));
    EXPECT_EQ(aligned[0], inEuro);
    EXPECT_EQ(aligned[1].toPay.pln, 95);
}

TEST(AlignInstalments, GroszeOfTheConversionChangeTheLastOne)
{
    const ExchangeRate rate{4.1235_zl};
    Payment third{.id = 1, .currency = euro, .toPay = {0, 33.33_zl}, .due = due};
    Payments payments{third, third, third};
    payments[2].toPay.foreign = 33.34_zl;
    payments = RecalcPaymentRates(payments, euro, rate);
    const DualAmount whole{rate.toPln(100), 100};
    EXPECT_NE(sumToPay(payments, euro), whole);
    payments = AlignInstalments(payments, whole, {.currency = euro, .rate = rate});
    EXPECT_EQ(sumToPay(payments, euro), whole);
    EXPECT_EQ(payments.size(), 3u);
    EXPECT_TRUE(RecalcPaymentRates(payments, zloty, one).empty());
}

TEST(Payment, PartLeavesTheRestOpenAndComesBack)
{
    const Settlement part = payInstalment(open(1, 100), 60, one, today, cash);
    ASSERT_TRUE(part.rest);
    EXPECT_EQ(shown({part.payment, *part.rest}), "1: 60.00 paid, new: 40.00 open");
    EXPECT_EQ(part.rest->due, due);
    EXPECT_EQ(part.rest->paid.form, transfer);

    Payment rest = *part.rest;
    rest.id = 2;
    EXPECT_EQ(takeBackPayment({part.payment, rest}, 1), Payments{open(1, 100)});
    rest.due = due.addDays(1);
    EXPECT_EQ(shown(takeBackPayment({part.payment, rest}, 1)), "1: 60.00 open, 2: 40.00 open") << "due on other days";
}

TEST(Payment, SurplusIsAnAdvance)
{
    const Settlement settled = payInstalment(open(1, 100), 130, one, today, cash);
    EXPECT_EQ(shown({settled.payment}), "1: 100.00 paid");
    EXPECT_EQ(settled.payment.paid.amount.pln, 100);
    ASSERT_TRUE(settled.advance);
    EXPECT_EQ(settled.advance->paid.amount.pln, 30);
    EXPECT_TRUE(settled.advance->toPay.isZero());
    EXPECT_FALSE(settled.advance->due.isValid());
}

TEST(Payment, WhatWasPaidBeforeACashItemTookItIsPaidAgain)
{
    Payment settled = paid(1, 100);
    settled.before = settled.paid;
    settled.cashItem = 5;
    settled.paid.amount = {60, 60};
    const Settlement part = splitPayment(settled);
    ASSERT_TRUE(part.rest);
    EXPECT_EQ(shown({part.payment, *part.rest}), "1: 60.00 paid, new: 40.00 paid");
    EXPECT_EQ(part.rest->paid.date, today);
    const Payments released = takeBackPayment({part.payment, *part.rest}, 1);
    EXPECT_EQ(shown(released), "1: 60.00 paid, new: 40.00 paid");
    EXPECT_EQ(released[0].cashItem, 0);
}

TEST(Payment, ExchangeDifference)
{
    const Payment invoice{.id = 1, .currency = euro, .toPay = {410, 100}, .rate = {4.1_zl}, .due = due};
    EXPECT_EQ(payInstalment(invoice, 100, {4.2_zl}, today, transfer).payment.exchangeDifference, 10);
    EXPECT_EQ(payInstalment(invoice, 100, {4.05_zl}, today, transfer).payment.exchangeDifference, -5);
    const Settlement part = payInstalment(invoice, 30, {4.2_zl}, today, transfer);
    EXPECT_EQ(part.payment.exchangeDifference, 3);
    EXPECT_EQ(part.rest->exchangeDifference, 0);
    EXPECT_EQ(paid(1, 100).exchangeDifference, 0);
    const Settlement more = payInstalment(invoice, 130, {4.2_zl}, today, transfer);
    EXPECT_EQ(more.payment.exchangeDifference, 10);
    EXPECT_EQ(more.advance->paid.amount, (DualAmount{126, 30}));
    EXPECT_EQ(more.advance->exchangeDifference, 0);
}

TEST(Payment, NothingIsLostWhenPayingAndTakingBack)
{
    std::mt19937 random(7);
    const ExchangeRate rate{4.1237_zl}, paidRate{4.2011_zl};
    for (int round = 0; round < 500; ++round) {
        const DualAmount whole{rate.toPln(Currency::fromGrosze(10000 + round)), Currency::fromGrosze(10000 + round)};
        Payments payments =
            AlignInstalments({}, whole, {.currency = euro, .rate = rate, .due = due, .paid = {.form = transfer}});
        payments[0].id = 1;
        for (qint64 id = 1; id < 6; ++id) {
            Payment &last = payments.back();
            const Settlement s = payInstalment(last, Currency::fromGrosze(1 + random() % 2500), paidRate, today, cash);
            last = s.payment;
            if (!s.rest)
                break;
            payments.push_back(*s.rest);
            payments.back().id = id + 1;
            ASSERT_EQ(sumToPay(payments, euro), whole);
        }
        while (payments.size() > 1 || payments[0].isPaid()) {
            const auto next = std::ranges::find_if(payments, &Payment::isPaid);
            payments = takeBackPayment(payments, next->id);
            ASSERT_EQ(sumToPay(payments, euro), whole);
        }
    }
}
