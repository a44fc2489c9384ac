#pragma once

#include "core/datamodule.h"
#include "ledger/offers.h"
#include "ledger/vatperiods.h"

/// What the ledger tells the window of `tblKsiega` beside the messages of every table, each after the change.
namespace LedgerMessage {
inline constexpr TableMessage DueDateChanged{1131};
inline constexpr TableMessage KindChanged{1132};
inline constexpr TableMessage VatModeChanged{1135}; ///< or the date of the modes "inna data"
inline constexpr TableMessage DetailsChanged{1142}; ///< positions or VAT
inline constexpr TableMessage CurrencyChanged{1155};
inline constexpr TableMessage PositionEdit{1165}; ///< before it starts: a veto ends it
inline constexpr TableMessage RateChanged{1168};
inline constexpr TableMessage NoInternalInvoiceType{1169};
inline constexpr TableMessage ContractorChanged{1170};
inline constexpr TableMessage EntryDateChanged{1173};
inline constexpr TableMessage ContractorCleared{1179};
inline constexpr TableMessage VatInPlnChanged{1182};
} // namespace LedgerMessage

/// The firm's books: ledger entries with their positions, VAT rows and payments, and the economic events that describe
/// them. Whoever adds or changes an entry does it through these tables.
class TdtmKsiega : public DataModule {
public:
    TdtmKsiega();

    QzTable tblKsiega{*this, "tblKsiega", "KSIEGA"};
    QzTable tblKsgPoz{*this, "tblKsgPoz", "KSIEGPOZ"}; ///< positions of the current entry
    QzTable tblKsgVat{*this, "tblKsgVat", "KSIEGVAT"}; ///< its VAT register rows
    QzTable tblZdarzenie{*this, "tblZdarzenie", "ZDARZEN"}; ///< economic events
    QzTable tblRejestr{*this, "tblRejestr", "REJKS"}; ///< branches
    QzTable tblZaliczkaKsg{*this, "tblZaliczkaKsg", "KSIEGA"}; ///< advance invoices and what settles them
    QzTable tblKsiegaL{*this, "tblKsiegaL", "KSIEGA"}; ///< purchases, to choose the one that is corrected

    /// What the current firm's books are like.
    Books BooksOfFirm() const;

    // What may be chosen for the current entry, in the order of the list.
    Choices Kinds() const;
    Choices Columns() const;
    Choices Rates() const;
    Choices Purposes() const;
    Choices EuMarks() const;
    Choices VatModes() const;
    Choices VatRowKinds() const;

    // Of the current entry.
    EntryKind Kind() const;
    bool IsOpeningBalance() const;
    bool IsSaleOrPurchase() const; ///< a plain one, "S" or "Z"
    bool IsCurrencyVatInPln() const; ///< its VAT is paid in zł, with instalments of its own

    /// Shows the positions as those of the current entry, or all positions by date for a list of its own.
    void BindPositionsToLedger();
    void UnbindPositions();

private:
    void bindViews();
};
