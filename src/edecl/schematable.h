#pragma once

/// The element trees of the official forms as text; schema.h reads it.
extern const char *const schemaTable;
