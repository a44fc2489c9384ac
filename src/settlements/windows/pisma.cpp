#include "settlements/windows/pisma.h"

#include "settlements/dtmpisma.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/guarded.h"
#include "ui/controls/navigator.h"
#include "ui/grid/detailsbox.h"
#include <QMenu>

TfrmPisma::TfrmPisma(QWidget *parent) : TLPRForm(parent)
{
    auto &letters = dataModule<TdtmPisma>();
    setObjectName("frmPisma");
    HelpTopic = "windykacja";
    Table = &letters.tblPisma;
    IniSection = "Pisma";
    CanInsert = false; // they are written in the window of debt collection
    DefaultIndexName = "Data";
    DefaultSearchField = "Numer";
    ListWidth = 900;
    LGrid->setColumns({{"Data", 80, "Data"},
                       {"Rodzaj", 170},
                       {"Numer", 90},
                       {"Kontrahent", 180},
                       {"Kwota", 90},
                       {"Odsetki", 80},
                       {"Waluta", 45},
                       {"Termin", 80},
                       {"Zaplacono", 80}});
    for (const char *field : {"Rodzaj", "Numer", "Kontrahent", "Odsetki"})
        addControl(field, shownField(Source, field));
    addFields({{"&Zapłacono odsetek", "Zaplacono"}, {"&Data zapłaty", "Data zaplaty"}});
    letters.tblPismaPoz.EnsureOpen();
    auto *lines = new DetailsBox("Pozycje pisma", letters.tblPismaPoz,
                                 {{"Numer", 130},
                                  {"Data", 80, "Data wyst."},
                                  {"Termin", 80},
                                  {"Kwota", 90},
                                  {"Dni", 40, "Dni"},
                                  {"Odsetki", 70}});
    lines->grid->editable = false;
    lines->navigator->hide();
    addControl({}, lines);
}

void TfrmPisma::UpdateNavigatorButtons()
{
    TLPRForm::UpdateNavigatorButtons();
    LGrid->emptyText = "Brak pism. Powstają w oknie WINDYKACJA (przycisk Pisma).";
}

void TfrmPisma::PrintMenuPopup()
{
    TLPRForm::PrintMenuPopup();
    if (Table->isEmpty())
        return;
    PrintMenu->addSeparator();
    addEntry(*PrintMenu, "Pismo",
             [this] { ShowPrintout(dataModule<TdtmPisma>().print({(*Table)["@I"].asInteger()})); });
}
