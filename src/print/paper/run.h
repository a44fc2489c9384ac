#pragma once

#include "print/printout.h"
#include <functional>
#include <limits>

enum class Parity { All, Even, Odd };

/// What the user wants printed. Numbers count from 1.
struct PrintChoice {
    int document = 0; ///< place of the one document to print, -1 for all
    // Page files of each document.
    int pageFrom = 1;
    int pageTo = std::numeric_limits<int>::max();
    // Printed pages, counted over the whole run.
    int from = 1;
    int to = std::numeric_limits<int>::max();
    Parity parity = Parity::All;
    int copies = 1;
    bool asOneJob = true;
    bool fillDuplex = false; ///< every document begins on the front of a sheet
};

/// One printed page.
struct Side {
    const PrintoutDocument *document = nullptr; ///< null: stays empty
    const PrintoutPage *page = nullptr;
    int sheet = 0; ///< of the page file, from 0
    int number = 0; ///< in the run
    int documentNumber = 0; ///< the same within its document
    int documentTotal = 0;
};

/// How many printed pages a page file takes.
using SheetCount = std::function<int(const PrintoutPage &page)>;

/// Whether the documents of a printout are the pages of one book, as those of ledgers and VAT registers.
bool isBook(const Printout &printout);

/// The page files that a choice takes, in their order.
std::vector<const PrintoutPage *> chosenPages(const Printout &printout, const PrintChoice &choice);

/// One run through the printer, in its order.
struct PrintRun {
    std::vector<Side> sides;
    int total = 0; ///< printed pages before anything was left out: what the header counts to
};

/// The pages that one copy consists of.
///
/// The ledger lists have an entry for each page, not for each document: there a sheet is filled up only where the month
/// changes. Nothing is filled up when only even or odd pages are printed, by hand on both sides.
PrintRun printRun(const Printout &printout, const PrintChoice &choice, const SheetCount &sheets);

/// Sheets of paper for a choice of printed pages; with a parity, only pages that pass it count.
int sheetsFor(const PrintChoice &choice);
