#include "payments/followingpayments.h"

#include "support/payinstalment.h"
#include <gmock/gmock.h>
#include <map>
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
    return payInstalment({open(id, amount)}, id, amount, one, today, transfer).payments[0];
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
    Payments withDeposit = two; // kept back for two years
    withDeposit[1].due = due.addYears(2);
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
             {withDeposit, 130, "1: 90.00 open, 2: 40.00 open"},
             {withDeposit, 50, "1: 10.00 open, 2: 40.00 open"},
             {withDeposit, 30, "1: 30.00 open"},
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
}

TEST(FollowDocument, CashIsPaidOnTheDayOfItsDocument)
{
    const auto inCash = [](Payment payment) {
        payment.paid.form = cash;
        return payment;
    };
    const Payments none, toTransfer{open(1, 100)}, toCash{inCash(open(1, 100))}, transferred{paid(1, 100)},
        paidInCash{inCash(paid(1, 100))};
    struct Case {
        const char *what;
        Payments rows;
        int formBefore, form; ///< of the contractor
        bool isNew;
        int typed; ///< see `Payment`
        Currency toPay;
        const char *after;
    };
    for (const Case &each : std::initializer_list<Case>{
             {"his first document", none, 0, cash, true, 0, 100, "new: 100.00 paid"},
             {"another contractor", toTransfer, transfer, cash, false, 0, 100, "1: 100.00 paid"},
             {"and back", paidInCash, cash, transfer, true, 0, 100, "1: 100.00 open"},
             {"back when it is stored", paidInCash, cash, transfer, false, Payment::PaidByForm, 100, "1: 100.00 open"},
             {"in books that don't tell why it is paid", paidInCash, cash, transfer, false, 0, 100, "1: 100.00 paid"},
             {"a mistyped amount", paidInCash, cash, cash, false, 0, 80, "1: 80.00 paid"},
             {"a typed payment", paidInCash, cash, cash, true, Payment::PaidTyped, 80,
              "1: 100.00 paid, new: -20.00 open"},
             {"more than was transferred", transferred, cash, cash, false, 0, 130, "1: 100.00 paid, new: 30.00 paid"},
             {"less", transferred, cash, cash, false, 0, 80, "1: 100.00 paid, new: -20.00 open"},
             {"left open by its user", toCash, cash, cash, false, 0, 130, "1: 130.00 open"}}) {
        Payment added = open(0, 0);
        added.paid.form = each.form;
        Payments rows = each.rows;
        if (!rows.empty())
            rows[0].typed = each.typed;
        const auto align = [&](const Payments &rows) {
            return AlignInstalments(rows, {each.toPay, each.toPay}, added);
        };
        ProposedTerms before{today, due, each.formBefore, zloty, one}, now = before;
        now.form = each.form;
        EXPECT_EQ(shown(followDocument(rows, before, now, {cash, each.isNew}, align)), each.after) << each.what;
    }
}

TEST(RecalcPaymentRates, KeepsTheVatThatIsPaidInZloty)
{
    const Payment inEuro{.id = 1, .currency = euro, .toPay = {410, 100}, .rate = {4.1_zl}, .due = due},
        vat = paid(2, 94.30_zl);
    const auto payments = RecalcPaymentRates({inEuro, vat}, euro, {4.2_zl}, zloty);
    ASSERT_EQ(payments.size(), 2u);
    EXPECT_EQ(payments[0].toPay.pln, 420);
    EXPECT_EQ(payments[1], vat);
    const Payment inOther = RecalcPaymentRates({inEuro, vat}, 3, {3.1_zl}, zloty)[0];
    EXPECT_EQ(inOther.currency, 3);
    EXPECT_EQ(inOther.toPay, (DualAmount{310, 100})) << "the amount in the currency stands";
}

TEST(RecalcPaymentRates, APaymentLeavesNoDifferenceThatNobodyTyped)
{
    Payment proposed{.currency = euro, .toPay = {410, 100}, .rate = {4.1_zl}, .paid = {{410, 100}, {4.1_zl}, today}};
    Payment typed = proposed, booked = proposed;
    typed.paid.rate = {4.3_zl};
    typed.paid.amount.pln = 430;
    booked.cashItem = 1;
    const auto differenceOf = [](const Payment &payment) {
        return RecalcPaymentRates({payment}, euro, {4.2_zl})[0].exchangeDifference;
    };
    EXPECT_EQ(differenceOf(proposed), 0);
    EXPECT_EQ(differenceOf(typed), 10);
    EXPECT_EQ(differenceOf(booked), -10) << "its zł stand in the report";
}

