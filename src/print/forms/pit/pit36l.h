#pragma once

#include "print/forms/formpage.h"

/// "W ROKU PODATKOWYM" with its box, as all annual returns have it.
void pitYear(FormPage &p, const QString &width);

using Pit36lPageWriter = FormPageWriter *const; ///< made of sections

// The first page warns of past losses without a source, and of deductions above the income; it is written all the same.
extern Pit36lPageWriter WritePIT36L_2Page1, WritePIT36L_2Page2, WritePIT36L_2Page3, WritePIT36L_2Page4;
extern Pit36lPageWriter WritePIT36L_3Page1, WritePIT36L_3Page2, WritePIT36L_3Page3, WritePIT36L_3Page4;
extern Pit36lPageWriter WritePIT36L_4Page1, WritePIT36L_4Page2, WritePIT36L_4Page3;
extern Pit36lPageWriter WritePIT36L_5Page1, WritePIT36L_5Page2, WritePIT36L_5Page3;
extern Pit36lPageWriter WritePIT36L_6Page1, WritePIT36L_6Page2, WritePIT36L_6Page3;
extern Pit36lPageWriter WritePIT36L_7Page1, WritePIT36L_7Page2, WritePIT36L_7Page3;
extern Pit36lPageWriter WritePIT36L_8Page1, WritePIT36L_8Page2, WritePIT36L_8Page3;
extern Pit36lPageWriter WritePIT36L_9Page1, WritePIT36L_9Page2, WritePIT36L_9Page3;
extern Pit36lPageWriter WritePIT36L_10Page1, WritePIT36L_10Page2, WritePIT36L_10Page3;

/// The pages of the year's variant; a blank one is that of the year of work.
std::vector<FormPageWriter *> pit36lPages(const Declaration &print);

using Pit36lSection = void(FormPage &p);

Pit36lSection pit36lHead;
Pit36lSection pit36lTaxpayer; ///< A to C
Pit36lSection pit36lIncome; ///< D
Pit36lSection pit36lDeductions; ///< E
Pit36lSection pit36lBaseChanges; ///< F
Pit36lSection pit36lTax; ///< G to I
Pit36lSection pit36lPayment; ///< J, up to the taxes that are added
Pit36lSection pit36lSettlement; ///< the end of J
Pit36lSection pit36lLumpSums; ///< K
Pit36lSection pit36lInterestAndAdvances; ///< L and M
Pit36lSection pit36lOtherIncome; ///< N, since 2012
Pit36lSection pit36lDonation; ///< 1% of the tax
Pit36lSection pit36lInformation;
Pit36lSection pit36lAttachments;
Pit36lSection pit36lSignature; ///< and the office's notes
Pit36lSection pit36lNotes; ///< the small print
Pit36lSection pit36lInstruction; ///< what follows from an amount that isn't paid

// Until 2006 the return itself lists the owner's firms.
Pit36lSection pit36lFirms; ///< K, and L up to the second partnership
Pit36lSection pit36lMoreFirms; ///< the end of L, and M
Pit36lSection pit36lFirstClosing; ///< N to P
