#include "print/books/sums.h"
#include <span>

namespace {

struct CountedColumn {
    int column;
    int index;
};

void addColumn(BookSums &sums, std::span<const CountedColumn> columns, int column, Currency net)
{
    for (const CountedColumn &counted : columns)
        if (counted.column == (column & 127)) // older books mark some rows with 128
            sums[counted.index] += net;
}

void addPair(BookSums &sums, int index, const PrintedVatRow &row)
{
    sums[index] += row.net;
    sums[index + 1] += row.vat;
}

/// 0 for 23 %, 1 for 8 %, 2 for the lower rates, each with the rate that it had until 2010; -1 for the others.
int rateGroup(VatRate rate)
{
    switch (rate) {
    case VatRate::R22:
    case VatRate::R23:
        return 0;
    case VatRate::R7:
    case VatRate::R8:
        return 1;
    case VatRate::R3:
    case VatRate::R4:
    case VatRate::R5:
    case VatRate::R6:
        return 2;
    default:
        return -1;
    }
}

} // namespace

void addToLedger(BookSums &sums, int column, Currency net)
{
    static constexpr CountedColumn columns[] = {{6, 0}, {7, 1}, {9, 2}, {10, 3}, {11, 4}, {12, 5}, {13, 6}, {17, 7}};
    addColumn(sums, columns, column, net);
}

void addToRevenue(BookSums &sums, int column, Currency net)
{
    static constexpr CountedColumn columns[] = {{4, 0}, {21, 0}, {3, 1}, {2, 2}, {19, 2},
                                                {1, 3}, {22, 3}, {0, 4}, {5, 5}, {remarkColumn, 6}};
    addColumn(sums, columns, column, net);
}

void addToSales(BookSums &sums, const PrintedVatRow &row, bool taxi)
{
    switch (row.rate) {
    case VatRate::Np:
        if (row.entry == EntryKind::ServiceExport) {
            sums[12] += row.net;
            if (row.euService)
                sums[13] += row.net;
        }
        break;
    case VatRate::Zw:
        sums[8] += row.net;
        break;
    case VatRate::R0:
        if (row.entry == EntryKind::EuSupply || row.entry == EntryKind::GoodsExport) {
            sums[row.entry == EntryKind::EuSupply ? 10 : 11] += row.net;
            break;
        }
        sums[6] += row.net;
        if (row.entry == EntryKind::TravellerSale)
            sums[7] += row.net;
        break;
    case VatRate::R6: // farmers' rate: no sale of the firm has it
        break;
    case VatRate::R4: // of taxis
        if (taxi)
            addPair(sums, 4, row);
        break;
    default:
        addPair(sums, 2 * rateGroup(row.rate), row);
    }
    sums[9] = sums.of({1, 3, 5});
}

void addToPurchases(BookSums &sums, const PrintedVatRow &row, bool wholeCars)
{
    enum { NotDeducted, Taxed, Mixed, Fuel, Car };
    if (row.purpose == NotDeducted)
        sums[12] += row.vat;
    else if (row.purpose == Fuel)
        sums[10] += row.vat;
    else if (row.purpose == Car)
        sums[11] += row.vat;

    const bool fixedAsset = row.kind == 2;
    if ((row.kind != 0 && !fixedAsset) || row.purpose > Car)
        return;
    const int first = fixedAsset ? 5 : 0;
    const bool wholeCar = row.purpose == Car && wholeCars;
    if (row.purpose == Taxed || row.purpose == Mixed) {
        addPair(sums, row.purpose == Taxed ? first : first + 2, row);
    } else if (wholeCar) {
        sums[first + 4] += row.vat;
        if (row.carPurpose == Taxed || row.carPurpose == Mixed)
            sums[row.carPurpose == Taxed ? first : first + 2] += row.net;
    } else {
        sums[first + 4] += row.gross;
    }
}

void addToStructure(BookSums &sums, const PrintedVatRow &row)
{
    if (row.rate == VatRate::R0) {
        sums[9] += row.net;
    } else if (row.rate == VatRate::Zw) {
        sums[10] += row.net;
    } else if (const int group = rateGroup(row.rate); group >= 0) {
        addPair(sums, 3 * group, row);
        sums[3 * group + 2] += row.gross;
    }
    sums[11] = sums.of({1, 4, 7});
}

void addToTransactions(BookSums &sums, const PrintedVatRow &row, bool sales)
{
    switch (row.entry) {
    case EntryKind::Sale: // the buyer settles the tax: there is none here
        sums[10] += row.net;
        break;
    case EntryKind::Purchase:
    case EntryKind::InternalInvoice:
    case EntryKind::GoodsImport:
        addPair(sums, 0, row);
        if (row.goodsImport)
            addPair(sums, 4, row);
        break;
    case EntryKind::EuAcquisition:
        addPair(sums, 2, row);
        break;
    case EntryKind::ServiceImport:
        addPair(sums, 6, row);
        if (row.service28b)
            addPair(sums, 8, row);
        break;
    case EntryKind::BuyerIsTaxpayer:
        addPair(sums, 10, row);
        break;
    default:
        break;
    }
    if (sales)
        sums[12] = sums.of({3, 5, 7, 11});
    else if (row.purpose == 0 || row.purpose == 3 || row.purpose == 4)
        sums[12] += row.vat;
}
