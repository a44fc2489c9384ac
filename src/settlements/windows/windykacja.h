#pragma once

#include "settlements/letterkinds.h"
#include "settlements/windows/itemswindow.h"

class QzDBLookupComboBox;

/// "WINDYKACJA": what others owe the firm, since when, and the letters that say so: for the highlighted instalments, or
/// for all of the current row's contractor.
class TfrmWindykacja : public ItemsWindow {
    Q_OBJECT

public:
    explicit TfrmWindykacja(QWidget *parent = nullptr);

    int Contractor = 0; ///< the next show is about him alone; 0: everybody
    int Entry = 0; ///< about this document alone

protected:
    QStringList subject() const override;
    std::optional<int> contractor() const override;
    void FormShow() override;
    void RestoreParameters() override;
    void DefaultParameters() override;
    void showState() override;
    void ppmF3Popup(QMenu &menu) override;

private:
    void write(LetterKind kind);
    SettlementItems itemsFor(LetterKind kind) const;

    QzDBLookupComboBox *m_contractor;
};

/// Debt collection for one ledger entry, modal. Throws for entries that have no receivables, without the right to it,
/// and when everything was or may still be paid in time.
void showDebtCollection(int entry);
