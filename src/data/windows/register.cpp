/*
 * Fills the registry with the windows and commands of this part of the program, each with its
 * menu, place and icon. Nothing is opened here: an entry carries functions that make, show or run
 * something when it is chosen. Windows made by `fresh` are paired with a show function that
 * deletes them after use. At the end two hooks of the program are set, for help and for the dates.
 */
#include "data/windows/register.h"

#include "core/program.h"
#include "core/session.h"
#include "data/dm.h"
#include "data/windows/about.h"
#include "data/windows/background.h"
#include "data/windows/dates.h"
#include "data/windows/help.h"
#include "data/windows/parameters.h"
#include "ui/windows/registry.h"

namespace {

// Makes a new window without a parent at each call, so whoever shows it has to delete it.
template <class Window> QWidget *fresh()
{
    return new Window;
}

void showOnce(QWidget &dialog)
{
    // The cast is not checked: `Window` of the entry must be a `QDialog`. `exec` returns when it
    // is closed, and `deleteLater` leaves the deletion to the event loop, after the handlers still
    // running for it.
    static_cast<QDialog &>(dialog).exec();
    dialog.deleteLater();
}

/// The same for a panel that makes its own dialog.
template <class Panel> void executeOnce(QWidget &panel)
{
    static_cast<Panel &>(panel).Execute();
    panel.deleteLater();
}

} // namespace

void registerDataWindows(WindowRegistry &windows)
{
    keepDataModule<TDM>();
    const auto dialog = ModuleWindow::Kind::Dialog;
    windows.add({.name = "actParametry",
                 .kind = dialog,
                 .caption = "Parametry naliczania",
                 .icon = "view-statistics",
                 .menu = "&Ustawienia",
                 .place = 210,
                 .right = "NA_PS",
                 .window = kept<TParametryF>});
    // `fresh` and `executeOnce` must name the same type, because `executeOnce` casts the widget
    // back to it without a check.
    windows.add({.name = "actTlo",
                 .kind = dialog,
                 .caption = "Tło",
                 .icon = "viewimage",
                 .menu = "&Ustawienia",
                 .place = 450,
                 .window = fresh<TfrmSetTlo>,
                 .show = executeOnce<TfrmSetTlo>});
    windows.add({.name = "actPomoc",
                 .kind = ModuleWindow::Kind::Companion,
                 .caption = "Instrukcja obsługi",
                 .icon = "help-contents",
                 .menu = "Pomo&c",
                 .place = 110,
                 .window = [] { return helpWindow(); }});
    windows.add({.name = "actSzybkiStart",
                 .caption = "Szybki start",
                 .icon = "help-hint",
                 .menu = "Pomo&c",
                 .place = 115,
                 .run = [] { showHelp("20"); }});
    windows.add({.name = "actInstrukcjaDruk",
                 .caption = "Instrukcja obsługi do wydrukowania",
                 .icon = "document-print",
                 .menu = "Pomo&c",
                 .place = 120,
                 .visible = hasPrintableManual,
                 .run = openPrintableManual});
    windows.add({.name = "actOProgramie",
                 .kind = dialog,
                 .caption = "&O programie ...",
                 .icon = "help-about",
                 .menu = "Pomo&c",
                 .place = 310,
                 .window = fresh<TAboutF>,
                 .show = showOnce});
    program().showHelp = showHelp;
    // The temporary dialog lives until `Execute` has returned, so nothing is left to delete.
    program().showDatesDialog = [] { return TSetDateF().Execute(); };
}
