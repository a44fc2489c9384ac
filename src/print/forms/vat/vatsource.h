#pragma once

#include "core/session.h"
#include "print/forms/vat/vat.h"

class Dataset;

/// What the declaration that VAT7 or VAT12 stands on is printed from. The table is the firm's.
Declaration vatPrintOf(const Dataset &declaration, int code, bool correction, const Firm &firm = session().firm());
