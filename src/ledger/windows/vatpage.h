#pragma once

#include "ledger/dtmksiega.h"
#include "ledger/windows/entrylook.h"
#include "ui/grid/detailsbox.h"

class ChoiceBox;
class QCheckBox;

/// How the VAT of an entry is settled, and its rows in the VAT register. They follow from positions and payments; with
/// "Korekta VAT" the user types them himself.
class VatPage : public DetailsBox {
public:
    VatPage(TdtmKsiega &ledger, DataSource &entry);

    void arrange(const EntryLook &look);

private:
    void offerDate();
    void switchCorrection();
    bool hasBadDebts() const;

    TdtmKsiega &m_ledger;
    EntryLook m_look;
    bool m_arranged = false;
    ChoiceBox *m_mode;
    QWidget *m_settled;
    QCheckBox *m_correction;
};
