#pragma once

#include "ledger/currententry.h"

/// Advance invoices, in the window where the user chooses the final invoice that settles them.
void bindAdvances(QzTable &tblZaliczkaKsg);

/// What their user knows of the advances that belong to an entry, when its edit begins.
struct AdvancesBefore {
    QMap<int, bool> vatTwice; ///< those whose VAT counts twice: false where he has to take them off by hand
    std::optional<Currency> ownAmount; ///< of a final invoice in the ledger, without what was added for them
};
AdvancesBefore advancesBefore(int entry);

/// After that entry was stored or deleted. An advance and its final invoice have one contractor and are of one side;
/// where they don't fit any more, or the final invoice takes off an advance as it was before, the user is asked what
/// shall follow. When they fit again, because a slip was put right, they belong together as before. The same where the
/// VAT of an advance counts twice since this edit, because what took it off is gone, or because it had none before.
void followAdvances(int entry, const std::optional<AdvancesBefore> &before = {});

/// Final invoices of these days that take off an advance otherwise than it asks for by now: it was deleted, has another
/// amount or belongs to somebody else. "FV 7/03 (ŻÓŁW), zaliczka FZ 1/02".
QStringList invoicesWithWrongAdvances(QDate from, QDate to);

/// Whether an entry of that ledger is an advance that waits for its final invoice, for SQL. One that was given back, by
/// a credit note of the same kind, doesn't.
QString isOpenAdvance(const QString &entry, const QString &ledger = R"(firm."KSIEGA")");

/// SQL for the "@I" of an invoice of these days that may be the final one of the advance "a", though its user settled
/// none: the next one of its contractor and side. One that was paid whole and is smaller than the advance is hardly the
/// final one, unless it was typed as the rest of it: `withSmaller` has those, too.
QString possibleFinalInvoice(const QString &from, const QString &to, bool withSmaller,
                             const QString &ledger = R"(firm."KSIEGA")");

bool hasUntaxedPosition(int entry); ///< one without VAT

/// While that entry is being deleted: its advances are open again, and its final invoice remembers it, so that the
/// user can be asked when he types the same one again.
void partAdvances(int deleted);
