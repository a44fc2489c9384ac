#include "ledger/totals.h"
#include <gtest/gtest.h>

using enum EntryKind;

static Position position(int column, Currency net, VatRate rate = VatRate::R23, Purpose purpose = Purpose::So)
{
    return changeAmount({.column = column, .rate = rate, .purpose = purpose}, Typed::Net, net, ExchangeRate{1});
}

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
             {{Purchase}, position(13, 100, VatRate::R23, Purpose::Bp), 0, 100}, // its VAT has a position of its own
             {{Purchase, true}, position(13, 100, VatRate::R23, Purpose::Bp), 0, 123},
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

TEST(EntryTotals, SumsLedgerAndRegisters)
{
    const std::array positions{position(6, 100), position(7, 50, VatRate::Zw), position(8, 30, VatRate::Np),
                               position(13, 20), position(12, 5, VatRate::Np)};
    const auto sale = entryTotals(positions, {Sale});
    EXPECT_EQ(sale.Przychod, 150);
    EXPECT_EQ(sale.Rozchod, 25);
    EXPECT_EQ(sale.Sprzedaz, (EntryTotals::Register{150, 150, 23, 173, 30, 30}));
    EXPECT_EQ(sale.Zakup, (EntryTotals::Register{20, 20, 4.60_zl, 24.60_zl, 0, 0}));

    const auto document = entryTotals(positions, {InternalDocument});
    EXPECT_EQ(document.Przychod, 150);
    EXPECT_EQ(document.Sprzedaz, EntryTotals::Register());
    const auto stocktaking = entryTotals(positions, {Stocktaking});
    EXPECT_EQ(stocktaking.Przychod + stocktaking.Rozchod, 0);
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
    EXPECT_FALSE(only({position(14, 10)}, {Purchase, true}));
    EXPECT_EQ(entryTotals(std::array{position(remarkColumn, 10, VatRate::Np)}, {Sale}).U, Currency(10));
    EXPECT_FALSE(entryTotals(std::array{position(7, 10)}, {Sale}).U);
}

TEST(AmountDue, LeavesTheVatOutWhenItIsPaidInZloty)
{
    const auto totals = entryTotals(std::array{position(7, 100), position(7, 10, VatRate::Np)}, {Sale});
    EXPECT_EQ(amountDue(totals, Sale), (DualAmount{133, 133}));
    EXPECT_EQ(amountDue(totals, Sale, true), (DualAmount{110, 110}));
    const auto untaxed = entryTotals(std::array{position(7, 10, VatRate::Np)}, {Sale});
    EXPECT_EQ(amountDue(untaxed, Sale, true), (DualAmount{10, 10}));
    const auto purchase = entryTotals(std::array{position(13, 100)}, {Purchase});
    EXPECT_EQ(amountDue(purchase, Purchase, true), (DualAmount{-100, -100}));
}
