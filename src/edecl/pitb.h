#pragma once

#include "edecl/declaration.h"

/// Adds the attachments PIT/B that an owner's firms need, in that variant: each lists two businesses and three
/// partnerships, the last one has the totals. Data that a firm lacks throw.
void addPitbAttachments(const XmlNode &attachments, const Declaration &declaration, int variant);
