/*
 * Checks the share of taxed sales in a year from start to end: summing the register rows, turning
 * the sums into a whole percentage, choosing between that, a stored share and the previous one,
 * and saving the choice. Saving works on a list of VAT periods in order of date, which may have to
 * be split or extended so that the share lands in the right year.
 */
#include "base/errors.h"
#include "entries/taxedshare.h"
#include <gmock/gmock.h>

TEST(TaxedShare, RoundsUpAndCountsTheEndsAsAllOrNothing)
{
    struct Case {
        Currency taxed, exempt, mixedVat;
        int year;
        Currency share;
    };
    // 980000 of 990000 is 98.99%, rounded up to 99; it counts as 100 in 2012 while the mixed VAT
    // is under 50000, and in 2010 even at 50000. At the low end, 1.48% gives 2 but 0.89% gives 0.
    // No sales at all give 0 without a division, and 100 of 90, which a negative exempt sum makes
    // possible, stops at 100.
    for (const auto &[taxed, exempt, mixedVat, year, share] :
         std::initializer_list<Case>{{980000, 10000, 49999.99_zl, 2012, 100},
                                     {980000, 10000, 50000, 2012, 99},
                                     {980000, 10000, 50000, 2011, 99},
                                     {980000, 10000, 50000, 2010, 100},
                                     {870, 130, 0, 2012, 87},
                                     {870.10_zl, 129.90_zl, 0, 2012, 88},
                                     {15, 1000, 0, 2012, 2},
                                     {9, 1000, 0, 2012, 0},
                                     {0, 0, 0, 2012, 0},
                                     {0, 50, 0, 2012, 0},
                                     {100, -10, 50000, 2012, 100}})
        EXPECT_EQ(taxedShare({.taxed = taxed, .exempt = exempt, .mixedVat = mixedVat}, year), share)
            << taxed.toString().toStdString() << " of " << (taxed + exempt).toString().toStdString();
}

TEST(TaxedShare, CountsEachKindOfSale)
{
    using enum EntryKind;
    using enum VatRate;
    struct Case {
        EntryKind entry;
        VatRate rate;
        Currency taxed, exempt;
    };
    // The same rate can count differently by kind: Np is ignored in a plain sale but is taxed in a
    // ServiceExport, and Zw is exempt in a sale but counts nowhere in an EuSupply. R4 and
    // purchases add to neither sum.
    for (const auto &[entry, rate, taxed, exempt] : std::initializer_list<Case>{{Sale, R23, 10, 0},
                                                                                {Sale, Zw, 0, 10},
                                                                                {Sale, Np, 0, 0},
                                                                                {Sale, R4, 0, 0},
                                                                                {InternalInvoice, R8, 10, 0},
                                                                                {EuSupply, R0, 10, 0},
                                                                                {EuSupply, Zw, 0, 0},
                                                                                {GoodsExport, R22, 10, 0},
                                                                                {ServiceExport, Np, 10, 0},
                                                                                {ServiceExport, Zw, 0, 0},
                                                                                {TravellerSale, R0, 10, 0},
                                                                                {Taxi, R4, 0, 0},
                                                                                {Purchase, R23, 0, 0}}) {
        const YearSales sales = sumYearSales(std::array{RegisterRow{.entry = entry, .rate = rate, .net = 10}});
        EXPECT_EQ(sales.taxed, taxed) << int(entry) << " at " << int(rate);
        EXPECT_EQ(sales.exempt, exempt) << int(entry) << " at " << int(rate);
    }
    // The sale of a fixed asset would add 10 to the taxed sales but is left out, and a purchase
    // for purpose Sm adds its VAT, not its net, to the mixed VAT.
    const RegisterRow asset{.entry = Sale, .rate = R23, .net = 10, .fixedAssetSale = true};
    const RegisterRow mixed{.entry = Purchase, .rate = R23, .purpose = Purpose::Sm, .net = 10, .vat = 2.30_zl};
    const YearSales sales = sumYearSales(std::array{asset, mixed});
    EXPECT_EQ(sales.taxed, 0);
    EXPECT_EQ(sales.mixedVat, 2.30_zl);
}

// The arguments are the computed, stored and previous share. A stored share wins, then the
// previous one, then the computed one. The third field carries the computed share when it differs
// from the one chosen.
TEST(TaxedShare, IsChosenAmongComputedStoredAndPrevious)
{
    using enum ShareChoice::Say;
    const std::optional<Currency> none;
    const std::optional<Currency> c90 = 90, c80 = 80, zero = 0;
    EXPECT_EQ(chooseTaxedShare(c90, c90, none), (ShareChoice{90}));
    EXPECT_EQ(chooseTaxedShare(none, c90, c80), (ShareChoice{90}));
    EXPECT_EQ(chooseTaxedShare(c80, c90, none), (ShareChoice{90, AskComputed, 80}));
    EXPECT_EQ(chooseTaxedShare(c80, none, none), (ShareChoice{80}));
    EXPECT_EQ(chooseTaxedShare(c80, none, c80), (ShareChoice{80}));
    EXPECT_EQ(chooseTaxedShare(c80, none, c90), (ShareChoice{90, KeptPrevious, 80}));
    // A computed 0 with nothing else to go by is reported as no share for the year, unlike the
    // computed 80 above, which is taken silently.
    EXPECT_EQ(chooseTaxedShare(zero, none, none), (ShareChoice{0, NoneForYear}));
    EXPECT_EQ(chooseTaxedShare(none, none, c90), (ShareChoice{90, AskSavePrevious}));
}

