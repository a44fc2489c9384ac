#pragma once

#include "ui/windows/tlprform.h"

/// The rates of one currency, to choose the one of an entry, or to type one that is missing.
class TfrmWalutyPoz : public TLPRForm {
public:
    explicit TfrmWalutyPoz(int currency, QWidget *parent = nullptr);

private:
    QzTable m_rates;
};

/// A window was left in which rates can be typed: unless something else was chosen there, the entry being typed takes
/// the new one of its day. Answers `chosen`.
int afterRates(int chosen, int current);

QString perUnit(int unit); ///< " / 100" behind the name of a rate that is for more than one

/// A rate of an entry, with the list of days that have one of the central bank's. Whoever types it does without the
/// bank: "NBP" goes off.
QWidget *rateFields(FieldControls &fields, DataSource &entry, const EntryField &rate, const char *day);
