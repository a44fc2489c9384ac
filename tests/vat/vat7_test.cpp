/*
 * Checks how register rows become the figures of a VAT declaration, in two steps: gatherVat7 adds
 * each row to the figures of its kind, and settleVat7 rounds them, totals them and works out what
 * is due, refunded or carried over. Most tests feed settleVat7 with figures written by hand, so
 * they do not depend on the gathering. The taxi declaration takes the same two steps through
 * gatherVat12 and settleVat12. Periods are written as a year and a month counted from 0.
 */
#include "base/errors.h"
#include "vat/vat7.h"
#include <gmock/gmock.h>

using F = Vat7Figures;
using enum EntryKind;
using enum VatRate;

// The VAT follows from the net and the rate, so a case needs to state the net alone: 100 at R5
// carries 5.00.
static RegisterRow sale(EntryKind entry, VatRate rate, Currency net)
{
    return {.entry = entry, .rate = rate, .net = net, .vat = net.share(percentOf(rate), 100, 2)};
}

// Unlike in sale(), the VAT is passed in and not derived, while the rate is R23 throughout.
static RegisterRow purchase(EntryKind entry, Currency net, Currency vat, Purpose purpose = Purpose::So,
                            VatGroup::Kind kind = VatGroup::Kind::Purchase)
{
    return {.entry = entry, .kind = kind, .rate = R23, .purpose = purpose, .net = net, .vat = vat};
}

/// "S_22=100.00 Vs_22=23.00": what is not 0
static std::string filled(F figures)
{
    QStringList texts;
    // The amounts are pointers into the local copy of the figures, so they are used up before it
    // goes away.
    for (const auto &[name, amount, keepsZero] : columnsOf(figures))
        if (!amount->isZero())
            texts << name + '=' + amount->toString();
    return texts.join(' ').toStdString();
}

TEST(Vat7, MonthOfAFirm)
{
    const std::array rows{sale(Sale, R23, 1000.40_zl), purchase(Purchase, 500.50_zl, 115.12_zl)};
    // May 2013: the sale is rounded to 1000 and 230, the purchase to 501 and 115, which leaves 230
    // - 115 = 115 to pay. Zo_pz and Vzo_pz keep their grosze; only the totals Z_pz and Vz_pz are
    // whole.
    const F may = settleVat7(gatherVat7(rows), {2013, 4});
    EXPECT_EQ(filled(may),
              "S_22=1000.00 Vs_22=230.00 Vs_razem=230.00 Zo_pz=500.50 Vzo_pz=115.12 Z_pz=501.00 Vz_pz=115.00 "
              "Vz_razem=115.00 V_do_zaplaty=115.00");
}

TEST(Vat7, RoundsByTheRulesOfItsYear)
{
    // In 2005 the grosze are dropped, even .90; from 2006 halves go up, so 1000.50 gives 1001. In
    // 2009 the sales are still rounded, but the purchase VAT keeps its 115.90.
    for (const auto &[year, sales, purchaseVat] :
         {std::tuple{2005, 1000, 115_zl}, {2006, 1001, 116_zl}, {2008, 1001, 116_zl}, {2009, 1001, 115.90_zl}}) {
        const F f = settleVat7({.S_22 = 1000.50_zl, .Vzo_pz = 115.90_zl}, {year, 4});
        EXPECT_EQ(f.S_22, sales) << year;
        EXPECT_EQ(f.Vzo_pz, purchaseVat) << year;
    }
}

