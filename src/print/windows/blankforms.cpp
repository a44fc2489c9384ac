#include "print/windows/blankforms.h"

#include "core/session.h"
#include "core/settings.h"
#include "print/forms/declarations.h"
#include "print/forms/registration/forms.h"

const std::vector<BlankForm> &blankForms()
{
    static const std::vector<BlankForm> forms = {
        {"acPIT28", "PIT-28 (18)", PrintKind::Pit28},
        {"acPIT28A", "PIT-28/A (15)", PrintKind::Pit28A},
        {"acPIT28B", "PIT-28/B (13)", PrintKind::Pit28B},
        {"acPIT36L", "PIT-36L (10)", PrintKind::Pit36L},
        {"PITB1", "PIT/B (13)", PrintKind::PitB},
        {.command = "acVAT7", .caption = "VAT-7 (14)", .code = PrintKind::Vat7, .beginsGroup = true},
        {"acVAT7K", "VAT-7K (8)", PrintKind::Vat7K},
        {"acVat7D",
         "VAT-7D (5)",
         PrintKind::Vat7D,
         {.leftMargin = 7, .rightMargin = 8, .topMargin = 7, .bottomMargin = 6}},
        {"acVat12", "VAT-12 (2)", PrintKind::Vat12},
        {"avVATUE", "VAT-UE (3)", PrintKind::VatUE},
        {"acVATUEA", "VAT-UE/A (3)", PrintKind::VatUEA},
        {"acVATUEB", "VAT-UE/B (3)", PrintKind::VatUEB},
        {"acVATUEC", "VAT-UE/C (2)", PrintKind::VatUEC},
        {"miVATUEK", "VAT-UEK (3)", PrintKind::VatUEK},
        {"acVATR", "VAT-R (11)", PrintKind::VatR},
        {"acVatRUE", "VAT-R/UE (1)", PrintKind::VatRUE},
        {"miVATZ", "VAT-Z (4)", PrintKind::VatZ},
        {"miVAT_ZT", "VAT-ZT (5)", PrintKind::VatZT},
        {"miVAT_ZZ", "VAT-ZZ (5)", PrintKind::VatZZ},
        {"miNADZP", "NAD-ZP (2)", PrintKind::NadZP},
        {"acVATZD", "VAT-ZD (1)", PrintKind::VatZD},
        {.command = "acNIP1", .caption = "NIP-1 (6)", .code = PrintKind::Nip1, .beginsGroup = true},
        {"acNIP2", "NIP-2 (9)", PrintKind::Nip2},
        {"acNIPB", "NIP-B (5)", PrintKind::NipB},
        {"acNIPC", "NIP-C (5)", PrintKind::NipC},
        {.command = "acNIPD", .caption = "NIP-D (3)", .code = PrintKind::NipD, .hidden = true}, // an empty sheet
        {"miUPL1", "UPL-1 (3)", PrintKind::Upl1},
        {"miOPL1", "OPL-1 (3)", PrintKind::Opl1},
        {"miEDG", "CEIDG-1", PrintKind::Ceidg1},
        {"miEDGRB", "CEIDG-RB", PrintKind::CeidgRB},
        {.command = "acORDZUEmpty", .caption = "ORD-ZU (2)", .code = PrintKind::OrdZu, .beginsGroup = true},
    };
    return forms;
}

/// VAT-7D was once printed with wider margins, and firms that printed it have them stored.
static void forgetOldMargins(const QString &firm)
{
    constexpr auto done = u"EraseVat7DIni";
    if (ProgIniReadBool(firm, done))
        return;
    ClearPrintSettings(PrintKind::Vat7D);
    ProgIniWriteBool(firm, done, true);
}

void printBlankForm(Printout &printout)
{
    if (registrationForm(printout.kind))
        printRegistrationForm(printout);
    else
        PrintDeclaration(printout);
}

void showBlankForm(const BlankForm &form)
{
    if (form.code == PrintKind::Vat7D)
        forgetOldMargins(session().firm().section());
    Printout printout(form.code, form.settings);
    printout.frame.header = false;
    printBlankForm(printout);
    ShowPrintout(std::move(printout));
}
