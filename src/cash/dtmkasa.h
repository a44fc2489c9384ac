#pragma once

#include "cash/booking.h"
#include "cash/items.h"
#include "cash/reports.h"
#include "core/datamodule.h"

/// Cash and bank: the reports of the firm's cash desks and bank accounts, their items, and the payments of documents
/// that these settle. An item and what it pays always say the same: what follows from it for its report and for the
/// documents is stored with it.
///
/// What other modules know of an item they write as values, by `BookCashItems` in booking.h. The tables here are those
/// in which the user types. Each subject has its rules in a class and file of its own, listed below.
class TdtmKasa : public DataModule, public CashModes {
public:
    TdtmKasa();

    QzTable tblKasa{*this, "tblKasa", "KASA"};
    QzTable tblKP{*this, "tblKP", "KP"}; ///< items of the current report
    QzTable tblKPPoz{*this, "tblKPPoz", "PLATNOSC"}; ///< payments that the current item settled
    QzTable tblOpis{*this, "tblOpis", "KPOPIS"};
    QzTable tblKasy{*this, "tblKasy", "DOCTYPE"}; ///< cash desks

    CurrentCash current{tblKasa, tblKP, tblKPPoz, tblKasy, *this};
    ClosedReports closedReports{current};
    ReportPeriods periods{current};
    CashReports reports{current, closedReports, periods};
    AgreedDeclarations agreed; ///< in this edit of an item: closed ones in which VAT changes
    ItemDocuments documents{current, agreed};
    CashItems items{current, closedReports, documents, agreed, tblOpis};

    void open();

    // --- What windows and other modules know by these names
    void ShowStored() { current.ShowStored(); }
    CashReport CurrentReport() const { return current.report(); }
    PayingItem CurrentItem() const { return current.item(); }
    bool IsRateKnown() const { return current.IsRateKnown(); }
    void ToggleClosed() { closedReports.ToggleClosed(); }
    void CheckReportOpen(int report) { closedReports.CheckReportOpen(report); }
    void CheckReportOpen() { closedReports.CheckReportOpen(); }
    void PayInstalments(const QList<int> &payments) { documents.PayInstalments(payments); }
    void CheckInterestOf(const QList<int> &payments) { documents.CheckInterestOf(payments); }
    void TakeNewRate() { items.TakeNewRate(); }
    CashItemKind KindToChangeTo() const { return items.KindToChangeTo(); }
    void ChangeKind(CashItemKind kind) { items.ChangeKind(kind); }
};
