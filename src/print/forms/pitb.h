#pragma once

#include "print/forms/formpage.h"

// PIT/B, the attachment of the annual returns PIT-36 and PIT-36L.

/// The first page warns when the owner needs more than this one attachment.
FormPageWriter WritePITB_11Page1, WritePITB_11Page2;
