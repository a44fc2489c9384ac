#pragma once

#include "print/forms/formpage.h"

// PIT/B, the attachment of the annual returns PIT-36 and PIT-36L.

/// The first page warns when the owner needs more than this one attachment.
FormPageWriter WritePITB_11Page1, WritePITB_11Page2;

// The parts that list the owner's firms, which PIT-36L had itself until 2006. `letter` is that of the part, `n` the
// number of the firm.
void pitbBusinessBoxes(FormPage &p, const QByteArray &n, const Html &letter);
void pitbPartnershipBoxes(FormPage &p, const QByteArray &n, const Html &letter);
void pitbPartnershipFigures(FormPage &p, const QByteArray &n, const Html &letter);
void pitbTotalBoxes(FormPage &p);
