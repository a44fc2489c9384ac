#pragma once

#include <QStringList>
#include <array>
#include <initializer_list>

/// The coded values of the ledger. Their numbers are stored in the books and never change.

/// A set of codes from 0 to 31, for rules and for SQL.
template <typename Code> class CodeSet {
public:
    constexpr CodeSet(std::initializer_list<Code> codes)
    {
        for (const Code code : codes)
            m_bits |= 1u << int(code);
    }
    static constexpr CodeSet all()
    {
        CodeSet set{};
        set.m_bits = ~0u;
        return set;
    }
    constexpr CodeSet operator|(CodeSet other) const
    {
        other.m_bits |= m_bits;
        return other;
    }
    constexpr bool has(Code code) const { return int(code) >= 0 && int(code) < 32 && (m_bits >> int(code) & 1); }
    QString sql() const ///< "(1,2,3)", for IN
    {
        QStringList codes;
        for (int code = 0; code < 32; ++code)
            if (has(Code(code)))
                codes << QString::number(code);
        return '(' + codes.join(u',') + ')';
    }

private:
    unsigned m_bits = 0;
};

/// "Rodzaj" of an entry.
enum class EntryKind {
    None,
    Sale,
    EuSupply,
    GoodsExport,
    ServiceExport,
    Purchase,
    EuAcquisition,
    ServiceImport,
    BuyerIsTaxpayer, ///< a purchase whose VAT the buyer settles
    InternalInvoice,
    Payroll,
    InternalDocument,
    Stocktaking,
    TravellerSale,
    GoodsImport,
    Taxi,
    OpeningBalance,
    ResultTransfer,
};

using EntryKinds = CodeSet<EntryKind>;
inline constexpr EntryKinds saleKinds{EntryKind::Sale,          EntryKind::EuSupply,      EntryKind::GoodsExport,
                                      EntryKind::ServiceExport, EntryKind::TravellerSale, EntryKind::Taxi};
inline constexpr EntryKinds purchaseKinds{EntryKind::Purchase, EntryKind::EuAcquisition, EntryKind::ServiceImport,
                                          EntryKind::BuyerIsTaxpayer, EntryKind::GoodsImport};

constexpr bool isSale(EntryKind kind)
{
    return saleKinds.has(kind);
}

constexpr bool isPurchase(EntryKind kind)
{
    return purchaseKinds.has(kind);
}

/// The letter that stands for a kind in column names and filters; a null one for no kind.
constexpr QChar letterOf(EntryKind kind)
{
    constexpr std::u16string_view letters = u"SDEUZNIPFLWRMTXAY";
    const auto index = std::size_t(kind) - 1;
    return index < letters.size() ? QChar(letters[index]) : QChar();
}

/// The letter that a kind's name begins with, as the books show it: some kinds share one.
constexpr QChar nameLetterOf(EntryKind kind)
{
    return kind == EntryKind::None           ? QChar(u'N')
        : kind == EntryKind::BuyerIsTaxpayer ? QChar(u'B')
        : kind == EntryKind::ResultTransfer  ? QChar(u'W')
                                             : letterOf(kind);
}

/// "Vat%": the rates in the order in which they came into use.
enum class VatRate { Np, Zw, R0, R3, R5, R7, R22, R6, R4, R8, R23 };

inline constexpr std::array vatRateTexts{"np", "zw", "0", "3", "5", "7", "22", "6", "4", "8", "23"};

/// From a stored code. Older books mark some rows with 128; a code that does not exist is not taxed.
constexpr VatRate vatRateOf(int stored)
{
    const int code = stored & 127;
    return code < int(vatRateTexts.size()) ? VatRate(code) : VatRate::Np;
}

constexpr int percentOf(VatRate rate)
{
    return std::array{0, 0, 0, 3, 5, 7, 22, 6, 4, 8, 23}[std::size_t(rate)];
}

/// "Cel": which sales a purchase serves, and so how much of its VAT is deducted.
enum class Purpose {
    Bo, ///< nothing is deducted
    So, ///< taxed sales: all of it
    Sm, ///< taxed and exempt sales: the share of the taxed ones
    Bp, ///< fuel, nothing is deducted
    Bl, ///< a car whose VAT is deducted in part
};

inline constexpr CodeSet<Purpose> deductedPurposes{Purpose::So, Purpose::Sm};

constexpr bool isDeducted(Purpose purpose)
{
    return deductedPurposes.has(purpose);
}

using VatRates = CodeSet<VatRate>;

/// "Kolumna" of a position, 0 to 23.
using LedgerColumns = CodeSet<int>;

// The two sides of the books: what is sold and what is bought.
inline constexpr LedgerColumns revenueSide{0, 1, 2, 3, 4, 5, 6, 7, 8, 19, 21, 22};
inline constexpr LedgerColumns expenseSide{9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 20};
// Of each side what counts as revenue or cost of the ledger: 8, 14 and 18 are only in the VAT registers, 17 is free.
inline constexpr LedgerColumns revenueColumns{0, 1, 2, 3, 4, 5, 6, 7, 19, 21, 22};
inline constexpr LedgerColumns costColumns{9, 10, 11, 12, 13, 15, 16, 20};
/// What a revenue and expense ledger sums up as costs.
inline constexpr LedgerColumns ledgerCostColumns{9, 10, 11, 12, 13};
inline constexpr LedgerColumns goodsColumns{9, 15}; ///< bought for resale
inline constexpr LedgerColumns registerOnlyColumns{8, 14, 18};
inline constexpr LedgerColumns purposeColumns{9, 10, 11, 12, 13, 14, 18}; ///< whose VAT is deducted by "Cel"

inline constexpr int goodsSoldColumn = 6;
inline constexpr int otherRevenueColumn = 7;
inline constexpr int salesRegisterColumn = 8;
inline constexpr int advertisingColumn = 11; ///< has a limit, see `advertisingLimit`
inline constexpr int otherCostsColumn = 13;
inline constexpr int purchaseRegisterColumn = 14; ///< what `salesRegisterColumn` is for sales
inline constexpr int lumpSumPurchasesColumn = 16; ///< but for goods: `otherCostsColumn` of a lump-sum firm
inline constexpr int stocktakingColumn = 17; ///< free in the ledger: the value of the stock stands there
inline constexpr int fixedAssetColumn = 18;
inline constexpr int rentalCostsColumn = 20;
inline constexpr int remarkColumn = 23;
