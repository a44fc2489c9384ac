#pragma once

#include "edecl/declaration.h"

/// Adds PIT-28/A and as many PIT-28/B as the return says, in the variants of its year. Warns of data that the firms
/// lack; an owner without revenue for PIT-28/A throws.
void addPit28Attachments(const XmlNode &attachments, const Declaration &declaration);
