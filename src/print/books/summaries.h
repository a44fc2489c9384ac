#pragma once

#include "entries/columnsums.h"
#include "entries/taxedshare.h"
#include "print/printout.h"
#include <array>

// Summaries of the ledger for the period of work. Each prints one document and shows it.

/// "Zestawienie przychodów i rozchodów": every entry with its positions on the two sides of the books, and their sums
/// by VAT rate, purpose and ledger column.
void printRevenueExpenseSummary();

/// The positions of contracts, "TfrmZestKtrMPK" asks for which.
struct ContractChoice {
    int contract = 0; ///< "@I" in KNTRKTKS, 0 for all
    bool withoutContract = true; ///< what belongs to no contract is listed as well
};
void printContractSummary(const ContractChoice &choice); ///< a row for each contract
void printContractDetails(const ContractChoice &choice); ///< a row for each position

/// "Obliczenie udziału SO" of the year of work: which part of the VAT on purchases for taxed and exempt sales is
/// deducted.
void printTaxedShare();
/// Its page; answers the file's name. `months` are the sales of the year.
QString WriteObliczenieUdzialuSOPage(Printout &printout, int document, int year,
                                     const std::array<YearSales, 12> &months);

/// "Zestawienie remanentów": income between stocktakings, and the trade margin where it is asked for.
void PrintRemanentSummary(bool margin);

/// Net amounts by ledger column, a row for each contract or economic event.
void PrintColumnsByContract(ColumnsBy by);

/// A firm whose books are listed beside others'.
struct ListedFirm {
    int number = 0;
    QString name;
    QString folder;
    int books = 0; ///< "Ksiegowosc"
};
void printEntryCounts(const QList<ListedFirm> &firms);
void printColumnsOfFirms(const QList<ListedFirm> &firms, ColumnsBy by);
void printTurnoverOfFirms(const QList<ListedFirm> &firms); ///< grouped by their kind of books
