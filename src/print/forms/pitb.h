#pragma once

#include "base/row.h"
#include "print/printout.h"
#include "tax/forms.h"
#include "tax/pitb.h"
#include "tax/taxpayer.h"

/// One print of PIT/B, the attachment of the annual returns PIT-36 and PIT-36L.
struct TPITB {
    std::optional<Row> row; ///< the owner's of December; without one the form is printed blank
    Taxpayer owner;
    std::vector<PitbFirm> businesses, partnerships; ///< active in the year; the form has room for two and three

    bool WithData() const { return row.has_value(); }
    FormVariant FormVersion() const; ///< that of its year, the newest one when blank
};

using PitbPageWriter = QString(Printout &printout, int document, const TPITB &print);

/// The first page warns when the owner needs more than this one attachment.
PitbPageWriter WritePITB_11Page1, WritePITB_11Page2;
