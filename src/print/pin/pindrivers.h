#pragma once

#include "core/datamodule.h"
#include "print/pin/pinsettings.h"

/// The dot-matrix printers that users can choose from, each with its codes. "EPSON" and "IBM" are there from the first
/// opening on, and again when none is left.
class TdtmPinDrivers : public DataModule {
public:
    TdtmPinDrivers();
    QzTable tblPinDrivers{*this, "tblPinDrivers", "PINDRIV"};

    QStringList names(); ///< by name
    /// Throws when there is no printer of that name.
    PinPrintCodes codesOf(const QString &name);
};

// What the user has set, in "Środowisko".
PinSettings pinSettings();
PinPrintCodes pinPrintCodes(); ///< of the printer that he chose
