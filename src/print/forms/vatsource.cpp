/*
 * Assembles what a VAT form is printed from: the declaration's current row, the current taxpayer
 * and the name of the form. Forms other than VAT-12 also get the sum of sales and, from a count in
 * the ledger, the number of pages for the unpaid sales.
 */
#include "print/forms/vatsource.h"

#include "core/fieldhelpers.h"
#include "core/opendatabase.h"
#include "data/taxpayer.h"
#include "ledger/vat7.h"

/// Sales whose VAT the firm lowered in the period because they stayed unpaid: each stands on a notice to the buyer.
static int unpaidSales(const DeclarationPeriod &period)
{
    // Lines of one document are summed first, so an invoice with several lines counts once. A
    // group with net 0 and VAT -23 still counts, one with 0 and 0 doesn't.
    return database()
        .value(R"(SELECT count(*) FROM (
                      SELECT sum(v."Netto") AS net, sum(v."Vat") AS vat
                      FROM firm."KSIEGVAT" v JOIN firm."KSIEGA" k ON k."@I"=v."@IKsiega"
                      WHERE v."Debt" AND v."Rodzaj"=1 AND k."Rodzaj"=1 AND v."Data Vat" BETWEEN ?1 AND ?2
                      GROUP BY k."Nr dowodu", k."Data wystawienia", k."Termin", k."@IKontrah")
                  WHERE net<0 OR (vat<0 AND net<=0))",
               {period.from(), period.to()})
        .toInt();
}

Declaration vatPrintOf(const Dataset &declaration, int code, bool correction)
{
    Declaration print = {.row = CurrentRow(declaration), .taxpayer = CurrentTaxpayer()};
    print.options.correction = correction;
    print.form = code == PrintKind::Vat12 ? "VAT-12" : vat7FormOf(print.row);
    if (code == PrintKind::Vat12) // taxi drivers have neither this total nor such notices
        return print;
    Row &row = print.row;
    if (const Currency total = Vat7SalesTotal(row); !total.isZero())
        row.set("S_razem", total);
    const bool quarter = row["@VAT7K"].asBoolean() || row["@VAT7D"].asBoolean();
    constexpr int salesOnPage = 8;
    const int sales =
        unpaidSales({print.year(), print.month(), quarter ? VatDeclaration::Quarterly : VatDeclaration::Monthly});
    // Rounds up: 8 sales take one page, 9 take two, none take none.
    print.VatZdPageCount = (sales + salesOnPage - 1) / salesOnPage;
    return print;
}
