#pragma once

#include "ledger/dtmksiega.h"

/// Of an entry that was just stored: tells when the document that should have its sale or its unpaid cost was made
/// before, so that another one is needed.
void tellOfEarlierDocument(TdtmKsiega &ledger);