TEST(Payment, PartLeavesTheRestOpenAndComesBack)
{
    Payments rows = payInstalment({open(1, 100)}, 1, 60, one, today, cash).payments;
    ASSERT_EQ(shown(rows), "1: 60.00 paid, new: 40.00 open");
    EXPECT_EQ(rows[1].due, due);
    EXPECT_EQ(rows[1].paid.form, transfer);
    rows[1].id = 2;
    EXPECT_EQ(takeBackPayment(rows, 1), Payments{open(1, 100)});
    rows[1].due = due.addDays(1);
    EXPECT_EQ(shown(takeBackPayment(rows, 1)), "1: 60.00 open, 2: 40.00 open") << "due on other days";

    EXPECT_EQ(shown(payInstalment({open(1, 100), open(2, 50)}, 1, 60, one, today, cash).payments),
              "1: 60.00 paid, 2: 90.00 open")
        << "the rest joins what is due on the same day";
}

TEST(Payment, RestOfACompensationIsOpen)
{
    Payment compensated = open(1, 100);
    compensated.compensation = 9;
    const Payments rows = payInstalment({compensated, open(2, 50)}, 1, 60, one, today, cash).payments;
    EXPECT_EQ(shown(rows), "1: 60.00 paid, 2: 90.00 open");
    EXPECT_EQ(rows[0].compensation, 9);
    EXPECT_EQ(shown(takeBackPayment(rows, 1)), "1: 150.00 open");
}

TEST(Payment, SurplusIsAnAdvance)
{
    const auto [payments, advance] = payInstalment({open(1, 100)}, 1, 130, one, today, cash);
    EXPECT_EQ(shown(payments), "1: 100.00 paid");
    EXPECT_EQ(payments[0].paid.amount.pln, 100);
    ASSERT_TRUE(advance);
    EXPECT_EQ(advance->paid.amount.pln, 30);
    EXPECT_TRUE(advance->toPay.isZero());
    EXPECT_FALSE(advance->due.isValid());
}

TEST(Payment, WhatWasPaidBeforeACashItemTookItIsPaidAgain)
{
    Payment taken = paid(1, 100);
    taken.before = taken.paid;
    taken.cashItem = 5;
    taken.paid.amount = {60, 60};
    const Payments rows = settlePayment({taken}, 1).payments;
    EXPECT_EQ(shown(rows), "1: 60.00 paid, new: 40.00 paid");
    EXPECT_EQ(rows[1].paid.date, today);
    Payment whole = paid(1, 100);
    whole.before = {};
    EXPECT_EQ(takeBackPayment(rows, 1), Payments{whole});
    Payments others = rows;
    others[0].imported = 7;
    EXPECT_EQ(takeBackPayment(others, 1).size(), 1) << "only one of them came from an import";
    others[1].paid.date = today.addDays(1);
    EXPECT_EQ(shown(takeBackPayment(others, 1)), "1: 60.00 paid, new: 40.00 paid") << "on other days";
}

TEST(TypedInstalment, OthersMakeUpForIt)
{
    const Payments one{open(1, 100)}, two{open(1, 60), open(2, 40)}, partPaid{paid(1, 60), open(2, 40)};
    struct Case {
        Payments before;
        qint64 id;
        Currency toPay, paid;
        const char *after;
    };
    for (const auto &[before, id, toPay, amount, after] : std::initializer_list<Case>{
             {one, 1, 60, 0, "1: 60.00 open, new: 40.00 open"},
             {one, 1, 130, 0, "1: 100.00 open"},
             {one, 1, 100, 60, "1: 60.00 paid, new: 40.00 open"},
             {two, 1, 70, 0, "1: 70.00 open, 2: 30.00 open"},
             {two, 1, 20, 0, "1: 20.00 open, 2: 80.00 open"},
             {two, 1, 120, 0, "1: 100.00 open"},
             {two, 1, 0, 0, "2: 100.00 open"},
             {two, 2, 10, 0, "1: 60.00 open, 2: 10.00 open, new: 30.00 open"}, // the first one was settled already
             {two, 2, 40, 40, "1: 60.00 open, 2: 40.00 paid"},
             {two, 1, 60, 100, "1: 100.00 paid"}, // both at once
             {two, 2, 40, 55, "1: 45.00 open, 2: 55.00 paid"},
             {partPaid, 1, 60, 0, "1: 100.00 open"}}) {
        Payment typed = *std::ranges::find(before, id, &Payment::id);
        typed.toPay = {toPay, toPay};
        typed.paid.amount = {amount, amount};
        EXPECT_EQ(shown(changeInstalment(before, typed)), after) << shown(before) << " -> " << toPay.raw();
    }
    EXPECT_EQ(shown(removeInstalment(two, 1)), "2: 100.00 open");
    EXPECT_EQ(shown(removeInstalment(one, 1)), "new: 100.00 open");
}

