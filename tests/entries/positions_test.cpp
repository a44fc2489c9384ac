/*
 * Checks how the net, VAT and gross of a position follow each other when one of them is typed, and
 * how they react to a new VAT rate or exchange rate. A position remembers more than its amounts:
 * what was typed first decides what is computed later, so most tests pass one position through a
 * chain of changes and the order of the calls matters. Changes return a new position and leave the
 * old one as it was. The last tests cover VAT that is not deducted, the proposed VAT rate and the
 * advertising limit.
 */
#include "base/formats.h"
#include "entries/positions.h"
#include <gmock/gmock.h>

using enum Typed;

static constexpr ExchangeRate pln{1};

static std::ostream &operator<<(std::ostream &out, const PositionAmounts &a)
{
    return out << a.net.toString().toStdString() << " + " << a.vat.toString().toStdString() << " = "
               << a.gross.toString().toStdString();
}

static PositionAmounts amountsOf(const Position &p)
{
    return {p.net, p.vat, p.gross};
}

TEST(CompleteAmounts, KeepsTheThreeInStep)
{
    struct Case {
        Typed which;
        Currency typed;
        VatRate rate;
        PositionAmounts amounts;
    };
    // The typed amount is rounded to grosze first and the rest is derived from it: net 10.005
    // becomes 10.01, 8% of that is 0.80, and the gross is their sum, 10.81. Negative amounts
    // mirror the positive ones.
    for (const auto &[which, typed, rate, amounts] : std::initializer_list<Case>{
             {Gross, 100, VatRate::R23, {81.30_zl, 18.70_zl, 100}},
             {Net, 81.30_zl, VatRate::R23, {81.30_zl, 18.70_zl, 100}},
             {Gross, -100, VatRate::R23, {-81.30_zl, -18.70_zl, -100}},
             {Gross, 1.15_zl, VatRate::R23, {0.93_zl, 0.22_zl, 1.15_zl}}, // 0.93496: rounded once
             {Gross, 0.13_zl, VatRate::R4, {0.12_zl, 0.01_zl, 0.13_zl}}, // 0.125 and 0.005: only one may go up
             {Net, 10.005_zl, VatRate::R8, {10.01_zl, 0.80_zl, 10.81_zl}},
             {Net, 50, VatRate::Zw, {50, 0, 50}}})
        EXPECT_EQ(completeAmounts(which, typed, rate), amounts) << typed.toString().toStdString();
}

TEST(CompleteAmounts, NetAndVatAlwaysMakeGross)
{
    // Takes every index of vatRateTexts as a VatRate, so the enumeration and the texts must keep
    // the same order.
    for (int code = 0; code < int(vatRateTexts.size()); ++code) {
        for (int grosze = -300; grosze < 3000; ++grosze) {
            // Odd amounts are typed as gross and even ones as net; a negative odd number leaves
            // -1, which still counts as true.
            const auto a = completeAmounts(grosze % 2 ? Gross : Net, Currency::fromGrosze(grosze), VatRate(code));
            ASSERT_EQ(a.net + a.vat, a.gross) << a << " at " << vatRateTexts[std::size_t(code)];
        }
    }
}

// With net typed first, the gross follows the VAT; with gross typed first, the net does. An amount
// that breaks the sum is accepted and answered with a warning.
TEST(Position, TheFirstAmountDecidesTheDirection)
{
    Position p{.column = 13, .rate = VatRate::R23, .purpose = Purpose::So};
    p = changeAmount(p, Net, 100, pln);
    EXPECT_EQ(amountsOf(p), (PositionAmounts{100, 23, 123}));
    p = changeRate(p, VatRate::R8, pln);
    EXPECT_EQ(amountsOf(p), (PositionAmounts{100, 8, 108}));
    p = changeAmount(p, Vat, 8.50_zl, pln);
    EXPECT_EQ(amountsOf(p), (PositionAmounts{100, 8.50_zl, 108.50_zl})) << "a typed VAT stays";
    EXPECT_EQ(amountWarning(p, Vat),
              "Wprowadzona kwota VAT (8,50) różni się od kwoty vat wyliczonej na podstawie "
              "kwoty netto i stawki vat (8,00).");
    // A typed gross does not push back on the net: 100 and 8.50 stay, though they make 108.50 and
    // not 120.
    p = changeAmount(p, Gross, 120, pln);
    EXPECT_EQ(amountsOf(p), (PositionAmounts{100, 8.50_zl, 120}));
    EXPECT_EQ(amountWarning(p, Gross),
              "Wprowadzona kwota BRUTTO (120,00) różni się od sumy kwot NETTO i VAT (108,50).");
    // Typing the net anew recomputes VAT and gross from the rate, dropping the typed 8.50 and 120,
    // so nothing is left to warn about.
    EXPECT_EQ(amountWarning(changeAmount(p, Net, 50, pln), Net), "");
    EXPECT_EQ(amountsOf(changeAmount(p, Net, 10.005_zl, pln)), (PositionAmounts{10.01_zl, 0.80_zl, 10.81_zl}));

    // From the gross, a typed VAT of 20 leaves a net of 123 - 20 = 103. A net typed after that
    // changes neither of the others, and the warning compares it with 103.
    Position fromGross{.column = 7, .rate = VatRate::R23};
    fromGross = changeAmount(fromGross, Gross, 123, pln);
    fromGross = changeAmount(fromGross, Vat, 20, pln);
    EXPECT_EQ(amountsOf(fromGross), (PositionAmounts{103, 20, 123}));
    fromGross = changeAmount(fromGross, Net, 90, pln);
    EXPECT_EQ(amountsOf(fromGross), (PositionAmounts{90, 20, 123}));
    EXPECT_EQ(amountWarning(fromGross, Net),
              "Wprowadzona kwota NETTO (90,00) różni się od różnicy kwot BRUTTO i VAT (103,00).");

    // VAT typed first gives the net through the rate: 69 / 0.23 = 300. A gross typed next keeps
    // the VAT and moves the net, 369.02 - 69 = 300.02.
    const Position fromVat = changeAmount({.rate = VatRate::R23}, Vat, 69, pln);
    EXPECT_EQ(amountsOf(fromVat), (PositionAmounts{300, 69, 369}));
    EXPECT_EQ(amountsOf(changeAmount(fromVat, Gross, 369.02_zl, pln)), (PositionAmounts{300.02_zl, 69, 369.02_zl}));
}

