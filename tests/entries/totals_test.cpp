#include "entries/position.h"
#include "entries/totals.h"
#include <gtest/gtest.h>

using enum EntryKind;

TEST(EntryTotals, SettlesEachKindAsItIsPaid)
{
    struct Case {
        EntryFacts entry;
        Position position;
        Currency received, paid;
    };
    for (const auto &[entry, p, received, paid] : std::initializer_list<Case>{
             {{Sale}, position(7, 100), 123, 0},
             {{Purchase}, position(13, 100), 0, 123},
             {{Purchase}, position(13, 100, VatRate::R23, Purpose::Bp), 0, 123},
             {{Purchase, true}, position(13, 100, VatRate::R23, Purpose::Bp), 0, 123},
             {{Purchase}, position(13, 100, VatRate::R23, Purpose::Bo), 0, 123}, // nothing is deducted, all is paid
             {{EuAcquisition}, position(9, 100), 0, 100},
             {{InternalInvoice}, position(8, 100), 0, 100},
             {{InternalInvoice}, position(13, 100), 0, 123},
             {{InternalInvoice}, position(9, 100), 0, 0},
             {{InternalDocument, true, true}, position(13, 100), 0, 0},
             {{InternalDocument, true, false}, position(13, 100), 0, 123}}) {
        const auto totals = entryTotals(std::array{p}, entry);
        EXPECT_EQ(totals.PB, received) << int(entry.kind) << " in " << p.column;
        EXPECT_EQ(totals.RB, paid) << int(entry.kind) << " in " << p.column;
    }
    Position excluded = position(7, 100);
    excluded.settled = false;
    EXPECT_EQ(entryTotals(std::array{excluded, position(7, 10)}, {Sale}).PB, 12.30_zl);
}

TEST(EntryTotals, VatThatIsBookedAsACostIsPaidOnce)
{
    const auto paid = [](std::initializer_list<std::pair<Purpose, Currency>> bought,
                         std::initializer_list<Currency> untaxed, EntryKind kind = Purchase) {
        std::vector<Position> positions;
        for (const auto &[purpose, net] : bought)
            positions.push_back(position(13, net, VatRate::R23, purpose));
        for (const Currency cost : untaxed)
            positions.push_back(position(13, cost, VatRate::Np));
        for (Position &each : positions)
            each.id = int(&each - positions.data()) + 1;
        return entryTotals(positions, {kind}).RB;
    };
    using enum Purpose;
    EXPECT_EQ(paid({{Bo, 100}}, {23}), 123);
    EXPECT_EQ(paid({{Bo, 100}, {Bo, 200}}, {69}), 369) << "one cost for the VAT of both";
    EXPECT_EQ(paid({{Bo, 100}, {Bo, 200}}, {50, 69}), 419) << "beside something else";
    EXPECT_EQ(paid({{Bo, 100}, {Bo, 200}}, {46, 23}), 369);
    EXPECT_EQ(paid({{Bo, 100}, {Bo, 200}}, {39, 30}), 369) << "the same VAT, divided otherwise";
    EXPECT_EQ(paid({{Bo, 100}, {Bo, 100}}, {23}), 246) << "that of one of them";
    EXPECT_EQ(paid({{Bp, 100}, {Bo, 100}}, {23}), 246) << "that of the fuel";
    EXPECT_EQ(paid({{Bp, 100}, {Bo, 200}}, {69}), 369);
    EXPECT_EQ(paid({{So, 100}, {Bo, 100}}, {23, 50}), 296);
    EXPECT_EQ(paid({{Bo, -100}, {Bo, -200}}, {-69}), -369) << "a correction";
    EXPECT_EQ(paid({{Bo, 100}, {Bo, 200}}, {7}), 376) << "a cost of its own";
    EXPECT_EQ(paid({{Bo, 100}}, {23}, EuAcquisition), 100) << "the seller gets no VAT that the buyer owes";
    EXPECT_EQ(paid({{Bo, 100}}, {7}, EuAcquisition), 107);
}

TEST(EntryTotals, AKnownCostIsNotTakenForAnotherVat)
{
    const auto paid = [](std::initializer_list<int> vatOf) { // a hotel, another one, and costs of 23 zł each
        std::vector<Position> positions(2, position(13, 100, VatRate::R23, Purpose::Bo));
        for (const int owner : vatOf) {
            positions.push_back(position(13, 23, VatRate::Np));
            positions.back().vatOf = owner;
        }
        for (Position &each : positions)
            each.id = int(&each - positions.data()) + 1;
        return entryTotals(positions, {Purchase}).RB;
    };
    EXPECT_EQ(paid({0}), 269) << "a parking fee";
    EXPECT_EQ(paid({1}), 246);
    EXPECT_EQ(paid({0, 1}), 269);
    EXPECT_EQ(paid({1, 2}), 246);
    EXPECT_EQ(paid({Position::ofSeveral, Position::ofSeveral}), 246);
}

