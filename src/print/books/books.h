#pragma once

#include "print/books/bookreading.h"
#include "print/printout.h"

/// Prints a book of the current firm for the months of the period of work, and shows it. What is carried over to the
/// first page is reckoned from the book's opening month. Throws what speaks against it, in words for the user.
void PrintLedgerPages(Book book);

/// The same for a VAT register. Throws when the firm's VAT status changes in the period: one register can't hold both.
void PrintVatRegister(Book book, const RegisterOptions &options);

/// The sums of each month, on one page: of the ledger or of the revenue register.
void PrintLedgerSummary(Book book);

/// The same without showing it.
Printout makeBook(Book book, const BookPeriod &period, const RegisterOptions &options);
