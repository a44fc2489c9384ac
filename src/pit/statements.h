#pragma once

#include "tax/declaration.h"

/// What the printouts of an owner's advances tell beside a row of PIT5: PIT-5 or PIT-5L with its attachments, the
/// statement of the tax due, and the comparison with other ways to be taxed.
Declaration advanceDeclaration(const Row &pit5);

/// Whether the firms that a PIT-5 lists add up to what it declares. Where it lists those of the books, they do.
bool listsWhatItDeclares(const Declaration &pit5);
