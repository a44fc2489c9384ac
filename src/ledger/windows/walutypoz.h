#pragma once

#include "ui/windows/tlprform.h"

/// The rates of one currency, to choose the one of an entry, or to type one that is missing.
class TfrmWalutyPoz : public TLPRForm {
public:
    explicit TfrmWalutyPoz(int currency, QWidget *parent = nullptr);

protected:
    void tableMessage(QzTable &table, TableMessage message) override;

private:
    const int m_currency;
    QzTable m_rates;
};

/// Lets a lookup combo for the rate of an entry choose among those of its currency.
void offerRates(QWidget &combo, DataSource &entry);
