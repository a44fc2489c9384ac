#pragma once

#include "tax/taxpayer.h"

/// The current firm as its declarations name it, a natural person by its first owner. A firm without a tax office is
/// printed so, with a warning. Throws for a natural person without an owner.
Taxpayer CurrentTaxpayer();
