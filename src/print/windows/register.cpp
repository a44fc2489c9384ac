/*
 * Plugs the preview, the grid lists and the blank forms into the program's hooks and menu.
 */
#include "print/windows/register.h"

#include "print/windows/blankforms.h"
#include "print/windows/browsef.h"
#include "print/windows/gridlist.h"
#include "ui/windows/gridmenus.h"
#include "ui/windows/registry.h"

void registerPrintWindows(WindowRegistry &windows)
{
    static auto *preview = new TBrowseF; // lives as long as the program
    setPrintoutViewer(preview);
    gridMenus().printList = printGridList;
    gridMenus().exportHtml = exportGridHtml;

    int place = 100;
    for (const BlankForm &form : blankForms()) {
        // A group starts at the next full hundred: after places 100 to 102 it gets 200.
        if (form.beginsGroup)
            place = (place / 100 + 1) * 100;
        // Both lambdas keep a reference to the form, so the forms must outlive the registry's
        // entries.
        windows.add({.name = form.command,
                     .caption = form.caption,
                     .menu = "Rapor&ty/&Wzory dokumentów",
                     .place = place++,
                     .visible = [&form] { return !form.hidden; },
                     .run = [&form] { showBlankForm(form); }});
    }
}
