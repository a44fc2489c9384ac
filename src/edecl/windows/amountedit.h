#pragma once

#include "base/currency.h"
#include <QLineEdit>

/// An amount that is typed; shown with thousands and two decimals once it is left.
class AmountEdit : public QLineEdit {
    Q_OBJECT

public:
    explicit AmountEdit(QWidget *parent = nullptr);
    Currency value() const; ///< 0 while the text is no amount
    void setValue(Currency value);
};
