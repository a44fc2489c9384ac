#pragma once

#include "pit/windows/taxrecords.h"

/// The lump-sum tax on an owner's recorded revenue.
class TfrmPIT28 : public TaxRecordsWindow {
public:
    explicit TfrmPIT28(QWidget *parent = nullptr);

protected:
    bool isFiled() const override { return isLastOfYear(); }
    void followRow() override;
    void PrintMenuPopup() override;
    void GridPopupMenuPopup() override;

private:
    QWidget *makeRevenuePage();
    QWidget *makeRevenueDeductionsPage();
    QWidget *makeLumpSumPage();
    QWidget *makeTaxDeductionsPage();
    QWidget *makeInformationPage();
    void printReturn();

    QTabWidget *m_pages;
    QWidget *m_information;
    QWidget *m_donation;
    QWidget *m_revenueDeductions, *m_housing, *m_foreign, *m_taxDeductions, *m_due;
};
