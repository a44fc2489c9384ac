#include "core/messages.h"
#include "print/forms/vat7.h"

// Which sections stand on which page of VAT-7, VAT-7K and VAT-7D, and which form a period has.

namespace {

Form formOf(const TVAT7 &print, int edition)
{
    if (print.PrintCode == PrintKind::Vat7D)
        return {"VAT-7D", Html("(") + (edition - 9) + ")", edition == 14 ? 2 : 3, edition,
                'D',      &vat7dBoxes(edition - 9)};
    const int pages = edition == 11 ? 3 : 2;
    if (print.quarterly())
        return {"VAT-7K", Html("(") + (edition - 6) + ")", pages, edition, 'K', &vat7Boxes(edition)};
    return {"VAT-7", Html("(") + edition + ")", pages, edition, 0, &vat7Boxes(edition)};
}

/// The values of a declaration, with the answers that its form asks for beside the row's columns.
Row vat7Values(const TVAT7 &print, int edition)
{
    Row values = vatValues(print);
    if (!print.WithData())
        return values;
    const bool quarterlyAdvances = print.PrintCode == PrintKind::Vat7D;
    if (edition < 10 || (edition == 10 && quarterlyAdvances))
        values.set("REF_ID", QVariant());
    if (quarterlyAdvances) {
        const int credited = (*print.row)["NADZP-Kwota"].asCurrency().sign();
        values.set("nadzp", credited < 0 ? QVariant() : credited > 0);
        values.set("nadzp2", credited < 0 && edition != 11 && edition != 14 ? QVariant() : credited > 0);
    }
    values.set("vatzd", print.VatZdPageCount > 0);
    values.set("vatzdCount", print.VatZdPageCount > 0 ? QVariant(print.VatZdPageCount) : QVariant());
    return values;
}

int boxHeight(const TVAT7 &print, int edition, int number)
{
    if (print.PrintCode == PrintKind::Vat7D)
        return edition == 14 && number == 2 ? 14 : 19;
    return edition < 12 ? 19 : number == 1 ? 17 : 18;
}

/// What keeps the tag of a short page at the foot of the sheet.
int gapAboveTag(const Form &form, int number)
{
    if (form.sister == 'D')
        return form.pages < 3 || number == 1 ? 0
            : form.edition == 10             ? (number == 2 ? 100 : 330)
            : number == 2                    ? 70
                                             : 0;
    return form.edition != 11 || number == 1 ? 0 : number == 2 ? 70 : 490;
}

/// A page of an edition, with its sections: the 13th is VAT-7(13), VAT-7K(7) and VAT-7D(4).
template <int edition, int number, Vat7Section *...sections>
QString write(Printout &printout, int document, const TVAT7 &print)
{
    if (number == 1)
        for (const QString &missing : missingTaxpayerData(print))
            WarningMsg(missing);
    const Form form = formOf(print, edition);
    FormPage p(vatPage(printout, document, form, number, edition >= 13), form, vat7Values(print, edition),
               boxHeight(print, edition, number));
    (sections(p, print), ...);
    if (const int gap = gapAboveTag(form, number))
        p.gap(gap);
    return p.save(number);
}

} // namespace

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

Vat7PageWriter WriteVAT7_14Page1 =
    write<14, 1, vat7Head, vat7OutputTax, vat7TransportTax, vat7OutputTotals, vat7CarriedTax>;
Vat7PageWriter WriteVAT7_14Page2 = write<14, 2, vat7InputTax, vat7Settlement, vat7Activities, vat7Attachments,
                                         vat7Statement, vat7OfficeNotes, vat7Notes>;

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
    const int year = print.WithData() ? print.year() : 9999;
    const bool newest = year > 2013 || (year == 2013 && print.month() > 2);
    if (print.PrintCode == PrintKind::Vat12)
        return {newest ? WriteVAT12_2Page : WriteVAT12_1Page};
    if (print.PrintCode == PrintKind::Vat7D)
        return newest      ? std::vector{WriteVAT7D_5Page1, WriteVAT7D_5Page2}
            : year == 2013 ? std::vector{WriteVAT7D_4Page1, WriteVAT7D_4Page2, WriteVAT7D_4Page3}
            : year >= 2011 ? std::vector{WriteVAT7D_3Page1, WriteVAT7D_3Page2, WriteVAT7D_3Page3}
            : year == 2010 ? std::vector{WriteVAT7D_2Page1, WriteVAT7D_2Page2, WriteVAT7D_2Page3}
                           : std::vector{WriteVAT7D_1Page1, WriteVAT7D_1Page2, WriteVAT7D_1Page3};
    static const std::vector<VatPageWriter *> versions[] = {
        {WriteVAT7_8Page1, WriteVAT7_8Page2},   {WriteVAT7_9Page1, WriteVAT7_9Page2},
        {WriteVAT7_10Page1, WriteVAT7_10Page2}, {WriteVAT7_11Page1, WriteVAT7_11Page2, WriteVAT7_11Page3},
        {WriteVAT7_12Page1, WriteVAT7_12Page2}, {WriteVAT7_13Page1, WriteVAT7_13Page2},
        {WriteVAT7_14Page1, WriteVAT7_14Page2}};
    return versions[print.FormVersion()];
}
