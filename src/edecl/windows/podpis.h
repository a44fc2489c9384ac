#pragma once

#include "edecl/filing.h"

/// Shows the e-declaration of the current row: the user signs it, sends it and asks for its receipt, now or on a later
/// day. A refused one may be thrown away, so that another can be written. On return the row shows how far it came.
///
///     if (!IsSealed(table, EdekTyp::Vat7)) { … ask for options, write the file …
///         StoreDocument(table, EdekTyp::Vat7, file);
///     }
///     SignAndSend(table, EdekTyp::Vat7);
void SignAndSend(QzTable &declarations, EdekTyp type);
