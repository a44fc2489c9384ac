#pragma once

#include "print/forms/formpage.h"

/// How the lump-sum tax of a month or a quarter was reckoned, on one page. It is no official form.
FormPageWriter WriteRyczaltTaxDuePage;
