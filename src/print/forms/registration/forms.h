#pragma once

#include "print/forms/registration/registrationpage.h"

// The forms that a firm files when it begins, changes or ends.

using RegistrationPageWriter = void(RegistrationPage &page);

RegistrationPageWriter WriteNIP1_6Page1, WriteNIP1_6Page2, WriteNIP1_6Page3, WriteNIP1_6Page4;
RegistrationPageWriter WriteNIP2_9Page1, WriteNIP2_9Page2, WriteNIP2_9Page3, WriteNIP2_9Page4;
RegistrationPageWriter WriteNIPB_5Page1, WriteNIPB_5Page2, WriteNIPC_5Page1, WriteNIPC_5Page2, writeNIPD_3Page;
RegistrationPageWriter WriteVATR_11Page1, WriteVATR_11Page2, WriteVATR_11Page3, WriteVATRUE_1Page, WriteVATZ_4Page;
RegistrationPageWriter WriteUPL1_3Page1, WriteUPL1_3Page2; ///< of OPL-1 as well
RegistrationPageWriter WriteCEIDG1Page1, WriteCEIDG1Page2, WriteCEIDG1Page3, WriteCEIDG1Page4, WriteCEIDGRBPage;

const RegistrationForm *registrationForm(int kind); ///< null for a printout that is none

/// Writes the form of the printout's kind, filled with `registrationValues` or blank; NIP-B and NIP-C as often as they
/// are needed.
void printRegistrationForm(Printout &printout, const Row &values = {});

/// What the form asks for and the values lack, as the user is told.
QStringList missingData(int kind, const Row &values);

/// Warns of what is missing, and shows the form.
void showRegistrationForm(int kind, const Row &values = {});