TEST(Vat7, EveryKindOfEntryHasItsPlace)
{
    // The row is taken by value, so the flag is set on a copy that belongs to one case.
    const auto with = [](RegisterRow row, bool RegisterRow::*flag) {
        row.*flag = true;
        return row;
    };
    struct Case {
        RegisterRow row;
        const char *figures;
    };
    // Each row is gathered alone, and an empty string means that it adds to no figure, such as a
    // sale at a rate its kind does not accept. A purchase on which the buyer owes the VAT can
    // count twice: EuAcquisition with purpose So puts 23 into Vs_wnt as due and 23 into Vzo_pz as
    // deductible, while ServiceImport with Bo fills the due side only.
    for (const auto &[row, figures] : std::initializer_list<Case>{
             {sale(Sale, Np, 100), ""},
             {with(sale(Sale, Np, 100), &RegisterRow::buyerIsTaxpayer), "S_nab=100.00"},
             {sale(Sale, Zw, 100), "S_zw=100.00"},
             {sale(InternalInvoice, R5, 100), "S_3=100.00 Vs_3=5.00"},
             {sale(Sale, R8, 100), "S_7=100.00 Vs_7=8.00"},
             {sale(Sale, R6, 100), ""},
             {sale(EuSupply, R0, 100), "S_wdt=100.00"},
             {sale(EuSupply, R23, 100), ""},
             {sale(GoodsExport, R0, 100), "S_eksp=100.00"},
             {sale(GoodsExport, R23, 100), "S_22=100.00 Vs_22=23.00"},
             {sale(ServiceExport, Np, 100), "S_eksp_usl=100.00"},
             {with(sale(ServiceExport, Np, 100), &RegisterRow::euService), "S_eksp_usl=100.00 S_WewExpUsl=100.00"},
             {sale(ServiceExport, R5, 100), ""},
             {sale(TravellerSale, R0, 100), "S_0=100.00 S_0p=100.00"},
             {sale(Taxi, R4, 100), ""},
             {purchase(EuAcquisition, 100, 23), "S_wnt=100.00 Vs_wnt=23.00 Zo_pz=100.00 Vzo_pz=23.00"},
             {with(purchase(ServiceImport, 100, 23, Purpose::Bo), &RegisterRow::service28b),
              "S_imp=100.00 Vs_imp=23.00 S_ImpUsl28b=100.00 Vs_ImpUsl28b=23.00"},
             {purchase(BuyerIsTaxpayer, 100, 23, Purpose::Sm), "S_nab=100.00 Vs_nab=23.00 Zm_pz=100.00 Vzm_pz=23.00"},
             {purchase(GoodsImport, 100, 23), "Zo_pz=100.00 Vzo_pz=23.00"},
             {with(purchase(GoodsImport, 100, 23, Purpose::Bo), &RegisterRow::goodsImport),
              "S_ImpTow=100.00 Vs_ImpTow=23.00"},
             {purchase(Purchase, 100, 23, Purpose::So, VatGroup::Kind::FixedAssets), "Zo_st=100.00 Vzo_st=23.00"},
             {purchase(Purchase, 100, 23, Purpose::Sm, VatGroup::Kind::FixedAssets), "Zm_st=100.00 Vzm_st=23.00"},
             {purchase(Purchase, 100, 23, Purpose::Bl), ""}})
        EXPECT_EQ(filled(gatherVat7(std::array{row})), figures) << int(row.entry) << " at " << int(row.rate);

    // 10 is the code of R23, and adding 128 to it must not change the rate.
    EXPECT_EQ(vatRateOf(128 + 10), R23) << "a mark of older books";

    RegisterRow car = purchase(Purchase, 100, 23, Purpose::Bl);
    // Purpose Bl alone adds nothing, as the last case above shows; carPurpose brings the net back
    // under Zm_pz, but not the 23 of VAT.
    car.carPurpose = Purpose::Sm;
    EXPECT_EQ(filled(gatherVat7(std::array{car})), "Zm_pz=100.00") << "its net only";
}

TEST(Vat7, ShareOfTaxedSalesLimitsMixedPurchases)
{
    // 87 % of the 1000 of mixed VAT is 870, and with no other purchases that is the whole
    // deduction.
    const F f = settleVat7({.Zm_pz = 5000, .Vzm_pz = 1000, .Udzial_so = 87}, {2013, 0});
    EXPECT_EQ(f.Vzmo_pz, 870);
    EXPECT_EQ(f.Vz_pz, 870);
}

TEST(Vat7, ImportersDeclareTheirVatSinceDecember2008)
{
    const F gathered{.S_ImpTow = 100, .Vs_ImpTow = 22};
    // Month 10 is November, when the 22 gathered for the import still stays out of the output VAT.
    EXPECT_EQ(settleVat7(gathered, {2008, 10}).Vs_razem, 0);
    EXPECT_EQ(settleVat7(gathered, {2008, 11}).Vs_razem, 22);
    EXPECT_EQ(settleVat7(gathered, {2008, 11, VatDeclaration::Quarterly}).Vs_razem, 22);
}

