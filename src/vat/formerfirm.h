#pragma once

#include "vat/declarationrow.h"

/// Who changes to other books has a new firm for them, with the same tax number. For who closes its first declaration
/// without the surplus that the last one of the former firm carries on; "" when there is nothing to ask.
QString questionAboutFormerFirm(const Vat7Row &closing);
