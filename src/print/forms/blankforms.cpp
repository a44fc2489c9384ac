#include "print/forms/blankforms.h"

#include "core/session.h"
#include "core/settings.h"
#include "print/forms/declarations.h"

const std::vector<BlankForm> &blankForms()
{
    static const std::vector<BlankForm> forms = {
        {"PIT-36L (10)", 253},
        {"PIT/B (13)", 257},
        {.caption = "VAT-7 (14)", .code = 219, .beginsGroup = true},
        {"VAT-7K (8)", 220},
        {"VAT-7D (5)", 265, {.leftMargin = 7, .rightMargin = 8, .topMargin = 7, .bottomMargin = 6}},
        {"VAT-12 (2)", 258},
    };
    return forms;
}

/// VAT-7D was once printed with wider margins, and firms that printed it have them stored.
static void forgetOldMargins(const QString &firm)
{
    constexpr auto done = u"EraseVat7DIni";
    if (ProgIniReadBool(firm, done))
        return;
    ClearPrintSettings(265);
    ProgIniWriteBool(firm, done, true);
}

void ShowBlankForm(const BlankForm &form)
{
    if (form.code == 265)
        forgetOldMargins(session().firm().section());
    Printout printout(form.code, form.settings);
    printout.frame.header = false;
    PrintDeclaration(printout);
    ShowPrintout(std::move(printout));
}
