#pragma once

#include "vat/declarationrow.h"

/// Who changes to other books has a new firm for them, with the same tax number: its declarations go on where those of
/// the former one end. For who closes one without what the books of the former firm still have for it: the surplus of
/// the last declaration, documents that were typed there by mistake, and purchases that were deducted and not paid.
QStringList doubtsAboutFormerFirm(const Vat7Row &closing);
