#include "data/vatmodes.h"
#include <gmock/gmock.h>

TEST(VatModes, ListOrderIsItsOwnInverse)
{
    std::vector<int> codes;
    for (int position = 0; position < 17; ++position) {
        codes.push_back(SrvFromListOrder(position));
        EXPECT_EQ(SrvToListOrder(codes.back()), position);
    }
    EXPECT_THAT(codes, testing::ElementsAre(0, 16, 2, 12, 10, 1, 3, 15, 4, 13, 5, 6, 8, 14, 7, 11, 9));
    EXPECT_EQ(SrvGroupedNames()[5], "(zak.) termin płatności");
    EXPECT_EQ(SrvGroupedNames()[15], "(sprz.) termin płatności");
    EXPECT_EQ(SrvNames()[11], "termin płatności");
}

TEST(VatModes, EachKindOfEntryIsOfferedItsOwn)
{
    const auto offered = [](EntryKind kind, VatModeFirm firm = {}) {
        QString codes;
        for (int code = 0; code < 17; ++code)
            if (isVatModeOffered(code, kind, firm))
                codes += QString::number(code) + ' ';
        return codes.trimmed();
    };
    EXPECT_EQ(offered(EntryKind::Sale), "4 5 6 7 8 9 11 13 14 15");
    for (const auto kind :
         {EntryKind::EuSupply, EntryKind::GoodsExport, EntryKind::ServiceExport, EntryKind::TravellerSale})
        EXPECT_EQ(offered(kind), "4 5 6 7 8 9 13 14 15");
    EXPECT_EQ(offered(EntryKind::InternalInvoice), "4 9 15");
    EXPECT_EQ(offered(EntryKind::Purchase), "0 1 2 3 12 16");
    EXPECT_EQ(offered(EntryKind::Purchase, {.fullAccounting = true}), "0 1 2 3 16");
    EXPECT_EQ(offered(EntryKind::GoodsImport), "0 1 2 3 16");
    EXPECT_EQ(offered(EntryKind::ServiceImport), "0 1 2 3 10 16");
    EXPECT_EQ(offered(EntryKind::BuyerIsTaxpayer), "0 1 2 3 10 16");
    for (const auto kind : {EntryKind::None, EntryKind::Payroll, EntryKind::Stocktaking, EntryKind::Taxi,
                            EntryKind::OpeningBalance, EntryKind::ResultTransfer})
        EXPECT_EQ(offered(kind), "");
    EXPECT_EQ(offered(EntryKind::Sale, {.vatPayer = false}), "");
}
