#pragma once

bool hasAmount(int document); ///< one of its positions does; else there is nothing to book

/// Books an internal document into the ledger: an entry with a position for each of its own, and both name each other.
/// Done once, whoever asks at the same time. Answers the entry, also of a document that was booked before; 0 when it
/// has no amounts. Throws for a document with a typed "Lp w księdze", in a closed period, and while an entry is typed.
int bookInternalDocument(int document);