/// A correction, or a customs document, has nothing else.
TEST(Position, MayBeVatAlone)
{
    using Amounts = std::vector<std::pair<Typed, Currency>>;
    // Whatever the order, the second amount must replace what was computed from the first: VAT 15
    // at 23% first suggests a net of 65.22, and the gross of 15 then brings it to 0.
    for (const Amounts &typed : {Amounts{{Vat, 15}, {Gross, 15}},
                                 {{Net, 0}, {Vat, 15}},
                                 {{Vat, 15}, {Net, 0}},
                                 {{Gross, 15}, {Vat, 15}}}) {
        Position p{.rate = VatRate::R23};
        for (const auto &[which, amount] : typed)
            p = changeAmount(p, which, amount, pln);
        EXPECT_EQ(amountsOf(p), (PositionAmounts{0, 15, 15}));
    }
    // A net of 0 alone does not fix the direction, so a gross typed next is split as if it came
    // first.
    EXPECT_EQ(amountsOf(changeAmount(changeAmount({.rate = VatRate::R23}, Net, 0, pln), Gross, 123, pln)),
              (PositionAmounts{100, 23, 123}));
    // The VAT was typed first and holds when the rate changes: 23 / 0.08 = 287.50.
    Position p = changeAmount({.rate = VatRate::R23}, Vat, 23, pln);
    EXPECT_EQ(amountsOf(changeRate(p, VatRate::R8, pln)), (PositionAmounts{287.50_zl, 23, 310.50_zl}));
    // A rate without VAT in between must not make the position forget the 23 it started from.
    for (const VatRate rate : {VatRate::Np, VatRate::R23})
        p = changeRate(p, rate, pln);
    EXPECT_EQ(amountsOf(p), (PositionAmounts{100, 23, 123})) << "chosen by mistake, and put right";
    // A gross of 0 clears everything, rather than leaving a VAT of 23 against a net of -23.
    EXPECT_EQ(amountsOf(changeAmount(p, Gross, 0, pln)), PositionAmounts());
}

TEST(Position, WhatIsClearedCanBeTypedTheOtherWay)
{
    // Typing 0 into the first amount frees the direction. Without that, the 100 typed second would
    // be taken as a mismatch and not as a new start.
    for (const auto &[first, second, expected] :
         {std::tuple{Gross, Net, PositionAmounts{100, 23, 123}}, {Net, Gross, {81.30_zl, 18.70_zl, 100}}}) {
        Position p = changeAmount({.rate = VatRate::R23}, first, 100, pln);
        p = changeAmount(p, first, 0, pln);
        EXPECT_EQ(amountsOf(changeAmount(p, second, 100, pln)), expected);
    }
}

