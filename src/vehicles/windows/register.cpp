#include "vehicles/windows/register.h"

#include "ui/windows/registry.h"
#include "vehicles/records.h"
#include "vehicles/windows/dictionaries.h"
#include "vehicles/windows/samochody.h"

void registerVehicleWindows(WindowRegistry &windows)
{
    keepDataModule<VehicleRecords>();
    windows.add({.name = "actSamochody",
                 .caption = "Pojazd&y - rozliczenie kosztów przejazdów pojazdem prywatnym do celów służbowych",
                 .shortCaption = "Pojazd&y",
                 .icon = "speedometer",
                 .place = 140,
                 .toolbar = "Główne okna",
                 .right = "GO_SAM",
                 .window = kept<TfrmSamochody>});
    const auto dictionary = [&](const char *name, const char *caption, const char *hint, const char *icon, int place,
                                QWidget *(*window)()) {
        windows.add({.name = name,
                     .kind = ModuleWindow::Kind::Dialog,
                     .caption = caption,
                     .hint = hint,
                     .icon = icon,
                     .menu = "&Okna/&Biblioteki",
                     .place = place,
                     .window = window});
    };
    dictionary("actTrasy", "Trasy", "Trasy przejazdów (samochody)", "routeplanning", 750, kept<TfrmTrasy>);
    dictionary("actCeleWyjazd", "Cele wyjazdów", "Cele wyjazdów (samochody)", "flag", 760, kept<TfrmCele>);
    dictionary("actRodzZak", "Rodzaje zakupów", "Rodzaje zakupów (samochody)", "view-list-text", 770,
               kept<TfrmRodzZak>);
}