TEST(TaxedShare, IsSavedInThePeriodOfItsYear)
{
    const auto day = [](int year, int month, int d) { return QDate(year, month, d); };
    // The periods join without a gap, and an empty end date means that the period still runs.
    const VatPeriod early{day(2010, 1, 1), day(2011, 6, 30)};
    const VatPeriod open{day(2011, 7, 1), {}, true, VatDeclaration::Quarterly};

    // Both periods touch 2011; the share goes to the later one, which lasts to the end of the
    // year.
    EXPECT_EQ(withTaxedShare({early, open}, 2011, 90).back().taxedShare, Currency(90));
    EXPECT_EQ(withTaxedShare({early, open}, 2011, 90).front().taxedShare, std::nullopt);

    // No period starts in 2013, so the open one is closed on the last day of 2012 and a copy with
    // the new share follows, keeping its payer status and kind of declaration.
    const auto appended = withTaxedShare({early, open}, 2013, 90);
    ASSERT_EQ(appended.size(), 3u);
    EXPECT_EQ(appended[1].to, day(2012, 12, 31));
    EXPECT_EQ(appended[2], (VatPeriod{day(2013, 1, 1), {}, true, VatDeclaration::Quarterly, 90}));

    VatPeriod exempt = open;
    exempt.vatPayer = false;
    EXPECT_FALSE(withTaxedShare({exempt}, 2013, 90).back().vatPayer) << "a share makes no VAT payer";

    VatPeriod agreed = open; // with the tax office, for the firm's first year
    agreed.from = day(2011, 1, 1);
    agreed.taxedShare = 85;
    // Here the sole period already holds 85. To keep it, an earlier period that pays no VAT is put
    // in front to carry it, and 90 takes its place from 2011 on.
    const auto kept = withTaxedShare({agreed}, 2011, 90);
    ASSERT_EQ(kept.size(), 2u);
    EXPECT_EQ(vatStatusAt(kept, day(2010, 1, 1)).taxedShare, Currency(85));
    EXPECT_EQ(vatStatusAt(kept, day(2011, 1, 1)).taxedShare, Currency(90));
    EXPECT_TRUE(vatStatusAt(kept, day(2011, 7, 1)).vatPayer && !kept.front().vatPayer);
    EXPECT_FALSE(owesVatDeclaration(kept, {2010, 11})) << "before the firm began";
    EXPECT_EQ(withTaxedShare({agreed}, 2011, 90, false).size(), 1u) << "its earlier years are no gap";
    // Saving the share that is already there adds no period.
    EXPECT_EQ(withTaxedShare({agreed}, 2011, 85).size(), 1u);
    agreed.from = day(2011, 7, 15);
    const auto within = withTaxedShare({agreed}, 2011, 90);
    // periodOfShareFor gives the period whose share applies to a year, so what is saved for 2011
    // shows up under 2012, while 2011 itself keeps the agreed 85.
    EXPECT_EQ(periodOfShareFor(within, 2011).taxedShare, Currency(85));
    EXPECT_EQ(periodOfShareFor(within, 2012).taxedShare, Currency(90));
    // The firm starts on 15 July, so the change from 5 to 6 fits months counted from 0, with 6 as
    // July.
    EXPECT_FALSE(owesVatDeclaration(within, {2011, 5}));
    EXPECT_TRUE(owesVatDeclaration(within, {2011, 6}));

    // The year 2011 is divided between a period without VAT and one with it; saving 12 must not
    // overwrite the 20 held by the first.
    const VatPeriod untaxed{day(2000, 1, 1), day(2011, 2, 28), false, VatDeclaration::Monthly, 20},
        taxed{day(2011, 3, 1), {}};
    const auto saved = withTaxedShare({untaxed, taxed}, 2011, 12);
    EXPECT_EQ(periodOfShareFor(saved, 2011).taxedShare, Currency(20))
        << "agreed for the year in which it began to pay VAT";
    EXPECT_EQ(periodOfShareFor(saved, 2012).taxedShare, Currency(12));

    // 2009 ends before the first period starts, and in the next case the last period closes in
    // June 2011, before the end of the year; with no period to hold the share, both throw.
    EXPECT_THROW(withTaxedShare({open}, 2009, 90), Error);
    EXPECT_THROW(withTaxedShare({early}, 2011, 90), Error);
}
