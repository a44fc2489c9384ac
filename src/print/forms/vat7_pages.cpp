/*
 * Every page writer is an instantiation of the template write, which fixes an edition, a page
 * number and the sections to draw. A call works out the form and its look, lets the sections draw
 * on one FormPage, pads the foot and saves. Editions are counted as VAT-7 counts them, for all
 * three forms, and vatPages finds the writers in its tables by that number. So lookOf,
 * gapAboveTag, the section lists and the tables have to agree on how many pages an edition has.
 */
#include "core/messages.h"
#include "print/forms/vat7.h"

// Which sections stand on which page of VAT-7, VAT-7K and VAT-7D, and which form a period has.

namespace {

// The kind of print decides first, so a VAT-7D never reaches the question of quarters. Edition 14
// becomes VAT-7D(5), VAT-7K(8) or VAT-7(14).
FormVariant formOfEdition(const TVAT7 &print, int edition)
{
    if (print.PrintCode == PrintKind::Vat7D)
        return formVariant("VAT-7D", edition - 9);
    return print.quarterly() ? formVariant("VAT-7K", edition - 6) : formVariant("VAT-7", edition);
}

/// The values of a declaration, with the answers that its form asks for beside the row's columns.
Row vat7Values(const TVAT7 &print, int edition)
{
    Row values = vatValues(print);
    if (!print.WithData())
        return values;
    const bool quarterlyAdvances = print.PrintCode == PrintKind::Vat7D;
    // Editions 8 and 9 lose this value, edition 10 only as VAT-7D(1); VAT-7(10) and VAT-7K(4) keep
    // it.
    if (edition < 10 || (edition == 10 && quarterlyAdvances))
        values.set("REF_ID", QVariant());
    if (quarterlyAdvances) {
        // Only the sign counts: an amount above zero answers yes, zero answers no, and a negative
        // one leaves the first answer null.
        const int credited = (*print.row)["NADZP-Kwota"].asCurrency().sign();
        values.set("nadzp", credited < 0 ? QVariant() : credited > 0);
        // In editions 11 and 14 a negative amount answers no here instead of staying null: -50
        // gives null in VAT-7D(3) and false in VAT-7D(2).
        values.set("nadzp2", credited < 0 && edition != 11 && edition != 14 ? QVariant() : credited > 0);
    }
    values.set("vatzd", print.VatZdPageCount > 0);
    values.set("vatzdCount", print.VatZdPageCount > 0 ? QVariant(print.VatZdPageCount) : QVariant());
    return values;
}

FormLook lookOf(const FormVariant &form, int number)
{
    const bool advances = form.sister == 'D';
    FormLook look = {.file = "_v7", .pages = 2, .styles = WriteVat7PageStyles, .compact = form.edition >= 13};
    // Three pages have VAT-7D(1) to VAT-7D(4) and, of the others, VAT-7(11) and VAT-7K(5). The
    // number must equal that of the writers which vatPages lists for the edition.
    if (advances ? form.edition < 14 : form.edition == 11)
        look.pages = 3;
    // The height depends on the page as well as the edition: VAT-7(14) gets 17 on page 1 and 18 on
    // page 2, VAT-7D(5) gets 19 and 14.
    if (advances)
        look.boxHeight = form.edition == 14 && number == 2 ? 14 : 19;
    else
        look.boxHeight = form.edition < 12 ? 19 : number == 1 ? 17 : 18;
    return look;
}

/// What keeps the tag of a short page at the foot of the sheet.
int gapAboveTag(const FormVariant &form, int number)
{
    // The first condition that holds wins: VAT-7D(1) gets 100 on page 2 and 330 on page 3,
    // VAT-7D(2) gets 70 and 0.
    if (form.sister == 'D')
        return form.edition == 14 || number == 1 ? 0
            : form.edition == 10                 ? (number == 2 ? 100 : 330)
            : number == 2                        ? 70
                                                 : 0;
    return form.edition != 11 || number == 1 ? 0 : number == 2 ? 70 : 490;
}

/// A page of an edition, with its sections: the 13th is VAT-7(13), VAT-7K(7) and VAT-7D(4).
template <int edition, int number, Vat7Section *...sections>
QString write(Printout &printout, int document, const TVAT7 &print)
{
    // The warnings come with page 1 alone, so a form of three pages doesn't repeat them.
    if (number == 1)
        for (const QString &missing : missingTaxpayerData(print))
            WarningMsg(missing);
    // The form is known only when printing, as the same writer serves VAT-7 and VAT-7K.
    const FormVariant form = formOfEdition(print, edition);
    // The sections draw on this page one after the other; the comma fold keeps the order of the
    // template's arguments.
    FormPage p(printout, document, form, lookOf(form, number), number, vat7Values(print, edition));
    (sections(p, print), ...);
    if (const int gap = gapAboveTag(form, number))
        p.gap(gap);
    return p.save();
}

} // namespace