TEST(EntryTotals, SumsLedgerAndRegisters)
{
    const std::array positions{position(6, 100), position(7, 50, VatRate::Zw), position(8, 30, VatRate::Np),
                               position(13, 20), position(12, 5, VatRate::Np)};
    const auto sale = entryTotals(positions, {Sale});
    EXPECT_EQ(sale.Przychod, 150);
    EXPECT_EQ(sale.Rozchod, 25);
    EXPECT_EQ(sale.Sprzedaz, (EntryTotals::Register{150, 150, 23, 173, 30, 30, 23}));
    EXPECT_EQ(sale.Zakup, (EntryTotals::Register{20, 20, 4.60_zl, 24.60_zl, 0, 0, 4.60_zl}));

    const auto document = entryTotals(positions, {InternalDocument});
    EXPECT_EQ(document.Przychod, 150);
    EXPECT_EQ(document.Sprzedaz, EntryTotals::Register());
    const auto stocktaking = entryTotals(positions, {Stocktaking});
    EXPECT_EQ(stocktaking.Przychod + stocktaking.Rozchod, 0);
}

TEST(EntryTotals, EachColumnHasItsPlace)
{
    struct Place {
        const char *what, *columns; ///< by column, 0 to 23: + for revenue and sales, - for costs and purchases
        Currency (*amount)(const EntryTotals &);
    };
    for (const auto &[what, columns, amount] : std::initializer_list<Place>{
             {"paid", "+++++++++----------+-++.", [](const EntryTotals &t) { return t.PB - t.RB; }},
             {"ledger", "++++++++.-----.--..+-++.", [](const EntryTotals &t) { return t.Przychod - t.Rozchod; }},
             {"VAT", "+++++++++---.----.-+-++.", [](const EntryTotals &t) { return t.Sprzedaz.vat - t.Zakup.vat; }},
             {"only in the register", "........+.....+...+.....",
              [](const EntryTotals &t) { return Currency(t.tylkoRejestrVat); }}}) {
        std::string found;
        for (int column = 0; column < 24; ++column)
            found += "-.+"[1 + amount(entryTotals(std::array{position(column, 100)}, {Purchase})).sign()];
        EXPECT_EQ(found, columns) << what;
    }
}

TEST(EntryTotals, KnowsWhatIsOnlyInTheRegister)
{
    const auto only = [](std::initializer_list<Position> positions, EntryFacts entry = {Purchase}) {
        return entryTotals(std::vector(positions), entry).tylkoRejestrVat;
    };
    EXPECT_TRUE(only({position(14, 10), position(18, 10)}));
    EXPECT_FALSE(only({position(14, 10), position(13, 10)}));
    EXPECT_FALSE(only({position(14, 10), position(remarkColumn, 10)}));
    EXPECT_FALSE(only({}));
    EXPECT_TRUE(only({position(8, 10)}, {InternalInvoice}));
    EXPECT_FALSE(only({position(8, 10), position(13, 10)}, {InternalInvoice}));
    EXPECT_FALSE(only({position(8, 10), position(16, 10)}, {InternalInvoice}));
    EXPECT_FALSE(only({position(14, 10)}, {Purchase, true}));
    EXPECT_EQ(entryTotals(std::array{position(remarkColumn, 10, VatRate::Np)}, {Sale}).U, Currency(10));
    EXPECT_FALSE(entryTotals(std::array{position(7, 10)}, {Sale}).U);
}

TEST(AmountDue, LeavesTheVatOutWhenItIsPaidInZloty)
{
    const auto totals = entryTotals(std::array{position(7, 100), position(7, 10, VatRate::Np)}, {Sale});
    EXPECT_EQ(amountDue(totals), (DualAmount{133, 133}));
    EXPECT_EQ(amountDue(totals, true), (DualAmount{110, 110}));
    const auto untaxed = entryTotals(std::array{position(7, 10, VatRate::Np)}, {Sale});
    EXPECT_EQ(amountDue(untaxed, true), (DualAmount{10, 10}));
    const auto purchase = entryTotals(std::array{position(13, 100), position(13, 10, VatRate::Np)}, {Purchase});
    EXPECT_EQ(amountDue(purchase, true), (DualAmount{-110, -110}));
}

TEST(EntryTotals, SomeKindsHaveNoInstalments)
{
    const auto kinds = [](bool fullAccounting, bool hasContractor) {
        std::string letters;
        for (int kind = 1; kind < 18; ++kind)
            if (hasInstalments({EntryKind(kind), fullAccounting, hasContractor}))
                letters += letterOf(EntryKind(kind)).toLatin1();
        return letters;
    };
    EXPECT_EQ(kinds(true, true), "SDEUZNIPWMTXAY");
    EXPECT_EQ(kinds(true, false), "SDEUZNIPMTX");
    EXPECT_EQ(kinds(false, true), "SDEUZNIPMTX");
}
