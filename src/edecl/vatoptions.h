#pragma once

#include "core/session.h"
#include "edecl/declaration.h"

// What the dialog of a VAT e-declaration starts with. The last reason and the kind of authorization are settings of the
// current firm, shared by all computers. The income of an earlier year proves who sends an unsigned declaration, so it
// is kept as a secret of this computer's user.

/// `table` is "VAT7" or "VAT12"; `incomeYear` is the year whose income proves the sender.
DeclarationOptions storedVatOptions(const QString &table, int incomeYear);
/// Keeps the reason as the next proposal, and that of a correction with its row until the tax office has it.
void storeCorrectionReason(const QString &table, const Declaration &declaration);
/// An income of 0 leaves the stored one.
void storeAuthorization(const DeclarationOptions &options, int incomeYear);
