#pragma once

#include "print/books/paging.h"
#include "print/books/textcolumns.h"
#include "print/page.h"

// The two books of income tax: the revenue and expense ledger, and the revenue register of the lump-sum tax.

TextColumns ledgerTexts(const PageSettings &settings);
TextColumns revenueTexts(const PageSettings &settings);

/// Reckons how many lines each entry takes. Throws for texts too long for a page.
void measureLedger(std::span<BookEntry> entries, TextColumns &texts, int pageLines);
void measureRevenue(std::span<BookEntry> entries, TextColumns &texts);

/// Warns of amounts in the column of limited advertising after that was abolished.
void checkAdvertising(std::span<const BookEntry> entries);

// The content of a page that `beginBookPage` began.
void WriteLedgerPage(PageText &page, const QString &firm, const BookPage &book, std::span<const BookEntry> entries,
                     TextColumns &texts);
void WriteRevenuePage(PageText &page, const QString &firm, const BookPage &book, std::span<const BookEntry> entries,
                      TextColumns &texts);

/// One page with the sums of each month from January on, and what they add up to.
void WriteLedgerSummary(Printout &printout, TRokMiesiac last, std::span<const BookEntry> entries);
void WriteRevenueSummary(Printout &printout, TRokMiesiac last, std::span<const BookEntry> entries);
