#pragma once

#include "base/row.h"

/// What the statement of an owner's tax needs beside his row of PIT5.
struct TaxDueYear {
    Currency healthInsurance; ///< "L0_zdrowotne" of the year so far
    Currency scaleTax; ///< on the row's base, by the scale of its month
    bool paysDecemberEarly = false; ///< up to 2011 in one sum with the advance before it
};

/// What follows from the row. Amounts of past months are not kept apart in it, so some are what others leave.
struct TaxDueFigures {
    Currency otherFromIncome; ///< a loss, or deductions from income that have no line of their own
    Currency foreignTax; ///< of the row's month or quarter
    Currency otherFromTax; ///< deductions from the tax that have no line of their own
    // The same income taxed in either way
    Currency linearTax;
    Currency scaleTaxLeft, linearTaxLeft; ///< after the deductions, not below 0
};

/// `before` is the owner's row of the period before, in the same year; empty when there is none.
TaxDueFigures taxDueFigures(const Row &pit5, const Row &before, const TaxDueYear &year);
