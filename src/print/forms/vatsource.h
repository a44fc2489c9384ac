#pragma once

#include "print/forms/vat.h"

class Dataset;

/// What the declaration that VAT7 or VAT12 stands on is printed from, for the current firm.
Declaration vatPrintOf(const Dataset &declaration, int code, bool correction);
