#pragma once

#include "base/row.h"
#include "print/printout.h"
#include "tax/pitb.h"
#include "tax/taxpayer.h"

/// One print of PIT/B, the attachment of the annual returns PIT-36 and PIT-36L.
struct TPITB {
    std::optional<Row> row; ///< the owner's of December; without one the form is printed blank
    Taxpayer owner;
    std::vector<PitbFirm> businesses, partnerships; ///< active in the year; the form has room for two and three

    bool WithData() const { return row.has_value(); }
    /// The 13th variant is for 2014 and later, and blank; the 12th for 2013; the 11th for the years before.
    int variant() const;
};

using PitbPageWriter = QString(Printout &printout, int document, const TPITB &print);

/// The first page warns when the owner needs more than this one attachment.
PitbPageWriter WritePITB_11Page1, WritePITB_11Page2;
