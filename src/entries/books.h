#pragma once

#include "base/choice.h"
#include "data/codes.h"
#include <QDate>
#include <algorithm>
#include <optional>
#include <vector>

/// What a firm's books are like, as far as it decides what an entry may be.
struct Books {
    enum Kind { Ledger, LumpSum, Rental, RentalAtLumpSum, FullAccounting }; ///< "Ksiegowosc"; the numbers are stored
    enum Method { Accrual, Cash, CashAndAccrual }; ///< "MetodaKasowaNew"
    struct MethodBefore {
        QDate until; ///< the first day of the next one
        Method method;
    };

    Kind kind = Ledger;
    bool vatPayer = true; ///< of the firm's card
    bool vatPayerAtEnd = true; ///< on the last day of the period of work
    bool taxi = false;
    bool vat7 = true; ///< false for a taxi that files only VAT-12
    bool foreignTrade = true;
    bool foreignEntries = false; ///< the period of work has some already
    Method method = Accrual;
    std::vector<MethodBefore> methodsBefore; ///< the oldest first
    int year = 0; ///< in which the period of work begins

    bool isLedger() const { return kind == Ledger || kind == FullAccounting; }
    bool isRental() const { return kind == Rental || kind == RentalAtLumpSum; }
    bool isLumpSum() const { return kind == LumpSum || kind == RentalAtLumpSum; } ///< taxed on revenue alone
    bool onlyVat12() const { return taxi && !vat7; }
    /// How the VAT of what is sold or bought on that day is settled.
    Method methodOn(QDate day) const
    {
        const auto before = std::ranges::find_if(methodsBefore, [day](const auto &m) { return day < m.until; });
        return day.isValid() && before != methodsBefore.end() ? before->method : method;
    }
};
/// What the books of the current firm are like in the period of work.
Books booksOfFirm();
inline const QDate neverHeld(1900, 1, 1); ///< the end of a method that was corrected
/// As its card keeps them, "@MethodsBefore".
std::vector<Books::MethodBefore> vatMethodsBefore(const QString &kept);
QString textOf(const std::vector<Books::MethodBefore> &vatMethods);

/// "Z - Zakup". The long ones are those of messages.
QString entryKindName(EntryKind kind);
QString entryKindLongName(EntryKind kind);
QString purposeName(Purpose purpose); ///< "so"; "" for an unknown one

/// For firms that trade abroad.
inline constexpr EntryKinds foreignKinds{EntryKind::EuSupply,      EntryKind::GoodsExport,   EntryKind::ServiceExport,
                                         EntryKind::TravellerSale, EntryKind::EuAcquisition, EntryKind::ServiceImport,
                                         EntryKind::GoodsImport};

/// Where costs stand that are neither goods nor wages.
constexpr int otherCostsColumnOf(Books::Kind books)
{
    const bool rental = books == Books::Rental || books == Books::RentalAtLumpSum;
    return rental ? rentalCostsColumn : books == Books::LumpSum ? lumpSumPurchasesColumn : otherCostsColumn;
}
LedgerColumns columnsOf(Books::Kind books); ///< those that its entries can have in some year

// In the order in which lists show them.
Choices offeredKinds(const Books &books);
Choices offeredColumns(const Books &books, EntryKind kind);
/// Of events and contractors, which know no kind of entry. Internal documents have none of the VAT registers.
Choices columnsOfBooks(const Books &books, bool internalDocuments = false);
Choices offeredRates(const Books &books, EntryKind kind, bool buyerIsTaxpayer = false);
Choices offeredPurposes(EntryKind kind);
Choices offeredEuMarks(EntryKind kind); ///< "X" and "-"; empty for kinds that can't be either
Choices offeredVatModes(const Books &books, Books::Method method, EntryKind kind, int year);
Choices offeredVatRowKinds(EntryKind kind); ///< of a VAT correction, whose rows are typed

/// The revenue of a sale that stands in the VAT register alone is in the till's takings …
constexpr bool mayHaveReceipt(EntryKind kind, Books::Kind books)
{
    return kind >= EntryKind::Sale && kind <= EntryKind::ServiceExport && books != Books::Rental
        && books != Books::RentalAtLumpSum;
}
/// … or in a summary.
constexpr bool mayBeSummedUp(EntryKind kind, Books::Kind books)
{
    return books == Books::Ledger && mayHaveReceipt(kind, books);
}

/// The mode that an entry of that kind and year begins with; -1 for kinds without VAT. On the cash method VAT is due
/// when it is paid, but 180 days after a sale to somebody who pays no VAT at the latest.
int defaultVatMode(Books::Method method, EntryKind kind, int year, bool buyerPaysVat = true);
/// What stands in the VAT registers alone; not every kind of entry can.
constexpr int registerColumnOf(EntryKind kind)
{
    return isSale(kind) ? salesRegisterColumn : purchaseRegisterColumn;
}
/// The column of the first position; -1 when none is offered.
int defaultColumn(const Books &books, EntryKind kind, QDate issued);
/// Since 2012 rents are no longer taxed at 20 %.
bool isColumnInForce(const Books &books, int column, QDate issued);

/// "EWIDENCJA PRZYCHODÓW (RYCZAŁT)": how the firm calls its ledger.
QString LedgerTitle(Books::Kind kind);

/// A supplier's credit note lowers the VAT on receipt, as on the accrual method, unless that of the purchase waits for
/// its payment: then it does so once that is deducted.
std::optional<Books::Method> methodOfPurchase(int purchase);