TEST(TypedInstalment, SurplusStaysUntilTheAmountIsCorrected)
{
    const auto type = [](Payments rows, Currency amount) {
        Payment typed = rows[0];
        typed.paid = {{amount, amount}, one, today, cash, "KP 1"};
        return changeInstalment(rows, typed);
    };
    const Payments tooMuch = type({open(1, 100)}, 1000);
    EXPECT_EQ(shown(tooMuch), "1: 100.00 paid");
    EXPECT_EQ(tooMuch[0].paid.amount.pln, 1000);
    EXPECT_EQ(shown(AlignInstalments(tooMuch, {250, 250}, open(0, 0))), "1: 250.00 paid") << "it pays for more";
    EXPECT_EQ(shown(AlignInstalments(tooMuch, {1100, 1100}, open(0, 0))), "1: 1000.00 paid, new: 100.00 open");

    const Payments corrected = type(tooMuch, 100);
    EXPECT_EQ(shown(corrected), "1: 100.00 paid");
    EXPECT_EQ(corrected[0].paid.amount.pln, 100);
    Payment typed = corrected[0];
    typed.paid.amount = {};
    EXPECT_EQ(changeInstalment(corrected, typed), Payments{open(1, 100)}) << "its form comes back too";
}

TEST(TypedInstalment, NoGroszIsLost)
{
    std::mt19937 random(7);
    const ExchangeRate rate{4.0916_zl};
    const DualAmount whole{17294.11_zl,
                           4226.73_zl}; // 2 grosze more than the rate tells: positions are rounded one by one
    const auto pick = [&](int count) { return int(random() % unsigned(count)); };
    for (int round = 0; round < 300; ++round) {
        qint64 id = 1;
        Payments payments{{.id = id, .currency = euro, .toPay = whole, .rate = rate, .due = due}};
        for (int step = 0; step < 8; ++step) {
            Payment typed = payments[std::size_t(pick(int(payments.size())))];
            const Currency amount = pick(4) ? Currency::fromGrosze(pick(600'000)) : whole.foreign;
            if (pick(2))
                typed.toPay = {rate.toPln(amount), amount};
            else
                typed.paid = {{rate.toPln(amount), amount}, rate, today, cash};
            payments = changeInstalment(payments, typed);
            ASSERT_EQ(sumToPay(payments, euro), whole) << shown(payments);
            for (Payment &payment : payments)
                if (payment.id == 0)
                    payment.id = ++id;
        }
    }
}

TEST(Payment, ReleasedOneKeepsNothingOfItsCashItem)
{
    Payment instalment = open(1, 100);
    instalment.paid.document = "FV 1";
    instalment.type = 3;
    Payment booked = payInstalment({instalment}, 1, 60, one, today, cash).payments[0];
    booked.paid.document = "FV 1, rata 1";
    booked.cashItem = 5;
    booked.booking = {.inReport = 14, .automatic = true, .interestNote = today};
    booked.toPay = instalment.toPay;
    const Payments rows = settlePayment({booked}, 1).payments;
    ASSERT_EQ(shown(rows), "1: 60.00 paid, new: 40.00 open");
    EXPECT_EQ(rows[1].type, 3);
    EXPECT_EQ(rows[1].booking, Payment::Booking());
    EXPECT_EQ(takeBackPayment(rows, 1), Payments{instalment});
}

TEST(Payment, DetachedOneStaysInItsReport)
{
    Payment booked = paid(1, 60);
    booked.cashItem = 5;
    const auto [payments, free] = detachPayment({booked, open(2, 40)}, 1);
    EXPECT_EQ(shown(payments), "2: 100.00 open");
    Payment later = open(3, 50);
    later.due = due.addDays(31);
    EXPECT_EQ(shown(detachPayment({booked, open(2, 40), later}, 1).payments), "2: 100.00 open, 3: 50.00 open");
    EXPECT_EQ(shown(detachPayment({booked, later}, 1).payments), "3: 50.00 open, new: 60.00 open");
    ASSERT_TRUE(free);
    EXPECT_EQ(free->id, 1);
    EXPECT_EQ(free->cashItem, 5);
    EXPECT_EQ(free->paid.amount.pln, 60);
    EXPECT_TRUE(free->toPay.isZero());
}

TEST(Payment, ExchangeDifference)
{
    const Payment invoice{.id = 1, .currency = euro, .toPay = {410, 100}, .rate = {4.1_zl}, .due = due};
    struct Case {
        Currency paid, rate, difference;
    };
    for (const auto &[amount, rate, difference] :
         {Case{100, 4.2_zl, 10}, {100, 4.05_zl, -5}, {30, 4.2_zl, 3}, {130, 4.2_zl, 10}})
        EXPECT_EQ(payInstalment({invoice}, 1, amount, {rate}, today, transfer).payments[0].exchangeDifference,
                  difference);
    const auto advance = payInstalment({invoice}, 1, 130, {4.2_zl}, today, transfer).advance.value();
    EXPECT_EQ(advance.paid.amount, (DualAmount{126, 30}));
    EXPECT_EQ(advance.exchangeDifference, 0);
    EXPECT_EQ(paid(1, 100).exchangeDifference, 0);
}

/// Though positions are rounded one by one, so that the whole isn't what the rate tells.
TEST(Payment, InstalmentsInEuroAreAsBeforeWhenPaymentsAreTakenBack)
{
    std::mt19937 random(7);
    const auto pick = [&](int count) { return int(random() % unsigned(count)); };
    const auto asked = [](const Payments &rows) {
        std::map<QDate, Currency> asked;
        for (const Payment &row : rows)
            asked[row.due] += row.toPay.pln;
        return asked;
    };
    for (int round = 0; round < 300; ++round) {
        const ExchangeRate rate{Currency::fromRaw(41'000 + pick(999))}, paidRate{4.2011_zl};
        const DualAmount whole{rate.toPln(1000) + Currency::fromGrosze(pick(5) - 2), 1000};
        Payments rows{
            {.id = 1, .currency = euro, .toPay = whole, .rate = rate, .due = due, .paid = {.form = transfer}}};
        qint64 id = 1;
        const auto number = [&] {
            for (Payment &row : rows)
                row.id = row.id == 0 ? ++id : row.id;
        };
        for (int part = 1; part < 3; ++part) { // its user divides it
            const Currency amount = Currency::fromGrosze(1 + pick(40'000));
            Payment typed = rows.back();
            typed.toPay = {rate.toPln(amount), amount};
            typed.due = due.addMonths(part);
            typed.typed = Payment::AmountTyped;
            rows = changeInstalment(rows, typed);
            number();
        }
        const auto before = asked(rows);
        for (const qint64 paid : {1, 2, 3}) {
            rows = payInstalment(rows, paid, Currency::fromGrosze(1 + pick(60'000)), pick(2) ? rate : paidRate, today,
                                 cash)
                       .payments;
            number();
        }
        for (auto paid = rows.begin(); (paid = std::ranges::find_if(rows, &Payment::isPaid)) != rows.end(); number())
            rows = pick(2) ? takeBackPayment(rows, paid->id) : detachPayment(rows, paid->id).payments;
        EXPECT_EQ(asked(rows), before) << round;
    }
}

TEST(Payment, NothingIsLostWhenPayingAndTakingBack)
{
    std::mt19937 random(7);
    const ExchangeRate rate{4.1237_zl}, paidRate{4.2011_zl};
    for (int round = 0; round < 500; ++round) {
        const Currency amount = Currency::fromGrosze(10000 + round);
        const DualAmount whole{rate.toPln(amount), amount};
        const auto check = [&](const Payments &rows) {
            ASSERT_EQ(sumToPay(rows, euro), whole);
            const bool isSomeOpen = std::ranges::any_of(rows, &Payment::isOpen); // it has the grosze left over
            for (const Payment &row : rows)
                EXPECT_TRUE(row.isOpen() || !isSomeOpen || row.toPay.pln == rate.toPln(row.toPay.foreign)) << round;
        };
        Payments payments{
            {.id = 1, .currency = euro, .toPay = whole, .rate = rate, .due = due, .paid = {.form = transfer}}};
        for (qint64 id = 1; id < 6; ++id) {
            const ExchangeRate typed = id % 2 ? paidRate : ExchangeRate(); // some get theirs later
            payments =
                payInstalment(payments, id, Currency::fromGrosze(1 + random() % 2500), typed, today, cash).payments;
            check(payments);
            payments.back().id = id + 1;
        }
        while (std::ranges::any_of(payments, &Payment::isPaid)) {
            payments = takeBackPayment(payments, std::ranges::find_if(payments, &Payment::isPaid)->id);
            check(payments);
        }
        EXPECT_EQ(payments.size(), 1u);
    }
}
