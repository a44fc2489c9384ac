#pragma once

#include "edecl/serialvat7.h"

/// "Seryjny wydruk VAT-7(K)": asks for the month, and whether for the firm shown or for all; prints their closed VAT-7
/// and VAT-7K as one printout.
void printVat7Serially(const OfficeFirms &firms, int shownFirm);
