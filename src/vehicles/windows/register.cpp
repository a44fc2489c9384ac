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
    windows.addLibrary("actTrasy", "Trasy", "routeplanning", 750, kept<TfrmTrasy>, "Trasy przejazdów (samochody)");
    windows.addLibrary("actCeleWyjazd", "Cele wyjazdów", "flag", 760, kept<TfrmCele>, "Cele wyjazdów (samochody)");
    windows.addLibrary("actRodzZak", "Rodzaje zakupów", "view-list-text", 770, kept<TfrmRodzZak>,
                       "Rodzaje zakupów (samochody)");
}
