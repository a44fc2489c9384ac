#pragma once

#include "print/forms/vat/vat.h"

using Vat7PageWriter = FormPageWriter *const; ///< made of sections

// VAT-7, each with its VAT-7K. The writers of VAT-7(8) to VAT-7(13) are only used with data.
extern Vat7PageWriter WriteVAT7_8Page1, WriteVAT7_8Page2;
extern Vat7PageWriter WriteVAT7_9Page1, WriteVAT7_9Page2;
extern Vat7PageWriter WriteVAT7_10Page1, WriteVAT7_10Page2;
extern Vat7PageWriter WriteVAT7_11Page1, WriteVAT7_11Page2, WriteVAT7_11Page3;
extern Vat7PageWriter WriteVAT7_12Page1, WriteVAT7_12Page2;
extern Vat7PageWriter WriteVAT7_13Page1, WriteVAT7_13Page2;
extern Vat7PageWriter WriteVAT7_14Page1, WriteVAT7_14Page2;

extern Vat7PageWriter WriteVAT7D_1Page1, WriteVAT7D_1Page2, WriteVAT7D_1Page3;
extern Vat7PageWriter WriteVAT7D_2Page1, WriteVAT7D_2Page2, WriteVAT7D_2Page3;
extern Vat7PageWriter WriteVAT7D_3Page1, WriteVAT7D_3Page2, WriteVAT7D_3Page3;
extern Vat7PageWriter WriteVAT7D_4Page1, WriteVAT7D_4Page2, WriteVAT7D_4Page3;
extern Vat7PageWriter WriteVAT7D_5Page1, WriteVAT7D_5Page2;

FormPageWriter WriteVAT12_1Page, WriteVAT12_2Page;

/// The pages of the variant that a VAT declaration is printed on. Throws for a year before 2000.
std::vector<FormPageWriter *> vatPages(const Declaration &print);

/// A section of VAT-7, VAT-7K and VAT-7D.
using Vat7Section = void(FormPage &p, const Declaration &print);

Vat7Section vat7Head; ///< boxes 1 to 5, the legal basis, A and B
Vat7Section vat7OutputTax; ///< C up to the stock count
Vat7Section vat7TransportTax; ///< its last row
Vat7Section vat7OutputTotals;
Vat7Section vat7CarriedTax; ///< D.1
Vat7Section vat7InputTax; ///< D.2 and D.3
Vat7Section vat7Settlement; ///< E
Vat7Section vat7Activities; ///< F
Vat7Section vat7Attachments; ///< G
Vat7Section vat7Statement; ///< H
Vat7Section vat7OfficeNotes; ///< I
Vat7Section vat7Notes; ///< the small print
