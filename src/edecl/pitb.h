#pragma once

#include "edecl/declaration.h"

/// What the attachments PIT/B ask for and firms lack, a message for each of them.
QStringList missingPitbData(const Declaration &declaration);

/// Adds the attachments PIT/B that an owner's firms need, in that variant: each lists two businesses and three
/// partnerships, the last one has the totals. Data that a firm lacks throw.
void addPitbAttachments(const XmlNode &attachments, const Declaration &declaration, int variant);
