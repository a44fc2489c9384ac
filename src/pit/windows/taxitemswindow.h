#pragma once

#include "pit/dtmpit.h"
#include "ui/windows/tlprform.h"

/// Where the income of a row comes from: firm by firm, in full and by the owner's share. Amounts of the firm can be
/// typed over those of its books, and be taken from there again.
class TaxItemsWindow : public TLPRForm {
public:
    explicit TaxItemsWindow(TaxKind settlement, QWidget *parent = nullptr);

protected:
    void FormShow() override;
    void followRow() override;
    void AfterCallStatus() override;
    void SetStatusBar() override;
    void GridPopupMenuPopup() override;
    bool FormKeyDown(QKeyEvent &key) override;
    QString shownSum(const Field &field, Currency sum) const override;

private:
    void makeEntry();
    const QzTable &declaration() const;
    void takeFromBooks();

    const TaxKind m_settlement;
    QComboBox *m_period;
    QComboBox *m_firm;
    QAction *m_fromBooks;
};
