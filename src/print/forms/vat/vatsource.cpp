#include "print/forms/vat/vatsource.h"

#include "core/fieldhelpers.h"
#include "data/taxpayer.h"
#include "vat/unpaidsales.h"
#include "vat/vat7.h"

Declaration vatPrintOf(const Dataset &declaration, int code, bool correction, const Firm &firm)
{
    Declaration print = {.row = currentRow(declaration), .taxpayer = firmTaxpayer(firm.number)};
    print.options.correction = correction;
    print.form = code == PrintKind::Vat12 ? "VAT-12" : vat7FormOf(print.row);
    if (code == PrintKind::Vat12) // taxi drivers have neither this total nor such notices
        return print;
    Row &row = print.row;
    if (const Currency total = Vat7SalesTotal(row); !total.isZero())
        row.set("S_razem", total);
    const bool quarter = row["@VAT7K"].asBoolean() || row["@VAT7D"].asBoolean();
    print.unpaidSales = unpaidSalesOf(
        {print.year(), print.month(), quarter ? VatDeclaration::Quarterly : VatDeclaration::Monthly}, firm);
    return print;
}
