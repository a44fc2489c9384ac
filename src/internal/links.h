#pragma once

#include "internal/document.h"

// Rows of other tables that an internal document was made from name it. Part of the transaction that changes it.

bool isLinked(InternalKind kind, int document); ///< some row names it
/// Throws when somebody else types the ledger entry of a payment whose exchange difference the document has: the link
/// would change back with his edit.
void refuseTypedLinks(int document);
void releaseLinks(InternalKind kind, int document); ///< it is deleted
void showLinks(InternalKind kind); ///< afterwards, in the tables that are open
void renumberLinks(InternalKind kind, int document, const QString &number); ///< it has another number
