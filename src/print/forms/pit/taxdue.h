#pragma once

#include "print/forms/formpage.h"

// Statements of an owner's advance, from a row of PIT5: what he owes, and what other ways to be taxed would cost him.

FormPageWriter WritePIT5TaxDuePage, writePIT5ComparisonPage;