TEST(Vat7, WhatIsCarriedIsTakenOverByTheNextPeriod)
{
    Currency carried;
    Currency owed; // by the office, if every period were settled alone
    // The periods run in a chain: 530 - 230 carries 300, the next 100 of output leaves 200, then
    // 200 + 800 - 250 refunded makes 750. The last one ends at 750 + 40 - 900 = -110, so nothing
    // is carried.
    for (const auto &[output, input, refund] : {std::tuple{230, 530, 0}, {100, 0, 0}, {0, 800, 250}, {900, 40, 0}}) {
        const F f = settleVat7({.Vs_22 = output, .Vzo_pz = input, .V_do_zwrotu = refund}, {2013, 0}, carried);
        EXPECT_EQ(f.Vz_poprz, carried);
        EXPECT_TRUE(f.V_do_zaplaty.isZero() || f.V_nadwyzka.isZero());
        owed += input - output - refund;
        carried = f.V_do_przen;
        EXPECT_EQ(carried, std::max(owed, Currency())) << output;
        // A negative balance is tax to pay in that period and must not burden the next one, so the
        // count restarts from what was carried.
        owed = carried;
    }
}

TEST(Vat7, CashRegistersAreRefundedUnlessTaxIsDue)
{
    // With an input of 99 there is 1 to pay and the 70 adds no surplus; at 100 nothing is due and
    // it counts in full, and at 101 it joins the surplus of 1.
    for (const auto &[input, surplus] : {std::pair{99, 0}, {100, 70}, {101, 71}})
        EXPECT_EQ(settleVat7({.Vs_22 = 100, .Vzo_pz = input, .V_kf_do_zwrotu = 70}, {2013, 0}).V_nadwyzka, surplus);
}

TEST(Vat7, AdvancesOfTheQuarter)
{
    F f{.Vs_22 = 1000, .V7d_zaliczka_1m = 300, .V7d_zaliczka_2m = 300, .V7d_nadplata_poprzednia = 50};
    const DeclarationPeriod quarter{2013, 5, VatDeclaration::WithAdvances};
    // 1000 less the advances of 300 and 300 and the earlier overpayment of 50 leaves 350. With 500
    // of output the same 650 exceeds the tax by 150.
    EXPECT_EQ(settleVat7(f, quarter).V7d_do_zaplaty, 350);
    EXPECT_EQ(settleVat7(f, quarter).V7d_nadplata, 0);
    f.Vs_22 = 500;
    const F paidTooMuch = settleVat7(f, quarter);
    EXPECT_EQ(paidTooMuch.V7d_do_zaplaty, 0);
    EXPECT_EQ(paidTooMuch.V7d_nadplata, 150);
    // The figures passed in already hold an overpayment of 150, so settling must clear it and not
    // merely leave it uncomputed.
    EXPECT_EQ(settleVat7(paidTooMuch, {2013, 5, VatDeclaration::Quarterly}).V7d_nadplata, 0) << "no VAT-7D any more";
}

TEST(Vat12, IsForTaxis)
{
    // Only the first row counts: the others are a taxi at another rate and R4 on an ordinary sale.
    const std::array rows{sale(Taxi, R4, 1234.56_zl), sale(Taxi, R23, 100), sale(Sale, R4, 100)};
    auto f = gatherVat12(rows);
    // The rows do not supply this amount, so it is set between gathering and settling.
    f.V_kf_do_odlicz = 20;
    // 1234.56 becomes 1235 and its VAT of 4 % becomes 49, of which 20 is deducted and 29 remains.
    EXPECT_EQ(settleVat12(f, 2012), (Vat12Figures{1235, 49, 49, 20, 29}));
    f.V_kf_do_odlicz = 60;
    // In 2005 the net is cut to 1234. The 60 exceeds the tax of 49, so the amount due stops at 0
    // while the 60 is kept as entered.
    EXPECT_EQ(settleVat12(f, 2005), (Vat12Figures{1234, 49, 49, 60, 0}));
}
