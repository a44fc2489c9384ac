#pragma once

#include "cash/itempayments.h"
#include "core/qztable.h"
#include "core/tablewindow.h"

/// What the windows of reports and items are told beside the messages of every table.
inline constexpr TableMessage CashDatesChanged{1145}; ///< of the report
inline constexpr TableMessage CashItemDateChanged{1146};
inline constexpr TableMessage CashContractorChanged{1073};
inline constexpr TableMessage CashRateChanged{1074};
inline constexpr TableMessage CashDescriptionsChanged{1150};
inline constexpr TableMessage CashCurrencyChanged{1155};
inline constexpr TableMessage CashReportScrolled{1157};

/// What windows choose for the next new row, and are told of it.
struct CashModes {
    bool NewIsOfBank = false; ///< the kind of the next new report
    CashItemKind NewKind = CashItemKind::Receipt; ///< of the next new item
    QString WhyThatDate; ///< of a new item that can't be of today, until another one is typed
};

/// The tables in which cash and bank are typed, with the report and item on which they stand.
struct CurrentCash {
    QzTable &tblKasa, &tblKP, &tblKPPoz, &tblKasy;
    CashModes &modes;

    CashReport report() const;
    PayingItem item() const;
    /// Until it is, only what is paid in the currency of the documents can be typed: the other amounts follow the rate.
    bool isRateKnown() const;
    bool hasDocuments() const; ///< the item pays some
    bool isFromStatement() const; ///< the item is: its amount is the bank's
    void showStored() const; ///< what was written beside the tables, where nothing is being typed
};
