#pragma once

#include "ledger/dtmksiega.h"

/// Of an entry that was just stored: tells when the internal document that should have its sale or its unpaid cost was
/// made before, so that another one is needed, and when it differs from the one that it was made from.
void tellOfInternalDocuments(TdtmKsiega &ledger);
/// Of a purchase that was just deleted: what the next correction of unpaid costs has to make up for.
void tellOfLonelyCorrections(int deleted);
