#pragma once

#include "ui/windows/tlprform.h"

/// The rates of one currency, to choose the one of an entry, or to type one that is missing.
class TfrmWalutyPoz : public TLPRForm {
public:
    explicit TfrmWalutyPoz(int currency, QWidget *parent = nullptr);

private:
    QzTable m_rates;
};

QString perUnit(int unit); ///< " / 100" behind the name of a rate that is for more than one

/// A rate of an entry, with the list of days that have one of the central bank's. Whoever types it does without the
/// bank: "NBP" goes off.
QWidget *rateFields(FieldControls &fields, DataSource &entry, const EntryField &rate, const char *day);
