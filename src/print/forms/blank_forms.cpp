/*
 * Lists the forms that can be printed blank, each with a function that writes its pages from a
 * declaration holding no amounts.
 */
#include "print/forms/blank_forms.h"

#include "base/clock.h"
#include "print/forms/pit36l.h"
#include "print/forms/pitb.h"
#include "print/forms/vat7.h"

namespace {

// Serves every VAT entry of the list: the form is told apart only by the printout's kind, so the
// printout must have been made with the entry's code.
void writeVat(Printout &printout)
{
    const TVAT7 blank = {.PrintCode = printout.kind};
    for (VatPageWriter *page : vatPages(blank))
        page(printout, 1, blank);
}

void writePit36l(Printout &printout)
{
    // A blank form has no declaration to take its year from, so today's is given.
    const TPIT36 blank = {.blankYear = Clock::today().year()};
    for (PitPageWriter *page : pit36lPages(blank))
        page(printout, 1, blank);
}

void writePitb(Printout &printout)
{
    WritePITB_11Page1(printout, 1, {});
    WritePITB_11Page2(printout, 1, {});
}

} // namespace

const std::vector<BlankForm> &blankForms()
{
    static const std::vector<BlankForm> forms = {
        {"PIT-36L (10)", 253, writePit36l},
        {"PIT/B (13)", 257, writePitb},
        {.caption = "VAT-7 (14)", .code = 219, .write = writeVat, .beginsGroup = true},
        {"VAT-7K (8)", 220, writeVat},
        {"VAT-7D (5)", 265, writeVat, {.leftMargin = 7, .rightMargin = 8, .topMargin = 7, .bottomMargin = 6}},
        {"VAT-12 (2)", 258, writeVat},
    };
    return forms;
}
