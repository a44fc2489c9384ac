#pragma once

#include "engine/table.h"
#include "ledger/takings.h"
#include <QWidget>

class CalcEdit;
class PanelDialog;
class PositionMarks;
class QPushButton;
class QzDateEdit;
class TdtmKsiega;

/// "Struktura": divides takings without invoices among the VAT rates, in the proportion in which goods were bought. It
/// gives the entry a position for each rate. These take the place of a new one that is being typed.
class TfrmRozbijSprzedaz : public QWidget {
public:
    explicit TfrmRozbijSprzedaz(TdtmKsiega &ledger);
    ~TfrmRozbijSprzedaz() override;

    bool Execute(QWidget *parent); ///< whether the entry got any

private:
    VatRate rateOf(const TakingsRate &group) const { return m_newRates ? group.since : group.before; }
    void showSplit(const ByRate &bought, const ByRate &sold);
    bool split();
    void addPositions();

    TdtmKsiega &m_ledger;
    const bool m_newRates; ///< those since 2011
    MemoryTable m_rows; ///< a row for each rate, and their sum
    DataSource m_source;
    QzDateEdit *m_from, *m_to;
    CalcEdit *m_takings;
    PositionMarks *m_marks;
    ByRate m_sold{};
};
