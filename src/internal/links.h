#pragma once

#include "internal/document.h"

// Rows of other tables that an internal document was made from name it. Part of the transaction that changes it.

bool isLinked(InternalKind kind, int document); ///< some row names it
void releaseLinks(InternalKind kind, int document); ///< it is deleted
void showLinks(InternalKind kind); ///< afterwards, in the tables that are open
void renumberLinks(InternalKind kind, int document, const QString &number); ///< it has another number
