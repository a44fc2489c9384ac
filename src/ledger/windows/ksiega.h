#pragma once

#include "ledger/windows/ksieganv.h"

class QGridLayout;
class VatPage;

/// The ledger of a firm that pays VAT: the same window, with the VAT of each entry, its marks for the VAT registers,
/// and what belongs to advance and internal invoices.
class TfrmKsiega : public TfrmKsiegaNV {
public:
    explicit TfrmKsiega(QWidget *parent = nullptr);

protected:
    void FormShow() override;
    void SetDate() override;
    void tableMessage(QzTable &table, TableMessage message) override;
    void arrangeEntry(const EntryLook &look) override;
    void addListActions(QMenu &menu) override;
    void PrintMenuPopup() override;
    void goOn() override;

private:
    QWidget *makeMarks();
    QWidget *makeInvoice();
    void offerDeclarations();
    void openDeclarations(const QString &command);
    void offerAdvances();
    void showAdvances(bool onlyOpen);

    VatPage *m_vat;
    QWidget *m_invoice = nullptr;
    QList<std::pair<QString, QAction *>> m_declarations; ///< the buttons that open their windows, by command
    QGridLayout *m_marks = nullptr;
    QWidget *m_summary = nullptr; ///< the number of the sales summary that has the entry
};
