#pragma once

#include "core/qztable.h"

/// What the window of `tblKsiega` is told beside the messages of every table, each after the change.
namespace LedgerMessage {
inline constexpr TableMessage DueDateChanged{1131};
inline constexpr TableMessage KindChanged{1132};
inline constexpr TableMessage VatModeChanged{1135}; ///< or the date of the modes "inna data"
inline constexpr TableMessage DetailsChanged{1142}; ///< positions or VAT; see `EntryDetails::SetPositionsChanged`
inline constexpr TableMessage CurrencyChanged{1155};
inline constexpr TableMessage PositionEdit{1165}; ///< before it starts: a veto ends it
inline constexpr TableMessage RateChanged{1168};
inline constexpr TableMessage NoInternalInvoiceType{1169};
inline constexpr TableMessage ContractorChanged{1170};
inline constexpr TableMessage EntryDateChanged{1173};
inline constexpr TableMessage ContractorCleared{1179};
inline constexpr TableMessage VatInPlnChanged{1182}; ///< or changed back, when that was refused
} // namespace LedgerMessage
