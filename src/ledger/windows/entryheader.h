#pragma once

#include "ledger/windows/entrylook.h"
#include "ui/controls/fieldcontrols.h"
#include <QWidget>

class ContractorAddress;
class DataSource;
class QHBoxLayout;
class QLabel;

/// The head of an entry: its number and contractor, what happened, its dates, currency and amount.
class EntryHeader : public QWidget {
public:
    explicit EntryHeader(DataSource &entry);

    void arrange(const EntryLook &look);
    /// Enter in `control` passes by what the chosen contractor brings along: his tax number and his currency.
    QWidget *nextAfter(const QWidget &control) const;
    ContractorAddress &contractor() const { return *m_contractor; }
    QWidget *control(const QString &field) const { return m_fields.control(field); }

    QHBoxLayout *marks; ///< beside the number: what a window adds
    QHBoxLayout *rates; ///< behind the exchange rate

private:
    QWidget *makeParties();
    QWidget *makeDates();
    QWidget *makeAmounts();
    void arrangeRate(const EntryLook &look);

    DataSource &m_entry;
    FieldControls m_fields;
    ContractorAddress *m_contractor = nullptr;
    QLabel *m_locked = nullptr; ///< why fields can't be changed
    QWidget *m_toBook = nullptr; ///< what is left of the whole amount
};
