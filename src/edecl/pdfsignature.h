#pragma once

#include "edecl/card.h"

/// Signs a PDF document with the card that is logged in, invisibly on its pages. The document stays as it is and goes
/// on behind its end, so earlier signatures hold. Throws when it is encrypted, or no whole PDF document.
QByteArray signedPdf(const QByteArray &document, const SignatureCard &card);
