#pragma once

#include "print/books/paging.h"
#include "print/printout.h"

// The two books of income tax: the revenue and expense ledger, and the revenue register of the lump-sum tax.

/// Reckons how many lines each entry takes, and breaks its texts into them. Throws for texts too long for a page.
void measureLedger(std::vector<BookEntry> &entries, const PageSettings &settings, int pageLines);
void measureRevenue(std::vector<BookEntry> &entries, const PageSettings &settings);

void WriteLedgerPage(Printout &printout, int document, const BookPage &page, std::span<const BookEntry> entries);
void WriteRevenuePage(Printout &printout, int document, const BookPage &page, std::span<const BookEntry> entries);

/// One page with the sums of each month from January on, and what they add up to.
void WriteLedgerSummary(Printout &printout, TRokMiesiac last, std::span<const BookEntry> entries);
void WriteRevenueSummary(Printout &printout, TRokMiesiac last, std::span<const BookEntry> entries);
