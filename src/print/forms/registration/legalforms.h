#pragma once

#include "print/html.h"

// The special legal forms that firms are entered under, as the identification form lists them.

/// "17" of the form that a firm has ("SzFormaPrawna"); "" for null and for a number that no form has.
QString legalFormCode(const QVariant &form);
/// The two columns of the list. Forms whose partners are told on an attachment are marked "***".
Html legalFormList(int column);