TEST(Position, ForeignAmountsFollow)
{
    const ExchangeRate euro{4.1234_zl};
    Position p = changeAmount({.rate = VatRate::R23}, NetForeign, 100, euro);
    // 100 at 4.1234 is 412.34 zł, and the VAT is taken from the rounded zł: 94.84.
    EXPECT_EQ(amountsOf(p), (PositionAmounts{412.34_zl, 94.84_zl, 507.18_zl}));
    EXPECT_EQ(p.netForeign, 100) << "what was typed is not converted back";
    EXPECT_EQ(p.grossForeign, 123);

    struct Invoice {
        Typed typed;
        Currency amount;
        ExchangeRate rate;
        Currency net, gross;
    };
    // The foreign gross comes from the foreign net, 333.33 x 1.23 = 409.9959, so 410.00. The other
    // rate is 1.2345 zł for 100 units: 1000 units make 12.35 zł, which converted back would be
    // about 1000.40.
    for (const auto &[typed, amount, rate, net, gross] :
         {Invoice{NetForeign, 333.33_zl, euro, 333.33_zl, 410}, // 409.99 by way of the zł
          {NetForeign, 1000, {1.2345_zl, 100}, 1000, 1230},
          {GrossForeign, 1230, {1.2345_zl, 100}, 1000, 1230}}) {
        const Position invoice = changeAmount({.rate = VatRate::R23}, typed, amount, rate);
        EXPECT_EQ(std::pair(invoice.netForeign, invoice.grossForeign), std::pair(net, gross)) << "as it is printed";
        // Typing the VAT that is already there must change no field at all.
        EXPECT_EQ(changeAmount(invoice, Vat, invoice.vat, rate), invoice);
    }
    p = changeAmount(p, Vat, 0, euro);
    EXPECT_EQ(p.grossForeign, 100) << "a typed VAT counts";

    // 412.35 / 4.1234 is slightly over 100; net and gross must round to the same amount.
    p = changeAmount({.rate = VatRate::Np}, Gross, 412.35_zl, euro);
    EXPECT_EQ(p.netForeign, p.grossForeign) << "without VAT a copy";
    p = changeAmount({.rate = VatRate::R23}, Net, 100, ExchangeRate());
    EXPECT_EQ(p.netForeign, 0) << "no rate, no conversion";
}

// A new exchange rate recomputes the zł from the foreign amount that was typed, and the foreign
// amount itself stays put.
TEST(Position, FollowsTheRateOfItsEntry)
{
    const ExchangeRate before{1.4_zl, 100}, now{1.2345_zl, 100};
    const Position net = changeAmount({.rate = VatRate::R23}, NetForeign, 1000, before);
    // 1000 at 1.2345 for 100 gives 12.345, rounded to 12.35, and VAT of 2.84 on top.
    EXPECT_EQ(amountsOf(changeExchange(net, now)), (PositionAmounts{12.35_zl, 2.84_zl, 15.19_zl}));
    EXPECT_EQ(changeExchange(net, now).netForeign, 1000);
    const Position gross = changeAmount({.rate = VatRate::R23}, GrossForeign, 1230, before);
    // From the gross, 1230 gives 15.18 zł and the net is 15.18 / 1.23 = 12.34, a grosz less than
    // by way of the net.
    EXPECT_EQ(amountsOf(changeExchange(gross, now)), (PositionAmounts{12.34_zl, 2.84_zl, 15.18_zl}));
    EXPECT_EQ(changeExchange(gross, now).grossForeign, 1230);
    Position printed = changeAmount(net, GrossForeign, 1230.50_zl, before); // as the document has it
    EXPECT_EQ(changeExchange(printed, now).grossForeign, 1230.50_zl);
    EXPECT_EQ(changeExchange(changeAmount({.rate = VatRate::R23}, NetForeign, 1000, {}), before).grossForeign, 1230)
        << "no rate was known before";
    // An empty rate leaves the position as it was instead of wiping its zł.
    EXPECT_EQ(changeExchange(net, ExchangeRate()), net);
    // These positions hold amounts that do not follow from the rate or do not add up. Going to
    // another rate and back must restore each field, not a recomputed set.
    for (const Position &typed :
         {changeAmount(changeAmount({.rate = VatRate::R23}, Net, 100, {1}), Vat, 22.99_zl, {1}),
          changeAmount(changeAmount({.rate = VatRate::R23}, Gross, 123, {1}), Vat, 22.99_zl, {1}),
          changeAmount(changeAmount({.rate = VatRate::R23}, Net, -100, {1}), Gross, 396, {1}),
          changeAmount(changeAmount({.rate = VatRate::R23}, Gross, 123, {1}), Net, 50, {1})})
        EXPECT_EQ(changeExchange(changeExchange(typed, now), {1}), typed) << "chosen by mistake, and put right";
    const Position withoutRate = changeAmount({.rate = VatRate::R23}, Net, 100, ExchangeRate());
    // With no foreign amount to start from, the zł stay and the foreign net is derived: 100 / 4 =
    // 25.
    EXPECT_EQ(changeExchange(withoutRate, {4}).netForeign, 25) << "the zł were typed first";
    // A VAT or gross typed by hand must survive the first rate too, and the foreign gross is a
    // quarter of the gross as it stands.
    for (const auto &[which, amount] : {std::pair{Vat, 22.99_zl}, {Gross, 122.50_zl}}) {
        const Position typed = changeAmount(withoutRate, which, amount, ExchangeRate());
        EXPECT_EQ(amountsOf(changeExchange(typed, {4})), amountsOf(typed)) << "as it was typed";
        EXPECT_EQ(changeExchange(typed, {4}).grossForeign, typed.gross.share(1, 4, 2));
    }
}

