#include "settlements/windows/register.h"

#include "contractors/kdm.h"
#include "settlements/dtmpisma.h"
#include "settlements/lateinterest.h"
#include "settlements/windows/letterdialog.h"
#include "settlements/windows/pisma.h"
#include "settlements/windows/rozrach.h"
#include "settlements/windows/windykacja.h"
#include "ui/windows/registry.h"
#include <QApplication>

static int currentContractor()
{
    const QzTable &contractors = dataModule<TKDM>().KontrT;
    return contractors.active() && !contractors.isEmpty() ? contractors["@I"].asInteger() : 0;
}

namespace {

/// Beside the window that shows everybody's debts, which may be open under its own command.
class DebtsOfContractor : public TfrmWindykacja { };

} // namespace

void registerSettlementWindows(WindowRegistry &windows)
{
    keepDataModule<TdtmPisma>();
    registerLetterLayouts();
    writeInterestNote() = [](const QList<int> &documents) {
        writeLetters(LetterKind::InterestNote, itemsOfDocuments(documents), QApplication::activeWindow());
    };
    windows.add({.name = "actWindykacja",
                 .caption = "W&indykacja - windykacja należności",
                 .shortCaption = "W&indyk.",
                 .icon = "view-task-child-add",
                 .place = 220,
                 .toolbar = "Kasa / Windykacja",
                 .right = "GO_WINDYK",
                 .firmSwitch = "WindykacjaWlaczona",
                 .window = kept<TfrmWindykacja>});
    windows.add({.name = "actPisma",
                 .kind = ModuleWindow::Kind::Dialog,
                 .caption = "Pisma do kontrahentów",
                 .hint = "Wystawione przypomnienia, wezwania, noty odsetkowe i inne pisma",
                 .icon = "mail-message",
                 .menu = "&Okna/&Biblioteki",
                 .place = 790,
                 .right = "GO_WINDYK",
                 .firmSwitch = "WindykacjaWlaczona",
                 .window = kept<TfrmPisma>});

    // These two open from the window of contractors, for the one on which it stands.
    windows.add({.name = "actWindykacjaKontrah",
                 .caption = "Windykacja",
                 .icon = "view-task-child-add",
                 .place = 221,
                 .right = "KO_WINDYK",
                 .firmSwitch = "WindykacjaWlaczona",
                 .visible = [] { return false; },
                 .window = kept<DebtsOfContractor>,
                 .show =
                     [](QWidget &window) {
                         static_cast<TfrmWindykacja &>(window).Contractor = currentContractor();
                         window.show();
                     }});
    windows.add({.name = "actRozrachunki",
                 .caption = "Rozrachunki",
                 .icon = "view-financial-transfer-reconcile",
                 .place = 222,
                 .right = "KO_ROZRACH",
                 .visible = [] { return false; },
                 .window = kept<TfrmRozrach>,
                 .show =
                     [](QWidget &window) {
                         static_cast<TfrmRozrach &>(window).setContractor(currentContractor());
                         window.show();
                     }});
}
