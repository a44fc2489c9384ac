#pragma once

#include "engine/table.h"
#include "entries/takings.h"
#include <QWidget>

class CalcEdit;
class PositionMarks;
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
    void showSplit(const ByRate &bought, const ByRate &sold);
    bool split();
    void addPositions();

    TdtmKsiega &m_ledger;
    const QDate m_day; ///< on which the takings were sold
    MemoryTable m_rows; ///< a row for each rate, and their sum
    DataSource m_source;
    QzDateEdit *m_from, *m_to;
    CalcEdit *m_takings;
    PositionMarks *m_marks;
    ByRate m_sold{};
};
