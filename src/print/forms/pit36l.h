#pragma once

#include "print/forms/formpage.h"

/// "W ROKU PODATKOWYM" with its box, as all annual returns have it.
void pitYear(FormPage &p, const QString &width);

using Pit36lPageWriter = FormPageWriter *const; ///< made of sections

/// The first page warns of past losses without a source, and of deductions above the income; it is written all the
/// same.
extern Pit36lPageWriter WritePIT36L_9Page1, WritePIT36L_9Page2, WritePIT36L_9Page3;
extern Pit36lPageWriter WritePIT36L_10Page1, WritePIT36L_10Page2, WritePIT36L_10Page3;

/// The pages of the year's variant; a blank one is that of the year of work. Throws for a year before 2013, whose forms
/// are not there.
std::vector<FormPageWriter *> pit36lPages(const Declaration &print);

using Pit36lSection = void(FormPage &p);

Pit36lSection pit36lHead;
Pit36lSection pit36lTaxpayer; ///< A to C
Pit36lSection pit36lIncome; ///< D
Pit36lSection pit36lDeductions; ///< E and F
Pit36lSection pit36lTax; ///< G to I
Pit36lSection pit36lPayment; ///< J
Pit36lSection pit36lLumpSums; ///< K
Pit36lSection pit36lInterestAndAdvances; ///< L and M
Pit36lSection pit36lOtherIncomeAndDonation; ///< N to P
Pit36lSection pit36lAttachmentsAndSignature; ///< R to T
Pit36lSection pit36lNotes; ///< the small print
