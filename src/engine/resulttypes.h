#pragma once

#include "engine/catalogue.h"

struct PreparedStatement;

/// The columns that a prepared SELECT gives, with the types, widths and titles of those that they come from; a sum or
/// another expression takes the type of the first column in it. What can't be told is `Text` with `unknown`.
struct ResultColumn : ColumnDef {
    bool unknown = false;
};
QList<ResultColumn> resultColumns(const PreparedStatement &statement);
