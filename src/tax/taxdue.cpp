#include "tax/taxdue.h"

#include "tax/incometax.h"

TaxDueFigures taxDueFigures(const Row &pit5, const Row &before, const TaxDueYear &year)
{
    const auto amount = [&pit5](const char *column) { return pit5[column].asCurrency(); };
    const bool linear = pit5["@PIT5L"].asBoolean();

    // A loss of the business first covers what raises the base.
    const Currency raise = amount("D_dochod").sign() > 0 ? amount("P_zwiekszenie")
                                                         : positive(amount("P_zwiekszenie") - amount("D_strata"));
    TaxDueFigures f;
    f.otherFromIncome = (amount("R_dochod") - (amount("O_dochod") + raise) - amount("O_spoleczne")).rounded();
    f.foreignTax = amount("Podatek_zagr") - before["Podatek_zagr"].asCurrency();
    f.otherFromTax = (amount("P_podatek") - amount("L_zdrowotne") - amount("Z_po_odlicz")).rounded();
    if (linear) // there the relief of art. 27g is all that is left, and it has a line of its own
        f.otherFromTax = {};

    f.linearTax = LinearTax(amount("P_podstawa"));
    const Currency deductions = amount("Podatek_zagr") + year.healthInsurance + amount("L_art27g");
    f.scaleTaxLeft = positive(year.scaleTax - deductions - f.otherFromTax);
    f.linearTaxLeft = positive(f.linearTax - deductions);
    return f;
}
