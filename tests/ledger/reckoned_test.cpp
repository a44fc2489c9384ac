// Positions that a dialog reckons: those of cars, and of takings without invoices.

#include "entries/cars.h"
#include "entries/takings.h"
#include "support/booksfixture.h"

using enum EntryKind;

TEST(CarPositions, DeductWhatTheDayAllows)
{
    struct Case {
        QDate issued;
        CarDocument car; ///< without what is deducted
        Currency deducted;
        std::vector<std::pair<Currency, Currency>> netAndVat;
        Purpose rest;
    };
    using VatRate::R22, VatRate::R23;
    const CarDocument costs{.rate = R23, .net = 10000, .vat = 2300};
    CarDocument abroad = costs;
    abroad.kind = ServiceImport;
    // Half of 2300 is 1150 from April 2014, and 60 percent is 1380 the day before. In 2010 the
    // deduction stops at 6000, though 60 percent of 11000 would be 6600. The net amount is divided
    // in the same proportion as the VAT: 50000 * 6000 / 11000 = 27272.73.
    for (const auto &[issued, car, deducted, netAndVat, rest] :
         std::initializer_list<Case>{{QDate(2014, 4, 1), costs, 1150, {{5000, 1150}, {5000, 1150}}, Purpose::Bl},
                                     {QDate(2014, 3, 31), costs, 1380, {{6000, 1380}, {4000, 920}}, Purpose::Bl},
                                     {QDate(2010, 12, 31),
                                      {.rate = R22, .net = 50000, .vat = 11000},
                                      6000,
                                      {{27272.73_zl, 6000}, {22727.27_zl, 5000}},
                                      Purpose::Bl},
                                     {QDate(2014, 4, 1), abroad, 1150, {{5000, 1150}, {5000, 1150}}, Purpose::Bo}}) {
        SCOPED_TRACE(issued.toString(Qt::ISODate).toStdString());
        CarDocument document = car;
        // The deduction depends on the day of the invoice and must be filled in before the
        // positions are reckoned from it.
        document.deducted = carDeduction(issued).of(car.vat);
        EXPECT_EQ(document.deducted, deducted);
        const auto positions = carPositions(document);
        ASSERT_EQ(positions.size(), 2U);
        for (std::size_t i = 0; i < 2; ++i)
            EXPECT_EQ(std::pair(positions[i].net, positions[i].vat), netAndVat[i]);
        EXPECT_EQ(positions[0].purpose, Purpose::So);
        EXPECT_EQ(positions[1].purpose, rest);
    }
    EXPECT_EQ(carPositions({.net = 100, .vat = 23, .deducted = 23}).size(), 1U) << "nothing is left";
}

TEST(Takings, AreDividedToTheGrosz)
{
    // The last rate with goods takes the grosz that is left, so the shares add up to the whole.
    EXPECT_EQ(splitTakings(100, {1, 0, 1, 0, 1}), (ByRate{33.33_zl, 0, 33.33_zl, 0, 33.34_zl}));
    EXPECT_EQ(splitTakings(100, {0, 0, 0, 3, 1}), (ByRate{0, 0, 0, 75, 25}));
    // The first share is cut from 66.666 to 66.66, and the second makes up for it with 16.67.
    // Cutting each share on its own would leave 16.68 for the last.
    EXPECT_EQ(splitTakings(100, {0, 0, 4, 1, 1}), (ByRate{0, 0, 66.66_zl, 16.67_zl, 16.67_zl}));
    EXPECT_EQ(splitTakings(0.01_zl, {1, 1, 1, 0, 0}), (ByRate{0, 0, 0.01_zl, 0, 0})) << "not to a rate without goods";
    // Negative takings are cut towards zero, so they mirror the positive ones.
    EXPECT_EQ(splitTakings(-100, {0, 0, 1, 1, 1}), (ByRate{0, 0, -33.33_zl, -33.33_zl, -33.34_zl}));
    EXPECT_EQ(splitTakings(100, {}), ByRate());
}

namespace {

struct ReckonedPositions : BooksTest { };

} // namespace

TEST_F(ReckonedPositions, OfABoughtCarHoldAllThatWasPaid)
{
    begin(Purchase, QDate(2014, 5, 5));
    CarDocument car{.purchase = true, .net = 10000, .vat = 2300, .deducted = 1150};
    ledger.positions.addCar(car, 0, 0);
    entries.post();
    // The third position is the 1150 of VAT that can't be deducted, entered as net without VAT.
    // The amount owed stays at 10000 + 2300, so that VAT isn't counted a second time.
    EXPECT_EQ(stored(R"(SELECT "Kolumna","Vat%","Netto","Vat","Cel" FROM firm."KSIEGPOZ" ORDER BY "@I")"),
              "18 10 5000 1150 1\n18 10 5000 1150 4\n18 0 1150 - 0");
    EXPECT_EQ(stored(R"(SELECT "Rozchod","Do zaplaty" FROM firm."KSIEGA")"), "- -12300");

    begin(Purchase, QDate(2014, 5, 6));
    // A cost instead of a purchase: now 10000 and the 1150 that can't be deducted count as
    // expense, 11150 together. The debt is the same.
    car.purchase = false;
    ledger.positions.addCar(car, 0, 0);
    entries.post();
    EXPECT_EQ(stored(R"(SELECT "Rozchod","Do zaplaty" FROM firm."KSIEGA" WHERE "Nr dowodu"='FV 2')"), "11150 -12300");
}

/// A car from another country of the EU: its seller gets no VAT, whatever of it the buyer may deduct.
TEST_F(ReckonedPositions, TheSellerGetsNoVatThatTheBuyerSettles)
{
    user.answer(Answer::No); // no internal invoice
    begin(EuAcquisition, QDate(2014, 5, 5));
    ledger.positions.addCar({.kind = EuAcquisition, .net = 10000, .vat = 2300, .deducted = 1150}, 0, 0);
    entries.post();
    // The VAT that can't be deducted still raises the expense to 11150, but the seller is owed the
    // net 10000 only.
    EXPECT_EQ(stored(R"(SELECT "Rozchod","Do zaplaty" FROM firm."KSIEGA")"), "11150 -10000");
}

TEST_F(ReckonedPositions, TakingsFollowTheGoodsThatWereBought)
{
    // Enters a purchase of one position, whose column decides whether it counts as goods.
    const auto buy = [this](int column, VatRate rate, Currency net) {
        begin(Purchase, QDate(2014, 3, 5));
        positions.append();
        positions["Kolumna"] = column;
        positions["Vat%"] = int(rate);
        positions["Netto"] = net;
        positions.post();
        entries.post();
    };
    buy(9, VatRate::R23, 100);
    buy(9, VatRate::R8, 200);
    buy(13, VatRate::R23, 1000); // no goods
    // Goods count with their VAT: 200 at 8 percent make 216 and 100 at 23 percent make 123. The
    // 1000 in column 13 are left out.
    EXPECT_EQ(goodsBought(QDate(2014, 3, 1), QDate(2014, 3, 31), 0), (ByRate{0, 0, 0, 216, 123}));
    EXPECT_EQ(goodsBought(QDate(2014, 4, 1), QDate(2014, 4, 30), 0), ByRate());
}
