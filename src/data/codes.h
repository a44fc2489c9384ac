#pragma once

#include <QString>
#include <array>
#include <initializer_list>
#include <string_view>

/// The coded values of the ledger. Their numbers are stored in the books and never change.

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

constexpr bool isSale(EntryKind kind)
{
    return (kind >= EntryKind::Sale && kind <= EntryKind::ServiceExport) || kind == EntryKind::TravellerSale
        || kind == EntryKind::Taxi;
}

constexpr bool isPurchase(EntryKind kind)
{
    return (kind >= EntryKind::Purchase && kind <= EntryKind::BuyerIsTaxpayer) || kind == EntryKind::GoodsImport;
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

constexpr bool isDeducted(Purpose purpose)
{
    return purpose == Purpose::So || purpose == Purpose::Sm;
}

/// A set of ledger columns ("Kolumna", 0 to 23).
class LedgerColumns {
public:
    constexpr LedgerColumns(std::initializer_list<int> columns)
    {
        for (const int column : columns)
            m_bits |= 1u << column;
    }
    constexpr bool has(int column) const { return column >= 0 && column < 32 && (m_bits >> column & 1); }

private:
    unsigned m_bits = 0;
};

// The two sides of the books: what is sold and what is bought.
inline constexpr LedgerColumns revenueSide{0, 1, 2, 3, 4, 5, 6, 7, 8, 19, 21, 22};
inline constexpr LedgerColumns expenseSide{9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 20};
// Of each side what counts as revenue or cost of the ledger: 8, 14 and 18 are only in the VAT registers, 17 is free.
inline constexpr LedgerColumns revenueColumns{0, 1, 2, 3, 4, 5, 6, 7, 19, 21, 22};
inline constexpr LedgerColumns costColumns{9, 10, 11, 12, 13, 15, 16, 20};
inline constexpr int salesRegisterColumn = 8;
inline constexpr int advertisingColumn = 11; ///< has a limit, see `advertisingLimit`
inline constexpr int fixedAssetColumn = 18;
inline constexpr int remarkColumn = 23;
