#pragma once

#include "engine/restructure.h"

/// What the fields of rows get that come from tables of another structure: a switch that is new keeps an older firm
/// working as before, and some fields changed their name or meaning.
FieldRules oldFieldRules();
