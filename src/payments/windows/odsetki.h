#pragma once

#include "payments/dtmplatnosc.h"
#include "ui/windows/tlprform.h"
#include <QDialog>

class CalcEdit;
class QComboBox;
class QLabel;
class QzDateEdit;

/// "Odsetki": the yearly rates for late payments, statutory and tax ones, with their periods.
class TfrmOdsetkiN : public TLPRForm {
public:
    explicit TfrmOdsetkiN(QWidget *parent = nullptr);
};

/// "Kalkulator odsetkowy": the interest on an amount that came late.
class TfrmCalcOdsetki : public QDialog {
public:
    explicit TfrmCalcOdsetki(QWidget *parent = nullptr);

protected:
    bool eventFilter(QObject *field, QEvent *event) override;

private:
    void compute();

    QComboBox *m_kind;
    CalcEdit *m_amount;
    QzDateEdit *m_due, *m_paid;
    QLabel *m_days, *m_rate, *m_interest, *m_total;
};