TEST(Position, TellsTheVatThatIsNotDeducted)
{
    struct Case {
        int column;
        Purpose purpose;
        Currency notDeducted;
    };
    // The VAT here is 23, and the result is all or nothing. It takes both the column and the
    // purpose: Bo counts in column 13 but not in 15 or 7.
    for (const auto [column, purpose, notDeducted] : {Case{13, Purpose::So, 0},
                                                      {13, Purpose::Sm, 0},
                                                      {13, Purpose::Bo, 23},
                                                      {18, Purpose::Bl, 23},
                                                      {15, Purpose::Bo, 0},
                                                      {7, Purpose::Bo, 0}}) {
        Position p = changeAmount({.column = column, .rate = VatRate::R23, .purpose = Purpose::So}, Net, 100, pln);
        EXPECT_EQ(changePurpose(p, purpose).vatNotDeducted, notDeducted) << column;
    }
    Position p{.column = 13, .rate = VatRate::R23, .purpose = Purpose::So};
    // A rate of Zw also changes the purpose, from So to Bo, while R0 leaves it alone.
    EXPECT_EQ(changeRate(p, VatRate::Zw, pln).purpose, Purpose::Bo);
    EXPECT_EQ(changeRate(p, VatRate::R0, pln).purpose, Purpose::So);
}

TEST(DefaultVatRate, ComesFromTheNearestSourceAndIsInForce)
{
    const QDate in2010(2010, 12, 31), in2011(2011, 1, 1);
    // Turns the proposal into text: "-" for none, and "?" at the end when the user is to be asked
    // whether to keep the rate.
    const auto rate = [](RateDefaults d) {
        const auto found = defaultVatRate(d);
        return found ? vatRateTexts[std::size_t(found->rate)] + std::string(found->askToKeep ? "?" : "") : "-";
    };
    using enum EntryKind;
    const std::optional r23 = VatRate::R23, r22 = VatRate::R22, r7 = VatRate::R7, r8 = VatRate::R8;
    struct Case {
        const char *expected;
        RateDefaults from;
    };
    // An event goes before the contractor, and the contractor before the firm. A sale is judged by
    // its sale date and a purchase by its issue date, so the firm's 22 becomes 23 for a sale in
    // 2011 but stays 22 for a purchase issued in 2010. A contractor's outdated 7 is kept with a
    // question.
    for (const auto &[expected, from] : std::initializer_list<Case>{
             {"22", {.kind = Sale, .column = 7, .sale = in2010, .ofFirmSales = r23}},
             {"23", {.kind = Sale, .column = 6, .issued = in2010, .sale = in2011, .ofFirmSales = r22}},
             {"22", {.kind = Purchase, .column = 7, .issued = in2010, .sale = in2011, .ofFirmSales = r22}},
             {"7", {.kind = Sale, .column = 8, .sale = in2010, .ofFirmSales = r23, .ofFirmOthers = r8}},
             {"7?", {.kind = Sale, .sale = in2011, .ofContractor = r7, .ofFirmOthers = r23}},
             {"8", {.kind = Sale, .sale = in2011, .ofEvent = r8, .ofContractor = r7}},
             {"np", {.kind = Sale, .sale = in2011, .buyerIsTaxpayer = true, .ofFirmOthers = r23}},
             {"-", {.kind = Sale, .sale = in2011, .vatLedger = false, .ofFirmOthers = r23}},
             {"-", {.kind = Purchase, .issued = in2011}},
             {"0", {.kind = EuSupply, .sale = in2011, .ofFirmOthers = r23}},
             {"np", {.kind = InternalDocument, .ofFirmOthers = r23}},
             {"3", {.kind = Taxi, .sale = in2010}},
             {"4", {.kind = Taxi, .sale = in2011, .vatLedger = false, .taxiWithoutVat7 = true}},
             {"np", {.kind = Sale, .sale = in2011, .taxiWithoutVat7 = true, .ofFirmOthers = r23}}})
        EXPECT_EQ(rate(from), expected) << int(from.kind);
}

TEST(AdvertisingLimit, IsAPercentageOfTheRevenue)
{
    // The percentage is passed as a Currency, so 0.25 means a quarter of one percent, and the half
    // grosz goes up.
    EXPECT_EQ(advertisingLimit(100002, 0.25_zl), 250.01_zl); // 250.005
}
