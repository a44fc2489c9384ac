#pragma once

#include "cash/statements/statementimport.h"

/// Payments may have been typed before their statement came, in its report or as paid in their documents. Asks once
/// about all that look so, by amount, day and contractor: an item that is there stays, and a document that is paid
/// keeps its payment, which the statement's item then makes.
void askAboutTyped(StatementPlan &plan, const StatementReport &report);