// Edition 8 is the one with vat7Notes on page 1; from edition 9 on they close the last page.
Vat7PageWriter WriteVAT7_8Page1 = write<8, 1, vat7Head, vat7OutputTax, vat7TransportTax, vat7OutputTotals, vat7Notes>;
Vat7PageWriter WriteVAT7_8Page2 = write<8, 2, vat7CarriedTax, vat7InputTax, vat7Settlement, vat7Activities,
                                        vat7Attachments, vat7Statement, vat7OfficeNotes>;

Vat7PageWriter WriteVAT7_9Page1 = write<9, 1, vat7Head, vat7OutputTax, vat7TransportTax, vat7OutputTotals>;
Vat7PageWriter WriteVAT7_9Page2 = write<9, 2, vat7CarriedTax, vat7InputTax, vat7Settlement, vat7Activities,
                                        vat7Attachments, vat7Statement, vat7OfficeNotes, vat7Notes>;

Vat7PageWriter WriteVAT7_10Page1 = write<10, 1, vat7Head, vat7OutputTax, vat7TransportTax, vat7OutputTotals>;
Vat7PageWriter WriteVAT7_10Page2 = write<10, 2, vat7CarriedTax, vat7InputTax, vat7Settlement, vat7Activities,
                                         vat7Attachments, vat7Statement, vat7OfficeNotes, vat7Notes>;

Vat7PageWriter WriteVAT7_11Page1 = write<11, 1, vat7Head, vat7OutputTax>;
Vat7PageWriter WriteVAT7_11Page2 = write<11, 2, vat7TransportTax, vat7OutputTotals, vat7CarriedTax, vat7InputTax,
                                         vat7Settlement, vat7Activities, vat7Attachments, vat7Statement>;
Vat7PageWriter WriteVAT7_11Page3 = write<11, 3, vat7OfficeNotes, vat7Notes>;

Vat7PageWriter WriteVAT7_12Page1 = write<12, 1, vat7Head, vat7OutputTax, vat7TransportTax>;
Vat7PageWriter WriteVAT7_12Page2 = write<12, 2, vat7OutputTotals, vat7CarriedTax, vat7InputTax, vat7Settlement,
                                         vat7Activities, vat7Attachments, vat7Statement, vat7OfficeNotes, vat7Notes>;

Vat7PageWriter WriteVAT7_13Page1 = write<13, 1, vat7Head, vat7OutputTax, vat7TransportTax, vat7OutputTotals>;
Vat7PageWriter WriteVAT7_13Page2 = write<13, 2, vat7CarriedTax, vat7InputTax, vat7Settlement, vat7Activities,
                                         vat7Attachments, vat7Statement, vat7OfficeNotes, vat7Notes>;

// In edition 14 vat7CarriedTax stands on page 1 already, as it does in VAT-7D(5).
Vat7PageWriter WriteVAT7_14Page1 =
    write<14, 1, vat7Head, vat7OutputTax, vat7TransportTax, vat7OutputTotals, vat7CarriedTax>;
Vat7PageWriter WriteVAT7_14Page2 = write<14, 2, vat7InputTax, vat7Settlement, vat7Activities, vat7Attachments,
                                         vat7Statement, vat7OfficeNotes, vat7Notes>;

