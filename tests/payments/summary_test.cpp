#include "payments/summary.h"

#include "support/payinstalment.h"
#include <gtest/gtest.h>

static constexpr int zloty = 1, euro = 2;
static const QDate issued(2013, 3, 1), due(2013, 3, 15);
static const std::vector<InterestRate> rates{{QDate(2005, 1, 1), {}, 13}};
using enum PaymentSummary::CashMark;

static Payment instalment(Currency amount, int side = 0)
{
    return {.side = side, .currency = zloty, .toPay = {amount, amount}, .rate = {1}, .due = due};
}

static Payment paid(Payment payment, QDate date, qint64 cashItem = 0, ExchangeRate rate = {1})
{
    payment.cashItem = cashItem;
    return payInstalment({payment}, payment.id, payment.toPay.foreign, rate, date, 1).payments[0];
}

static PaymentSummary summary(Currency amount, const Payments &payments)
{
    return summarizePayments({{amount, amount}, issued}, payments, {rates});
}

TEST(PaymentSummary, TellsWhatIsDueAndHowLate)
{
    EXPECT_EQ(summary(1000, {instalment(1000)}), (PaymentSummary{.doZaplaty = {1000, 1000}, .terminowy = true}));
    EXPECT_EQ(summary(1000, {paid(instalment(1000), issued)}), PaymentSummary());
    const auto late = summary(1000, {paid(instalment(600), due.addDays(3)), paid(instalment(400), due.addDays(10))});
    EXPECT_EQ(late.doZaplaty, DualAmount());
    EXPECT_EQ(late.dniZwloki, 10);
    EXPECT_EQ(late.odsetki, 0.64_zl + 1.42_zl);
    EXPECT_EQ(summary(-123, {instalment(123, 1)}).doZaplaty.pln, -123);
    EXPECT_EQ(summary(-123, {paid(instalment(123, 1), issued)}).doZaplaty.pln, 0);
}

TEST(PaymentSummary, MarksWhatWentThroughCashAndBank)
{
    const Payment big = instalment(600), small = instalment(400);
    EXPECT_EQ(summary(1000, {paid(big, issued, 5), paid(small, issued, 6)}).kasaBank, Fully);
    EXPECT_EQ(summary(1000, {paid(big, issued, 5), paid(small, issued)}).kasaBank, Partly);
    EXPECT_EQ(summary(1000, {paid(big, issued), small}).kasaBank, None);
    Payment setOff = paid(small, issued);
    setOff.compensation = 7;
    EXPECT_EQ(summary(1000, {paid(big, issued, 5), setOff}).kasaBank, Fully);
    EXPECT_EQ(summary(1000, {big, setOff}).kasaBank, Partly);
}

TEST(PaymentSummary, ForeignDocuments)
{
    const Payment inEuro{.currency = euro, .toPay = {410, 100}, .rate = {4.1_zl}, .due = due};
    const auto settled = summarizePayments({{410, 100}, issued}, {paid(inEuro, issued, 5, {4.2_zl})}, {rates});
    EXPECT_EQ(settled, (PaymentSummary{.roznicaKurs = 10, .kasaBank = Fully}));

    // Net in euro, VAT in zł
    const PaidDocument document{{504.30_zl, 123}, issued, zloty};
    const Payment vat = instalment(94.30_zl);
    const auto open = summarizePayments(document, {inEuro, vat}, {rates});
    EXPECT_EQ(open.doZaplaty, (DualAmount{504.30_zl, 100}));
    const auto half = summarizePayments(document, {paid(inEuro, issued, 5, {4.2_zl}), vat}, {rates});
    EXPECT_EQ(half.doZaplaty, (DualAmount{94.30_zl, 0}));
    EXPECT_EQ(half.kasaBank, Partly);
    const auto all = summarizePayments(document, {paid(inEuro, issued, 5, {4.2_zl}), paid(vat, issued, 6)}, {rates});
    EXPECT_EQ(all.doZaplaty, DualAmount());
    EXPECT_EQ(all.kasaBank, Fully);
}

TEST(PaymentSummary, OverdueAndPaidLate)
{
    EXPECT_TRUE(HasOverdueUnpaid({instalment(1)}, due.addDays(1)));
    EXPECT_FALSE(HasOverdueUnpaid({instalment(1)}, due));
    EXPECT_FALSE(HasOverdueUnpaid({instalment(1, 1), paid(instalment(1), due)}, due.addDays(1)));
    EXPECT_TRUE(HasPaidLate({paid(instalment(1), due.addDays(1))}));
    EXPECT_FALSE(HasPaidLate({paid(instalment(1), due), instalment(1)}));
}
