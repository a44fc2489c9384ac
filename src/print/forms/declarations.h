#pragma once

#include "print/printout.h"
#include "tax/declaration.h"

/// Writes the pages of a declaration of the printout's kind, on the form that was in force in its year. A kind that is
/// no declaration writes nothing.
void PrintDeclaration(Printout &printout, const Declaration &declaration = {}, int document = 1);

/// Shows such a declaration to the user, without a header that the form doesn't have.
void showDeclaration(int kind, const Declaration &declaration = {});
