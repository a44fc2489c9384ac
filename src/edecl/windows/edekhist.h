#pragma once

#include "ui/windows/tlform.h"

/// The e-declarations that were sent, with their receipts.
class TfrmEdekHist : public TLForm {
public:
    /// `history` is one of those that `TdtmEdek` has.
    explicit TfrmEdekHist(QzTable &history, QWidget *parent = nullptr);

    // Each shows one, or says that nothing was sent.
    static void showVatHistory(int year); ///< the current firm's declarations of VAT
    static void ShowPitHistory(int year, int owner);
    static void ShowPitHistory(); ///< all owners, and the registration forms of all firms

protected:
    void followRow() override;
    void GridPopupMenuPopup() override;

private:
    static void showRows(QzTable &history, const QString &filter);
    void printReceipt();

    QAction *m_print;
};
