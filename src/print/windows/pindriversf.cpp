/*
 * Sets up the dictionary window in which the control codes of dot-matrix printers are edited. The
 * constructor first ties the base form to the tblPinDrivers dataset, then describes the grid and
 * the entry fields. Columns and entries refer to the dataset's fields by name, as plain strings,
 * so a field renamed there has to be renamed here as well.
 */
#include "print/windows/pindriversf.h"

#include "print/pin/pindrivers.h"

TfrmPinDrivers::TfrmPinDrivers(QWidget *parent) : TLPRForm(parent)
{
    beDictionary(dataModule<TdtmPinDrivers>().tblPinDrivers, "PinDrivers", "105", "Nazwa");
    setWindowTitle("STEROWNIKI DRUKAREK - TRYB ZNAKOWY");
    // The grid shows only five of the fields; the codes for condensed, bold and double width
    // appear just among the entries below.
    LGrid->setColumns({{"Nazwa", 160},
                       {"Inicjalizacja", 160, "Sekwencja początkowa"},
                       {"Wysokosc", 110, "Wysokość linii"},
                       {"Pica", 80, "PICA"},
                       {"Elite", 80, "ELITE"}});

    addFields(
        {{"&Nazwa", "Nazwa"},
         {"&Sekwencja początkowa", "Inicjalizacja", "Sekwencja sterująca umieszczana na początku każdego wydruku"},
         {"&Wysokość wiersza (w punktach na cal/216)", "Wysokosc", "tzw. Line-Spacing"}});
    // "Wyłącz" doesn't say which font it turns off, so each such entry must directly follow the
    // "Włącz" of its own font.
    addControl(
        {},
        entryFields().block({{"PICA", "Pica", "Tryb 10 CPI (znaków/cal)"},
                             {"ELITE", "Elite", "Tryb 12 CPI (znaków/cal)"},
                             {"Wąska (condensed) - Włącz", "CondenseON", "Włączenie zagęszczonej czcionki"},
                             {"Wyłącz", "CondenseOFF", "Wyłączenie zagęszczonej czcionki"},
                             {"Pogrubiona (bold) - Włącz", "BoldON", "Włączenie pogrubionej czcionki"},
                             {"Wyłącz", "BoldOFF", "Wyłączenie pogrubionej czcionki"},
                             {"Podwójna szerokość - Włącz", "SzerokiON", "Włączenie czcionki o podwójnej szerokości"},
                             {"Wyłącz", "SzerokiOFF", "Wyłączenie czcionki o podwójnej szerokości"}},
                            2, "Kody sterujące czcionek"));
}
