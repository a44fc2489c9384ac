#include "base/errors.h"
#include "cash/settlement.h"
#include <gtest/gtest.h>

static constexpr CashCurrency zloty{1}, euro{2}, forint{3, 100};
static const CashItem inZloty{1, zloty, zloty, 1};
static const CashItem euroFromZloty{4.1_zl, zloty, euro, 1};
static const CashItem forintFromZloty{1.4_zl, zloty, forint, 1};
static const CashItem euroReport{4.1_zl, euro, euro, 1};
static const CashItem zlotyFromForint{1.4_zl, forint, zloty, 1};

TEST(CashAmounts, FollowWhatWasTyped)
{
    using enum CashTyped;
    struct Case {
        const CashItem &item;
        CashTyped which;
        Currency typed;
        CashAmounts amounts;
    };
    for (const auto &[item, which, typed, amounts] :
         std::initializer_list<Case>{{inZloty, Zloty, 100.005_zl, {{100.01_zl, 100.01_zl}, 0}},
                                     {euroFromZloty, Zloty, 410, {{410, 100}, 0}},
                                     {euroFromZloty, Foreign, 100, {{410, 100}, 0}},
                                     {forintFromZloty, Foreign, 10000, {{140, 10000}, 0}},
                                     {forintFromZloty, Zloty, 140, {{140, 10000}, 0}},
                                     {euroReport, Foreign, 100, {{410, 100}, 0}},
                                     {zlotyFromForint, Zloty, 140, {{140, 140}, 10000}},
                                     {zlotyFromForint, InReport, 10000, {{140, 140}, 10000}}})
        EXPECT_EQ(changeCashAmount({}, which, typed, item), amounts) << typed.toString().toStdString();
    const CashItem withoutRate{0, zloty, euro, 1};
    EXPECT_EQ(changeCashAmount({{410, 100}, 0}, Zloty, 420, withoutRate), (CashAmounts{{420, 100}, 0}));
}

TEST(CashAmounts, FollowTheRateInTheUnitOfTheirCurrency)
{
    EXPECT_EQ(changeCashRate({{140, 10000}, 0}, {1.5_zl, zloty, forint, 1}), (CashAmounts{{150, 10000}, 0}));
    EXPECT_EQ(changeCashRate({{150, 150}, 0}, {1.5_zl, forint, zloty, 1}), (CashAmounts{{150, 150}, 10000}));
}

/// The rate at which the bank changed the money has more than four places.
TEST(PaidWithZloty, PaysAllWhereTheRateTellsNoDifference)
{
    struct Case {
        const CashItem &item;
        Currency asked, pln;
        DualAmount paid;
    };
    for (const auto &[item, asked, pln, paid] :
         std::initializer_list<Case>{{inZloty, 100000, 99995, {99995, 99995}},
                                     {inZloty, 100, 130, {100, 100}},
                                     {euroFromZloty, 1000, 4099.95_zl, {4099.95_zl, 1000}},
                                     {euroFromZloty, 1000, 4100.08_zl, {4100.08_zl, 1000}},
                                     {euroFromZloty, 1000, 4000, {4000, 975.61_zl}},
                                     {euroFromZloty, 1000, 5000, {4100, 1000}},
                                     {forintFromZloty, 10000, 140, {140, 10000}}})
        EXPECT_EQ(paidWithZloty(asked, pln, item), paid) << pln.toString().toStdString();
}

TEST(PaymentRowRate, IsNeededOnlyWithCurrencies)
{
    EXPECT_EQ(PaymentRowRate(0, false), 1);
    EXPECT_EQ(PaymentRowRate(4.1_zl, true), 4.1_zl);
    EXPECT_THROW(PaymentRowRate(0, true), Error);
}

TEST(CashSettlement, AsksAboutAnotherAmount)
{
    EXPECT_EQ(settlementQuestion(100, 100, "", inZloty), "");
    EXPECT_EQ(settlementQuestion(60, 100, "", inZloty),
              "Wpisana kwota (60,00) jest mniejsza niż określona w powiązanej płatności (100,00). Kontynuować?");
    EXPECT_EQ(settlementQuestion(130, 100, "EUR", euroReport),
              "Wpisana kwota (130,00 EUR) jest większa niż określona w powiązanej płatności (100,00 EUR).\rNadpłata "
              "(30,00 EUR) "
              "będzie potraktowana jako zaliczka na poczet przyszłych płatności.\rKontynuować?");
    EXPECT_THROW(settlementQuestion(130, 100, "PLN", zlotyFromForint), Error);
}

TEST(CashTurnover, SumsEachSideInBothCurrencies)
{
    const std::array rows{CashRow{0, {{140, 140}, 10000}}, CashRow{1, {{14, 14}, 1000}},
                          CashRow{0, {{1.40_zl, 1.40_zl}, 100}}};
    EXPECT_EQ(itemTurnover(rows, zlotyFromForint), (CashTurnover{{141.40_zl, 10100}, {14, 1000}}));
    EXPECT_EQ(itemTurnover(rows, inZloty), (CashTurnover{{141.40_zl, 141.40_zl}, {14, 14}}));
}
