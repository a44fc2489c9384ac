#pragma once

#include "checks/agreeddeclarations.h"
#include "core/detailrows.h"
#include "entries/positions.h"
#include "ledger/entryevents.h"
#include <vector>

// How other modules book into the ledger: internal documents, assets, imports. What they hand over are values; all that
// follows from them is completed as when somebody types the entry. Nobody is asked or warned, and the ledger's window
// stays on its row. What becomes of the entry later, `EntryEvents` tell. Everything belongs to the transaction that is
// open, or to one of its own:
//
//     refuseWhileEntryIsTyped("Nie można zaksięgować dowodu");
//     askAboutClosedDeclarations({date}); // questions come before the transaction
//     Transaction together(database(), database().firmFolder());
//     const int entry = bookEntry({.entered = date, .number = "DW 7/2014", .positions = {{13, 50}}});
//     … // what is stored with it and names it
//     together.commit(); // now the entries behind it have their new numbers, too

/// A position as somebody types it: one amount, from which the others follow.
struct PositionToBook {
    int column = -1;
    Currency amount;
    Typed typed = Typed::Gross; ///< which amount that is
    std::optional<Currency> vat{}; ///< as the document says it, where that isn't the reckoned one …
    std::optional<Currency> gross{}; ///< … and the same beside a net amount
    std::optional<Currency> netForeign{}, grossForeign{}; ///< what it says in the entry's currency
    VatRate rate = VatRate::Np;
    Purpose purpose = Purpose::So; ///< of a purchase with VAT
    int branch = 0;
    int contract = 0;
    bool settled = true; ///< "R"
};

/// An entry. Dates, terms, currency and VAT settlement that are left out follow from the date of entry, the contractor
/// and the economic event.
struct EntryToBook {
    EntryKind kind = EntryKind::InternalDocument;
    QDate entered{}; ///< "Data wpisu"
    QString number{}; ///< "Nr dowodu"
    int contractor = 0;
    int event = 0; ///< "@IZdarzenie1"
    QString description{}; ///< "Zdarzenie2"
    QDate issued{}, sold{}, received{}, due{};
    std::optional<int> vatMode{}; ///< "Sposob rozlicz. vat"
    int currency = 0;
    Currency rate{}; ///< of a foreign currency; 0: the central bank's, whose table has to be there
    std::vector<PositionToBook> positions{};
    ColumnValues others{}; ///< further columns, such as "Uwagi"; they hold in place of what would follow
    bool internalInvoice = false; ///< the firm issues one to itself
};

/// Answers the key of the new entry. Throws what typing would refuse: a closed period, a currency without a rate, a
/// second stocktaking of the day; and anything while somebody types an entry in this program.
int bookEntry(const EntryToBook &entry);
/// The positions that it would get, with those that are added to the given ones. Writes nothing.
std::vector<Position> positionsWhenBooked(const EntryToBook &entry);

/// "Nie można zaksięgować dowodu, ponieważ okno KSIĘGA PRZYCHODÓW I ROZCHODÓW jest w trybie edycji."
void refuseWhileEntryIsTyped(const QString &what);
/// The day on which its VAT is settled, at the latest. Null when it has none.
QDate vatDayWhenBooked(const EntryToBook &entry);
/// Asks once for each closed declaration that would hold entries of these days, or VAT of those; a "no" ends with
/// `AbortError`.
void askAboutClosedDeclarations(const QList<QDate> &entered, const QList<QDate> &vat = {});

/// What is about to happen to a payment of a ledger entry.
struct ComingPayment {
    int payment = 0; ///< its key in PLATNOSC
    QDate day; ///< on which it is made, or to which it moves; null: it is taken back
    Currency amount; ///< in its currency; 0: as it was, or all that is asked for
};
std::vector<ComingPayment> comingPayments(const QList<int> &payments, QDate day);
/// Asks before that, once for all closed declarations in which VAT changes with it: where it was settled until now, and
/// where it will be. `agreed` remembers them.
void askAboutPaidVat(const std::vector<ComingPayment> &payments, AgreedDeclarations &agreed);
inline void askAboutPaidVat(const std::vector<ComingPayment> &payments)
{
    AgreedDeclarations asked;
    askAboutPaidVat(payments, asked);
}
