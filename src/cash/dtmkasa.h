#pragma once

#include "cash/booking.h"
#include "cash/items.h"
#include "cash/reports.h"
#include "core/datamodule.h"

/// Cash and bank: the reports of the firm's cash desks and bank accounts, their items, and the payments of documents
/// that these settle. An item and what it pays always say the same: what follows from it for its report and for the
/// documents is stored with it.
///
/// What other modules know of an item they write as values, by `bookCashItems` in booking.h. The tables here are those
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
    void showStored() { current.showStored(); }
    CashReport currentReport() const { return current.report(); }
    PayingItem currentItem() const { return current.item(); }
    bool isRateKnown() const { return current.isRateKnown(); }
    void ToggleClosed() { closedReports.ToggleClosed(); }
    void checkReportOpen(int report) { closedReports.checkReportOpen(report); }
    void checkReportOpen() { closedReports.checkReportOpen(); }
    void pay(const QList<int> &payments) { documents.pay(payments); }
    void checkInterestOf(const QList<int> &payments) { documents.checkInterestOf(payments); }
    void takeNewRate() { items.takeNewRate(); }
    CashItemKind kindToChangeTo() const { return items.kindToChangeTo(); }
    void changeKind(CashItemKind kind) { items.changeKind(kind); }
};
