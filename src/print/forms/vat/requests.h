#pragma once

#include "print/forms/formpage.h"

// Pages that go with a VAT declaration: the wish to have an overpayment credited (NAD-ZP), to get tax back (VAT-ZZ) and
// to get it sooner (VAT-ZT), the reason of a correction (ORD-ZU), and the notice of unpaid sales (VAT-ZD).

FormPageWriter WriteNADZP_2Page, WriteVATZZ_5Page, WriteVATZT_5Page;
FormPageWriter WriteORDZUPage; ///< for any declaration; the reason is that of its options

/// Writes the notices of all unpaid sales of the declaration, each as a document. Throws when there are none.
void printVatZd(Printout &printout, const Declaration &print);
