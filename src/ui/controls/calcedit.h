#pragma once

#include "base/currency.h"
#include "ui/controls/dbcontrols.h"
#include <QSpinBox>

/// A pocket calculator for amounts: digits, a comma or point, + - * / = in the order of pressing, "C" clears.
class Calculator {
public:
    explicit Calculator(Currency start = {}) : m_result(start) { }
    void press(QChar key);
    Currency value() const;
    QString display() const; ///< with a decimal comma, as it is being typed

private:
    Currency m_result; ///< what was computed so far
    QString m_typed; ///< the number being typed; empty right after an operation
    QChar m_operation;
};

/// An amount, bound or not, with a calculator that drops down (Alt+Down).
class CalcEdit : public QzDBEdit {
    Q_OBJECT

public:
    explicit CalcEdit(QWidget *parent = nullptr);
    CalcEdit(DataSource &source, const QString &field, QWidget *parent = nullptr);

    bool isRate = false; ///< it holds no money, but a share or a rate
    Currency value() const; ///< 0 when empty; throws when the text is no amount
    void setValue(Currency value);

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    void showCalculator();
};

/// A whole number with arrows.
class SpinEdit : public QSpinBox {
    Q_OBJECT

public:
    explicit SpinEdit(int from = 0, int to = 99, QWidget *parent = nullptr);

protected:
    void keyPressEvent(QKeyEvent *event) override;
};
