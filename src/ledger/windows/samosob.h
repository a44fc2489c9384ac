#pragma once

#include "engine/table.h"
#include "entries/cars.h"
#include <QWidget>

class PositionMarks;
class RadioBox;
class TdtmKsiega;

/// "Samochód": the purchase, leasing or costs of a passenger car, whose VAT is deducted only in part. It gives the
/// entry its positions. Where one is just being typed, they begin with its amounts and take its place.
class TfrmSamOsob : public QWidget {
public:
    explicit TfrmSamOsob(TdtmKsiega &ledger);
    ~TfrmSamOsob() override;

    bool Execute(QWidget *parent); ///< whether the entry got any

private:
    void beginWithPosition();
    void amountTyped(Typed which);

    TdtmKsiega &m_ledger;
    const CarDeduction m_deduction;
    const VatRate m_rate;
    MemoryTable m_row; ///< one row: the amounts
    DataSource m_source;
    RadioBox *m_kind, *m_purpose;
    PositionMarks *m_marks;
    QWidget *m_net;
};
