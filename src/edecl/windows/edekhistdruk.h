#pragma once

#include "edecl/sentlist.h"

/// "Historia e-deklaracji": asks which of the firms' e-declarations to list, sent since when and in which order, and
/// prints the list. Order and receipts are asked as the user chose them last.
void PrintEdekHistory(const OfficeFirms &firms, bool onlyVat7, bool onlyHighlighted = false);
