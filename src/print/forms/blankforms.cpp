/*
 * Holds the menu's list of blank forms and shows the chosen one as an empty declaration. The list
 * is built at the first call and lives until the program ends, so references to its entries stay
 * valid.
 */
#include "print/forms/blankforms.h"

#include "core/session.h"
#include "core/settings.h"
#include "print/forms/declarations.h"

const std::vector<BlankForm> &blankForms()
{
    // Entries are filled by position; those that skip the settings but begin a group name their
    // fields instead.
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
        {"miVAT_ZT", "VAT-ZT (5)", PrintKind::VatZT},
        {"miVAT_ZZ", "VAT-ZZ (5)", PrintKind::VatZZ},
        {"miNADZP", "NAD-ZP (2)", PrintKind::NadZP},
        {"acVATZD", "VAT-ZD (1)", PrintKind::VatZD},
        {.command = "acORDZUEmpty", .caption = "ORD-ZU (2)", .code = PrintKind::OrdZu, .beginsGroup = true},
    };
    return forms;
}

/// VAT-7D was once printed with wider margins, and firms that printed it have them stored.
static void forgetOldMargins(const QString &firm)
{
    constexpr auto done = u"EraseVat7DIni";
    // The mark is kept in the firm's own section. Without it, margins that the user sets later
    // would be cleared at each showing.
    if (ProgIniReadBool(firm, done))
        return;
    // Cleared first and marked afterwards, so that a break between the two repeats the clearing
    // instead of skipping it.
    ClearPrintSettings(PrintKind::Vat7D);
    ProgIniWriteBool(firm, done, true);
}

void ShowBlankForm(const BlankForm &form)
{
    // This has to come before the form is shown, so that the old margins are gone by then.
    if (form.code == PrintKind::Vat7D)
        forgetOldMargins(session().firm().section());
    ShowDeclaration(form.code, {}, form.settings);
}
