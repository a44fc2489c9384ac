#pragma once

#include "tax/declaration.h"

/// What stands in the boxes of an owner's PIT-36L, on paper and in the e-declaration: the columns of his December row
/// and what follows from them. Amounts are plain, zeros included: whether one shows is for the form to say. Who files
/// it is left to the forms, and nothing stands in boxes that are filled by hand.
Row pit36lBoxes(const Declaration &declaration);

/// Why the losses deducted can't be right, or "".
QString lossComplaint(const Row &pit5);
/// Why the deductions can't be right, or "": they are above the income. The forms have looked at it since 2011.
QString deductionComplaint(const Declaration &declaration);
