#pragma once

#include "ledger/dtmksiega.h"

/// Of an entry that was just stored: tells when the internal document that should have its sale or its unpaid cost was
/// made before, so that another one is needed, and when it differs from the one that it was made from.
/// `farmDocument` had its VAT before.
void tellOfInternalDocuments(TdtmKsiega &ledger, int farmDocument = 0);

/// An entry that is being deleted, and the summary that holds it.
struct GoingEntry {
    int purchase = 0, summary = 0;

    explicit GoingEntry(const CurrentEntry &entry);
    void tellWhatStays() const; ///< once it is gone: what internal documents still have of it, and who makes up for it
};
