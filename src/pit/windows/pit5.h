#pragma once

#include "pit/windows/taxrecords.h"

/// The advances on an owner's income tax, by the scale (PIT-5) or at 19 % (PIT-5L).
class TfrmPIT5 : public TaxRecordsWindow {
public:
    explicit TfrmPIT5(TaxKind settlement, QWidget *parent = nullptr);

protected:
    bool isFiled() const override { return m_settlement == TaxKind::Pit5L && isLastOfYear(); }
    void FormShow() override;
    void followRow() override;
    void PrintMenuPopup() override;
    void GridPopupMenuPopup() override;

private:
    QWidget *makeIncomePage();
    QWidget *makeIncomeDeductionsPage();
    QWidget *makeTaxDeductionsPage();
    QWidget *makeAdvancePage();
    QWidget *makeInformationPage();
    QString reckonedTax() const; ///< how its line is called
    void printAdvance();
    void printReturn();
    void exportReturn();
    void printStatement();

    QString m_remarks; ///< below the last statement, offered for the next one
    QWidget *m_kinds = nullptr; ///< of deductions, which the declaration of a month names
    QAction *m_listed = nullptr; ///< firms on PIT-5/A; in diagnostics mode
    // What these amounts are called depends on the row.
    QLabel *m_tax = nullptr;
    QLabel *m_before = nullptr;
    QLabel *m_advance = nullptr;
};
