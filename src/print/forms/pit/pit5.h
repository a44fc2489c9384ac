#pragma once

#include "print/forms/formpage.h"

// The declarations of the monthly advance on income tax, filed until 2006, with their attachments: PIT-5 by the scale,
// PIT-5L at 19 %. Both list where the business income comes from, PIT-5 the rentals too; what doesn't fit goes on to
// PIT-5/A, and PIT-5/X settles the stock of a closed business.

using Pit5PageWriter = FormPageWriter *const; ///< made of sections

// Only the newest are also printed blank.
extern Pit5PageWriter WritePIT5_13Page1, WritePIT5_13Page2, WritePIT5_13Page3, WritePIT5_13Page4;
extern Pit5PageWriter WritePIT5_14Page1, WritePIT5_14Page2, WritePIT5_14Page3, WritePIT5_14Page4;
extern Pit5PageWriter WritePIT5_15Page1, WritePIT5_15Page2, WritePIT5_15Page3, WritePIT5_15Page4;
extern Pit5PageWriter WritePIT5L_1Page1, WritePIT5L_1Page2, WritePIT5L_1Page3;
extern Pit5PageWriter WritePIT5L_2Page1, WritePIT5L_2Page2, WritePIT5L_2Page3;
extern Pit5PageWriter WritePIT5L_3Page1, WritePIT5L_3Page2, WritePIT5L_3Page3;

/// The attachments of a declaration are the documents 1, 2 … of the printout, and each goes on where the one before it
/// ended.
FormPageWriter WritePIT5A_7Page1, WritePIT5A_7Page2;
FormPageWriter WritePIT5X_3Page, WritePIT5X_4Page;

// The pages of the year's variant
std::vector<FormPageWriter *> pit5Pages(const Declaration &print);
std::vector<FormPageWriter *> pit5LPages(const Declaration &print);
std::vector<FormPageWriter *> pit5xPages(const Declaration &print);

using Pit5Section = void(FormPage &p);

// PIT-5L has the same sections with other letters, and few lines in some.
Pit5Section pit5Head; ///< boxes 1 to 4, the legal basis, A and B
Pit5Section pit5Income; ///< C
Pit5Section pit5Losses; ///< D
Pit5Section pit5HeadNotes; ///< under the first page
Pit5Section pit5Deductions; ///< E to H, of PIT-5L only what is left
Pit5Section pit5Base;
Pit5Section pit5TaxDeductions; ///< J.2
Pit5Section pit5InsuranceNote;
Pit5Section pit5Advance; ///< J.3 to J.5
Pit5Section pit5Businesses;
Pit5Section pit5Zone; ///< businesses in a special economic zone
Pit5Section pit5Rentals;
Pit5Section pit5Closing; ///< attachments, signature, the office's notes and the instruction
/// The boxes of one firm, "b1" or the rental "r2"; nothing when the form has no room for it.
void pit5FirmBoxes(FormPage &p, const QString &firm, bool rental);
