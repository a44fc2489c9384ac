#pragma once

#include "cash/bookable.h"
#include "ui/windows/queryform.h"

class PeriodBox;
class QLabel;

/// "AUTOMATYCZNE": payments of ledger entries that the current report doesn't have yet. "Wybierz" books the highlighted
/// ones, or the current one, each as an item of its own.
class TfrmKpAuto : public T_frmQueryForm {
public:
    explicit TfrmKpAuto(QWidget *parent = nullptr);

    /// Shows it for receipts (0) or payouts (1) of that report. Answers whether anything was booked.
    bool book(const QString &caption, int side, const CashReport &report);

protected:
    void FormShow() override;
    void RunQuery() override;
    void DefaultParameters() override;
    void AfterFilterChange() override;
    void ToggleHighlight(int id, int high1) override;
    void AfterHighlightRemove() override { showSums(); }
    void AfterHighlightsChanged() override;
    void AfterScrollHook() override { showSums(); }
    void btnCloseClick() override;

private:
    BookablePayments wanted() const;
    void dueChanged();
    void showState();
    void showSums();
    bool mayPick() const; ///< the current row
    QList<int> chosen();

    CashReport m_report;
    int m_side = 0;
    bool m_booked = false;
    PeriodBox *m_due;
    QWidget *m_ofReport, *m_form;
    QLabel *m_sums;
};

/// Opens it from the window of the items.
bool bookPayments(int side, QWidget *parent);