// The name counts VAT-7D's own editions and the template argument counts VAT-7's, so 1 goes with
// 10. VAT-7(10) can't share these writers, because the sections take three pages here and two
// there.
Vat7PageWriter WriteVAT7D_1Page1 = write<10, 1, vat7Head, vat7OutputTax, vat7TransportTax, vat7OutputTotals>;
Vat7PageWriter WriteVAT7D_1Page2 = write<10, 2, vat7CarriedTax, vat7InputTax, vat7Settlement, vat7Activities>;
Vat7PageWriter WriteVAT7D_1Page3 = write<10, 3, vat7Attachments, vat7Statement, vat7OfficeNotes, vat7Notes>;

Vat7PageWriter WriteVAT7D_2Page1 = write<11, 1, vat7Head, vat7OutputTax>;
Vat7PageWriter WriteVAT7D_2Page2 =
    write<11, 2, vat7TransportTax, vat7OutputTotals, vat7CarriedTax, vat7InputTax, vat7Settlement, vat7Activities>;
Vat7PageWriter WriteVAT7D_2Page3 = write<11, 3, vat7Attachments, vat7Statement, vat7OfficeNotes, vat7Notes>;

Vat7PageWriter WriteVAT7D_3Page1 = write<12, 1, vat7Head, vat7OutputTax>;
Vat7PageWriter WriteVAT7D_3Page2 =
    write<12, 2, vat7TransportTax, vat7OutputTotals, vat7CarriedTax, vat7InputTax, vat7Settlement, vat7Activities>;
Vat7PageWriter WriteVAT7D_3Page3 = write<12, 3, vat7Attachments, vat7Statement, vat7OfficeNotes, vat7Notes>;

Vat7PageWriter WriteVAT7D_4Page1 = write<13, 1, vat7Head, vat7OutputTax, vat7TransportTax, vat7OutputTotals>;
Vat7PageWriter WriteVAT7D_4Page2 = write<13, 2, vat7CarriedTax, vat7InputTax, vat7Settlement, vat7Activities>;
Vat7PageWriter WriteVAT7D_4Page3 = write<13, 3, vat7Attachments, vat7Statement, vat7OfficeNotes, vat7Notes>;

Vat7PageWriter WriteVAT7D_5Page1 =
    write<14, 1, vat7Head, vat7OutputTax, vat7TransportTax, vat7OutputTotals, vat7CarriedTax>;
Vat7PageWriter WriteVAT7D_5Page2 = write<14, 2, vat7InputTax, vat7Settlement, vat7Activities, vat7Attachments,
                                         vat7Statement, vat7OfficeNotes, vat7Notes>;

std::vector<VatPageWriter *> vatPages(const TVAT7 &print)
{
    const FormVariant form = print.FormVersion();
    // VAT-12 leaves before the tables are asked, as they hold no writers for it.
    if (print.PrintCode == PrintKind::Vat12)
        return {form.variant == 1 ? WriteVAT12_1Page : WriteVAT12_2Page};
    static const std::map<int, std::vector<VatPageWriter *>>
        editions = {{8, {WriteVAT7_8Page1, WriteVAT7_8Page2}},
                    {9, {WriteVAT7_9Page1, WriteVAT7_9Page2}},
                    {10, {WriteVAT7_10Page1, WriteVAT7_10Page2}},
                    {11, {WriteVAT7_11Page1, WriteVAT7_11Page2, WriteVAT7_11Page3}},
                    {12, {WriteVAT7_12Page1, WriteVAT7_12Page2}},
                    {13, {WriteVAT7_13Page1, WriteVAT7_13Page2}},
                    {14, {WriteVAT7_14Page1, WriteVAT7_14Page2}}},
        editionsD = {{10, {WriteVAT7D_1Page1, WriteVAT7D_1Page2, WriteVAT7D_1Page3}},
                     {11, {WriteVAT7D_2Page1, WriteVAT7D_2Page2, WriteVAT7D_2Page3}},
                     {12, {WriteVAT7D_3Page1, WriteVAT7D_3Page2, WriteVAT7D_3Page3}},
                     {13, {WriteVAT7D_4Page1, WriteVAT7D_4Page2, WriteVAT7D_4Page3}},
                     {14, {WriteVAT7D_5Page1, WriteVAT7D_5Page2}}};
    // VAT-7K shares the table of VAT-7. An edition that isn't in the table, such as 9 for VAT-7D,
    // throws std::out_of_range here.
    return (form.sister == 'D' ? editionsD : editions).at(form.edition);
}
