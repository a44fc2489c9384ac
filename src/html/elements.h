#pragma once

#include <litehtml/litehtml.h>

/// Elements of our own where the layout library falls short: cells with a height, tables whose cells span columns and
/// rows at once, justified text, time. Null for a tag that it handles well.
litehtml::element::ptr createPageElement(const char *tag, const std::shared_ptr<litehtml::document> &document);
