#pragma once

#include "core/session.h"
#include "edecl/declaration.h"

// What the dialog of a VAT e-declaration starts with. Reasons and the kind of authorization are settings of the current
// firm, shared by all computers. The income of an earlier year proves who sends an unsigned declaration, so it is kept
// as a secret of this computer's user.

/// `key` is "VAT7" or "VAT12"; `incomeYear` is the year whose income proves the sender.
DeclarationOptions storedVatOptions(const QString &key, int incomeYear);
QString storedCorrectionReason(const QString &key, const Firm &firm = session().firm());
void storeCorrectionReason(const QString &key, const QString &reason);
/// An income of 0 leaves the stored one.
void storeAuthorization(const DeclarationOptions &options, int incomeYear);
