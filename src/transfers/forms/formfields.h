#pragma once

#include "base/row.h"
#include <QHash>
#include <QPointF>
#include <QSizeF>

class TPrintPrzelCfg;

// The bank's forms for transfers and deposits, in millimetres. One section lies on its long side, 148.5 × 105; its
// boxes stand in a grid of 27 columns and 9 rows.

/// A box for what is typed.
struct FormField {
    const char *name; ///< the shifts of pre-printed forms are kept by it
    int row, cell, cells; ///< place in the grid, and one sign for each cell
    const char *label = ""; ///< above it
    const char *column = ""; ///< whose value stands there; "" where it is put together
    bool isAccount = false; ///< marks after the check digits and after each four

    QPointF corner() const { return {7 + 5.0 * cell, 4 + 8.5 * row}; }
    double width() const { return 5.0 * cells; }
};

struct TransferForm {
    QList<FormField> fields;
    QStringList printed{}; ///< lines that stand on the form in place of the payee
};
const TransferForm &transferForm(int kind); ///< 0 ordinary, 1 taxes, 2 ZUS

/// What stands in each field. A deposit has the amount in words where a transfer has the payer's account.
QHash<QString, QString> formTexts(const Row &transfer, const TPrintPrzelCfg &config);

/// How sections lie on a sheet: copies of one transfer, for the bank, the payee and the payer.
struct SheetLayout {
    QSizeF paper;
    double size; ///< of a section, 1 for true
    QList<std::pair<QPointF, const char *>> sections; ///< corner and name
};
const SheetLayout *sheetLayout(const TPrintPrzelCfg &config); ///< null for a layout that doesn't exist
