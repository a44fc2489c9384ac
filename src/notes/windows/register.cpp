/*
 * Sets up correction notes at program start: the data module, two registry entries for the same
 * window, and the printed document. The entries differ in how they open it, either plainly or with
 * an offer to take over the ledger's entry.
 */
#include "notes/windows/register.h"

#include "notes/windows/notyko.h"
#include "ui/windows/registry.h"
#include <QScopedValueRollback>

void registerNoteWindows(WindowRegistry &windows)
{
    keepDataModule<CorrectionNotes>();
    windows.add({.name = "actNotyKo",
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Noty korygujące",
                 .icon = "document-replace",
                 .place = 610,
                 .window = kept<TNotyKoF>});
    windows.add({.name = "actNotyKoKsiega", // from the ledger, whose entry a new note can correct
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Noty korygujące",
                 .icon = "document-replace",
                 .place = 610,
                 .visible = [] { return false; },
                 .window = kept<TNotyKoF>,
                 .show =
                     [](QWidget &notes) {
                         // offerEntry() looks at this flag at each insert. It holds while the
                         // modal window is open and then returns to its former value, so notes
                         // opened from the other entry don't ask about the ledger.
                         const QScopedValueRollback forEntry(dataModule<CorrectionNotes>().ForLedgerEntry, true);
                         static_cast<TNotyKoF &>(notes).ShowModalView();
                     }});
    registerCorrectionNote();
}
