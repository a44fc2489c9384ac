#pragma once

#include "entries/books.h"
#include "entries/vatstatus.h"
#include "incoming/importtext.h"
#include "ledger/booking.h"

/// What the user chose for all documents of a file.
struct ImportChoices {
    bool skipOtherPeriods = true; ///< documents of another or a closed period are passed over, else they are refused
    bool skipDuplicates = true; ///< the same for those that the books have
    bool paidInCash = false; ///< but for what is paid by transfer
    bool enteredWhenSold = false; ///< sales are entered on the day of sale, not on that of issue
    bool internalInvoices = false; ///< issued for the documents that need one
    bool highlight = true;
    bool onlyVatRegister = false; ///< sales aren't revenue of the ledger
    bool inSalesSummary = false;
    EntryKind sales = EntryKind::None, purchases = EntryKind::None; ///< None: as the document says
    std::optional<QString> contract{}; ///< in place of the documents' own; "" for none
    bool eventsByName = false; ///< what happened is named as in the library of events
};

/// The firm as far as it decides how a document is entered.
struct ImportingFirm {
    Books books;
    QDate periodBegin, periodEnd, closed; ///< null: open
    std::optional<VatRate> usualSales, usualOthers; ///< its usual rates
    std::vector<VatPeriod> vatPeriods{};

    static ImportingFirm current();
};

/// Whether the document is a sale. Its first row says so, else its kind.
bool isSaleOf(const ImportDocument &document);

/// The entry that a document becomes, but for what names rows of dictionaries: contractor, currency, event, contract.
/// Nothing when it is passed over because of its date. Throws `ImportFault`.
std::optional<EntryToBook> entryOf(const TextDocument &found, const ImportChoices &choices, const ImportingFirm &firm);

/// The question before a document whose columns belong to another kind of books; "" where all is right.
QString otherBooksQuestion(const EntryToBook &entry, Books::Kind books);
