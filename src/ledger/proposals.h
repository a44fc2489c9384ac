#pragma once

#include "data/vatmodes.h"
#include "entries/books.h"
#include <optional>
#include <set>

/// The fields of a ledger entry that follow from each other as they are typed.
struct EntryFields {
    EntryKind kind = EntryKind::None;
    QDate entered; ///< "Data wpisu"
    QDate issued; ///< "Data wystawienia"
    QDate sold; ///< "Data sprzedazy"
    QDate received; ///< "Data otrzymania"
    QDate receiptOrSale; ///< "Data otrzym./sprzed.": the one of both that counts
    QDate due; ///< "Termin"
    int vatMode = -1;
    // Before the last field was typed:
    int proposedVatMode = -1; ///< whoever has another `vatMode` chose it
    int chosenVatMode = -1; ///< until something else decides; a day that doesn't know it has another one
    QDate dayBefore, enteredBefore; ///< `day()` and `entered`
    int contractor = 0;
    int event = 0;
    int currency = 0;
    bool goodsImport33a = false; ///< "ImpTow"

    /// Of a purchase that corrects another one, see `CurrentEntry::methodOfCorrected`.
    std::optional<Books::Method> methodOfCorrected;

    void rememberBefore(const EntryFields &before, int proposed)
    {
        proposedVatMode = proposed;
        chosenVatMode = before.chosenVatMode;
        dayBefore = before.day();
        enteredBefore = before.entered;
    }

    /// Of the sale or purchase: by it goes the firm's method, whenever the document is typed.
    QDate day() const { return sold.isValid() ? sold : issued.isValid() ? issued : entered; }
    /// On which the days until it is due begin: a farmer's VAT is deducted when he is paid so many days after the
    /// purchase, whenever its invoice was issued.
    QDate dueFrom() const { return vatMode == farmerInvoiceMode && sold.isValid() ? sold : issued; }
    bool operator==(const EntryFields &) const = default;
};

enum class TypedField { Kind, Entered, Issued, Sold, Received, ReceiptOrSale, Contractor, Event, Corrected };

/// What an entry takes over from its contractor or its economic event. Nothing: that one doesn't say.
struct EntryDefaults {
    std::optional<int> days; ///< from the issue date until it is due
    std::optional<int> vatMode;
    int column = 0; ///< 0 says nothing here
    int event = 0;
    int currency = 0;
};

/// What completing an entry depends on besides its own fields.
struct EntrySurroundings {
    Books books;
    QDate today, periodBegin, periodEnd; ///< the date and period of work
    QDate enteredBefore, issuedBefore; ///< the days in whose place others are typed: dates unlike them were typed, too
    std::set<TypedField> typed; ///< since the entry was opened, whatever stands there
    QDate dueFromBefore; ///< the same of the day on which the days until it is due begin
    bool hasPositions = false;
    bool vatLedger = true; ///< the entry is typed in the ledger of a VAT payer
    EntryDefaults contractor; ///< with the firm's usual term where he has none of his own
    bool contractorPaysVat = true; ///< unless his card says no
    bool contractorHasEuNumber = false; ///< for VAT, of another member state
    EntryDefaults event; ///< of the one that the entry has, or takes over from the contractor being typed
    bool declaresImports = true; ///< "ImpTow" of the last import of goods
    int daysOfEventBefore = 0; ///< the term of the event in whose place another is typed
};

/// The ways of settling VAT that an entry may have. Its own days decide, not those on which it is typed: the law of its
/// year, and the firm's method then.
Choices vatModesOf(const EntryFields &entry, const Books &books);
/// How the VAT of an entry is settled unless its user chooses otherwise, in whichever order its fields were typed: as
/// its economic event says, else its contractor's card, else the firm's method. -1 for kinds without VAT.
int vatModeFor(const EntryFields &entry, const EntrySurroundings &around);
/// Whether a stored entry has such a way, by whichever method the firm had when it was typed.
bool wasProposed(const EntryFields &entry, EntrySurroundings around);

/// The entry after one of its fields was typed: dates, due date, VAT settlement, currency and economic event follow.
/// This is the only place where one field of an entry decides on another.
EntryFields completeEntry(EntryFields entry, TypedField typed, const EntrySurroundings &around);

/// The column that marks a service between taxpayers of the EU, which is declared apart since 2010; null for what can't
/// be one. Nearly all with a VAT number of another member state are such, so that the few others are unmarked by hand.
const char *euServiceMark(const EntryFields &entry);

/// What `completeEntry` has to know of an entry of the current firm: its contractor and economic event, as their
/// dictionaries are now. Of a contractor being typed his usual event counts, which the entry takes over with him.
EntrySurroundings readSurroundings(const EntryFields &entry, TypedField typed, const Books &books, bool vatLedger,
                                   bool hasPositions);
