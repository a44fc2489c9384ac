#pragma once

#include "print/forms/pit36l.h"
#include "print/forms/pitb.h"
#include "print/forms/vat.h"
#include <variant>

/// What a declaration is filled from; without any it is printed blank.
using DeclarationData = std::variant<std::monostate, TVAT7, TPIT36, TPITB>;

/// Writes the pages of a declaration of the printout's kind, on the form that was in force in its year. Says so when
/// that form is not there. A kind that is no declaration writes nothing.
void PrintDeclaration(Printout &printout, const DeclarationData &data = {}, int document = 1);
