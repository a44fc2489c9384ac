#pragma once

#include "base/currency.h"
#include <QDate>
#include <QString>

/// A sale whose VAT the firm lowered because the buyer did not pay.
struct UnpaidSale {
    QString number;
    QDate issued, due;
    QString buyer; ///< name and address; "" when they aren't stored any more
    QString nip;
    Currency net, vat; ///< what was taken off, above 0
};
